#include "QelTestModule/framework/base/protocol/command_store.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "platform/text.h"

namespace {

class FixedRecord final : public StoredRecord {
 public:
  explicit FixedRecord(std::size_t count) : bytes_(count) { start = bytes_.data(); }
  void clear() override { std::ranges::fill(bytes_, Byte{0}); }
  void fields(Wire& wire) override { wire.block(bytes_.data(), std::ssize(bytes_)); }

 private:
  std::vector<Byte> bytes_;
};

}  // namespace

std::string CommandStore::Row::text(std::size_t place, std::size_t size) const {
  return printable(textOf(bytes()).substr(std::min(place, bytes().size()), size));
}

CommandStore::~CommandStore() = default;

std::unique_ptr<StoredRecord> CommandStore::fixedRecord(std::size_t size) {
  return std::make_unique<FixedRecord>(size);
}

void CommandStore::add(std::vector<Row>& rows, int group, int code, Types types, int layout,
                       std::unique_ptr<StoredRecord> record) {
  if (&rows == &commands_) {  // an answer has no bytes before one came
    CCountingSerializer counter;
    Wire wire(counter);
    record->fields(wire);
    record->size = wire.image();
  }
  rows.push_back({.group = group, .code = code, .types = types, .layout = layout, .record = std::move(record)});
}

void CommandStore::addAgain(std::vector<Row>& rows, int group, int code, Types types, int layout,
                            const std::type_info& type) {
  const auto first = std::ranges::find_if(rows, [&](const Row& row) { return *row.record->type == type; });
  if (first == rows.end()) throw std::logic_error(std::string("no earlier row for ") + type.name());
  rows.push_back({.group = group, .code = code, .types = types, .layout = layout, .record = first->record});
}

void CommandStore::commandButNot(Byte type) {
  for (int other = 0; other <= 0xFF; ++other)
    if (other != type) commands_.back().types.push_back(static_cast<Byte>(other));
}

const CommandStore::Row* CommandStore::find(const std::vector<Row>& rows, Byte group, Byte code, Byte type,
                                            int layout) {
  bool codeHasRow = false;
  for (const Row& row : rows) {
    if (row.group != kAny && row.group != group) continue;
    if (row.code == kAny ? codeHasRow : row.code != code) continue;
    const bool servesType = row.types.empty() || std::ranges::find(row.types, type) != row.types.end();
    if (servesType && (row.layout == kAny || row.layout == layout)) return &row;
    codeHasRow |= row.code != kAny;
  }
  return nullptr;
}

int CommandStore::write(const Row& row, ISerializer* to, Byte type, int layout) {
  if (!to) return 0;
  Wire wire(*to, type, layout);
  row.record->fields(wire);
  return wire.ok();
}

int CommandStore::read(const Row& row, IDeSerializer* from, Byte type, int layout) {
  if (!from) return 0;
  Wire wire(*from, type, layout);
  row.record->fields(wire);
  row.record->size = std::max(row.record->size, wire.image());
  if (wire.ok() && wire.layout != layout) layout_ = wire.layout;
  return wire.ok();
}

int CommandStore::writeCommand(ISerializer* to, Byte group, Byte code, Byte type, int layout) {
  const Row* row = find(commands_, group, code, type, layout);
  if (!row) return !refusesUnknownKeys_;
  return !row->sent || write(*row, to, type, layout);
}

int CommandStore::readCommand(IDeSerializer* from, Byte group, Byte code, Byte type, int layout) {
  const Row* row = find(commands_, group, code, type, layout);
  if (!row) return !refusesUnknownKeys_;
  if (!row->sent) return 1;
  if (from) row->record->clear();
  return read(*row, from, type, layout);
}

int CommandStore::readAnswer(IDeSerializer* from, Byte group, Byte code, Byte type, int layout) {
  const Row* row = findAnswer(group, code, type, layout);
  if (!row) return !refusesUnknownKeys_;
  if (from) makeReady(*row);
  row->record->size = 0;
  return read(*row, from, type, layout) && decoded(*row, *from);
}

int CommandStore::Parse_Send(ISerializer* to, Byte group, Byte code, Byte type) {
  return writeCommand(to, group, code, type, layout_);
}

int CommandStore::Parse_Send(IDeSerializer* from, Byte group, Byte code, Byte type) {
  return readCommand(from, group, code, type, layout_);
}

int CommandStore::Parse_Recv(IDeSerializer* from, Byte group, Byte code, Byte type) {
  return readAnswer(from, group, code, type, layout_);
}

int CommandStore::Parse_Recv(ISerializer* to, Byte group, Byte code, Byte type) {
  const Row* row = savesAnswers_ ? findAnswer(group, code, type) : nullptr;
  return !row || !row->sent || write(*row, to, type, layout_);
}

void CommandStore::forgetAnswer(Byte group, Byte code, Byte type) {
  const Row* row = findAnswer(group, code, type);
  if (!row) return;
  row->record->clear();
  row->record->size = 0;
}

void CommandStore::makeReady(const Row& answer) { answer.record->clear(); }

int CommandStore::decoded(const Row&, IDeSerializer&) { return 1; }

StoredRecord& CommandStore::recordOf(const std::type_info& type) const {
  for (const auto* rows : {&commands_, &answers_})
    for (const Row& row : *rows)
      if (*row.record->type == type) return *row.record;
  throw std::logic_error(std::string("no row for ") + type.name());
}
