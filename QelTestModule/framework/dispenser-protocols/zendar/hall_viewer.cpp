#include "QelTestModule/framework/dispenser-protocols/zendar/hall_viewer.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <thread>

#include "QelTestModule/framework/base/protocol/upload.h"
#include "platform/local_socket.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

// Signed numbers. Row 0 has the number of rows in both channels; the last two rows have the channels' parameters.
struct ViewerRow {
  std::array<U32, 2> channels;
  std::array<U32, 6> parameters;
  Bytes<6> error;
  Bytes<14> unused;
};
static_assert(sizeof(ViewerRow) == 52);

std::vector<ViewerRow> tableOf(const Zendar_RECV_DISPENSE_LOG_HALL& answer) {
  const std::size_t samples = answer.samples.size();
  std::vector<ViewerRow> rows(samples + 1);
  rows[0].channels.fill(rows.size());
  rows[0].error = answer.fixed.head.error;
  for (const std::size_t channel : {0, 1}) {
    const Zendar_HALL_SENSOR_HEADER& header = answer.channels[channel];
    auto& parameters = rows[samples - 1 + channel].parameters;
    for (std::size_t i = 0; i < parameters.size(); ++i) parameters[i] = int{header[i]};
    for (std::size_t i = 0; i < samples; ++i)
      rows[i + 1].channels[channel] =
          std::int64_t{answer.samples[i].reading(channel) - header.offset()} * header.gain() / 1000;
  }
  return rows;
}

// Shared memory that lives as long as somebody holds it. Each holder has a shared lock on it, so a block that can be
// locked alone is nobody's.
class SharedBlock {
 public:
  // `content` goes into a new block only.
  explicit SharedBlock(std::span<const Byte> content) {
    constexpr int kTries = 4;  // another process may make or remove the block between two steps
    for (int i = 0; i < kTries && !block_; ++i) {
      Descriptor block(::shm_open(kName, O_RDWR | O_CREAT | O_EXCL, 0600));
      const bool made = static_cast<bool>(block);
      if (!made) block = Descriptor(::shm_open(kName, O_RDONLY, 0));
      if (!block || (!made && removeIfNobodys(block)) || !lock(block, LOCK_SH)) continue;
      block_ = std::move(block);
      ready_ = !made || writeWhole(block_.get(), textOf(content));
    }
  }
  ~SharedBlock() {
    if (block_) removeIfNobodys(block_);
  }

  explicit operator bool() const { return ready_; }

 private:
  static constexpr char kName[] = "/RE4DOZ_MEMSHARE";

  // False also for a block that has lost its name meanwhile.
  static bool lock(const Descriptor& block, int how) {
    struct stat state;
    return ::flock(block.get(), how | LOCK_NB) == 0 && ::fstat(block.get(), &state) == 0 && state.st_nlink > 0;
  }
  static bool removeIfNobodys(const Descriptor& block) {
    if (!lock(block, LOCK_EX)) return false;
    ::shm_unlink(kName);
    return true;
  }

  Descriptor block_;
  bool ready_ = false;
};

// In its own folder, and as the child of a process that ends at once: it outlives the toolkit, which never waits for
// it.
bool startApart(const fs::path& program) {
  if (::access(program.c_str(), X_OK) != 0) return false;
  const fs::path folder = program.parent_path();
  const pid_t between = ::fork();
  if (between == 0) {
    if (::fork() == 0 && ::setsid() >= 0 && ::chdir(folder.c_str()) == 0)
      ::execl(program.c_str(), program.c_str(), static_cast<char*>(nullptr));
    ::_exit(0);
  }
  while (between > 0 && ::waitpid(between, nullptr, 0) < 0 && errno == EINTR) continue;
  return between > 0;
}

LocalSocket reach(const HallViewer& viewer) {
  const auto connect = [] { return LocalSocket::connect(installationRoot() / "Tolmira"); };
  LocalSocket socket = connect();
  std::error_code unknown;
  if (socket || !startApart(fs::read_symlink("/proc/self/exe", unknown).parent_path() / viewer.program)) return socket;
  for (const auto end = std::chrono::steady_clock::now() + viewer.startLimit;
       !socket && std::chrono::steady_clock::now() < end; socket = connect())
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  return socket;
}

}  // namespace

bool HallViewer::show(const Zendar_RECV_DISPENSE_LOG_HALL& answer) const {
  if (answer.samples.empty()) return false;
  const auto rows = tableOf(answer);
  const SharedBlock block(bytesOf(rows));
  if (!block) return false;
  const LocalSocket viewer = reach(*this);
  Byte confirmation[1];
  return viewer && viewer.write(bytesOf(formatted("10 %d\n", rows.size()))) && viewer.read(confirmation, answerLimit);
}
