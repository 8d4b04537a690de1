#include "QelTestModule/unit-loader/window/tab_pages.h"

#include <QFile>
#include <QFileDialog>
#include <QKeyEvent>
#include <algorithm>
#include <utility>

#include "QelTestModule/controls/base/look.h"

namespace {

constexpr int kMargin = 3;  // within the frame of the tabs
constexpr int kGap = 10, kButtonWidth = 100, kButtonHeight = 25;

enum FileColumn { kBox = 1, kBoard, kType, kUnitVersion, kFileVersion, kFileName, kResult };

}  // namespace

TabPage::TabPage(UnitSession& session, int versionHeight, const std::vector<ToolGrid::Column>& columns, int filling)
    : session_(session), grid_(this, columns, filling), versionHeight_(versionHeight) {
  version_.setTextFormat(Qt::PlainText);
  version_.setWordWrap(true);
  version_.setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  bar_.setTextVisible(false);
  QPalette colours = bar_.palette();
  colours.setColor(QPalette::Base, look::kBackground);  // in white an empty bar looks like a box to type in
  bar_.setPalette(colours);
}

QPushButton& TabPage::addButton(const char* label, std::function<void()> click) {
  auto* button = buttons_.emplace_back(new QPushButton(label, this));
  // The Tab key visits children in the order in which they came. `setTabOrder` does nothing as long as the page lies in
  // no window: the order is a ring, in which the grid follows the last button anyway.
  grid_.setParent(nullptr), grid_.setParent(this);
  connect(button, &QPushButton::clicked, this, [this, click = std::move(click)] {
    grid_.commitEdit();
    setFocus();  // a button that is disabled would hand it on, out of the page, where Escape closes the window
    click();
  });
  return *button;
}

void TabPage::showState() {
  const bool busy = session_.isBusy();
  bar_.setRange(0, busy ? 0 : 1);  // it runs while it has no end
  if (busy) grid_.cancelInput();
  grid_.setEnabled(!busy);
  showPage();
  layOut();
  grid_.fitColumns();
}

void TabPage::layOut() {
  QRect room = rect().adjusted(kMargin, kMargin, -kMargin, -kMargin);  // what is not given away yet
  const int textHeight = versionHeight_ == 0 ? 0 : std::max(versionHeight_, version_.heightForWidth(room.width()));
  version_.setGeometry(room.x(), room.y(), room.width(), textHeight);
  if (textHeight != 0) room.setTop(room.top() + textHeight + kGap);

  const int barWidth = room.width() - static_cast<int>(buttons_.size()) * (kGap + kButtonWidth);
  bar_.setGeometry(room.x(), room.y(), barWidth, kButtonHeight);
  for (int left = room.x() + barWidth; QPushButton * button : buttons_) {
    button->setGeometry(left + kGap, room.y(), kButtonWidth, kButtonHeight);
    left += kGap + kButtonWidth;
  }
  room.setTop(room.top() + kButtonHeight + kGap);
  grid_.setGeometry(room);
}

// Who gives up a cell with one Escape too many must not lose the window.
void TabPage::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Escape) QWidget::keyPressEvent(event);
}

CDownloadBinDlg::CDownloadBinDlg(UnitSession& session)
    : TabPage(session, 60,
              {{"", 4, true},
               {"B/D Type", 9},
               {"EP Type", 10},
               {"Unit Ver.", 11},
               {"File Ver.", 11},
               {"File Name", 18},
               {"Result", 9}},
              kFileName),
      load_(addButton("Load", [this] { chooseFiles(); })),
      delete_(addButton("Delete", [this] { session_.removeFiles(); })),
      download_(addButton("Download", [this] { session_.download(); })) {
  grid_.onClick = [this](int column, int row) {
    if (column == kBox) session_.toggleFile(row);
  };
  grid_.onChoice = [this](int column, int row) {
    const std::string choice = grid_.text(column, row).toStdString();
    column == kBoard ? session_.chooseBoard(row, choice) : session_.chooseType(row, choice);
  };
}

void CDownloadBinDlg::chooseFiles() {
  auto* dialog = new QFileDialog(this, "Load", folder_);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setOptions(QFileDialog::DontUseNativeDialog | QFileDialog::ReadOnly);
  dialog->setFileMode(QFileDialog::ExistingFiles);
  dialog->setViewMode(QFileDialog::List);  // the other one cuts a usual name in its middle
  dialog->setNameFilter(shown(session_.files().choices().fileFilter));
  connect(dialog, &QFileDialog::filesSelected, this, [this, dialog](const QStringList& files) {
    folder_ = dialog->directory().path();
    std::vector<std::string> paths;
    for (const QString& file : files) paths.push_back(QFile::encodeName(file).toStdString());
    session_.load(paths);
  });
  dialog->open();
}

