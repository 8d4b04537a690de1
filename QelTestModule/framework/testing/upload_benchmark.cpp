// A picture of 1 MB through the log of a bill checker against writing its bytes to a file: at most twice as long.
#include <fcntl.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

constexpr std::size_t kHead = 512, kPicture = 1 << 20;
constexpr double kLimit = 2;

template <class Work>
double milliseconds(Work work) {
  const auto begin = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - begin).count();
}

}  // namespace

int main() {
  const TestRoot root;
  CQelFerow_Log log;
  log.Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF);
  std::vector<Byte> frame(kHead + kPicture, 0x5A);
  putNumber(frame, 22, 4, kPicture);
  putNumber(frame, 26, 4, 0);
  const Byte subCodes[3] = {3};
  const auto picture = textOf(frame).substr(kHead);

  double logged = 1e9, written = 1e9;  // the best of several rounds, taken in turn
  for (int round = 0; round < 100; ++round) {
    frame[2] = static_cast<Byte>(round);  // the note's number: each picture has a file of its own
    const auto file = root / std::to_string(round);
    logged = std::min(logged, milliseconds([&] {
                        log.LogRecvBulk('A', 'F', subCodes, frame.data(), static_cast<int>(frame.size()));
                      }));
    written = std::min(written, milliseconds([&] {
                         const Descriptor opened(::open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0640));
                         writeWhole(opened.get(), picture);
                       }));
  }
  std::printf("picture of 1 MB: through the log %.2f ms, written %.2f ms, ratio %.2f (at most %.0f)\n", logged, written,
              logged / written, kLimit);
  return logged / written <= kLimit ? 0 : 1;
}
