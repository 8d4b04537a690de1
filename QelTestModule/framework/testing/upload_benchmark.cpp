// A picture of 1 MB through the log of a bill checker against writing its bytes to a file: at most twice as long.
#include <fcntl.h>

#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "platform/files.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"

int main() {
  constexpr std::size_t kHead = 512, kPicture = 1 << 20;
  const TestRoot root;
  CQelFerow_Log log;
  log.Initialize("SN1", (root / "log").native(), 0xFFFFFFFF, "", 0xFFFFFFFF);
  std::vector<Byte> frame(kHead + kPicture, 0x5A);
  putNumber(frame, 22, 4, kPicture);
  putNumber(frame, 26, 4, 0);
  const Byte subCodes[3] = {3};
  int note = 0, file = 0;  // each picture has a file of its own

  const auto logging = [&] {
    frame[2] = static_cast<Byte>(note++);
    log.LogRecvBulk('A', 'F', subCodes, frame.data(), static_cast<int>(frame.size()));
  };
  const auto writing = [&] {
    const Descriptor opened(::open((root / std::to_string(file++)).c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0640));
    writeWhole(opened.get(), textOf(frame).substr(kHead));
  };
  const bool holds = ratioHolds("picture of 1 MB", 2, 100, 1, logging, writing);
  int pictures = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root.path()))
    pictures += entry.path().extension() == ".gbc" && entry.file_size() == kPicture;
  return holds && wasDone("picture of 1 MB", pictures == note) ? 0 : 1;
}
