#include "QelTestModule/controls/base/sizing.h"

#include <utility>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/grid/spread.h"

QRect inProportion(const QRect& child, unsigned flags, const QSize& from, const QSize& to) {
  if (from.isEmpty()) return child;
  const auto edges = [flags](double start, double length, double before, double after, unsigned keepLength) {
    if (!(flags & CTmSizing::kKeepPosition)) start = start * after / before;
    // Without flags both edges are cut to whole pixels separately, so neighbours that touch go on touching.
    if (flags != 0) start = static_cast<int>(start);
    const double growth = flags & keepLength ? 0 : length * (after - before) / before;
    return std::pair(static_cast<int>(start), static_cast<int>(start + length + growth));
  };
  const auto [left, right] = edges(child.x(), child.width(), from.width(), to.width(), CTmSizing::kKeepWidth);
  const auto [top, bottom] = edges(child.y(), child.height(), from.height(), to.height(), CTmSizing::kKeepHeight);
  return look::between(left, top, right, bottom);
}

bool CTmSizing::SetParentWnd(QWidget* parent) {
  if (!parent) return false;
  parent_ = parent;
  parentSize_ = parent->size();
  return true;
}

int CTmSizing::AddChildWnd(QWidget* child, unsigned flags, QWidget* reference) {
  if (child && parent_) {
    const QPoint corner = (reference ? reference : parent_.get())->mapFromGlobal(child->mapToGlobal(QPoint()));
    Child& added = children_.emplace_back(Child{child, {corner, child->size()}, flags});
    if (const auto* grid = dynamic_cast<TSpread*>(child); grid && (flags & kGrid))
      for (int column = 1; column <= grid->columnCount(); ++column)
        added.columnPercents.push_back(grid->width() > 0 ? grid->columnPixels(column) * 100 / grid->width() : 0);
  }
  return static_cast<int>(children_.size());
}

bool CTmSizing::Sizing(int width, int height) {
  if (!enabled_ || children_.empty()) return false;
  for (const Child& child : children_) {
    if (!child.widget || parentSize_.isEmpty()) continue;
    const QRect rect = inProportion(child.rect, child.flags, parentSize_, {width, height});
    child.widget->setGeometry(rect);
    auto* grid = dynamic_cast<TSpread*>(child.widget.get());
    if (!grid || std::ssize(child.columnPercents) != grid->columnCount()) continue;
    for (int column = 0; const int percent : child.columnPercents)
      grid->setColumnPixels(++column, percent * rect.width() / 100);
  }
  return true;
}
