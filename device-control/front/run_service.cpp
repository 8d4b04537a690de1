#include "device-control/front/run_service.h"

#include <csignal>
#include <cstdio>

#include "device-control/front/device.h"
#include "device-control/support/vorn_trace.h"
#include "platform/settings.h"

namespace {

int fail(const std::string& why) {
  TraceError("QelVorn", "%s", why);
  std::fprintf(stderr, "%s\n", why.c_str());
  return 1;
}

// The defaults in their place could clear counts that the site wants to keep.
std::string whyNoSettings() {
  const auto& file = Settings::ofInstallation().file();
  std::error_code why;
  const auto settings = IniFile::load(file, &why);
  if (why == std::errc::no_such_file_or_directory) return "";
  if (why) return file.string() + " can't be read: " + why.message();
  // An editor has saved it in an odd encoding, or a power cut has left it full of zeros.
  const bool isDamaged = settings.sections().empty() && !settings.strayLines().empty();
  return isDamaged ? file.string() + " can't be read: it has text, but no [section]" : "";
}

// Taken from all threads at once, so that one can wait for them.
class EndSignals {
 public:
  EndSignals() {
    ::sigemptyset(&signals_);
    ::sigaddset(&signals_, SIGTERM);
    ::sigaddset(&signals_, SIGINT);
    ::pthread_sigmask(SIG_BLOCK, &signals_, nullptr);
  }
  void wait() const {
    int signal = 0;
    ::sigwait(&signals_, &signal);
  }

 private:
  sigset_t signals_;
};

}  // namespace

int runService(const std::string& commandLine, const MakeRecycler& makeRecycler) try {
  constexpr std::string_view kService = "SERVICE:";
  const auto place = commandLine.find(kService);
  if (place == commandLine.npos) {
    std::fputs("This program cannot be executed in command console\n", stderr);
    return 0;
  }
  const EndSignals signals;  // before the first thread
  GetTraceViewer();
  if (const auto why = whyNoSettings(); !why.empty()) return fail(why);
  ServiceHost programs(commandLine.substr(place + kService.size()));
  std::string why;
  if (!programs.claimName(why)) return fail(why);  // options and recycler write into the settings
  ExtraValues extraValues;
  Host host{CQelVornProperty::GetInstance(), extraValues};
  auto recycler = makeRecycler(host);
  TraceAlways("QelVorn", "## Load Marsk ##");
  CQelVornDev device(programs, host, std::move(recycler));
  if (!programs.start(device, why)) return fail(why);
  signals.wait();
  programs.stop();
  return 0;
} catch (const std::exception& error) {
  return fail(std::string("The service can't run: ") + error.what());
}
