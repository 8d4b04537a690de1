// controls-gallery [FOLDER]: shows every control of the toolkit in each of its states, with made-up data. With a folder
// it saves one PNG for each page and dialog there, and ends.
#include <QApplication>
#include <QBuffer>
#include <QMouseEvent>
#include <QTemporaryDir>
#include <cmath>
#include <cstdio>

#include "QelTestModule/controls/base/application.h"
#include "QelTestModule/controls/base/sizing.h"
#include "QelTestModule/controls/base/window_functions.h"
#include "QelTestModule/controls/dialogs/scrolling.h"
#include "QelTestModule/controls/dialogs/skin.h"
#include "QelTestModule/controls/dialogs/status_window.h"
#include "QelTestModule/controls/dialogs/tool_dialogs.h"
#include "QelTestModule/controls/grid/spread.h"
#include "QelTestModule/controls/media/player.h"
#include "QelTestModule/controls/testing/samples.h"
#include "QelTestModule/controls/widgets/buttons.h"
#include "QelTestModule/controls/widgets/clock.h"
#include "QelTestModule/controls/widgets/edits.h"
#include "QelTestModule/controls/widgets/graphs.h"
#include "QelTestModule/controls/widgets/lamp.h"
#include "QelTestModule/controls/widgets/picture.h"
#include "QelTestModule/controls/widgets/progress.h"
#include "QelTestModule/controls/widgets/statics.h"
#include "QelTestModule/controls/widgets/tabs.h"
#include "QelTestModule/framework/base/data_model.h"

namespace {

namespace fs = std::filesystem;

constexpr int kExitNotSaved = 1;
constexpr int kExitNoDisplay = 2;

constexpr int kGap = 12;
constexpr int kColumn = 147;  // a page has six
constexpr int columns(int count) { return count * (kColumn + kGap) - kGap; }
constexpr StaticStyle kCentred{Qt::AlignCenter};

enum OwnResource { kMask = 1, kTile, kPhoto };

// Lays controls out in rows, each below a heading.
class Page : public QWidget {
 public:
  void heading(const QString& text) {
    next_ = {kGap, bottom_ + kGap};
    add<CTmMainStatic>({columns(6), 16}, text);
    newRow(4);
  }
  void newRow(int gap = kGap / 2) { next_ = {kGap, bottom_ + gap}; }

  template <class Control, class... Arguments>
  Control& add(const QSize& size, const Arguments&... arguments) {
    return place(new Control(this, arguments...), size);
  }
  template <class Control>
  Control& place(Control* control, const QSize& size) {
    control->setGeometry(reserve(size));
    return *control;
  }
  QRect reserve(const QSize& size) {
    const QRect rect(next_, size);
    next_.rx() += size.width() + kGap;
    bottom_ = std::max(bottom_, look::bottomOf(rect));
    return rect;
  }

