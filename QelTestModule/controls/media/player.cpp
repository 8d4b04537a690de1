#include "QelTestModule/controls/media/player.h"

#include <QAudioDevice>
#include <QAudioOutput>
#include <QFileInfo>
#include <QMediaDevices>
#include <QMediaPlayer>
#include <QVideoFrame>
#include <QVideoSink>
#include <utility>

#include "QelTestModule/controls/base/look.h"

namespace {

// Where no graphics card draws for it, Qt's own video widget never frees its pixels.
class Screen : public OwnerDrawn<> {
 public:
  Screen(QWidget* owner, QMediaPlayer& player) : OwnerDrawn(owner) {
    auto* sink = new QVideoSink(this);
    connect(sink, &QVideoSink::videoFrameChanged, this, [this](const QVideoFrame& frame) {
      if (frame.isValid()) frame_ = frame;  // the last one stays while the film begins again
      update();
    });
    player.setVideoSink(sink);
  }

  void DrawItem(QPainter& painter, const QRect& rect) override {
    painter.fillRect(rect, look::kBlack);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (frame_.isValid()) painter.drawImage(rect, frame_.toImage());
  }

 private:
  QVideoFrame frame_;
};

}  // namespace

CDShowSimplePlayer::CDShowSimplePlayer() {
  // The default backend crashes where its plug-ins aren't installed.
  if (qEnvironmentVariableIsEmpty("QT_MEDIA_BACKEND")) qputenv("QT_MEDIA_BACKEND", "ffmpeg");
}

CDShowSimplePlayer::~CDShowSimplePlayer() { UnloadMedia(); }

bool CDShowSimplePlayer::LoadMedia(const std::filesystem::path& file) {
  if (file.empty()) return false;
  UnloadMedia();
  player_ = std::make_unique<QMediaPlayer>();
  // An output without a device behind it crashes the player.
  if (!QMediaDevices::audioOutputs().isEmpty()) player_->setAudioOutput(new QAudioOutput(player_.get()));
  player_->setSource(QUrl::fromLocalFile(QFileInfo(file).absoluteFilePath()));
  if (!isPlayable()) {  // later the player has forgotten its error
    UnloadMedia();
    return false;
  }

  if (owner_ && player_->hasVideo()) {
    screen_ = new Screen(owner_, *player_);
    screen_->setGeometry(rect_);
    screen_->show();
  }
  QObject::connect(player_.get(), &QMediaPlayer::mediaStatusChanged, player_.get(), [this](auto status) {
    if (status != QMediaPlayer::EndOfMedia) return;
    atEnd_ = true;
    notify({WM_TM_MEDIA_EVENT});
  });
  return true;
}

void CDShowSimplePlayer::UnloadMedia() {
  player_.reset();
  delete screen_;
  state_ = kStopped;
  atEnd_ = false;
}

bool CDShowSimplePlayer::IsMovie() const { return player_ && player_->duration() >= 0; }

bool CDShowSimplePlayer::isPlayable() const { return player_ && player_->error() == QMediaPlayer::NoError; }

bool CDShowSimplePlayer::Play() {
  if (isPlayable() && state_ != kRunning) {
    player_->play();
    state_ = kRunning;
  }
  return isPlayable();
}

bool CDShowSimplePlayer::Pause() {
  if (isPlayable() && state_ == kRunning) {
    player_->pause();
    state_ = kPaused;
  }
  return isPlayable();
}

bool CDShowSimplePlayer::Stop() {
  if (isPlayable() && state_ != kStopped) {
    // Opened anew: after seeking back from the end, the backend now and then tells of the end again at once.
    const QUrl source = player_->source();
    player_->setSource({});
    player_->setSource(source);
    if (isPlayable()) player_->pause();  // shows the first frame
    state_ = kStopped;
    atEnd_ = false;
  }
  return isPlayable();
}

void CDShowSimplePlayer::EventHandler() {
  // A medium that was paused while the message was on its way stays so.
  if (std::exchange(atEnd_, false) && state_ == kRunning && Stop()) Play();
}
