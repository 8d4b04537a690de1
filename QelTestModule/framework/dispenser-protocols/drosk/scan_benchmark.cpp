// A scan of 864 x 1920 through the Drosk's log against encoding and writing its four planes: at most 1.5 times as long.
#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_module.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "platform/files.h"
#include "platform/picture.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

int main() {
  constexpr int kWidth = 864, kHeight = 1920;
  const TestRoot root;
  CQelDrosk_Log log;
  log.Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF);
  const Frame scan = droskScan();
  bool allWritten = true;

  const auto logging = [&] {
    log.LogRecvBulk('A', '5', nullptr, scan.data(), static_cast<int>(scan.size()));
    allWritten &= log.GetImageFile().ends_with(".jpg");
  };
  const auto encoding = [&] {
    for (std::size_t plane = 0; plane < 4; ++plane) {
      const auto picture = Picture::grey(kWidth, kHeight, std::span(scan).subspan(511 + plane * kWidth * kHeight));
      allWritten &= !replaceFile(root / std::to_string(plane), jpegOf(picture.value(), 75).value(), 0640, Flush::No);
    }
  };
  const bool holds = ratioHolds("scan of 864 x 1920", 1.5, 30, 1, logging, encoding);
  return holds && wasDone("scan of 864 x 1920", allWritten) ? 0 : 1;
}
