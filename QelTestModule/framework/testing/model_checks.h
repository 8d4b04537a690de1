// Checks that hold for every device model.
#pragma once

#include <ctime>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/protocol/command_store.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"

struct Sizes {
  int total = 0;
  std::string each;  // for the message of a failure
};
struct Codes {
  std::string_view codes;
  Byte type = 1;
};
// What class 'A' commands take on the wire, and how much their answers take of endless zeros.
Sizes commandSizes(CommandStore& store, std::initializer_list<Codes> keys);
Sizes answerSizes(CommandStore& store, std::initializer_list<Codes> keys);

// How many bytes of the frame the store takes for an answer; -1: it refuses it.
int taken(CommandStore& store, Byte code, Byte type, const std::vector<Byte>& frame, Byte group = 'A');

// Every command, filled at random with up to three entries in each list: written, read and written again it is the
// same, and the counting pass tells its size.
void expectCommandsComeBack(CommandStore& store);

// Frames of many sizes, each full of one value, under every key of the answers: a result and nothing else, also when
// the status tells of success. `absent` is the most bytes that a record has in memory and not on the wire.
void expectAnyFrame(CommandStore& store, std::size_t statusPlace, std::initializer_list<std::size_t> sizes,
                    std::size_t absent = 0);

// So many keys, each with a value of its own, come back from a file; a folder in the file's place is a failure.
void expectSettingsComeBack(ModelSettings& settings, std::size_t keys);

// The toolkit log's lines without their times.
std::string toolkitLog();

std::time_t localTime(int year, int month, int day, int hour, int minute, int second);
