// The look of the toolkit: its colours and its font, each in this one place, and the few strokes that controls share.
//
// Beware of Qt's rectangles: `right()` and `bottom()` are the last pixels inside. The controls reckon with edges that
// lie just outside, as `between` and `rightOf` do.
#pragma once

#include <QColor>
#include <QFont>
#include <QRect>

class QPainter;
class QPalette;
class QWidget;

namespace look {

inline constexpr QColor kBlack(0, 0, 0);
inline constexpr QColor kWhite(255, 255, 255);
inline constexpr QColor kYellow(255, 255, 0);

inline constexpr QColor kBackground(229, 229, 229);  // of dialogs, and the face of a plain button
inline constexpr QColor kSkinBackground(244, 244, 244);
inline constexpr QColor kPopupBackground(215, 215, 215);
inline constexpr QColor kShadow(128, 128, 128);
inline constexpr QColor kLine(171, 171, 171);  // frames of tabs, grids and headers

inline constexpr QColor kCaption(2, 63, 152);
inline constexpr QColor kGreyedText(186, 186, 186);   // of grid cells and captions
inline constexpr QColor kGreyedLabel(192, 192, 192);  // of tabs and switches
inline constexpr QColor kDisabledText(125, 125, 125);
inline constexpr QColor kLink(0, 0, 255);
inline constexpr QColor kVisitedLink(128, 0, 128);
inline constexpr QColor kPopupText(0, 0, 255);
inline constexpr QColor kCountFrame(0, 0, 128);
inline constexpr QColor kLever(248, 48, 128);
inline constexpr QColor kTraces[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}};  // of channels that share a plot

// Faces of buttons and lamps. White text can be read on each.
inline constexpr QColor kGreen(46, 125, 62);
inline constexpr QColor kBlue(37, 99, 180);
inline constexpr QColor kGrey(100, 108, 120);
inline constexpr QColor kPink(184, 62, 118);
inline constexpr QColor kRed(179, 38, 30);
inline constexpr QColor kGreyBlue(122, 138, 160);

struct Gradient {
  QColor top, bottom;
};
inline constexpr Gradient kGradButton{{160, 160, 160}, {48, 48, 48}};
inline constexpr Gradient kDisabledGradButton{{208, 208, 208}, {128, 128, 128}};

inline constexpr int kUsualHeight = 12;
inline constexpr int kNormal = 400;
inline constexpr int kBold = 700;

// A height is in pixels, whatever its sign; 0 is the usual one. The toolkit's one face stands in for any that isn't
// installed.
QFont font(int height = kUsualHeight, int weight = kNormal);
QFont font(const QString& face, int height, int weight);
QFont fixedFont();                                          // for traces
QFont fittingFont(const QString& line, const QSize& room);  // the largest in which the line fits

QPalette palette();                    // light, so that black texts never meet a dark desktop
void fillBackground(QWidget& widget);  // with the toolkit's grey, whatever its parent has

QColor mixed(const QColor& colour, const QColor& other, int percentOfOther);

constexpr QRect between(int left, int top, int right, int bottom) { return {left, top, right - left, bottom - top}; }
constexpr int rightOf(const QRect& rect) { return rect.x() + rect.width(); }
constexpr int bottomOf(const QRect& rect) { return rect.y() + rect.height(); }

// One pixel wide, inside the rectangle.
void drawFrame(QPainter& painter, const QRect& rect, const QColor& colour);
enum class Edge { Raised, Sunken };
void drawEdge(QPainter& painter, const QRect& rect, Edge edge);

QString plainToolTip(const QString& text);  // Qt would read "<b>x</b>" as markup

}  // namespace look
