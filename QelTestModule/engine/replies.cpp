// What the transport reports: units that come and go, answers, refusals. All on the thread of the engine's window.
#include <algorithm>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"

namespace {

// To the engine's own window.
constexpr std::uint32_t WM_EXCHANGE_ENDED = 0xA001;     // number of the command, answered
constexpr std::uint32_t WM_EXCHANGE_GIVEN_UP = 0xA002;  // number of the command
constexpr std::uint32_t WM_QUEUE_RESUME = 0xA003;

constexpr Message kUnanswered{WM_TM_COMM_STATE, 0, 1};
constexpr std::uint32_t kCheckerMessages = WM_TM_SUB_OPEN - WM_TM_MAIN_OPEN;
constexpr std::string_view kWantsIdentity = "5@USL00";  // error code of a unit that takes enciphered commands only

// Answers of the secure channel itself: their status is not that of a command.
bool isOfChannel(Byte code) {
  return code == 0xC1 || code == 0xC2 || code == 0xC3 || code == kSealed || code == kSealedOfDispenser;
}

}  // namespace

std::int64_t CQelTestModule_BL::handle(const Message& message) {
  switch (message.number) {
    case WM_EXCHANGE_ENDED: sender_->ended(static_cast<int>(message.first), message.second != 0); break;
    case WM_EXCHANGE_GIVEN_UP:
      givenUp_ = static_cast<int>(message.first);
      MessageWindow::post(client_, kUnanswered);
      MessageWindow::post(window_->id(), {WM_QUEUE_RESUME});
      break;
    case WM_QUEUE_RESUME: sender_->resume(); break;
    default: takeResults(message);
  }
  return 0;
}

// A client may end the engine while it shows a message, so the transport is looked for anew after each result.
void CQelTestModule_BL::takeResults(const Message& message) {
  for (Result result; transport_ && transport_->read(message, result);) {
    const bool several = transport_->announcesSeveral();
    for (const int unit : {kMainUnit, kSubUnit})
      if (result.handle != 0 && result.handle == unitOf(unit)->handle) take(unit, result);
    if (!several) return;
  }
}

// A client judges a reply by what the engine knows when it gets the message. So the queue goes on only behind that
// message: the next command would change the last status and the mode of the EEPROM command.
void CQelTestModule_BL::endExchange(int number, bool answered) {
  if (!queued_) return sender_->ended(number, answered);
  MessageWindow::post(window_->id(), {WM_EXCHANGE_ENDED, static_cast<std::uint64_t>(number), answered});
}

// Called by the sender. Here, too, the queue goes on only behind the message: the client takes it for the end of all
// that it has queued, so what it queued after the failure must not be on its way by then.
void CQelTestModule_BL::tellUnanswered(int number) {
  if (!queued_) return MessageWindow::post(client_, kUnanswered);
  MessageWindow::post(window_->id(), {WM_EXCHANGE_GIVEN_UP, static_cast<std::uint64_t>(number)});
}

void CQelTestModule_BL::take(int unit, const Result& result) {
  switch (result.notifyType) {
    case kUsbOpened:
      unitOf(unit)->connected = true;
      sender_->opened(unit);
      return notify(unit, WM_TM_MAIN_OPEN, result.CtrlMI, result.BulkMI);
    case kUsbClosed:
      unitOf(unit)->connected = false;
      sender_->closed(unit);
      return notify(unit, WM_TM_MAIN_CLOSE, result.CtrlMI, result.BulkMI);
    case kUsbBegun: return setFailure(*unitOf(unit), "");
    case kUsbSent:
      sender_->sent(result.value);
      // One that goes out after it was given up would pass for the next command, and so would its answer.
      if (result.value != 0 && result.value <= givenUp_) return;
      return notify(unit, WM_TM_MAIN_SEND, result.CtrlMI, result.BulkMI);
    case kUsbReply: return takeReply(unit, result);
    case kUsbMessage:
      // First the cause: a client takes the first end that it sees for it.
      if (result.errorCode == kUsbC1Refused || result.errorCode == kUsbC2Refused)
        notify(unit, WM_TM_MAIN_MESSAGE, result.CtrlMI, result.BulkMI);
      return endExchange(result.value, false);
    case kUsbEnded: return endExchange(result.value, result.value != unitOf(unit)->unusable);
    default: return;
  }
}

