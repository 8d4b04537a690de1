// The controls that show something.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QBuffer>
#include <QCoreApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QScreen>
#include <QUrl>
#include <numeric>

#include "QelTestModule/controls/testing/samples.h"
#include "QelTestModule/controls/testing/window_test.h"
#include "QelTestModule/controls/widgets/clock.h"
#include "QelTestModule/controls/widgets/graphs.h"
#include "QelTestModule/controls/widgets/lamp.h"
#include "QelTestModule/controls/widgets/picture.h"
#include "QelTestModule/controls/widgets/progress.h"
#include "QelTestModule/controls/widgets/statics.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

using namespace std::chrono_literals;
using look::kBlack;
using look::kGreen;
using look::kRed;
using look::kWhite;
using testing::ElementsAre;
using testing::IsEmpty;

std::filesystem::path written(const std::filesystem::path& file, const std::string& bytes) {
  EXPECT_FALSE(replaceFile(file, bytes, 0600, Flush::No));
  return file;
}

std::string pictureFile(const QColor& colour, const char* format) {
  QImage image(96, 48, QImage::Format_RGB32);
  image.fill(colour);
  QBuffer file;
  image.save(&file, format);
  return file.data().toStdString();
}

TEST(Static, BreaksLines) {
  const struct {
    QString text;
    int width;  // in characters
    QString lines;
  } cases[] = {
      {"one\r\ntwo\n\rthree\r\n", 9, "one|two|three|"},
      {"one\ntwo\rx", 9, "one\ntwo\rx"},
      {"full\r\nnext", 4, "full|next"},
      {"cassettes", 4, "cass|ette|s"},
      {"put the notes in", 9, "put the|notes in"},
      {"put the notes", 8, "put the |notes"},
      {"ab\r\nc𝄞", 0, "a|b|c|𝄞"},
  };
  for (const auto& each : cases) {
    QStringList lines;
    for (const auto line : breakLines(each.text, [&](QStringView tried) { return tried.size() <= each.width; }))
      lines << line.toString();
    EXPECT_EQ(lines.join('|'), each.lines);
  }
}

TEST(Static, ShowsOneDroppedBitmapAndKeepsItWhenTheNextIsMissing) {
  const TestRoot root;
  const auto fileOf = [&](const char* name, const QColor& colour) {
    return QUrl::fromLocalFile(written(root / name, pictureFile(colour, "BMP")).c_str());
  };
  CxStatic label;
  label.resize(40, 20);
  const auto drop = [&](const QList<QUrl>& files) {
    QMimeData data;
    data.setUrls(files);
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QDropEvent dropped({}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&label, &enter), QCoreApplication::sendEvent(&label, &dropped);
  };
  drop({fileOf("green.BMP", kGreen)});
  drop({fileOf("red.jpg", kRed)});
  drop({fileOf("red.bmp", kRed), fileOf("other.bmp", kRed)});
  EXPECT_FALSE(label.SetBitmap(root / "missing.bmp", CxStatic::kSizeOfBitmap));
  EXPECT_FALSE(label.SetBitmap(50010, CxStatic::kSizeOfBitmap));
  EXPECT_EQ(areaOf(pictureOf(label), kGreen), QRect(0, 0, 40, 20));

  EXPECT_TRUE(label.SetBitmap(root / "red.bmp", CxStatic::kSizeOfBitmap));
  EXPECT_EQ(areaOf(pictureOf(label), kRed), QRect(0, 0, 96, 48));
}

TEST(Static, FollowsTheRightButtonWhenMoveable) {
  QWidget parent;
  CxStatic label(&parent);
  const auto dragged = [&](QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}) {
    label.setGeometry(20, 30, 60, 40);
    QTest::mousePress(&label, Qt::RightButton, keys, from);
    QTest::mouseRelease(&label, Qt::RightButton, keys, to);
    return label.geometry();
  };
  EXPECT_EQ(dragged({30, 20}, {45, 25}), QRect(20, 30, 60, 40));
  label.SetMoveable(true);
  EXPECT_EQ(dragged({30, 20}, {45, 25}), QRect(35, 35, 60, 40));
  EXPECT_EQ(dragged({58, 20}, {48, 25}), QRect(20, 30, 50, 40));
  EXPECT_EQ(dragged({30, 20}, {45, 25}, Qt::ControlModifier), QRect(20, 30, 45, 25));
}

