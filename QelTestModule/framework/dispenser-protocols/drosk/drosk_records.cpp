#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_records.h"

namespace {

constexpr DroskScan kScans[] = {{.dpi = 200, .width = 864, .height = 1920, .planes = 4},
                                {.dpi = 300, .width = 1296, .height = 2880, .planes = 3}};

// All zero but for its end.
std::vector<Byte> madeUpHeader(const Drosk_IMAGE_INFO& info) {
  constexpr std::size_t kSize = 0x20000;
  const struct {
    U32 count;
    U16 width, height;
    Bytes<4> unused{};
  } end{int{info.image_count_50}, info.image_width_50, info.image_height_50};
  std::vector<Byte> header(kSize);
  std::ranges::copy(bytesOf(end), header.end() - sizeof end);
  return header;
}

}  // namespace

const DroskScan* Drosk_IMAGE_INFO::scan() const {
  for (const DroskScan& scan : kScans)
    if (image_width_200 == scan.width && image_height_200 == scan.height) return &scan;
  return nullptr;
}

// Two sides of 32 bits can overflow even 64 signed ones.
std::int64_t Drosk_IMAGE_INFO::planeSize() const {
  const auto side = [](std::int64_t pixels) { return std::min(pixels, kDroskLongest + 1); };
  return side(image_width_200) * side(image_height_200);
}

void DroskPictures::move(Wire& wire, const DroskAnswer& heads, const Drosk_IMAGE_INFO& info, Planes planes) {
  if (info.image_header_size != 0)
    wire.entries(image_header, std::min<std::int64_t>(info.image_header_size, kDroskLongest));
  else if (wire.reading() && wire.ok())
    image_header = madeUpHeader(info);

  const Byte kind = heads.more[0];  // 'C': all pictures, 'N': the small one only
  if (kind == 'C' && planes == Planes::Four)
    wire.entries(image_data_200, std::min(info.planeSize() * 4, kDroskLongest));
  else if (const DroskScan* scan = info.scan(); kind == 'C' && scan)
    wire.entries(image_data_200, info.planeSize() * scan->planes);

  if (kind == 'C' || kind == 'N') wire.entries(image_data_50, std::min(info.smallSize(), kDroskLongest));
}
