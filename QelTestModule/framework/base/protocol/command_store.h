// The records of a device model by command key: it writes commands, reads answers, and keeps the last of each.
//
// A store is its constructor, one row for each command:
//
//   exchange<Sorvel_SEND_READY_STOP, Sorvel_RECV_READY_STOP>('A', '0');
//   command<Sorvel_SEND_SENSOR_AUTO_DIMMING>('A', 'J');
//   answer<Sorvel_RECV_SENSOR_AUTO_DIMMING_DAVALUE>('A', 'J', {2});
//
// Rows are tried in order. A row without types serves every type byte. Once a code has a row of its own, rows without
// a code no longer apply to it. All operations give 1, or 0 when a stream or a record refused; a key without a row
// gives 1 and moves nothing.
//
// A row may serve one layout only, and a further key may lead to the record of an earlier row:
//
//   exchange<Drosk_SEND_SHADING_300_DPI, Drosk_RECV_SHADING_300_DPI>('A', 'C', {}, kDrosk300Dpi);
//   answerAgain<Plonix_CTRL_RECV_DISPENSE_COMMAND>('D');
#pragma once

#include <atomic>
#include <concepts>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <typeinfo>
#include <utility>
#include <vector>

#include "QelTestModule/framework/base/protocol/wire.h"

struct CommandKey {
  Byte CtrlMI = 0;  // class: 'A' is a command with bulk data
  Byte BulkMI = 0;  // code
  Byte SC0 = 0;     // chooses among records of a code
  Byte SC1 = 0;
};

// A record of any type, as a store keeps it. Members with the names below are found by themselves. A record whose
// `common` or `initSet` a store is to pass over has a constant `kHidesCommon` or `kHidesInitSet`.
class StoredRecord {
 public:
  virtual ~StoredRecord() = default;
  virtual void clear() = 0;
  virtual void fields(Wire& wire) = 0;

  // The record as it lies on the wire, up to its first list or variant; of an answer, as much as came.
  std::span<Byte> bytes() const { return {start, size}; }

  const std::type_info* type = nullptr;
  Byte* start = nullptr;
  std::size_t size = 0;
  void* dataHead = nullptr;
  void* common = nullptr;
  void* sensor = nullptr;
  void* initSet = nullptr;
  void* foot = nullptr;
  std::vector<Byte>* data = nullptr;  // the image of a download

  template <class Record>
  void is(Record& record) {
    type = &typeid(Record);
    start = reinterpret_cast<Byte*>(&record);
    if constexpr (requires { record.dataHead; }) dataHead = &record.dataHead;
    if constexpr (requires { record.fixed.dataHead; }) dataHead = &record.fixed.dataHead;
    if constexpr (requires { record.common; } && !requires { Record::kHidesCommon; }) common = &record.common;
    if constexpr (requires { record.outcome.common; }) common = &record.outcome.common;
    if constexpr (requires { record.sensor; }) sensor = &record.sensor;
    if constexpr (requires { record.initSet; } && !requires { Record::kHidesInitSet; }) initSet = &record.initSet;
    if constexpr (requires { record.foot; }) foot = &record.foot;
    if constexpr (requires { requires std::same_as<decltype(record.data), std::vector<Byte>>; }) data = &record.data;
  }
};

class CommandStore {
 public:
  struct Row {
    int group;  // class character of the key; kAny: all
    int code;
    std::vector<Byte> types;  // none: all
    int layout;               // kAny: all
    std::shared_ptr<StoredRecord> record;
    bool sent = true;  // false: never written

    std::span<Byte> bytes() const { return record->bytes(); }
    int at(std::size_t place) const { return static_cast<int>(numberAt(bytes(), place, 1)); }  // 0 behind the end
    std::string text(std::size_t place, std::size_t size) const;  // printable, and as far as it came
  };

  virtual ~CommandStore();