TEST(Static, NewTextOnATransparentOneLeavesNoTrace) {
  QWidget parent;
  parent.setPalette(QPalette(kGreen, kGreen));
  parent.resize(100, 20);
  CTmStatic label(&parent, "WWWWWWWW");
  label.resize(parent.size());
  showAndActivate(parent);
  // What the window holds, not what it would paint if it were asked.
  const auto isBare = [&] {
    const QImage shown = parent.screen()->grabWindow(parent.winId()).toImage();
    QImage bare = shown;
    bare.fill(kGreen);
    return shown == bare;
  };
  ASSERT_TRUE(eventually([&] { return !isBare(); }));
  label.Format("%s", " ");
  EXPECT_TRUE(eventually(isBare));
}

TEST(Static, AFontThatNeverFitsStopsShrinkingAtOne) {
  CxStatic label(nullptr, QString("line\r\n").repeated(50));
  label.resize(40, 10);
  label.SetAutoAdjustFont(true);
  std::vector<int> heights;
  for (int pass = 0; pass < 9; ++pass) pictureOf(label), heights.push_back(label.font().pixelSize());
  EXPECT_THAT(heights, ElementsAre(7, 6, 5, 4, 3, 2, 1, 1, 1));
}

TEST(Graph, TakesTheChannelsOfAWholeDumpOnly) {
  const TestRoot root;
  const std::string bytes = samples::sensorDump([](int place) { return place; });
  const auto whole = written(root / "whole", bytes), cut = written(root / "cut", bytes.substr(1));
  // Traces, samples of each, and the place of the last trace.
  const auto shape = [](const CBcImageGraphCtrl& graph) {
    const auto& last = graph.traces().back().samples;
    return std::array<std::size_t, 3>{graph.traces().size(), last.size(), static_cast<std::size_t>(last.front())};
  };
  CBcImageGraphDDCtrl thickness;
  CBcImageGraphMRCtrl magnetism;
  CBcImageGraphUVCtrl ultraviolet;
  ASSERT_TRUE(thickness.SetGraphData(whole) && magnetism.SetGraphData(whole) && ultraviolet.SetGraphData(whole, 0));
  EXPECT_FALSE(thickness.SetGraphData(cut) || thickness.SetGraphData(root / "missing"));
  EXPECT_THAT(shape(thickness), ElementsAre(8, 1000, 8640 + 7 * 2000));
  EXPECT_THAT(shape(magnetism), ElementsAre(9, 400, 640 + 8 * 800));
  EXPECT_THAT(shape(ultraviolet), ElementsAre(3, 1000, 28'640 + 2 * 2000));
  ASSERT_TRUE(ultraviolet.SetGraphData(whole, 1));
  EXPECT_THAT(shape(ultraviolet), ElementsAre(3, 1000, 34'640 + 2 * 2000));
  EXPECT_TRUE(ultraviolet.SetGraphData(whole, 2));
  EXPECT_THAT(ultraviolet.traces(), IsEmpty());
}

TEST(Graph, AnyRangeFillsThePlotAndAnEmptyOneDrawsNothing) {
  std::vector<int> ramp(300);
  std::iota(ramp.begin(), ramp.end(), 0);
  ramp[100] = 7;  // below the range
  const QRect plot(10, 20, 200, 400);
  const auto points = graphPointsOf(ramp, {100, 200, 100, 200}, plot);
  ASSERT_EQ(points.size(), 100);
  EXPECT_EQ(points.front().place, plot.topLeft());
  EXPECT_EQ(points.front().value, 7);
  EXPECT_EQ(points.back().place, QPoint(208, 416));
  EXPECT_THAT(graphPointsOf(ramp, {0, 0, 0, 100}, plot), IsEmpty());

  CBcImageGraphUVCtrl ultraviolet;
  ultraviolet.AddGraphData(ramp, kGreen);
  ultraviolet.SetSensibility(4), ultraviolet.SetSensibility(0);
  EXPECT_EQ(ultraviolet.range().high, 256);
  ultraviolet.SetSensibility(1025);
  EXPECT_EQ(areaOf(pictureOf(ultraviolet), kGreen), QRect());
}

TEST(Graph, SpreadsMagnetismAndMarksTheMouseRow) {
  CBcImageGraphMRCtrl graph;
  graph.resize(35 + 2 * 256 + 10, 10 + 800 + 10);  // a pixel for each value in two columns, two for each sample
  graph.AddGraphData(std::vector(400, 150), kGreen);
  graph.AddGraphData(std::vector(400, 100), kRed);
  graph.SetSensibility(2);
  EXPECT_EQ(areaOf(pictureOf(graph), kGreen), QRect(35 + 204, 10, 1, 799));
  EXPECT_EQ(areaOf(pictureOf(graph), kRed).x(), 35 + 256 + 54);

  graph.ShowMouseTrack(true);
  for (const int row : {50, 51}) {
    QMouseEvent move(QEvent::MouseMove, QPointF(5, row), QPointF(), Qt::NoButton, {}, {});
    QCoreApplication::sendEvent(&graph, &move);
    EXPECT_EQ(areaOf(pictureOf(graph), look::kYellow), row == 50 ? QRect(35, 50, 509, 1) : QRect());
  }
}

TEST(NotePicture, LiesWhereItIsDocked) {
  const TestRoot root;
  CBcImageStatic view;
  view.resize(100, 60);
  view.SetLocation({5, 7});
  ASSERT_TRUE(view.LoadImageW(written(root / "note.gbc", samples::noteImage(30, 20, [](int, int) { return 99; })), 0));
  const QRect places[] = {{0, 0, 30, 60},   {0, 0, 100, 20}, {70, 0, 30, 60},
                          {0, 40, 100, 20}, {0, 0, 100, 60}, {5, 7, 30, 20}};
  for (int dock = 0; const QRect& place : places) {
    view.SetDock(dock++);
    EXPECT_EQ(areaOf(pictureOf(view), QColor(99, 99, 99)), place);
  }
  EXPECT_EQ(pixelOf(view, 99, 59), kBlack);

  EXPECT_FALSE(view.LoadImageW(root / "note.gbc", 1));
  EXPECT_EQ(pixelOf(view, 10, 10), kWhite);
  EXPECT_EQ(pixelOf(view, 99, 59), kWhite);
}

TEST(PictureCtrl, LoadsItsResourceAndTellsOfAFileThatIsNoPicture) {
  const TestRoot root;
  resources::addImage(700, QByteArray::fromStdString(pictureFile(kGreen, "PNG")));
  CPictureCtrl view(nullptr, 700);
  view.resize(60, 60);
  EXPECT_EQ(areaOf(pictureOf(view), kGreen), QRect(0, 0, 60, 48));
  EXPECT_EQ(view.GetPicture().GetHIMETRICSize(), QSize(2540, 1270));

  EXPECT_FALSE(view.LoadImageW(root / "missing.jpg"));
  EXPECT_EQ(view.GetImageSize(), QSize(96, 48));
  EXPECT_FALSE(view.LoadImageW(written(root / "text.jpg", "no picture")));
  EXPECT_EQ(view.GetImageSize(), QSize(0, 0));
  EXPECT_TRUE(view.LoadImageW(written(root / "photo.jpg", pictureFile(kRed, "JPEG"))));
}

TEST(Lamp, LooksLikeItsState) {
  using namespace resources;
  const struct {
    bool online, busy;
    std::string statuses;
    int bitmap;
    QString caption, secondLine;
  } cases[] = {
      {false, false, "OF", kOfflineLamp, "OFFLINE", ""},
      {false, true, "OF", kOfflineLamp, "OFFLINE", ""},
      {true, true, "OFN", kOperatingLamp, "OPERATING", ""},
      {true, false, {'\0', 'O', 'P'}, kNormalLamp, "NORMAL", ""},
      {true, false, "ABD", kOperatingLamp, "OPERATING", ""},
      {true, false, "NQS", kSubnormalLamp, "SUBNORMAL", "ERROR CODE:I12    "},
      {true, false, "FRo\xFF", kErrorLamp, "ERROR", "ERROR CODE:I12    "},
  };
  for (const auto& each : cases)
    for (const char status : each.statuses) {
      const LampLook shown = lampLookOf({each.online, each.busy, lampTextOf(status), "I12"}, 0);
      EXPECT_EQ(std::tie(shown.bitmap, shown.caption, shown.secondLine),
                std::tie(each.bitmap, each.caption, each.secondLine))
          << status;
    }
  EXPECT_EQ(lampLookOf({.online = true}, 1).caption, "온 라 인");
}

TEST(Lamp, TellsOfAClickOnAnError) {
  Mailbox owner;
  CTmUsbStatus lamp;
  setControlId(lamp, 1234);
  lamp.SetNotifyWindow(owner.id());
  const auto click = [&] { return QTest::mouseClick(&lamp, Qt::LeftButton), owner.take(); };
  lamp.SetErrorCode('F', "5US3123");
  EXPECT_THAT(click(), IsEmpty()) << "offline";
  lamp.SetOnLine(true);
  EXPECT_THAT(click(), IsEmpty()) << "without a code";
  lamp.SetErrorCode('F', "5US3123"), lamp.SetDoing(true);
  EXPECT_THAT(click(), IsEmpty()) << "busy";
  lamp.SetDoing(false);
  EXPECT_THAT(click(), ElementsAre(testing::FieldsAre(2258, 1234, 0)));
}

TEST(Clock, TheStopwatchCountsFromItsStart) {
  std::chrono::steady_clock::time_point now(1000h);
  CTmTimeCtrl watch(nullptr, {.counter = [&] { return now; }});
  watch.SetType(CTmTimeCtrl::kStopwatch);
  const auto reads = [&](const QString& expected) {
    QString text;
    return eventually([&] { return watch.GetElapsedTime(text), text == expected; });
  };
  watch.Start();
  now += 65'999ms;
  EXPECT_TRUE(reads("00:01:05"));
  watch.Stop();
  now += 10s;
  watch.Resume();
  EXPECT_TRUE(reads("00:01:15"));
  now += 24h - 75s;
  EXPECT_TRUE(reads("00:00:00"));
  LocalTime elapsed;
  watch.GetElapsedTime(elapsed);
  EXPECT_EQ(elapsed, (LocalTime{.day = 1, .millisecond = 999}));

  watch.Reset(), watch.DisplayTime();
  now += 2s;
  EXPECT_TRUE(reads("00:00:02"));
}

TEST(Clock, EachDigitLightsItsSegments) {
  const QPoint middles[] = {{0, 5}, {4, -1}, {11, 5}, {4, 10}, {0, 15}, {4, 20}, {11, 15}, {7, 5}, {7, 15}};
  const QString lit[] = {"012456", "78", "12345", "12356", "0236", "01356", "013456", "126", "0123456", "012356"};
  const QPoint cell(10, 5);
  for (int digit = 0; digit <= 9; ++digit) {
    QImage image(30, 30, QImage::Format_RGB32);
    image.fill(kWhite);
    QPainter painter(&image);
    CTmTimeCtrl::DrawDigital(painter, image.rect(), QString::number(digit), Qt::AlignVCenter);
    QString found;
    for (int segment = 0; segment < 9; ++segment)
      if (image.pixelColor(cell + middles[segment]) == kBlack) found += QString::number(segment);
    EXPECT_EQ(found, lit[digit]);
    if (digit == 1) {  // no line paints its last point
      EXPECT_EQ(areaOf(image, kBlack), QRect(cell + QPoint(6, 0), QSize(2, 20)));
    }
  }
}

TEST(Progress, StepsWrapAndAMarqueeTurnsAtBothEnds) {
  for (const auto& [from, step, to] : {std::array{95, 10, 5}, {90, 10, 100}, {5, -10, 95}, {50, 500, 100}}) {
    Progress progress{.position = from, .step = step};
    progress.stepOn();
    EXPECT_EQ(progress.position, to);
  }
  Progress marquee{.marquee = true};
  const struct {
    int ticks, position;
    std::pair<int, int> pixels;
  } stations[] = {
      {10, 10, {0, 20}}, {40, 50, {60, 100}}, {70, 120, {200, 200}}, {10, 110, {180, 200}}, {111, 1, {0, 2}}};
  for (int direction = 1; const auto& station : stations) {
    for (int tick = 0; tick < station.ticks; ++tick) marquee.tick(direction);
    EXPECT_EQ(marquee.position, station.position);
    EXPECT_EQ(marquee.filledPixels(200), station.pixels);
  }
}

TEST(Progress, TheTextChangesColourAtTheEndOfTheBar) {
  for (const auto orientation : {Qt::Horizontal, Qt::Vertical}) {
    const auto turned = [&](const QRect& lying) {
      return orientation == Qt::Horizontal ? lying
                                           : QRect({lying.y(), 202 - look::rightOf(lying)}, lying.size().transposed());
    };
    CTextProgressCtrl bar(nullptr, orientation);
    bar.resize(turned({0, 0, 202, 62}).size());
    bar.setFont(look::font(40, look::kBold));
    bar.SetWindowText("HHH ");
    EXPECT_FALSE(bar.SetBarColor(kGreen).isValid());
    bar.SetTextColor(kRed), bar.SetTextBkColor(look::kYellow);
    EXPECT_EQ(bar.SetRange(200, 300), 100u << 16);
    bar.SetPos(240);
    const QImage shown = pictureOf(bar);
    const QRect filled = turned({1, 1, 80, 60}), rest = turned({81, 1, 120, 60});
    EXPECT_EQ(areaOf(shown, kGreen), filled);
    EXPECT_TRUE(filled.contains(areaOf(shown, look::kYellow)));
    EXPECT_TRUE(rest.contains(areaOf(shown, kRed)));

    bar.SetMarquee(true, 10);
    EXPECT_TRUE(eventually([&] { return bar.GetPos() > 241; }));
  }
}

}  // namespace
