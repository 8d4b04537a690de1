#include "simulator/units/unit_machine.h"

#include <algorithm>

using sheet::Does;

UnitMachine::UnitMachine(const UnitSheet& sheet) : sheet_(sheet), framing_(*sheet.framing) {
  if (sheet.memory) memory_.emplace(*sheet.memory);
}

MachineAnswer UnitMachine::command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) {
  const auto reply = std::ranges::find_if(sheet_.replies, [&](const sheet::Reply& row) {
    return row.code == mi && (row.type == sheet::kAny || row.type == parameters[framing_.program]);
  });
  if (reply == sheet_.replies.end()) return {'E', "NO-CMD"};

  const std::lock_guard lock(mutex_);
  MachineAnswer answer;
  answer.data.resize(reply->size - std::min(reply->size, framing_.head + framing_.foot));
  place(reply->texts, answer.data);
  place(state_.changes[mi], answer.data);
  switch (reply->does) {
    case Does::Nothing: break;
    case Does::KeepsImageAndRestarts: answer.restarts = true; [[fallthrough]];
    case Does::KeepsImage: download(mi, parameters, body, answer); break;
    case Does::ListsDatabases: listDatabases(*sheet_.databases, state_.databases, answer.data, framing_.head); break;
    case Does::UsesModuleMemory: useModuleMemory(body, answer.data); break;
    case Does::KeepsNoteTable: state_.noteTable.assign(body.begin(), body.end()); [[fallthrough]];
    case Does::TellsNoteTable:
      answer.data.insert(answer.data.end(), state_.noteTable.begin(), state_.noteTable.end());
      break;
  }
  return answer;
}

// A text that lies outside the data is a mistake of the sheet, and throws.
void UnitMachine::place(std::span<const sheet::Placed> texts, std::vector<Byte>& data) const {
  for (const auto& [first, text] : texts)
    for (std::size_t i = 0; i < text.size(); ++i) data.at(first - framing_.head + i) = static_cast<Byte>(text[i]);
}

void UnitMachine::download(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> image,
                           MachineAnswer& answer) {
  if (sheet_.databases && sheet_.databases->deletes && parameters[framing_.program] == kDeletesDatabase) {
    const auto result = deleteDatabase(state_.databases, parameters[framing_.program + 1]);
    answer.status = result.status;
    answer.code = result.code;
  } else {
    state_.images[mi].assign(image.begin(), image.end());
  }
}

// [4] of the body is 'R' or 'W'. Both are answered with what the modules hold then.
void UnitMachine::useModuleMemory(std::span<const Byte> body, std::vector<Byte>& data) {
  if (numberAt(body, 4, 1) == 'W') memory_->write(body);
  const auto held = memory_->read(framing_.head);
  std::copy_n(held.begin(), std::min(held.size(), data.size()), data.begin());
}
