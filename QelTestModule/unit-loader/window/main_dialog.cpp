#include "QelTestModule/unit-loader/window/main_dialog.h"

#include <QCloseEvent>
#include <QPainter>
#include <QScreen>
#include <QTimer>
#include <utility>

#include "QelTestModule/controls/base/look.h"

namespace {

constexpr char kToolVersion[] = "V01.00.00.10";
constexpr QColor kConnected(0, 255, 0), kNotConnected(255, 0, 0);

// An arrow down into a tray.
QIcon toolIcon() {
  QPixmap picture(128, 128);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(look::kCaption);
  painter.drawRoundedRect(picture.rect(), 24, 24);
  painter.setPen(QPen(look::kWhite, 11, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawLine(64, 26, 64, 76);
  painter.drawPolyline(QPolygon({{43, 56}, {64, 77}, {85, 56}}));
  painter.drawPolyline(QPolygon({{28, 82}, {28, 101}, {100, 101}, {100, 82}}));
  painter.end();
  return picture;
}

}  // namespace

CQelTestModuleDlg::CQelTestModuleDlg(std::vector<std::string> models, const ArgumentWaits& argumentWaits)
    : session_(std::move(models), hooks(), argumentWaits) {
  setWindowTitle(QString(kToolName) + ' ' + kToolVersion);
  setWindowIcon(toolIcon());
  setMinimumSize(640, 400);
  resize(QSize(906, 600).boundedTo(screen()->availableSize()));  // nobody could drag it without a window manager

  units_.setHighlightHeaders(true);
  units_.setRowCount(static_cast<int>(session_.units().size()));
  for (int row = 0; const std::string& unit : session_.units()) units_.setText({1, ++row}, shown(unit));
  for (const UnitNumber unit : {kMainUnit, kSubUnit}) {
    units_.setCellFont({unit + 1, TSpread::kAll}, look::font(look::kUsualHeight, look::kBold));
    units_.setAlignment({unit + 1, TSpread::kAll}, Qt::AlignHCenter);
  }
  units_.onClick = [this](int, int row) { session_.chooseUnit(row); };

  tabs_.addTab(&downloadPage_, "DB/EP Download");
  tabs_.addTab(&databasePage_, "DB Delete");
  tabs_.addTab(&modulePage_, "EEPROM Write");
  arguments_.setParent(this), argTest_.setParent(this);  // behind the pages

  arguments_.setPlaceholderText("-U:UNIT -C:COMMAND -S:SUBCOMMAND -V:VALUE");
  connect(&argTest_, &QPushButton::clicked, this, &CQelTestModuleDlg::askForArgTest);
  showState();
}

UnitSession::Hooks CQelTestModuleDlg::hooks() {
  return {.changed = [this] { showState(); },
          .tell = [this](const auto& caption, const auto& text) { boxes_.add(shown(caption), shown(text)); },
          .after = [this](auto time, auto call) { QTimer::singleShot(time, Qt::PreciseTimer, this, std::move(call)); }};
}

void CQelTestModuleDlg::askForArgTest() {
  const std::string line = arguments_.text().toStdString();
  if (const auto question = session_.argTestQuestion(line))
    boxes_.add(kToolName, shown(*question), [this, line] { session_.runArgTest(line); });
}

void CQelTestModuleDlg::showState() {
  const bool idle = !session_.isBusy();
  units_.setEnabled(idle);
  arguments_.setEnabled(idle);
  argTest_.setEnabled(idle);
  showUnits();
  downloadPage_.showState();
  databasePage_.showState();
  modulePage_.showState();
}

void CQelTestModuleDlg::showUnits() {
  for (int row = 1; row <= units_.rowCount(); ++row)
    for (const UnitNumber unit : {kMainUnit, kSubUnit}) {
      const bool chosen = row == session_.chosenRow(), connected = session_.isConnected(unit);
      const Cells cell{unit + 1, row};
      units_.setText(cell, !chosen ? "" : connected ? "O" : "X");
      units_.setColors(cell, !chosen ? look::kWhite : connected ? kConnected : kNotConnected, look::kWhite);
    }
}

void CQelTestModuleDlg::resizeEvent(QResizeEvent*) {
  units_.setGeometry(10, 10, 180, height() - 20);
  tabs_.setGeometry(200, 10, width() - 210, height() - 55);
  arguments_.setGeometry(200, height() - 35, width() - 300, 25);
  argTest_.setGeometry(width() - 90, height() - 35, 80, 25);
}

void CQelTestModuleDlg::keyPressEvent(QKeyEvent* event) {
  if (event->key() == Qt::Key_Escape)
    close();
  else
    QWidget::keyPressEvent(event);
}

void CQelTestModuleDlg::closeEvent(QCloseEvent* event) { event->setAccepted(!session_.isBusy()); }
