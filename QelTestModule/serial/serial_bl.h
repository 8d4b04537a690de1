// For a client that drives one serial device itself, at 115,200 baud: no queue, no records, no secure channel. It
// starts one exchange at a time, hears of it by messages, and fetches the reply after kReplied.
#pragma once

#include "QelTestModule/serial/link_exchange.h"

class CQelSerial_BL final : public LinkExchange {
 public:
  enum Message : std::uint32_t {
    kOpened = 0x7FA,
    kNotOpen = 0x7FB,  // could not be opened, or was closed
    kWritten = 0x7FC,
    kReplied = 0x7FD,
    kFailed = 0x7FE,
  };
  using Header = std::array<Byte, 3>;

  explicit CQelSerial_BL(int owner);  // the id of a `MessageWindow`, 0 for none
  ~CQelSerial_BL() { stop(); }

  int OpenPort(int number);
  int ClosePort();
  void SetTimeout(std::uint32_t milliseconds) { set(rules_.timeOut, milliseconds); }

  // These begin an exchange. 0: the frame is too long; all else is told by messages.
  int SendSTX(std::span<const Byte> frame);
  int SendSTX(std::span<const Byte> frame, Byte command, const Header& header);  // both are for the log
  int SendData(std::span<const Byte> frame, Byte command, const Header& header) {
    return SendSTX(frame, command, header);
  }
  int SendData(std::span<const Byte> bytes);  // only writes them

  // The size of the last reply. -1: it doesn't fit, and nothing was copied.
  int RecvData(std::span<Byte> room) const;
  int RecvData(std::span<Byte> room, Byte& command, Header& header) const;

 private:
  void again() override { PrintLog(frame(), "SEND"); }
  void written() override;
  void replied(std::vector<Byte> reply) override;
  void failed(QelSerialError, int) override { tell(kFailed); }
  void logSent(std::span<const Byte> bytes);
  void tell(Message message) const;

  const int owner_;
  std::vector<Byte> reply_;
};
