// Plays a film or a sound in a loop, such as the film that shows where notes are stuck.
//
//   player.SetScreenHandle(this), player.SetScreenPosition(rect), player.SetNotifyWindow(window.id());
//   if (player.LoadMedia(file)) player.Play();
//   ... and for each WM_TM_MEDIA_EVENT: player.EventHandler();
//
// It needs no sound hardware. It is a library of its own, since Qt's for media takes long to load.
#pragma once

#include <QPointer>
#include <cstdint>
#include <filesystem>
#include <memory>

#include "QelTestModule/controls/base/control.h"

class QMediaPlayer;

inline constexpr std::uint32_t WM_TM_MEDIA_EVENT = 3035;

class CDShowSimplePlayer : public Notifying {
 public:
  enum State { kRunning = 0, kPaused = 1, kStopped = 2 };

  CDShowSimplePlayer();
  virtual ~CDShowSimplePlayer();

  // Both count from the next load on. Without a window only the sound is played.
  void SetScreenHandle(QWidget* owner) { owner_ = owner; }
  void SetScreenPosition(const QRect& rect) { rect_ = rect; }

  bool LoadMedia(const std::filesystem::path& file);  // the medium before is gone, unless the path is empty
  void UnloadMedia();
  bool IsMovie() const;  // whether the medium has positions to go to; a sound has too

  // False: there is no medium, or it can't be played.
  bool Play();
  bool Pause();  // only what is running
  bool Stop();   // back to the first frame
  State state() const { return state_; }

  void EventHandler();  // begins again when the medium has come to its end

 private:
  bool isPlayable() const;

  QPointer<QWidget> owner_;
  QRect rect_;
  State state_ = kStopped;
  bool atEnd_ = false;
  std::unique_ptr<QMediaPlayer> player_;  // null without a medium
  QPointer<QWidget> screen_;
};