void CQelTestModule_BL::takeReply(int unit, const Result& reply) {
  const CommandKey key{reply.CtrlMI, reply.BulkMI, reply.SC[0], reply.SC[1]};
  const auto& bytes = key.CtrlMI == 'A' ? reply.bulkData : reply.controlData;
  if (key.CtrlMI == 'P' || bytes.empty()) return;  // sensors are nobody's answer
  Unit& from = *unitOf(unit);
  CDeSerializer reader(bytes.data(), static_cast<int>(bytes.size()));
  const bool decoded = from.store->Parse_Recv(&reader, key.CtrlMI, key.BulkMI, key.SC0) == 1;
  if (const auto why = whyUnusable(from, key, bytes, decoded); !why.empty()) {
    setFailure(from, why);
    from.unusable = reply.value;
    from.store->forgetAnswer(key.CtrlMI, key.BulkMI, key.SC0);
    CTmDataModel::GetInstance()->log.Log("%s: command 0x%02X 0x%02X failed: %s", from.row->word, int(key.CtrlMI),
                                         int(key.BulkMI), why);
    return;
  }

  // A late answer of one unit must not pass for what the other one says to the present command.
  if (sender_->isLast(reply.value) && (unit == kSubUnit || (!isOfChannel(key.BulkMI) && !isTraceLog(*from.row, key)))) {
    lastStatus_ = statusOfReply(unit, key);
    const std::lock_guard lock(textMutex_);
    lastError_ = errorOfReply(unit, key);
  }
  const bool isAskedAgain = !decoded && leadsToAnotherRead(from, key);
  if (unit == kMainUnit) detectEncryption(key);
  if (!decoded) {
    const auto text = formatted(
        "%s 수신전문 PARSING ERROR: CTRL MI: 0x%02X, BULK MI:0x%02X, SC: 0x%02X\n\nTotal byte receive: %u\n\n",
        from.row->word, int(key.CtrlMI), int(key.BulkMI), int(key.SC0), reply.bulkData.size());
    if (queued_ && !isAskedAgain)
      tellOperator(text);
    else
      CTmDataModel::GetInstance()->log.Log(text);
  }
  notify(unit, WM_TM_MAIN_RECV, std::uint64_t{key.BulkMI} << 16 | key.CtrlMI, std::uint64_t{key.SC1} << 16 | key.SC0);
}

// A unit whose secure session is still open answers enciphered to a version read in the clear. `GetVersionString` then
// reads over the channel.
bool CQelTestModule_BL::leadsToAnotherRead(const Unit& from, const CommandKey& key) {
  const auto* answer = from.store->findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  return from.row->versions->readsAgain && answer && answer == versionAnswerOf(from) &&
         isSealed(*from.row, answer->at(0)) && CTmDataModel::GetInstance()->usbSettings.GetEncription(from.device) == 0;
}

void CQelTestModule_BL::setFailure(Unit& unit, std::string why) {
  const std::lock_guard lock(textMutex_);
  unit.failure = std::move(why);
}

// Refusals are shorter than their record, and they keep their status and error code. But bytes that never came must not
// read as the good status 0, nor as a version and a list of databases. Neither must zeros, whether or not a unit that
// failed has still filled in the code in front of them.
std::string CQelTestModule_BL::whyUnusable(const Unit& from, const CommandKey& key, std::span<const Byte> bytes,
                                           bool decoded) {
  if (key.CtrlMI != 'A' || from.row->serial) return {};
  const ReplyRule& rule = from.row->store->reply;
  const auto size = bytes.size();
  const auto isZero = [](Byte byte) { return byte == 0; };
  if (size > rule.status && std::ranges::all_of(bytes.subspan(1, rule.status), isZero))
    return "its answer has nothing but zeros up to its status";
  if (decoded) return {};
  if (size <= rule.status) return formatted("its answer of %d bytes ends before the status", size);
  const Byte status = statusOf(rule, *from.store, key.CtrlMI, key.BulkMI, key.SC0);
  const auto* answer = from.store->findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  const bool tellsVersion = answer == versionAnswerOf(from) && !isOfChannel(static_cast<Byte>(answer->at(0)));
  return tellsVersion && isGoodStatus(status) ? formatted("its version answer of %d bytes can't be read", size) : "";
}

