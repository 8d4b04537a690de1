// What a booking, a transaction's notes and a setting cost, each against the least that the system asks for it.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/support/cash_info.h"
#include "device-control/support/shared_memory_file.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

namespace {

void require(bool done, const char* what) {
  if (done) return;
  std::fprintf(stderr, "%s failed\n", what);
  std::exit(1);
}

bool flushing(const TestRoot& root) {
  CSharedMemoryFile file(root.path());
  const auto record = file.Open("VornOPERATIONINFO", 348'607, 0);
  require(!record.empty(), "Open");
  const Descriptor other(::open((root / "page").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  const std::string page(4096, 'x');
  return ratioHolds(
      "Flush of the changed operation record, one page written", 8, 50, 4,
      [&] {
        ++record[1000];
        require(file.Flush(0) == 1, "Flush");
      },
      [&] {
        require(::pwrite(other.get(), page.data(), page.size(), 0) == 4096 && ::fdatasync(other.get()) == 0, "pwrite");
      });
}

bool inserting(const TestRoot& root) {
  const auto file = (root / "notes.mdb").string();
  const auto sql = std::filesystem::canonical("/proc/self/exe").parent_path() / "cash_info.sql";
  require(std::system(("sqlite3 " + file + " < " + sql.string() + " > /dev/null").c_str()) == 0, "sqlite3");
  CDBControl control;
  require(control.OpenDB(true, file) == 1, "OpenDB");
  const std::vector<CashInfoNote> notes(200, {"AB12345678", "/var/lib/qel/Oscavel/Exe/UKImage/0001.bmp", true, 5});
  const auto insert = [&](std::size_t count) {
    require(control.InsertCashinfo("IN", LocalTime::now(), "J1", "4711", std::span(notes).first(count)) == 1, "Insert");
  };
  return ratioHolds("200 rows inserted, one row", 4, 50, 4, [&] { insert(200); }, [&] { insert(1); });
}

bool reading(const TestRoot& root) {
  const CQelVornProperty property;
  const auto settings = root / "settings.ini";
  struct stat status{};
  return ratioHolds(
      "GetTimeout, stat of the settings", 3, 50, 2000,
      [&] { require(property.GetTimeout("ReadyCashIn") == 255'000, "GetTimeout"); },
      [&] { require(::stat(settings.c_str(), &status) == 0, "stat"); });
}

}  // namespace

int main() {
  const TestRoot root;
  const bool flushes = flushing(root), inserts = inserting(root), reads = reading(root);
  return flushes && inserts && reads ? 0 : 1;
}
