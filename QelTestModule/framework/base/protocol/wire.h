// One description serves every record: a record names its parts in wire order, and Wire reads, writes or counts them.
//
// A struct of bytes and little-endian numbers (Byte, Bytes, U16, U24, U32) is its own wire image and needs nothing
// more than its name. A record with lists or variants derives from Structured and has one function:
//
//   struct Sorvel_REGIST_DATA : Structured<Sorvel_REGIST_DATA> {
//     Byte length;  // of what follows
//     Bytes<2> kind;
//     std::vector<Byte> data;
//     void fields(Wire& wire) {
//       wire(length, kind);
//       wire.entries(data, std::max(length - 2, 0));
//     }
//   };
//
// After a failure, and behind a closed gate, further steps do nothing, so descriptions are straight lines. No `fields`
// loops over a count from the device: such a loop would turn without moving anything. The steps below end with the
// bytes, and take no memory for bytes that did not come.
//
// Make records with {} or (): a plain `Record record;` leaves single bytes undefined.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "QelTestModule/framework/base/codec/codec.h"
#include "platform/bytes.h"

// Moved as one block.
template <class T>
concept Fixed = std::is_trivially_copyable_v<T> && alignof(T) == 1;

// Base of every record with `fields`. Such a record may consist of bytes alone, and so may one that holds it: both
// would pass for Fixed, and be moved as one block without a look at `fields`. The copy functions prevent that, though
// they copy nothing: don't default them. Self makes each base a type of its own; two of one type would need room to
// have addresses of their own.
template <class Self>
struct Structured {
  Structured() = default;
  Structured(const Structured&) {}
  Structured& operator=(const Structured&) { return *this; }
};

// Zero bytes, empty lists.
template <class Record>
void clear(Record& record) {
  record = Record();
}

class Wire {
 public:
  static constexpr std::int64_t kToEnd = INT64_MAX;  // as a count: whole entries until the bytes end

  // The count for data whose length stands in a command's head and covers `before` other bytes. The head of a saved
  // command has no length yet: then all that is left.
  static std::int64_t savedLength(int length, int before = 0) {
    return length == 0 ? kToEnd : std::max(length - before, 0);
  }

  explicit Wire(ISerializer& to, int keyType = 0, int form = 0) : type(keyType), layout(form), to_(&to) {}
  explicit Wire(IDeSerializer& from, int keyType = 0, int form = 0)
      : type(keyType),
        layout(form),
        from_(&from),
        left_(std::int64_t{from.GetMaxSize()} - from.GetDeSerializedBytes()) {}

  int type;    // type byte of the command key
  int layout;  // form of the device's records, as its model counts them

  bool reading() const { return from_ != nullptr; }
  bool ok() const { return state_ != State::Failed; }
  std::int64_t left() const { return left_; }   // bytes still to be read
  std::size_t image() const { return image_; }  // bytes at the record's start that were moved, or are absent

  template <class... Field>
  void operator()(Field&... field) {
    (move(field), ...);
  }

  void block(void* data, std::int64_t size);  // for a size that only the running program knows

  // A count and its entries. Entries beyond `cap` are passed over and the count becomes the cap; when the bytes end
  // among them, the fields that follow decide. On writing the list decides, and the count goes out as it stands.
  template <class Count, class Entry>
  void list(Count& count, std::vector<Entry>& list, std::int64_t cap = kToEnd) {
    move(count);
    const std::int64_t announced = count;
    const bool tooMany = reading() && announced > cap;
    if (tooMany) count = static_cast<int>(cap);
    entries(list, std::min(announced, cap));
    if (tooMany) passOver<Entry>(announced - cap);
  }

  // Entries whose count stands elsewhere. A negative count fails.
  template <class Entry>
  void entries(std::vector<Entry>& list, std::int64_t count) {
    if (!reading()) return writeAll(list);
    require(count >= 0);
    if (!open()) return;
    const bool toEnd = count == kToEnd;
    if constexpr (Fixed<Entry>) {
      constexpr std::int64_t kSize = sizeof(Entry);
      const std::int64_t came = std::min(count, left_ / kSize);
      list.resize(static_cast<std::size_t>(came));
      block(list.data(), came * kSize);
      require(came == count || toEnd);
    } else {
      for (list.clear(); open() && count > 0 && (left_ > 0 || !toEnd); --count) {
        move(list.emplace_back());
        if (!ok()) list.pop_back();
      }
      if (toEnd) forgive();
    }
  }