int CQelTestModule_BL::CheckCryptoEP(Byte unit, Byte CtrlMI, Byte BulkMI) {
  const std::shared_lock inUse(life_);
  if (unit == kMainUnit && main_.store) detectEncryption({CtrlMI, BulkMI});
  return 1;
}

void CQelTestModule_BL::ReleaseCrypto(Byte unit) {
  const std::shared_lock inUse(life_);
  if (unit == kMainUnit && main_.row) setEncryption(false, false);
}

// A unit tells in its version answer whether it wants all further commands enciphered.
void CQelTestModule_BL::detectEncryption(const CommandKey& key) {
  const EncryptionSign& sign = main_.row->encryption;
  if (sign.capability == 0 && !sign.identityAlways) return;
  if (sign.capability != 0 && GetLastErrorCode() == kWantsIdentity) return setEncryption(true, true);
  const auto* answer = main_.store->findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  if (key.CtrlMI != 'A' || key.BulkMI != main_.row->version.code || !answer) return;

  const int first = answer->at(0);
  if (sign.identityAlways) {
    const bool text = sign.textPlace && answer->at(sign.textPlace) == 'T' && answer->at(sign.textPlace + 1) == 'C';
    if (isSealed(*main_.row, first) || text) setEncryption(true, true);
    return;
  }
  if (first == kSealed) return setEncryption(true, false);
  if (answer->bytes().size() <= sign.capability || statusOfReply(kMainUnit, key) != 'O')
    return;  // cut or refused: it tells nothing
  const int capability = answer->at(sign.capability), level = capability & 0x0F;
  const bool identity = level == 2 && capability >> 4 != 0;
  setEncryption(level == 1 || identity, identity);
}

// The transport reads these settings before each exchange.
void CQelTestModule_BL::setEncryption(bool on, bool withHostIdentity) {
  const auto& settings = CTmDataModel::GetInstance()->usbSettings;
  const auto device = main_.row->device.empty() ? main_.row->word : main_.row->device;
  settings.SetEncription(device, on);
  settings.SetEncriptionCE(device, withHostIdentity);
}

void CQelTestModule_BL::notify(int unit, std::uint32_t message, std::uint64_t first, std::uint64_t second) const {
  MessageWindow::post(client_, {unit == kSubUnit ? message + kCheckerMessages : message, first, second});
}

Byte CQelTestModule_BL::statusOfReply(int unit, const CommandKey& key) const {
  const Unit* from = unitOf(unit);
  if (!from || !from->store) return 0;
  const auto* answer = from->store->findAnswer(key.CtrlMI, key.BulkMI, key.SC0);
  if (answer && answer->bytes().empty()) return 0;  // none has come; some stores call that a failure
  const Byte status = statusOf(from->row->store->reply, *from->store, key.CtrlMI, key.BulkMI, key.SC0);
  // Good, but of the envelope: nobody has seen what the unit said.
  return isGoodStatus(status) && answer && isSealed(*from->row, answer->at(0)) ? kSealed : status;
}

std::string CQelTestModule_BL::errorOfReply(int unit, const CommandKey& key) const {
  const Unit* from = unitOf(unit);
  if (!from || !from->store) return {};
  return errorCodeOf(from->row->store->reply, *from->store, key.CtrlMI, key.BulkMI, key.SC0);
}

Byte CQelTestModule_BL::GetStatusCode(Byte unit, Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const {
  const std::shared_lock inUse(life_);
  return statusOfReply(unit, {CtrlMI, BulkMI, SC0, SC1});
}

std::string CQelTestModule_BL::GetErrorCode(Byte unit, Byte CtrlMI, Byte BulkMI, Byte SC0, Byte SC1) const {
  const std::shared_lock inUse(life_);
  return errorOfReply(unit, {CtrlMI, BulkMI, SC0, SC1});
}

std::string CQelTestModule_BL::GetLastErrorCode() const {
  const std::lock_guard lock(textMutex_);
  return lastError_;
}
