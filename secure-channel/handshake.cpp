#include "secure-channel/handshake.h"

#include <algorithm>

#include "platform/text.h"
#include "secure-channel/secure_call.h"

namespace {

constexpr int kRounds = 2;       // of a handshake
constexpr int kConnections = 5;  // that a command outlives before it is given up
constexpr std::size_t kEpOut1Size = 73;

constexpr std::string_view kC1Command = "C1 Command failed.", kVerifyFirmware = "VerifyFirmware failed.",
                           kC2Command = "C2 Command failed.", kRequestCert = "RequestCert failed.";

// What identifies the host, behind SP Out1.
struct HostIdentity {
  Bytes<32> adapter;
  Bytes<32> diskSerial;
};

HostIdentity identityOf(const MacAddress& adapter, std::string_view diskSerial) {
  HostIdentity identity;
  std::ranges::copy(adapter, identity.adapter.begin());
  std::ranges::copy(diskSerial.substr(0, identity.diskSerial.size()), identity.diskSerial.begin());
  return identity;
}

std::string errorCodeOf(const SecureReply& reply) { return std::string(textOf(reply.head().errorCode)); }

SecureReply notAuthenticated(const SecureReply& reply) {
  return SecureReply(kDevNotAuthenticated, kResultAuthentication, errorCodeOf(reply));
}

}  // namespace

SecureReply SecureSession::execute(const SecureCommand& command, const SecureOptions& options, SecureCarrier& carrier) {
  const Call call{*this, command, options, carrier};
  isWritten_ = false;
  // Control answers alone say that a frame never came, and anybody at the cable can give those: once given up, the
  // command may have run.
  const auto told = [&](SecureReply reply) {
    return isWritten_ && reply.code() == kDevControlFailed ? SecureReply(kDevAnswerLost) : reply;
  };
  for (int connection = 0; connection < kConnections; ++connection) {
    if (const auto refusal = call.shakeHands()) return told(*refusal);
    if (auto reply = SealedExchange(call).run()) return told(*std::move(reply));
  }
  return told({});
}

void SecureSession::reset() { QelDevCrypto_resetEx(&context_); }

std::optional<SecureReply> SecureSession::Call::shakeHands() const {
  const bool isSameWay = session.toldHost_ == options.hostIdentity && sameConnection();
  if (session.established() && isSameWay && mayUse(sequenceIdAfter(session.lastId_))) return std::nullopt;
  return Handshake(*this).run();
}

std::optional<SecureReply> SecureSession::Handshake::run() {
  for (int round = 1;; ++round) {
    end_ = Deadline(call_.command.timeout);
    if (!openContext()) {
      call_.session.reset();
      return SecureReply(kDevNoSecureChannel, call_.options.hostIdentity ? kResultAuthentication : kResultNone);
    }
    if (introduceHost() && confirm()) {
      if (round > 1) call_.trace(Trace::Always, "##iCheckLog Start CommError Recovery. SecureCommand. iCheckLog End##");
      return std::nullopt;
    }
    if (context_.state == AUTH_FAIL) call_.trace(Trace::Step, "***** AUTH_FAIL *****");
    call_.session.reset();
    if (round == kRounds || !mayTryAgain()) return failure_;
    call_.trace(Trace::Error, formatted("##iCheckLog Start CommError Retry. %s iCheckLog End##", failedStep_));
    call_.trace(Trace::Error, formatted("***** %s Retry *****", failedStep_));
    if (failedStep_ == kVerifyFirmware || failedStep_ == kRequestCert) call_.carrier.waitForRestart();
  }
}

bool SecureSession::Handshake::fail(std::string_view step, SecureReply why) {
  const Byte messageId = step == kC1Command || step == kVerifyFirmware ? kHandshake1 : kHandshake2;
  failedStep_ = step;
  failure_ = std::move(why);
  failure_.messageId = messageId;
  return false;
}

