// Single records of a Gorvix or a Cobrin in files that the client names: measurements and the commands that ask for
// them. A file holds the record as it goes on the wire. For the answers to sensor checks ('e') it holds their gathered
// result.
#pragma once

#include <filesystem>

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/validation-protocols/checker_records.h"

enum class RecordSide { Command, Answer };

// True also for a key that has no such record; then no file is touched. No folder is made and nothing is logged. A
// missing file leaves the record alone.
bool saveBinaryFile(CommandStore& store, VerifyResult& result, RecordSide side, const CommandKey& key,
                    const std::filesystem::path& file);
bool loadBinaryFile(CommandStore& store, VerifyResult& result, RecordSide side, const CommandKey& key,
                    const std::filesystem::path& file);

// Gives them to a store. Direction 0 is the command, any other its answer; the last byte of the key is not used.
template <class Store>
class WithBinaryFiles : public Store {
 public:
  int SaveBinaryData(const std::filesystem::path& file, Byte direction, Byte CtrlMI, Byte BulkMI, Byte) {
    return saveBinaryFile(*this, this->verifyResult(), sideOf(direction), {CtrlMI, BulkMI}, file);
  }
  int LoadBinaryData(const std::filesystem::path& file, Byte direction, Byte CtrlMI, Byte BulkMI, Byte) {
    return loadBinaryFile(*this, this->verifyResult(), sideOf(direction), {CtrlMI, BulkMI}, file);
  }

 private:
  static RecordSide sideOf(Byte direction) { return direction == 0 ? RecordSide::Command : RecordSide::Answer; }
};
