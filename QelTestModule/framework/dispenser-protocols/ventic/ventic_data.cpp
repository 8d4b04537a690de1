#include "QelTestModule/framework/dispenser-protocols/ventic/ventic_data.h"

CQelVentic_Data::CQelVentic_Data() {
  // The code decides, whatever the class is.
  exchange<Ventic_SEND_COIN_DISPENSE, Ventic_RECV_COIN_DISPENSE>(kAny, 'D');
  exchange<Ventic_SEND_ERROR_INFO, Ventic_RECV_ERROR_INFO>(kAny, 'E');
  exchange<Ventic_SEND_HALF_SENSOR, Ventic_RECV_HALF_SENSOR>(kAny, 'H');
  exchange<Ventic_SEND_INITIALIZE, Ventic_RECV_INITIALIZE>(kAny, 'I');
  exchange<Ventic_SEND_LOAD_LIFETIME_INFO, Ventic_RECV_LOAD_LIFETIME_INFO>(kAny, 'J');
  exchange<Ventic_SEND_CLEAR_LIFETIME_INFO, Ventic_RECV_CLEAR_LIFETIME_INFO>(kAny, 'K');
  exchange<Ventic_SEND_LOG_READ, Ventic_RECV_LOG_READ>(kAny, 'L');
  exchange<Ventic_SEND_CST_POSTION_MOVE, Ventic_RECV_CST_POSTION_MOVE>(kAny, 'M');
  exchange<Ventic_SEND_CST_PICKUP_INFO, Ventic_RECV_CST_PICKUP_INFO>(kAny, 'N');
  exchange<Ventic_SEND_CST_COIN_PICKUP, Ventic_RECV_CST_COIN_PICKUP>(kAny, 'P');
  exchange<Ventic_SEND_SET_CST_NUMBER, Ventic_RECV_SET_CST_NUMBER>(kAny, 'T');
  exchange<Ventic_SEND_EP_DOWNLOAD, Ventic_RECV_EP_DOWNLOAD>(kAny, 'U');
  exchange<Ventic_SEND_VERSION_READ, Ventic_RECV_VERSION_READ>(kAny, 'V');
  exchange<Ventic_SEND_SET_INITIAL_INFO, Ventic_RECV_SET_INITIAL_INFO>(kAny, 'W');

  unsent<Ventic_CTRL_SEND_RETRY>('B');
  answer<Ventic_CTRL_RECV_RETRY>('B');
  unsent<Ventic_CTRL_SEND_DATA_FLUSH>('C');
  answer<Ventic_CTRL_RECV_DATA_FLUSH>('C');
  unsent<Ventic_CTRL_SEND_DISABLE_RESET>('D');
  answer<Ventic_CTRL_RECV_DISABLE_RESET>('D');
  unsent<Ventic_CTRL_SEND_ENABLE_RESET>('E');
  answer<Ventic_CTRL_RECV_ENABLE_RESET>('E');
  unsent<Ventic_CTRL_SEND_SENSORPOLLING>('P');
  answer<Ventic_CTRL_RECV_SENSOR_POLLING>('P');
}