bool SecureSession::Handshake::openContext() {
  call_.trace(Trace::Step, "***** AUTH_NONE *****");
  QelDevCrypto_initEx(&context_);
  auto& held = call_.session.heldIds_;
  if (held.count() > kLastSequenceId / 2) held.reset();  // this device loses every answer: it must not run out of ids
  call_.session.usedIds_ = held;
  call_.session.toldHost_ = call_.options.hostIdentity;
  const auto version = context_.version;
  call_.trace(Trace::Step, formatted("CRYPTO VERSION : V%02d.%02d.%02d", version[0], version[1], version[2]));
  const int named = QelDevCrypto_setSPidEx(bytesOf(call_.options.deviceName), &context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_setSPidEx return=%d", named));
  if (named != 1) return false;
  const int opened = QelDevCrypto_SPopenWith(call_.session.fresh(), spOut1_, &context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_SPopenEx Return=%d nSpOut1Msg=%d", opened, spOut1_.size()));
  return opened == 1;
}

// 0xC1. With the host identity once for each adapter, until the device knows one.
bool SecureSession::Handshake::introduceHost() {
  call_.trace(Trace::Step, "***** AUTH_INIT *****");
  if (!call_.options.hostIdentity) return verifyDevice(exchange(kHandshake1, spOut1_));

  auto& host = call_.session.identity_;
  if (!host.ReadMacAddresses())
    call_.trace(Trace::Error, "This host has no wired network adapter to identify itself by");
  if (!host.HasDiskSerial()) call_.trace(Trace::Error, "Failed to get the system information");
  fail(kC1Command, {});
  const auto addresses = host.addresses();
  for (std::size_t i = 0; i < addresses.size(); ++i) {
    for (const auto& serial : {host.diskSerial(), SwapSerialNumber(host.diskSerial())}) {
      const auto identity = host.HasDiskSerial() ? identityOf(addresses[i], serial) : HostIdentity();
      auto message = spOut1_;
      const auto bytes = bytesOf(identity);
      message.insert(message.end(), bytes.begin(), bytes.end());
      call_.trace(Trace::Step, formatted("[%d] MacIndex(%d/%d)", message.size(), i + 1, addresses.size()));
      if (verifyDevice(exchange(kHandshake1, message))) return host.SetSuccessMacAddressIndex(i), true;
      if (!mayTryAgain()) return false;
      if (failedStep_ == kVerifyFirmware) break;  // it knows the host; another form of the number changes nothing
    }
  }
  return false;
}

bool SecureSession::Handshake::verifyDevice(const SecureReply& reply) {
  const bool refused = call_.keepsRandom() && call_.isDeviceError(reply.head().status);
  if (!reply.hasAnswer() || refused) {
    if (!call_.options.hostIdentity || !call_.options.refusalIsCommunication)
      return fail(kC1Command, refused ? notAuthenticated(reply) : reply);
    if (!refused && reply.result() == kResultNone) return fail(kC1Command, {});
    const auto code = refused ? errorCodeOf(reply) : reply.errorCode();
    return fail(kC1Command,
                SecureReply(kDevNotAuthenticated, kResultCommunication, code.starts_with('@') ? code : std::string()));
  }

  auto& random = call_.session.deviceRandom_;
  const auto data = dataOfAnswer(reply.answer());
  if (call_.keepsRandom() && data.size() >= kEpOut1Size + random.size())
    std::ranges::copy(data.last(random.size()), random.begin());
  const int result = QelDevCrypto_SPdoneEx(behindHead(reply.answer()), spOut2_, &context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_SPdoneEx Return=%d", result));
  return result == 1 || fail(kVerifyFirmware, notAuthenticated(reply));
}

bool SecureSession::Handshake::confirm() {
  call_.trace(Trace::Step, "***** AUTH_DONE *****");
  const auto reply = exchange(kHandshake2, spOut2_);
  if (!reply.hasAnswer()) return fail(kC2Command, reply);
  if (call_.keepsRandom() && call_.isDeviceError(reply.head().status)) return fail(kC2Command, notAuthenticated(reply));
  std::vector<Byte> plain;
  const int result = QelDevCrypto_recvMessageEx(behindHead(reply.answer()), plain, &context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_recvMessageEx Return=%d", result));
  if (result != 1) return fail(kRequestCert, notAuthenticated(reply));
  call_.trace(Trace::Step, "***** AUTH_SUCCESS *****");
  return true;
}

SecureReply SecureSession::Handshake::exchange(Byte id, std::span<const Byte> data) {
  return call_.carrier.exchange({id, call_.options.hostIdentity, data.size(), [&](Byte) {
                                   if (id == kHandshake1) call_.session.opening_ = call_.carrier.openings();
                                   return call_.sameConnection() ? data : std::span<const Byte>();
                                 }});
}
