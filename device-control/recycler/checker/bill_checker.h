// The bill checker as a device of its own: versions, logs, pictures, databases and its restart. Any thread may call.
//
// Its link knows no device error: a refusal arrives as an answer without a payload. No failure here sets a status flag.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "device-control/recycler/data/host.h"
#include "device-control/recycler/data/versions.h"
#include "device-control/recycler/link/device_link.h"

enum class ImageKind : Byte { Summary = 1, Note = 3, SerialBlock = 4, SecondNote = 8, UvNote = 0x13 };

// The picture that a model keeps of each note.
ImageKind noteImageKind(const CheckerModel& checker);

// What follows the first packet of an answer: a log, a block of serial numbers, or a note.
class Payload {
 public:
  static constexpr int kWidth = 396, kHeight = 224;  // of a plane
  static constexpr std::size_t kPlaneSize = kWidth * kHeight;

  Payload(std::vector<Byte> data, std::size_t begin) : data_(std::move(data)), begin_(std::min(begin, data_.size())) {}
  std::span<const Byte> bytes() const { return std::span(data_).subspan(begin_); }

  // Of a note. Both are empty when the answer is too short for them.
  std::span<const Byte> file() const;  // as a picture file or a signature holds it
  std::vector<Byte> sides() const;     // two grey planes, one after the other

 private:
  std::vector<Byte> data_;
  std::size_t begin_;
};

class BillChecker {
 public:
  static constexpr int kLastPosition = 255;  // a command has one byte for it
  struct Loaders {
    std::string boot, preLoader;
  };

  BillChecker(Host& host, CQelDevCommWrapper& link);
  bool isFitted() const { return isFitted_; }

  // Each gives 0 or an XFS code.
  int readVersion();
  int setUsbReset();               // as the settings have it
  int deleteDatabase(int number);  // from 1
  int reboot();
  int GetTibrantSerialNo(std::string& serialNumber);

  Loaders loaders() const;  // as the version told them last

  // Nothing: the exchange failed, and the trace says so. Positions count from 1 within the last command that moved
  // notes.
  enum class Use { Picture, Signature };
  std::optional<Payload> readLog(Byte kind);
  std::optional<int> countImages(Use use = Use::Picture, Byte position = 0);  // at most kLastPosition
  std::optional<Payload> readImage(ImageKind kind, int position, Use use = Use::Picture);
  // Other notes are about to pass: pictures that are still on their way may be of those, and are dropped.
  void disownImages() { ++disowned_; }

  static DEV_CMD commandOf(char mi, Byte first, Byte second, std::span<const Byte> data);

 private:
  struct Row;
  std::optional<std::vector<Byte>> send(const Row& row, Byte first = 0, Byte second = 0, std::string_view fields = "");
  std::optional<std::vector<Byte>> exchange(const Row& row, Byte first, Byte second, std::string_view fields);

  Host& host_;
  CQelDevCommWrapper& link_;
  const bool isFitted_;
  std::atomic<unsigned> disowned_ = 0;

  std::mutex turn_;          // held for an exchange
  bool owesAnswer_ = false;  // the last one has failed

  mutable std::mutex mutex_;  // guards what follows
  Loaders loaders_;
  std::optional<bool> tellsSerialNumber_;  // nothing: its version hasn't been read
};
