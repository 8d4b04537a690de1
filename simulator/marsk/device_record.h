// The record that a host configures the simulated recycler with, as it came, and what the machine obeys of it.
#pragma once

#include <vector>

#include "simulator/marsk/notes.h"

namespace marsk {

class DeviceRecord {
 public:
  explicit DeviceRecord(int codesInList) : codes_(codesInList), bytes_(codesInList == 40 ? 896 : 2480) {}

  int codesInList() const { return codes_; }
  const std::vector<Byte>& bytes() const { return bytes_; }
  void set(std::span<const Byte> record);

  // Which codes go into a cassette; list 5 is the reject unit's.
  std::vector<NoteCode> noteList(int unit) const;
  void setNoteList(int unit, const std::vector<NoteCode>& codes);
  std::span<const Byte> noteListBytes(int unit) const;

  bool takesIn(int cassette) const { return use(cassette, 1); }
  bool givesOut(int cassette) const { return use(cassette, 2); }
  bool isLocked(int cassette) const { return inhibited(cassette) & 2; }  // it gives nothing out, whatever its mode
  int rejectUnit() const;  // or the cassette that the host has named in its place
  int retractUnit() const { return bytes_[9] ? rejectUnit() : kRetractUnit; }  // [9] it has none
  // Counterfeit and suspect notes: whether a count keeps such a note, and where it goes then.
  bool keeps(const Note& doubted) const { return bytes_[1] & (doubted.level == kCounterfeitNote ? 0x1 : 0x2); }
  int unitForDoubted(const Note& doubted) const;
  bool checksRegister() const { return bytes_[modes() + 53] == 1; }  // of serial numbers
  int maximum(int unit) const;
  int minimum(int cassette) const { return static_cast<int>(numberAt(bytes_, 18 + 4 * place(cassette), 2)); }
  void setUse(int cassette, Byte mode) { bytes_[modes() + place(cassette)] = mode; }  // 1 takes in, 2 gives out

 private:
  static std::size_t place(int unit) { return static_cast<std::size_t>(unit); }
  std::size_t listSize() const { return 1 + 3 * place(codes_); }
  std::size_t modes() const { return 61 + 6 * listSize(); }
  unsigned inhibited(int cassette) const { return numberAt(bytes_, 7, 2) >> 2 * place(cassette) & 3; }
  bool use(int cassette, unsigned bit) const;

  int codes_;
  std::vector<Byte> bytes_;
};

}  // namespace marsk
