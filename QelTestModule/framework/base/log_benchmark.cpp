// What the logs cost beyond the bare writing of their text.
#include <fcntl.h>
#include <unistd.h>

#include "QelTestModule/framework/base/comm_log.h"
#include "QelTestModule/framework/base/log.h"
#include "platform/files.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

namespace {

constexpr int kLines = 500, kFrames = 50;

void append(const std::filesystem::path& file, std::string_view text) {
  const Descriptor fd(::open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT, 0640));
  if (::write(fd.get(), text.data(), text.size()) < 0) std::abort();
}

}  // namespace

int main() {
  TestRoot root;
  const std::string line = "[2026/03/14 08:15:02.123] Device Marsk: command 41 49 00 answered\r\n";
  CTmLog log(root.path());
  const bool lines = ratioAtMost(
      2.5, "log lines",
      [&] {
        for (int i = 0; i < kLines; ++i) log.Log("Device %s: command %02x %02x 00 answered", "Marsk", 0x41, 0x49);
      },
      [&] {
        for (int i = 0; i < kLines; ++i) append(root / "bare.log", line);
      });

  const std::vector<Byte> frame(14'320, 0x5A);
  CLogSaveCtrl frames;
  frames.StartUp("Marsk", (root / "frames").native(), 0xFFFFFFFF, "", 0xFFFFFFFF, 0);
  frames.SetType("Marsk", 'C', "Comm", 'C', "COM", "log", 0);
  const std::string text = "[2026/03/14 08:15:02.123] COM BULK RECEIVE 14320 bytes\r\n" + hexRows(frame);
  const bool records = ratioAtMost(
      8, "frames of 14,320 bytes",
      [&] {
        for (int i = 0; i < kFrames; ++i)
          frames.TraceLog("Marsk", "BULK", "RECEIVE", frame.data(), static_cast<int>(frame.size()), 0, 'C', "");
      },
      [&] {
        for (int i = 0; i < kFrames; ++i) append(root / "bare.log", text);
      });
  return lines && records ? 0 : 1;
}
