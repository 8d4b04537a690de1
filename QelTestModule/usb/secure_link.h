// Carries the secure channel's messages for commands behind a common head.
#pragma once

#include <functional>
#include <vector>

#include "QelTestModule/usb/usb_link.h"
#include "secure-channel/handshake.h"

class SecureLink final : public SecureCarrier {
 public:
  // `sent` is called when the sealed command has left.
  SecureLink(UsbLink& link, std::function<void()> sent) : link_(link), sent_(std::move(sent)) {}

  const std::vector<Byte>& controlAnswer() const { return controlAnswer_; }

  unsigned openings() const override { return link_.openings(); }
  SecureReply exchange(const SecureMessage& message) override;
  bool holdsAnswer() override { return askForAnswer(PreviousAnswer::Ask); }
  SecureReply previousAnswer(PreviousAnswer which) override;
  bool isGivenUp() const override { return link_.stopped(); }
  void trace(Trace kind, const std::string& text) override;
  void sentPlain(std::span<const Byte> frame) override { link_.log(&IQelUsbLog::LogSendBulk, frame); }
  void receivedPlain(std::span<const Byte> frame) override { link_.log(&IQelUsbLog::LogRecvBulk, frame); }

 private:
  bool askForAnswer(PreviousAnswer which);
  SecureReply answer(Byte code);

  UsbLink& link_;
  const std::function<void()> sent_;
  std::vector<Byte> controlAnswer_;
};
