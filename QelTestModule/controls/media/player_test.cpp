#include "QelTestModule/controls/media/player.h"

#include <gtest/gtest.h>

#include <QVideoFrame>
#include <QVideoSink>

#include "QelTestModule/controls/testing/samples.h"
#include "QelTestModule/controls/testing/window_test.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

class Player : public testing::Test {
 protected:
  Player() {
    player.SetScreenHandle(&owner);
    player.SetScreenPosition({10, 10, 64, 64});
    player.SetNotifyWindow(events.id());
    owner.resize(100, 100);
    owner.show();
  }
  bool load(const char* name, const std::string& bytes) {
    replaceFile(root / name, bytes, 0600, Flush::No);
    return player.LoadMedia(root / name);
  }
  bool comesToItsEnd() {
    return eventually([&] {
      const auto messages = events.take();
      return !messages.empty() && messages.front().number == 3035;
    });
  }

  const TestRoot root;
  Mailbox events;
  QWidget owner;
  CDShowSimplePlayer player;
};

TEST_F(Player, PlaysAFilmInALoop) {
  ASSERT_TRUE(load("film.y4m", samples::film()));
  EXPECT_TRUE(player.IsMovie());
  const auto* sink = owner.findChild<QVideoSink*>();
  ASSERT_TRUE(sink);
  int frames = 0;
  QObject context;
  QObject::connect(sink, &QVideoSink::videoFrameChanged, &context,
                   [&](const QVideoFrame& frame) { frames += frame.isValid(); });
  ASSERT_TRUE(player.Play());
  for (int round = 0; round < 2; ++round) {
    ASSERT_TRUE(comesToItsEnd());
    EXPECT_GT(std::exchange(frames, 0), 0);
    const QImage shown = pictureOf(owner);
    const QColor colour = shown.pixelColor(40, 40);
    EXPECT_GT(colour.blue(), colour.red());
    EXPECT_EQ(areaOf(shown, colour), QRect(10, 10, 64, 64));
    player.EventHandler();
    EXPECT_EQ(player.state(), CDShowSimplePlayer::kRunning);
  }
}

TEST_F(Player, PausesOnlyWhatRuns) {
  using enum CDShowSimplePlayer::State;
  using Self = CDShowSimplePlayer;
  ASSERT_TRUE(load("film.y4m", samples::film()));
  for (const auto& [operation, state] : {std::pair(&Self::Pause, kStopped),
                                         {&Self::Play, kRunning},
                                         {&Self::Pause, kPaused},
                                         {&Self::Play, kRunning},
                                         {&Self::Stop, kStopped},
                                         {&Self::Play, kRunning}}) {
    EXPECT_TRUE((player.*operation)());
    EXPECT_EQ(player.state(), state);
  }
  EXPECT_FALSE(player.LoadMedia({}));
  ASSERT_TRUE(comesToItsEnd());
  player.Stop();
  player.EventHandler();
  EXPECT_EQ(player.state(), kStopped);
}

TEST_F(Player, RefusesRubbishAndTakesASoundWithoutHardware) {
  ASSERT_TRUE(load("film.y4m", samples::film()));
  EXPECT_FALSE(load("rubbish.avi", std::string(5000, 'x')));
  EXPECT_FALSE(player.Play() || player.IsMovie() || owner.findChild<QWidget*>());
  EXPECT_FALSE(player.LoadMedia(root / "missing.avi"));
  EXPECT_TRUE(load("silence.wav", samples::sound()));
  EXPECT_TRUE(player.Play());
  EXPECT_TRUE(player.Stop());
}

}  // namespace
