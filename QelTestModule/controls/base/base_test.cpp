#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QDialog>
#include <numeric>
#include <thread>

#include "QelTestModule/controls/testing/window_test.h"

namespace {

TEST(ToolApplication, MessagesArriveInOrderInsideADialogThatAMessageOpened) {
  constexpr std::uint32_t kOpen = 1, kCount = 2;
  std::vector<std::uint64_t> sent(500), arrived;
  std::iota(sent.begin(), sent.end(), 0);
  QDialog dialog;
  bool closed = false;
  const MessageWindow window([&](const Message& message) {
    if (message.number == kOpen) {
      const std::jthread sender([&, id = static_cast<int>(message.first)] {
        for (const auto each : sent) MessageWindow::post(id, {kCount, each});
      });
      closed = dialog.exec() == QDialog::Accepted;
    } else {
      arrived.push_back(message.first);
      if (arrived.size() == sent.size()) dialog.accept();
    }
    return 0;
  });
  MessageWindow::post(window.id(), {kOpen, static_cast<std::uint64_t>(window.id())});
  ASSERT_TRUE(eventually([&] { return closed; }));
  EXPECT_EQ(arrived, sent);
}

}  // namespace
