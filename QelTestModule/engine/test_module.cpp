#include "QelTestModule/engine/test_module.h"

#include <cstdio>
#include <mutex>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"

namespace {

constexpr std::uint32_t kForEver = 0xFFFFFFFF;  // log files stay

// Stores and settings are the process's, and serve one engine at a time.
std::atomic<bool> isOneInitialized = false;

std::unique_ptr<CQelTestModule_BL>& instance() {
  static std::unique_ptr<CQelTestModule_BL> the;
  return the;
}

std::string_view orElse(std::string_view name, std::string_view word) { return name.empty() ? word : name; }

}  // namespace

CQelTestModule_BL* CQelTestModule_BL::CreateInstance() {
  if (!instance()) instance() = std::make_unique<CQelTestModule_BL>();
  return instance().get();
}

void CQelTestModule_BL::ReleaseInstance() { instance().reset(); }

CQelTestModule_BL::~CQelTestModule_BL() { Finalize(); }

int CQelTestModule_BL::SetNotifyWnd(int window) {
  client_ = window;
  return 1;
}

CQelTestModule_BL::Unit* CQelTestModule_BL::unitOf(int number) {
  return number == kMainUnit ? &main_ : number == kSubUnit ? &checker_ : nullptr;
}

int CQelTestModule_BL::IsConnected(Byte unit) const {
  const Unit* found = unitOf(unit);
  return found && found->connected;
}

std::string CQelTestModule_BL::failureOf(Byte unit) const {
  const std::shared_lock inUse(life_);
  const Unit* of = unitOf(unit);
  if (!of || of->handle == 0) return {};
  const std::lock_guard lock(textMutex_);
  return of->failure.empty() ? transport_->failure(of->handle) : of->failure;
}

int CQelTestModule_BL::Initialize(const std::string& model, const std::string& serialNumber, int queue, int port,
                                  std::uint32_t rate) {
  std::unique_lock alone(life_);
  if (isOneInitialized.exchange(true)) return 0;
  initialized_ = true;
  queued_ = queue != 0;
  givenUp_ = 0;
  window_.emplace([this](const Message& message) { return handle(message); });
  sender_ = std::make_unique<CommandSender>(
      CommandSender::Hooks{.write = [this](auto& command) { return write(command); },
                           .succeeded =
                               [this](int unit, const auto& command) {
                                 const Byte status =
                                     statusOfReply(unit, {command.CtrlMI, command.BulkMI, command.SC[0]});
                                 return status == 'O' || (unit == kSubUnit && status == 0);
                               },
                           .unanswered = [this](int number) { tellUnanswered(number); }},
      waits);

  auto& log = CTmDataModel::GetInstance()->log;
  const std::string line(80, '=');
  log.Log(line);
  log.Log(" QelTestModule Version : %s", kEngineVersion);
  log.Log(" QelTestModule Device  : %s", model);
  log.Log(" QelTestModule Path    : %s", CTmDataModel::GetInstance()->GetAppPath().string());
  log.Log(line);
  std::string why;
  const bool started = start(model, serialNumber, port, rate, why);
  alone.unlock();  // the operator's window may ask the engine
  if (!why.empty()) tellOperator(why);
  return started;
}

// A word that names no main unit leaves the engine without one, which is no failure.
bool CQelTestModule_BL::start(const std::string& model, const std::string& serialNumber, int port, std::uint32_t rate,
                              std::string& why) {
  main_.row = unitRowOf(model);
  if (main_.row && main_.row->isChecker) main_.row = nullptr;
  checker_.row = main_.row ? unitRowOf(main_.row->checker) : nullptr;
  const auto settings = main_.row ? orElse(main_.row->settings, main_.row->word) : std::string_view();
  if (!CTmDataModel::GetInstance()->LoadFile(std::string(settings))) return false;
  transport_ = Transport::load(main_.row && main_.row->serial, why);
  if (!transport_) return false;
  for (Unit* unit : {&main_, &checker_})
    if (unit->row) prepare(*unit, serialNumber);
  for (Unit* unit : {&main_, &checker_}) {
    const Transport::Attachment where{
        std::string(unit->device), serialNumber, port, rate, window_->id(), unit->log.get()};
    if (unit->row && !transport_->attach(where, unit->handle)) return false;
  }
  return true;
}

void CQelTestModule_BL::prepare(Unit& unit, const std::string& serialNumber) {
  const UnitRow& row = *unit.row;
  unit.device = orElse(row.device, row.word);
  unit.store = &row.store->create();
  if (row.layout != 0) unit.store->setLayout(row.layout);
  unit.log = row.store->makeLog();
  const auto folders = CTmDataModel::GetInstance()->GetAppPath() / "TMLog";
  unit.log->Initialize(serialNumber, (folders / "EP" / row.word).string(), kForEver,
                       (folders / "EP_Backup" / row.word).string(), kForEver);
  if (!row.logKinds.empty())
    for (const auto& kind : split(row.logKinds, " ")) unit.log->SetLogType(serialNumber, kind, 0);
}

int CQelTestModule_BL::Finalize() {
  if (!initialized_.exchange(false)) return 0;
  sender_->close();
  const std::unique_lock alone(life_);  // all calls have left
  sender_.reset();
  bool ended = true;
  if (transport_) {
    for (const Unit* unit : {&main_, &checker_})
      if (unit->handle) transport_->detach(unit->handle);
    ended = transport_->end();
    transport_.reset();
  }
  // Only now: a command that still waits would else leave in the clear.
  if (main_.row) setEncryption(false, false);
  release(main_);
  release(checker_);
  window_.reset();
  isOneInitialized = false;
  return ended;
}

void CQelTestModule_BL::release(Unit& unit) {
  if (unit.log) unit.log->Finalize();
  unit.log.reset();
  if (unit.store) unit.row->store->release();
  unit.store = nullptr;
  unit.row = nullptr;
  unit.handle = 0;
  unit.connected = false;
  unit.unusable = 0;
  unit.failure.clear();
}

void CQelTestModule_BL::Stop(int signalStop) {
  const std::shared_lock using_(life_);
  if (sender_) sender_->stop(signalStop != 0);
}

void CQelTestModule_BL::tellOperator(const std::string& text) const {
  CTmDataModel::GetInstance()->log.Log(text);
  if (showMessage)
    showMessage(text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}
