// What the logs cost beyond the bare writing of their text.
#include <fcntl.h>
#include <unistd.h>

#include "QelTestModule/framework/base/log.h"
#include "QelTestModule/framework/base/protocol/comm_log.h"
#include "platform/files.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

namespace {

std::uintmax_t bytesBelow(const std::filesystem::path& folder) {
  std::uintmax_t bytes = 0;
  std::error_code none;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder, none))
    if (entry.is_regular_file()) bytes += entry.file_size();
  return bytes;
}

}  // namespace

int main() {
  TestRoot root;
  const auto append = [file = root / "bare.log"](std::string_view text) {
    const Descriptor fd(::open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT, 0640));
    if (::write(fd.get(), text.data(), text.size()) < 0) std::abort();
  };

  CTmLog log(root.path());
  const bool lines = ratioHolds(
      "a log line", 2.5, 40, 500, [&] { log.Log("Device %s: command %02x %02x 00 answered", "Marsk", 0x41, 0x49); },
      [&] { append("[2026/03/14 08:15:02.123] Device Marsk: command 41 49 00 answered\r\n"); });

  const std::vector<Byte> frame(14'320, 0x5A);
  const std::string text = "[2026/03/14 08:15:02.123] COM BULK RECEIVE 14320 bytes\r\n" + hexRows(frame);
  CLogSaveCtrl frames;
  frames.StartUp("Marsk", (root / "frames").native(), 0xFFFFFFFF, "", 0xFFFFFFFF, 0);
  frames.SetType("Marsk", 'C', "Comm", 'C', "COM", "log", 0);
  const bool records = ratioHolds(
      "a frame of 14,320 bytes", 8, 40, 50,
      [&] { frames.TraceLog("Marsk", "BULK", "RECEIVE", frame.data(), static_cast<int>(frame.size()), 0, 'C', ""); },
      [&] { append(text); });
  const bool done = wasDone("log lines", bytesBelow(root / "TMLog") >= 40 * 500 * 60) &&
                    wasDone("frames", bytesBelow(root / "frames") >= 40 * 50 * 2 * frame.size());
  return lines && records && done ? 0 : 1;
}
