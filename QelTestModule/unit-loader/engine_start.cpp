#include "QelTestModule/unit-loader/engine_start.h"

bool InitializeEngine(CQelTestModule_BL& engine, const std::string& unit, SendMode mode, const MessageWindow& client) {
  constexpr int kPort = 1, kRate = 9600;
  engine.Finalize();
  engine.SetNotifyWnd(client.id());
  return engine.Initialize(unit, "0000000000", mode == SendMode::Queued, kPort, kRate) != 0;
}

std::optional<UnitNumber> unitOfBoard(std::string_view board) {
  if (board == "BC") return kSubUnit;
  if (board == "MAIN" || board == "RBU" || board == "CSM" || board == "CST") return kMainUnit;
  return std::nullopt;
}
