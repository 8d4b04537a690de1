// How scripts and the window alike come to a unit.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "QelTestModule/engine/test_module.h"
#include "platform/message_window.h"

enum class SendMode { Direct, Queued };

// Ends what the engine did before. From then on `client` gets its messages, and none of them is about the unit before.
bool InitializeEngine(CQelTestModule_BL& engine, const std::string& unit, SendMode mode, const MessageWindow& client);

std::optional<UnitNumber> unitOfBoard(std::string_view board);  // in capital letters; nothing: there is no such board