 private:
  QPoint next_;
  int bottom_ = 0;
};

QImage painted(const QSize& size, const std::function<void(QPainter&, const QRect&)>& paint) {
  QImage image(size, QImage::Format_RGB32);
  image.fill(look::kWhite);
  QPainter painter(&image);
  paint(painter, image.rect());
  return image;
}

// The files and resources that the pages show.
void makeSamples(const fs::path& folder) {
  const auto write = [&](const char* name, const std::string& bytes) {
    replaceFile(folder / name, bytes, 0600, Flush::No);
  };
  write("film.y4m", samples::film());
  write("sensors.dump", samples::sensorDump([](int place) {
          const bool magnetic = place < 8640;
          const int length = magnetic ? 800 : 2000, channel = (place - 640) / length, time = (place - 640) % length / 2;
          const double wave = std::sin(time / (9.0 + channel % 5)) * std::exp(-std::pow((time - 220) / 110.0, 2));
          if (place < 28'640) return static_cast<int>(magnetic ? 123 + 30 * wave : 480 + 330 * wave);
          return static_cast<int>(250 + channel % 3 * 230 + 150 * std::sin(time / 70.0 + channel));
        }));
  write("note.gbc", samples::noteImage(110, 52, [](int x, int y) {
          if (x < 3 || y < 3 || x >= 107 || y >= 49) return 235;
          return std::hypot(x - 80, y - 26) < 16 ? 215
                                                 : static_cast<int>(150 + 35 * std::sin(x / 2.0 + std::sin(y / 4.0)));
        }));
  write("skin.ini",
        "[BACK_IMAGE]\nMain=skin.png\n[LABELs]\n"
        "1=Title,Gulim,T,F,20,255,255,255,0,0,0,20,16,380,28,L,Deposit module,F,\n"
        "2=Name,Gulim,F,F,14,0,0,0,0,0,0,20,80,180,20,L,Notes counted,T,Since the last reset\n"
        "3=Count,Gulim,T,F,14,2,63,152,0,0,0,220,80,180,20,R,0,F,\n"
        "4=Hint,Gulim,F,T,12,100,108,120,0,0,0,20,130,380,18,M,지폐를 넣어 주세요,F,\n");
  painted({420, 170}, [](QPainter& painter, const QRect& rect) {
    painter.fillRect(0, 0, rect.width(), 56, look::kCaption);
    painter.fillRect(20, 106, rect.width() - 40, 1, look::kLine);
  }).save(QString::fromStdString(folder / "skin.png"));

  resources::addBitmap(kMask, painted({kColumn, 32}, [](QPainter& painter, const QRect& rect) {
                         painter.setBrush(look::kBlack);
                         painter.drawRoundedRect(rect.adjusted(0, 0, -1, -1), 16, 16);
                       }));
  resources::addBitmap(kTile, painted({8, 8}, [](QPainter& painter, const QRect&) {
                         for (const int corner : {0, 4}) painter.fillRect(corner, corner, 4, 4, look::kPopupBackground);
                       }));
  QBuffer photo;
  painted({kColumn, 80}, [](QPainter& painter, const QRect& rect) {
    resources::bitmap(resources::kErrorLamp).draw(painter, rect);
    painter.setPen(look::kWhite);
    painter.drawText(rect, Qt::AlignCenter, "Hot surface");
  }).save(&photo, "PNG");
  resources::addImage(kPhoto, photo.data());
}

void fillTexts(Page& page) {
  constexpr QSize kBox(kColumn, 44), kLine(kColumn, 18);
  const auto box = [&](const QString& text, const StaticStyle& style = kCentred) -> CxStatic& {
    auto& made = page.add<CxStatic>(kBox, text, style);
    made.SetBkColor(look::kWhite);
    return made;
  };
  const QColor light = look::mixed(look::kWhite, look::kBlue, 45);
  page.heading("CxStatic");
  box("Solid");
  box("Gradient across").SetBkColor(look::kWhite, light, CxStatic::kHorizontalGradient);
  box("Gradient down").SetBkColor(look::kWhite, light, CxStatic::kVerticalGradient);
  for (const auto type : {CxStatic::kRaised, CxStatic::kSunken}) {
    CxStatic& solid = box(type == CxStatic::kRaised ? "3D raised" : "3D sunken");
    solid.SetFont("Gulim", 22, look::kNormal), solid.SetFont3D(true, type), solid.SetTextColor(look::kCaption);
  }
  box("On a bitmap").SetBitmap(kTile, CxStatic::kSizeOfControl);
  page.newRow();
  box("A phrase breaks at its last blank that fits", {});
  box("Two lines,\r\nat the right", {Qt::AlignRight | Qt::AlignVCenter});
  box("An ellipsis ends the last line in sight when the text goes on and on, far beyond the end of its control",
      {.ellipsis = Qt::ElideRight});
  box("<b>Plain</b> R&D", {.alignment = Qt::AlignCenter, .noPrefix = true});
  box("Has a tool tip").SetTooltipText("<b>Plain</b> here too");
  box("Drag me with the right button").SetMoveable(true);

  page.heading("The fixed looks");
  page.add<CTmStatic>(kLine, "CTmStatic 지폐");
  page.add<CTmValueStatic>(kLine, "CTmValueStatic");
  page.add<CTmMainStatic>(kLine, "CTmMainStatic");
  page.add<CTmSubStatic>(kLine, "CTmSubStatic");
  page.add<CTmSubStatic>(kLine, "CTmSubStatic, greyed").SetEnable(false);
  page.add<CTmSensorStatic>(kLine, "CTmSensorStatic");

  page.heading("CTmOkNgStatic, CTmPassCountCtrl, CStaticLink");
  page.add<CTmOkNgStatic>({kColumn, 71});
  page.add<CTmOkNgStatic>({kColumn, 71}).SetNg();
  for (const bool good : {true, false}) {
    auto& count = page.add<CTmPassCountCtrl>({kColumn, 71});
    count.SetTitle(good ? "Passed" : "Rejected"), count.SetValue(good ? "1,248" : "3");
    if (!good) count.SetValueColor(look::kRed);
  }
  page.add<CStaticLink>({kColumn, 71}, "The temporary folder", QString(fs::temp_directory_path().c_str()),
                        Qt::AlignCenter);
  page.add<CStaticLink>({kColumn, 71}, "A dead link", QString(), Qt::AlignCenter).SetNoLink(true);

  page.heading("CColorGroupBox, CHexEdit, CxTraceEdit");
  auto& group = page.add<CColorGroupBox>({columns(2), 230}, "Command");
  (new CTmStatic(&group, "Bytes to send"))->setGeometry(kGap, 32, 200, 16);
  auto* bytes = new CHexEdit(&group);
  bytes->setGeometry(kGap, 50, columns(2) - 2 * kGap, 22);
  bytes->setText("c041001b2c");
  auto& trace = page.add<CxTraceEdit>({columns(4), 230});
  trace.AddDebugLine("08:15:02.123  SEND  C0 41 00 1B 2C");
  trace.AddDebugLine("08:15:02.141  RECV  4F 00 00 00 00    정상 100%");
  trace.SetBold(true), trace.SetTextColor(look::kRed);
  trace.AddDebugLine("08:15:09.500  ERROR 5US3123");
}

template <class Button>
void addStates(Page& page, const QString& name, int height) {
  const QSize size(kColumn, height);
  page.add<Button>(size, name);
  page.add<Button>(size, "Pressed").setDown(true);
  page.add<Button>(size, "Disabled").setEnabled(false);
}

void fillButtons(Page& page) {
  constexpr QSize kButton(kColumn, 32);
  const auto skinned = [&](const QString& text, int drawMode, CxSkinBT::Kind kind = CxSkinBT::kPushButton,
                           int mask = 0) -> CxSkinBT& {
    auto& button = page.add<CxSkinBT>(kButton, text, kind);
    button.SetSkin(resources::kCmdButton, resources::kCmdButtonDown, resources::kMainButton, 0, 0, mask, drawMode);
    button.SetTextColor(look::kWhite);
    return button;
  };
  page.heading("CxSkinBT: push button, check boxes, radio buttons");
  skinned("Push", CxSkinBT::kStretched).SetToolTipText("Blue under the mouse");
  skinned("Unchecked", CxSkinBT::kStretched, CxSkinBT::kCheckBox);
  skinned("Checked", CxSkinBT::kStretched, CxSkinBT::kCheckBox).SetCheck(true);
  for (const QString unit : {"RC1", "RC2", "RC3"})
    page.add<CTmMainButton>(kButton, unit, CxSkinBT::kRadioButton).SetCheck(unit == "RC2");

  page.heading("CxSkinBT: draw modes, mask, border, several lines");
  skinned("Own size", CxSkinBT::kOwnSize);
  skinned("Stretched", CxSkinBT::kStretched);
  page.add<CxSkinBT>(kButton, "Tiled").SetSkin(kTile, kTile, 0, 0, 0, 0, CxSkinBT::kTiled, true, 3);
  skinned("Masked", CxSkinBT::kStretched, CxSkinBT::kPushButton, kMask);
  page.add<CxSkinBT>(kButton, "Only a border").SetSkin(0, 0, 0, 0, 0, 0, CxSkinBT::kStretched, true);
  skinned("Count the notes of all cassettes again", CxSkinBT::kStretched).SetMultiLine(true);

  page.heading("The fixed looks");
  addStates<CTmCmdButton>(page, "CTmCmdButton", 32);
  addStates<CTmMainButton>(page, "CTmMainButton", 32);
  page.newRow();
  addStates<CTmSubButton>(page, "CTmSubButton", 19);
  page.heading("CTmGradButton, CTmButton");
  addStates<CTmGradButton>(page, "CTmGradButton", 22);
  addStates<CTmButton>(page, "CTmButton", 22);
  page.heading("CTmSliderCtrl");
  for (const bool enabled : {true, false}) {
    auto& slider = page.add<CTmSliderCtrl>({columns(3), 22});
    slider.setValue(60), slider.setEnabled(enabled);
  }
}

void fillState(Page& page, CTmStatusWindow& status) {
  page.heading("CTmUsbStatus");
  for (const int language : {0, 1}) {
    for (const char state : {'-', '+', 'O', 'B', 'N', 'F'}) {
      auto& lamp = page.add<CTmUsbStatus>({kColumn, 60});
      lamp.SetType(CTmUsbStatus::kLarge, language), lamp.SetOnLine(state != '-');
      if (state != '+') lamp.SetErrorCode(state, "5US3123");
    }
    page.newRow();
  }
  page.heading("CTmTimeCtrl, CTmStatusWindow");
  page.add<CTmTimeCtrl>({kColumn, 36}).Start();
  auto& stopwatch = page.add<CTmTimeCtrl>({kColumn, 36});
  stopwatch.SetType(CTmTimeCtrl::kStopwatch), stopwatch.SetBackColor(look::kBlack);
  stopwatch.SetForeColor(look::kYellow), stopwatch.Start();
  page.add<CTmTimeCtrl>({kColumn, 36}, TimeSource{[] { return LocalTime{0, 0, 0, 23, 45, 16}; }}).DisplayTime();
  page.add<CTmTimeCtrl>({kColumn, 36}, TimeSource{[] { return LocalTime{0, 0, 0, 7, 8, 9}; }}).DisplayTime();
  status.setWindowTitle("Please wait  잠시 기다려 주세요");
  QObject::connect(&page.add<CTmMainButton>({columns(2), 36}, "Status window for two seconds"), &QPushButton::clicked,
                   &status, [&] { status.Create(&page), QTimer::singleShot(2000, &status, &QWidget::hide); });

  page.heading("CTextProgressCtrl");
  for (const auto alignment : {CTextProgressCtrl::kStart, CTextProgressCtrl::kCentre}) {
    auto& bar = page.add<CTextProgressCtrl>({columns(2), 22});
    bar.SetWindowText("Download "), bar.AlignText(alignment),
        bar.SetPos(alignment == CTextProgressCtrl::kStart ? 80 : 50);
  }
  auto& marquee = page.add<CTextProgressCtrl>({columns(2), 22});
  marquee.SetWindowText("Restarting"), marquee.SetMarquee(true, 30), marquee.SetPos(25);
  page.newRow();
  for (const int level : {100, 75, 50, 10}) {
    auto& bar = page.add<CTextProgressCtrl>({(kColumn - kGap) / 2, 110}, Qt::Vertical);
    bar.SetWindowText("Cassette "), bar.SetPos(level);
    bar.SetBarColor(level > 20 ? look::kGreen : look::kRed), bar.SetBarBkColor(look::kWhite);
  }

  page.heading("CTmDipSwitchCtrl");
  for (const int count : {8, 8, 4, 0}) {
    auto& switches = page.add<CTmDipSwitchCtrl>({count == 8 ? columns(2) : kColumn, 72});
    switches.Create(count, &page);
    switches.SetData(std::vector{1, 0, 0, 1, 1, 0, 1, 0});
    switches.SetEnable(switches.x() != kGap + columns(2) + kGap);
  }
}

void fillPictures(Page& page, const fs::path& folder, CDShowSimplePlayer& player) {
  page.heading("CBcImageStatic: left, top, right, bottom, whole, at a location");
  for (int dock = CBcImageStatic::kLeft; dock <= CBcImageStatic::kAtLocation; ++dock) {
    auto& note = page.add<CBcImageStatic>({kColumn, 80});
    note.LoadImageW(folder / "note.gbc", 0), note.SetDock(dock), note.SetLocation({18, 14});
  }
  page.heading("Thickness, magnetism, ultraviolet");
  constexpr QSize kGraph(columns(2), 290);
  page.add<CBcImageGraphDDCtrl>(kGraph).SetGraphData(folder / "sensors.dump");
  auto& magnetism = page.add<CBcImageGraphMRCtrl>(kGraph);
  magnetism.SetGraphData(folder / "sensors.dump"), magnetism.SetSensibility(2);
  auto& ultraviolet = page.add<CBcImageGraphUVCtrl>(kGraph);
  ultraviolet.SetGraphData(folder / "sensors.dump", 0), ultraviolet.ShowMouseTrack(true);
  page.setEnabled(true);  // a page out of sight takes no mouse
  QMouseEvent hover(QEvent::MouseMove, QPointF(50, 52), QPointF(), Qt::NoButton, {}, {});
  QApplication::sendEvent(&ultraviolet, &hover);

  page.heading("CBcImageStatic without an image, CPictureCtrl, CDShowSimplePlayer");
  page.add<CBcImageStatic>({kColumn, 80});
  page.add<CPictureCtrl>({kColumn, 80}, kPhoto);
  player.SetScreenHandle(&page), player.SetScreenPosition(page.reserve({kColumn, 80}));
  if (player.LoadMedia(folder / "film.y4m")) player.Play();
}

void fillGrid(CTmSpread& grid) {
  const QStringList rows[] = {{"0", "B/D Type", "Unit Ver.", "File Name", "Result"},
                              {"1", "MAIN", "V01.11.12", "Marsk_MAIN_EPAP_V010203.bin", "OK"},
                              {"1", "RBU", "V02.00.04", "Marsk_RBU_EPAP_V020100.bin", "5US3123"},
                              {"0", "", "", "A file that names no board.bin", ""},
                              {"0", "BC", "V03.01.00", "Greyed and locked", ""}};
  grid.setColumnCount(5), grid.setRowCount(std::size(rows) - 1);
  for (int row = 0; row <= grid.rowCount(); ++row) {
    grid.setCellType({1, row}, CellType::checkBox(row == 0 ? "All" : "RC" + QString::number(row)));
    for (int column = 1; column <= 5; ++column) grid.setText({column, row}, rows[row][column - 1]);
  }
  grid.setAlignment({1, 0}, Qt::AlignLeft), grid.setAlignment({5, TSpread::kAll}, Qt::AlignHCenter);
  grid.setCellType({2, TSpread::kAll}, CellType::dropDown({"MAIN", "RBU", "BC"}));
  grid.setCellType({3, TSpread::kAll}, CellType::edit());
  grid.setColors({5, 1}, look::kGreen, look::kWhite), grid.setColors({5, 2}, look::kRed, look::kWhite);
  grid.SetEnable(TSpread::kAll, 4, false), grid.setLocked({TSpread::kAll, 4}, true);
  for (int column = 1; column <= 5; ++column) grid.SetMaxTextColWidth(column, 11);
  grid.SetMaxTextRowsHeight(0), grid.SetLastColWidth();
  grid.onClick = [&grid](int column, int row) {
    if (column == 1 && !grid.isLocked(1, row)) grid.setChecked({1, row}, !grid.isChecked(1, row));
  };
}

// A panel whose controls follow its size.
class SizedPanel : public QWidget {
 public:
  SizedPanel() {
    resize(300, 100);
    sizing_.SetParentWnd(this);
    const auto add = [this](const QString& text, const QRect& rect, unsigned flags) {
      auto* child = new CxStatic(this, text, kCentred);
      child->SetBkColor(look::kWhite), child->setGeometry(rect);
      sizing_.AddChildWnd(child, flags);
    };
    add("Keeps its width", {8, 10, 120, 80}, CTmSizing::kKeepWidth);
    add("In proportion", {100, 10, 92, 80}, 0);
    add("Keeps its height", {200, 10, 92, 24}, CTmSizing::kKeepHeight);
    sizing_.SetEnable(true);
  }

 protected:
  void resizeEvent(QResizeEvent*) override { sizing_.Sizing(width(), height()); }

 private:
  CTmSizing sizing_;
};

void fillTables(Page& page) {
  page.heading("CTmSpread");
  fillGrid(page.add<CTmSpread>({columns(6), 140}));

  page.heading("CTmTabCtrl, with CTmSizing on its first page");
  auto& tabs = page.add<CTmTabCtrl>({columns(6), 160});
  tabs.AddTab(new SizedPanel, "Sizing");
  for (const QString name : {"Hidden", "Greyed", "Can be closed", "R&D"})
    tabs.AddTab(new CTmStatic(nullptr, "The page of the tab " + name, {.alignment = Qt::AlignCenter, .noPrefix = true}),
                name);
  tabs.ShowTab(1, false), tabs.EnableTab(2, false), tabs.ShowClose(3, true);

  page.heading("CScrollWnd, CScrollFormView, CScrollDlg, CTmScrollDialog");
  using enum TemplateControl::Kind;
  static constexpr TemplateControl kControls[] = {{kCaption, 10, {7, 7, 120, 10}, "Larger than its window"},
                                                  {kEdit, 11, {7, 22, 120, 14}, "Scroll down"},
                                                  {kGradButton, 12, {7, 42, 58, 14}, "Start"},
                                                  {kGradButton, 13, {69, 42, 58, 14}, "Stop"},
                                                  {kCaption, 14, {7, 180, 120, 10}, "The end"}};
  constexpr DialogTemplate kForm{"", {200, 200}, kControls};
  constexpr QSize kArea((columns(6) - 3 * kGap) / 4, 150);
  auto& plain = page.add<CScrollWnd>(kArea);
  buildControls(kForm, *plain.content());
  plain.SetDisplaySize(kArea.width(), 330);
  page.place(new CScrollFormView(kForm, &page), kArea);
  for (CScrollDlg* dialog :
       {new CScrollDlg(kForm, &page), static_cast<CScrollDlg*>(new CTmScrollDialog(kForm, &page))}) {
    dialog->setWindowFlags(Qt::Widget);
    page.place(dialog, kArea);
  }
}

using Dialogs = std::vector<std::pair<QString, CTmDialog*>>;

Dialogs fillDialogs(Page& page, const fs::path& folder) {
  auto* connection = new CTmCommSelect(&page);
  connection->SetDefaultCommType(CTmCommSelect::kSerial), connection->SetDefaultSerialPortNumber(3);
  auto* skin = new CSkinDialog(&page);
  skin->SetSkinFile(folder / "skin.ini");
  const Dialogs dialogs = {{"CTmCommSelect", connection},
                           {"CTmSerialInfoSetDlg", new CTmSerialInfoSetDlg(&page)},
                           {"CTmSerialNumberInputDlg", new CTmSerialNumberInputDlg(&page)},
                           {"CTmPasswordInputDlg", new CTmPasswordInputDlg(&page)},
                           {"CTmUnitSelect", new CTmUnitSelect(&page)},
                           {"CSkinDialog", skin}};
  page.heading("Each button opens its dialog");
  for (const auto& [name, dialog] : dialogs) {
    QObject::connect(&page.add<CTmMainButton>({columns(2), 32}, name), &QPushButton::clicked, dialog,
                     &CTmDialog::DoModal);
    page.newRow();
  }
  return dialogs;
}

bool save(QWidget& window, const fs::path& folder, const QString& name) {
  delay_msg(150);
  const fs::path file = folder / (name.toStdString() + ".png");
  if (window.grab().save(file.c_str())) return true;
  std::fprintf(stderr, "controls-gallery: %s can't be written\n", file.c_str());
  return false;
}

}  // namespace

int main(int count, char** arguments) {
  ToolApplication application("controls-gallery", kExitNoDisplay);
  const QTemporaryDir temporary;
  const fs::path folder = temporary.path().toStdString();
  makeSamples(folder);
  CTmDataModel& model = *CTmDataModel::GetInstance();
  model.directory.SetAppPath(samples::installation());
  model.units.LoadFile(model.directory.GetTmFilePath(kUnitFile));

  CTmTabCtrl gallery;
  gallery.setWindowTitle("The toolkit's controls");
  gallery.setFixedSize(columns(6) + 2 * kGap + 2, 606);
  const auto newPage = [&](const QString& name) -> Page& {
    auto* page = new Page;
    gallery.AddTab(page, name);
    return *page;
  };
  CTmStatusWindow status;
  CDShowSimplePlayer player;
  const MessageWindow playerEvents([&](const Message&) { return player.EventHandler(), 0; });
  player.SetNotifyWindow(playerEvents.id());

  fillTexts(newPage("Texts"));
  fillButtons(newPage("Buttons"));
  fillState(newPage("State"), status);
  fillPictures(newPage("Pictures"), folder, player);
  fillTables(newPage("Tables"));
  const Dialogs dialogs = fillDialogs(newPage("Dialogs"), folder);
  gallery.show();
  if (count < 2) return application.run();

  bool saved = true;
  for (int item = 0; gallery.SetCurSel(item) >= 0; ++item) saved &= save(gallery, arguments[1], gallery.GetCurText());
  for (const auto& [name, dialog] : dialogs) {
    dialog->show();
    saved &= save(*dialog, arguments[1], name);
    dialog->hide();
  }
  status.Create(&gallery);
  saved &= save(status, arguments[1], "CTmStatusWindow");
  return saved ? 0 : kExitNotSaved;
}
