#include "QelTestModule/framework/dispenser-protocols/harlune/harlune_data.h"

CQelHarlune_Data::CQelHarlune_Data() {
  exchange<Harlune_SEND_SHUTTERCONTROL, HarluneAnswer>('A', 'B');
  exchange<Harlune_SEND_DEPOSIT_COUNT, HarluneAnswer>('A', 'C');
  exchange<Harlune_SEND_DOWNLOAD, HarluneAnswer>('A', 'D');
  exchange<Harlune_SEND_INFORMATION, HarluneAnswer>('A', 'E');
  exchange<Harlune_SEND_INDEX_SINGLE, HarluneAnswer>('A', 'F');
  exchange<Harlune_SEND_DEPOSIT_CANCEL, HarluneAnswer>('A', 'G');
  exchange<Harlune_SEND_DEPOSIT_REJECT, HarluneAnswer>('A', 'H');
  exchange<Harlune_SEND_INITIALIZE, HarluneAnswer>('A', 'I');
  exchange<Harlune_SEND_VERSIONREAD, HarluneVersionAnswer>('A', 'J');
  exchange<Harlune_SEND_EJECTCHECK, HarluneAnswer>('A', 'K');
  exchange<Harlune_SEND_LOG, HarluneAnswer>('A', 'L');
  command<Harlune_SEND_DEPOSITOK>('A', 'M');
  answer<HarluneSingleCurrencyDeposit>('A', 'M', {}, kSingleCurrency);
  answer<HarluneMultiCurrencyDeposit>('A', 'M', {}, kMultiCurrency);
  exchange<Harlune_SEND_RETRACT, HarluneAnswer>('A', 'N');
  exchange<Harlune_SEND_INDEX_MULTI, HarluneAnswer>('A', 'Q');
  exchange<Harlune_SEND_ENTRY_CHECK, HarluneAnswer>('A', 'R');
  exchange<Harlune_SEND_ATICLE6_INFO, HarluneAnswer>('A', 'S');
  exchange<Harlune_SEND_MODE, HarluneAnswer>('A', 'T');
  exchange<Harlune_SEND_DEPOSIT_READY, HarluneAnswer>('A', 'U');
  exchange<Harlune_SEND_ENTRY_OUT, HarluneAnswer>('A', 'V');
  exchange<Harlune_SEND_ENTRY_IN, HarluneAnswer>('A', 'W');
  exchange<Harlune_SEND_FORCE_IN, HarluneAnswer>('A', 'X');
  exchange<Harlune_SEND_DEPOSIT_COUNT_WITH_A6, HarluneAnswer>('A', 'c');
  exchange<Harlune_SEND_DEPOSIT_COUNT_ONLY_A6, HarluneAnswer>('A', 'd');
  exchange<Harlune_SEND_CST_ACTIVE, HarluneAnswer>('A', 'e');
  exchange<Harlune_SEND_SENSOR_AUTO_DIMMING, HarluneAnswer>('A', 'p');
  exchange<Harlune_SEND_TEST, HarluneAnswer>('A', 't');
  exchange<Harlune_SEND_ACTUATOR_DRIVING_TEST, HarluneAnswer>('A', 'u');
  exchange<Harlune_SEND_ERROR_INFO_SEND, HarluneAnswer>('A', 'v');
  exchange<Harlune_SEND_LIFE_INFO_LOG, HarluneAnswer>('A', 'x');
  exchange<Harlune_SEND_UNIT_SERIAL_INFO, HarluneAnswer>('A', 'z');

  exchange<TM_CTRL_SEND_HEAD, HarluneControlAnswer>('B');
  exchange<TM_CTRL_SEND_HEAD, HarluneControlAnswer>('P');
}