  // `count` blocks of `size` entries each.
  template <Fixed Entry>
  void blocks(std::vector<std::vector<Entry>>& list, std::int64_t count, std::int64_t size) {
    if (!reading()) {
      for (auto& block : list) writeAll(block);
      return;
    }
    require(count >= 0 && size >= 0);
    if (!open() || size == 0) return;
    const std::int64_t came = std::min<std::int64_t>(count, left_ / std::int64_t{sizeof(Entry)} / size);
    for (std::int64_t i = 0; i < came; ++i) entries(list.emplace_back(), size);
    require(came == count || count == kToEnd);
  }

  // The first entries of an array. The others keep what they hold: zeros, when a record is read.
  template <Fixed Array>
  void first(std::int64_t count, Array& array) {
    block(array.data(), std::min<std::int64_t>(count, array.size()) * std::int64_t{sizeof array[0]});
  }

  // The end of a record that may be missing: read as far as it came, never written.
  template <class... Field>
  void ifPresent(Field&... field) {
    if (!reading() || !open()) return;
    (move(field), ...);
    forgive();
  }

  // A member that lies in the record but not on the wire. It stays as it is, and the image goes on behind it.
  template <Fixed Field>
  void absent(Field& field) {
    if (open()) extendImage(&field, sizeof field);
  }

  // These three work on reading only.
  void drop(std::int64_t size);  // bytes that no field keeps
  void gate(bool isOpen) {       // closed: the record ends here, and is good
    if (reading() && open() && !isOpen) state_ = State::Closed;
  }
  void require(bool good) {
    if (reading() && open() && !good) state_ = State::Failed;
  }

 private:
  enum class State { Open, Closed, Failed };

  bool open() const { return state_ == State::Open; }
  void forgive();  // parts that need not be there have ended early
  void extendImage(const void* data, std::size_t size);

  template <class Field>
  void move(Field& field) {
    if constexpr (Fixed<Field>) {
      block(&field, sizeof field);
    } else if constexpr (requires { field.fields(*this); }) {
      field.fields(*this);
    } else {
      for (auto& part : field) move(part);
    }
  }

  template <class Entry>
  void writeAll(std::vector<Entry>& list) {
    if constexpr (Fixed<Entry>) {
      block(list.data(), std::ssize(list) * std::int64_t{sizeof(Entry)});
    } else {
      for (Entry& entry : list) move(entry);
    }
  }

  template <class Entry>
  void passOver(std::int64_t count) {
    if (!open()) return;
    if constexpr (Fixed<Entry>) {
      drop(std::min(count * std::int64_t{sizeof(Entry)}, left_));
    } else {
      for (; open() && count > 0 && left_ > 0; --count) {
        Entry entry{};
        move(entry);
      }
      forgive();
    }
  }

  ISerializer* const to_ = nullptr;
  IDeSerializer* const from_ = nullptr;
  std::int64_t left_ = 0;
  State state_ = State::Open;
  std::size_t image_ = 0;
  const Byte* imageEnd_ = nullptr;
};

// Writers and readers of single records, for files and logs. A model derives its own from them.
struct RecordWriter {
  int layout = 0;

  template <class Record>
  int Serialize(ISerializer* to, Record* record, int type = 0) {
    if (!to || !record) return 0;
    Wire wire(*to, type, layout);
    wire(*record);
    return wire.ok();
  }
};

struct RecordReader {
  int layout = 0;

  // A missing file leaves the record as it is.
  template <class Record>
  int DeSerialize(IDeSerializer* from, Record* record, int type = 0) {
    if (!from || !record) return 0;
    Wire wire(*from, type, layout);
    if (wire.left() <= 0) return 0;
    clear(*record);
    wire(*record);
    if (wire.ok()) layout = wire.layout;
    return wire.ok();
  }
};