void CDownloadBinDlg::showPage() {
  const DownloadList& files = session_.files();
  version_.setText(shown(files.versionText).remove('\r'));
  load_.setEnabled(session_.canLoad());
  delete_.setEnabled(session_.canUseFiles());
  download_.setEnabled(session_.canUseFiles());

  showBoxes(files);
  grid_.setCellType({kBoard, TSpread::kAll}, dropDown(files.choices().boardNames()));
  grid_.setAlignment({kResult, TSpread::kAll}, Qt::AlignHCenter);
  for (int row = 0; const ListedFile& file : files.rows()) {
    const auto types = files.choices().typesOf(file.board);
    grid_.setCellType({kType, ++row}, types.empty() ? CellType() : dropDown(types));
    grid_.setText({kBoard, row}, shown(file.board));
    grid_.setText({kType, row}, shown(file.type));
    grid_.setText({kUnitVersion, row}, shown(file.unitVersion));
    grid_.setText({kFileVersion, row}, shown(file.fileVersion));
    grid_.setText({kFileName, row}, shown(file.name));
    grid_.setText({kResult, row}, shown(file.result));
  }
}

CDownloadDBDlg::CDownloadDBDlg(UnitSession& session)
    : TabPage(session, 22, {{"", 6, true}, {"", 35}, {"", 23}, {"", 15}}, 4),
      delete_(addButton("Delete", [this] { session_.deleteDatabases(); })) {
  grid_.onClick = [this](int column, int row) {
    if (column == kBox) session_.toggleDatabase(row);
  };
}

void CDownloadDBDlg::showPage() {
  const DatabaseList& databases = session_.databases();
  version_.setText(shown(databases.versionText));
  delete_.setEnabled(session_.canDeleteDatabases());

  showBoxes(databases);
  grid_.showColumn(kBox, databases.hasBoxes());
  const auto showRow = [this](int row, const auto& texts) {
    for (int column = kBox; const auto& text : texts) grid_.setText({++column, row}, shown(text));
  };
  showRow(0, databases.titles());
  for (int row = 0; const ListedDatabase& database : databases.rows()) showRow(++row, database.texts);
}

CEEPROMWriteDlg::CEEPROMWriteDlg(UnitSession& session)
    : TabPage(session, 0,
              {{"Module", 8, true},
               {"Country", 18, true},
               {"Serial No.", 12, true},
               {"Mecha Version", 15, true},
               {"Produce date", 15, true},
               {"Exchange date", 15, true}},
              ModuleTable::kLastColumn),
      write_(addButton("Write", [this] { session_.writeModules(); })) {
  grid_.setAlignment({1, 0, ModuleTable::kLastColumn, 0}, Qt::AlignLeft);
  grid_.onClick = [this](int column, int row) {
    if (row == 0) grid_.commitEdit();  // a click on the header leaves the focus where it is
    session_.toggleModule(column, row);
  };
  grid_.onChoice = grid_.onEdit = [this](int column, int row) {
    session_.editModule(column, row, grid_.text(column, row).toStdString());
  };
}

void CEEPROMWriteDlg::showPage() {
  const ModuleTable& modules = session_.modules();
  write_.setEnabled(session_.canWriteModules());

  grid_.setRowCount(modules.rowCount());
  grid_.setCellType({kEepromCountry, TSpread::kAll}, dropDown(modules.countries));
  for (int column = 1; column <= ModuleTable::kLastColumn; ++column)
    grid_.setChecked({column, 0}, modules.isSelected(column));
  for (int row = 1; row <= modules.rowCount(); ++row) {
    grid_.setCellType({kBox, row}, CellType::checkBox(shown(modules.nameOf(row))));
    grid_.setChecked({kBox, row}, modules.isChecked(row));
    grid_.setCellType({kEepromSerial, row, ModuleTable::kLastColumn, row}, CellType::edit());
    for (int column = kEepromCountry; column <= ModuleTable::kLastColumn; ++column) {
      grid_.setText({column, row}, shown(modules.text(column, row)));
      grid_.setLocked({column, row}, !session_.canEditModule(column, row));
    }
  }
}