  int Parse_Send(ISerializer* to, Byte group, Byte code, Byte type);
  int Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type);  // a saved command
  int Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type);
  int Parse_Recv(ISerializer* to, Byte group, Byte code, Byte type);  // writes nothing, unless the model saves answers
  virtual void forgetAnswer(Byte group, Byte code, Byte type);        // as if none had come yet

  // The first record of this type. A type without a row is a mistake of the caller: std::logic_error.
  template <class Record>
  Record& get() const {
    return *reinterpret_cast<Record*>(recordOf(typeid(Record)).start);
  }
  const std::vector<Row>& commands() const { return commands_; }
  const std::vector<Row>& answers() const { return answers_; }
  const Row* findCommand(Byte group, Byte code, Byte type) const { return find(commands_, group, code, type, layout_); }
  const Row* findAnswer(Byte group, Byte code, Byte type) const { return find(answers_, group, code, type, layout_); }
  const Row* findAnswer(Byte group, Byte code, Byte type, int layout) const {
    return find(answers_, group, code, type, layout);
  }

  int layout() const { return layout_; }
  void setLayout(int layout) { layout_ = layout; }  // where the name of the unit tells it, and no answer

 protected:
  static constexpr int kAny = -1;
  using Types = std::initializer_list<Byte>;

  template <class Send, class Recv>
  void exchange(int group, int code = kAny, Types types = {}, int layout = kAny) {
    command<Send>(group, code, types, layout);
    answer<Recv>(group, code, types, layout);
  }
  template <class Send>
  Send& command(int group, int code = kAny, Types types = {}, int layout = kAny) {
    return add<Send>(commands_, group, code, types, layout);
  }
  template <class Recv>
  Recv& answer(int group, int code = kAny, Types types = {}, int layout = kAny) {
    return add<Recv>(answers_, group, code, types, layout);
  }
  // One more key for the first record of this type.
  template <class Send>
  void commandAgain(int group, int code = kAny, Types types = {}, int layout = kAny) {
    addAgain(commands_, group, code, types, layout, typeid(Send));
  }
  template <class Recv>
  void answerAgain(int group, int code = kAny, Types types = {}, int layout = kAny) {
    addAgain(answers_, group, code, types, layout, typeid(Recv));
  }
  // A part of the record of a class 'A' command or answer: what lies at a place of it, or a member that the record has
  // found by its name, as &StoredRecord::foot. Null when the key has no record, or the record no such member.
  template <class Part, class Where = std::size_t>
  Part* inCommand(const CommandKey& key, Where where = {}) const {
    return key.CtrlMI == 'A' ? partOf<Part>(findCommand(key.CtrlMI, key.BulkMI, key.SC0), where) : nullptr;
  }
  template <class Part, class Where = std::size_t>
  Part* inAnswer(const CommandKey& key, Where where = {}) const {
    return key.CtrlMI == 'A' ? partOf<Part>(findAnswer(key.CtrlMI, key.BulkMI, key.SC0), where) : nullptr;
  }
  // Of a row that was looked for; null without one.
  template <class Part>
  static Part* partOf(const Row* row, std::size_t place = 0) {
    return row ? reinterpret_cast<Part*>(row->record->start + place) : nullptr;
  }
  template <class Part>
  static Part* partOf(const Row* row, void* StoredRecord::* member) {
    return row ? static_cast<Part*>(*row->record.*member) : nullptr;
  }

  // The command row just made serves every type byte but this one.
  void commandButNot(Byte type);
  // A request that exists but is never written.
  template <class Send>
  Send& unsent(int group) {
    Send& made = command<Send>(group);
    commands_.back().sent = false;
    return made;
  }
  // An answer that is never written, in a store that saves its others.
  template <class Recv>
  void unsaved(int group, int code = kAny, Types types = {}) {
    answer<Recv>(group, code, types);
    answers_.back().sent = false;
  }

  // Parse_Send and Parse_Recv in a layout that holds for this call only.
  int writeCommand(ISerializer* to, Byte group, Byte code, Byte type, int layout);
  int readCommand(IDeSerializer* from, Byte group, Byte code, Byte type, int layout);
  int readAnswer(IDeSerializer* from, Byte group, Byte code, Byte type, int layout);

  // Clears the record of an answer that is about to be read. A model may first keep what the record holds, or leave it
  // there for the new answer to add to.
  virtual void makeReady(const Row& answer);
  // After an answer was read whole; `rest` stands behind it. The result is that of Parse_Recv.
  virtual int decoded(const Row& answer, IDeSerializer& rest);

  // Form of the device's records, for reading and writing; a whole answer may change it while another thread writes.
  std::atomic<int> layout_ = 0;
  bool savesAnswers_ = false;
  bool refusesUnknownKeys_ = false;  // a key without a row gives 0

 private:
  template <class Record>
  class ListRecord final : public StoredRecord {
   public:
    ListRecord() { is(record_); }
    void clear() override { ::clear(record_); }
    void fields(Wire& wire) override { wire(record_); }

   private:
    Record record_{};
  };

  template <class Record>
  Record& add(std::vector<Row>& rows, int group, int code, Types types, int layout) {
    std::unique_ptr<StoredRecord> record;
    if constexpr (Fixed<Record>) {
      record = fixedRecord(sizeof(Record));
      record->is(*reinterpret_cast<Record*>(record->start));
    } else {
      record.reset(new ListRecord<Record>);
    }
    auto& made = *reinterpret_cast<Record*>(record->start);
    add(rows, group, code, types, layout, std::move(record));
    return made;
  }
  // All records without lists share their code: to the store they are bytes.
  static std::unique_ptr<StoredRecord> fixedRecord(std::size_t size);
  void add(std::vector<Row>& rows, int group, int code, Types types, int layout, std::unique_ptr<StoredRecord> record);
  static void addAgain(std::vector<Row>& rows, int group, int code, Types types, int layout,
                       const std::type_info& type);
  static const Row* find(const std::vector<Row>& rows, Byte group, Byte code, Byte type, int layout);
  int read(const Row& row, IDeSerializer* from, Byte type, int layout);
  static int write(const Row& row, ISerializer* to, Byte type, int layout);
  StoredRecord& recordOf(const std::type_info& type) const;

  std::vector<Row> commands_, answers_;
};
