#include "QelTestModule/engine/test_module.h"

#include <cstdio>
#include <mutex>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"

namespace {

constexpr std::uint32_t kForEver = 0xFFFFFFFF;  // log files stay
constexpr int kRememberDevice = 4;              // option of the transport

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
  if (!of || of->handle == 0 || !usb_) return {};
  const std::lock_guard lock(textMutex_);
  std::string why = of->failure;
  if (why.empty()) usb_.failure(of->handle, &why);
  return why;
}

int CQelTestModule_BL::Initialize(const std::string& model, const std::string& serialNumber, int queue, int,
                                  std::uint32_t) {
  std::unique_lock alone(life_);
  if (initialized_) return 0;
  initialized_ = true;
  queued_ = queue != 0;
  window_.emplace([this](const Message& message) { return handle(message); });
  sender_ = std::make_unique<CommandSender>(
      CommandSender::Hooks{.write = [this](auto& command) { return write(command); },
                           .succeeded =
                               [this](int unit, const auto& command) {
                                 const Byte status =
                                     statusOfReply(unit, {command.CtrlMI, command.BulkMI, command.SC[0]});
                                 return status == 'O' || (unit == kSubUnit && status == 0);
                               },
                           .unanswered = [this] { MessageWindow::post(client_, {WM_TM_COMM_STATE, 0, 1}); }},
      waits);

  auto& log = CTmDataModel::GetInstance()->log;
  const std::string line(80, '=');
  log.Log(line);
  log.Log(" QelTestModule Version : %s", kEngineVersion);
  log.Log(" QelTestModule Device  : %s", model);
  log.Log(" QelTestModule Path    : %s", CTmDataModel::GetInstance()->GetAppPath().string());
  log.Log(line);
  const bool started = start(model, serialNumber);
  const auto why = std::exchange(startFailure_, {});
  alone.unlock();
  if (!why.empty()) tellOperator(why);
  return started;
}

// A word that names no main unit leaves the engine without one, which is no failure.
bool CQelTestModule_BL::start(const std::string& model, const std::string& serialNumber) {
  main_.row = unitRowOf(model);
  if (main_.row && main_.row->isChecker) main_.row = nullptr;
  checker_.row = main_.row ? unitRowOf(main_.row->checker) : nullptr;
  const auto settings = main_.row ? orElse(main_.row->settings, main_.row->word) : std::string_view();
  if (!CTmDataModel::GetInstance()->LoadFile(std::string(settings)) || !loadTransport(main_.row)) return false;
  for (Unit* unit : {&main_, &checker_})
    if (unit->row && !prepare(*unit, serialNumber)) return false;
  for (Unit* unit : {&main_, &checker_})
    if (unit->row && !attach(*unit, serialNumber)) return false;
  return true;
}

bool CQelTestModule_BL::loadTransport(const UnitRow* main) {
  if (main && main->serial) {
    const DynamicLibrary serial("QelSerial");
    if (!serial) return refuseStart("Unable to load QELSERIAL.DLL: " + serial.why());
    return true;
  }
  std::string why;
  if (!usb_.load(why)) return refuseStart("Unable to load QELUSB.DLL: " + why);
  return usb_.init() == 0;
}

bool CQelTestModule_BL::prepare(Unit& unit, const std::string& serialNumber) {
  const UnitRow& row = *unit.row;
  if (!row.store) return refuseStart(formatted("The engine has no records for the model %s", row.word));
  unit.device = orElse(row.device, row.word);
  unit.store = &row.store->create();
  if (row.layout != 0) unit.store->setLayout(row.layout);
  unit.log = row.store->makeLog();
  const auto folders = CTmDataModel::GetInstance()->GetAppPath() / "TMLog";
  unit.log->Initialize(serialNumber, (folders / "EP" / row.word).string(), kForEver,
                       (folders / "EP_Backup" / row.word).string(), kForEver);
  if (!row.logKinds.empty())
    for (const auto& kind : split(row.logKinds, " ")) unit.log->SetLogType(serialNumber, kind, 0);
  return true;
}

bool CQelTestModule_BL::attach(Unit& unit, const std::string& serialNumber) {
  const std::string device(unit.device);
  return usb_.attach(&unit.handle, device.c_str(), serialNumber.c_str(), window_->id(), unit.log.get()) == 0 &&
         usb_.setOption(unit.handle, kRememberDevice, 0) == 0;
}

int CQelTestModule_BL::Finalize() {
  if (!initialized_.exchange(false)) return 0;
  sender_->close();
  const std::unique_lock alone(life_);  // all calls have left
  if (main_.row) setEncryption(false, false);
  sender_.reset();
  bool ended = true;
  if (usb_) {
    for (const Unit* unit : {&main_, &checker_})
      if (unit->handle) usb_.detach(unit->handle);
    ended = usb_.final() == 0;
    usb_.unload();
  }
  release(main_);
  release(checker_);
  window_.reset();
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

bool CQelTestModule_BL::refuseStart(std::string why) {
  startFailure_ = std::move(why);
  return false;
}

void CQelTestModule_BL::tellOperator(const std::string& text) const {
  CTmDataModel::GetInstance()->log.Log(text);
  if (showMessage)
    showMessage(text);
  else
    std::fprintf(stderr, "%s\n", text.c_str());
}
