// Binds the outside FSN library, and decides which file it writes and whether it appends. Without the library, or one
// of its entries, every call gives -15; else what the library gives, 0 for success.
#pragma once

#include "device-control/recycler/serials/fsn_library.h"
#include "device-control/recycler/serials/fsn_record.h"
#include "platform/dynamic_library.h"

struct FsnTarget {
  std::filesystem::path file;
  bool appends = false;
  std::filesystem::path backup{};  // where a file that is there is copied first; empty: nowhere
};

struct FsnNaming {
  std::uint32_t bankCode;
  std::filesystem::path base;  // a folder, or a file that ends in ".fsn"; it may hold "%DATE%" and "%TIME%"
  bool keptForEver;            // then no file may grow
  bool continues;              // bank code 7: a further count of a pay-in
};
FsnTarget fsnTargetOf(const FsnNaming& naming, const LocalTime& time);

class CQelFsnWrapper {
 public:
  explicit CQelFsnWrapper(const CQelVornProperty& options);
  ~CQelFsnWrapper();

  bool isBound() const { return bound_; }

  // Field data that are missing count as zeros. After a failure the text is empty, the glyph blank.
  int GetDotMatrix(std::span<const Byte> fieldData, std::string& text) const;
  int GetDotMatrixEx(std::span<const Byte> fieldData, FsnRecord::Glyph& glyph) const;
  // `target` tells where the library was sent; without one it stays. Nothing is appended to a file that couldn't be
  // begun: it may still hold the transaction before.
  int MakeFSNFile(const LocalTime& time, std::span<const FsnRecord> records, FsnTarget& target);
  int DeleteFsnData(std::uint32_t days) const;

  // With bank code 7 all counts of one pay-in share a file.
  void SetContinuation(bool on);

 private:
  bool IsContinuation();
  template <class Call>
  int forward(std::string_view tag, Call call) const;

  const CQelVornProperty& options_;
  DynamicLibrary library_;
  decltype(::MakeFSNFile)* makeFile_;
  decltype(::GetDotMatrix)* dotMatrix_;
  decltype(::GetDotMatrixEx)* glyph_;
  decltype(::DeleteFSNData)* deleteData_;
  const bool bound_;
  bool continuation_ = false, begun_ = false;  // the pay-in is active; one of its counts has begun the file
};
