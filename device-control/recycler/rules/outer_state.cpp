#include "device-control/recycler/rules/outer_state.h"

OuterState outerStateOf(OuterKind kind, const OuterSensors& sensors) {
  const Byte flags = sensors[0];
  switch (kind) {
    case OuterKind::None: break;
    case OuterKind::Usb: return {.open = (flags & 0x03) != 0, .hand = (sensors[1] & 0x07) != 0};
    case OuterKind::Serial: return {.open = ((flags & 0x01) != 0) != ((flags & 0x40) != 0)};
    case OuterKind::Tessly: {
      // One that fills the fourth byte tells its position by a letter.
      const bool closed = sensors[3] == 0 ? (flags & 0x02) != 0 : sensors[2] == 'C';
      return {.open = !closed, .hand = (flags & 0xF0) != 0};
    }
    case OuterKind::Library: return {.open = (flags & 0x03) != 0};
  }
  return {};
}
