#include "QelTestModule/controls/widgets/tabs.h"

#include <QMouseEvent>
#include <QTabBar>
#include <algorithm>
#include <utility>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"

namespace {

constexpr int kBarHeight = 25;
constexpr int kTextPadding = 12;
constexpr int kCloseSide = 16;
constexpr int kCloseRoom = 13;  // the symbol also takes most of the padding at the right

void showPage(QWidget* page, bool shown) {
  if (!page) return;
  page->setEnabled(shown);
  page->setVisible(shown);
}

}  // namespace

// Qt's bar chooses by mouse and keys, and scrolls when the items don't fit. Sizes and painting are the control's.
class CTmTabCtrl::Bar : public QTabBar {
 public:
  explicit Bar(CTmTabCtrl* control) : QTabBar(control), control_(*control) {
    setExpanding(false);
    setDrawBase(false);
  }

 protected:
  QSize tabSizeHint(int item) const override {
    if (item >= std::ssize(control_.items_)) return {};
    const Item& shown = control_.items_[item];
    const int closeRoom = control_.tabs_[shown.position].closable ? kCloseRoom : 0;
    return {fontMetrics().horizontalAdvance(shown.text) + 2 * kTextPadding + closeRoom, kBarHeight};
  }
  QSize minimumTabSizeHint(int item) const override { return tabSizeHint(item); }

  void paintEvent(QPaintEvent*) override {
    CMMemDC painter(this);
    for (int item = 0; item < count(); ++item) control_.DrawItem(painter, tabRect(item), item);
  }

  void mousePressEvent(QMouseEvent* event) override {
    const int item = tabAt(event->pos());
    const bool closes = event->button() == Qt::LeftButton && control_.closeRect(item).contains(event->pos());
    QTabBar::mousePressEvent(event);
    if (closes) control_.DelTab(control_.items_[item].position);
  }
  // The second click of a double click would close the tab that has moved under the mouse.
  void mouseDoubleClickEvent(QMouseEvent*) override {}

 private:
  CTmTabCtrl& control_;
};

CTmTabCtrl::CTmTabCtrl(QWidget* parent) : QWidget(parent), bar_(new Bar(this)) {
  setFocusProxy(bar_);
  connect(bar_, &QTabBar::currentChanged, this, [this] { showChosenPage(); });
}

void CTmTabCtrl::AddTab(int position, QWidget* page, const QString& text) {
  if (page) page->setParent(this);
  tabs_.insert(isValid(position) ? tabs_.begin() + position : tabs_.end(), {text, page});
  UpdateTabCtrl();
}

void CTmTabCtrl::DelTab(int position) {
  if (!isValid(position)) return;
  showPage(tabs_[position].page, false);
  tabs_.erase(tabs_.begin() + position);
  UpdateTabCtrl();
  notify({WM_TM_TAB_CLOSED, static_cast<std::uint64_t>(position)});
}

bool CTmTabCtrl::DeleteAllItems() {
  for (const Tab& tab : tabs_) showPage(tab.page, false);
  tabs_.clear();
  UpdateTabCtrl();
  return true;
}

void CTmTabCtrl::setFlag(int position, bool Tab::* flag, bool value) {
  if (isValid(position) && std::exchange(tabs_[position].*flag, value) != value) UpdateTabCtrl();
}

void CTmTabCtrl::SetItemText(int position, const QString& text) {
  if (!isValid(position)) return;
  tabs_[position].text = text;
  UpdateTabCtrl();
}

int CTmTabCtrl::GetCurSel() const { return bar_->currentIndex(); }

int CTmTabCtrl::SetCurSel(int item) {
  if (item < 0 || item >= bar_->count()) return -1;
  const int before = GetCurSel();
  bar_->setCurrentIndex(item);
  return before;
}

QString CTmTabCtrl::GetCurText() const { return items_.empty() ? QString() : items_[GetCurSel()].text; }

void CTmTabCtrl::SetCurText(const QString& text) {
  if (items_.empty()) return;
  items_[GetCurSel()].text = text;
  bar_->setTabText(GetCurSel(), QString(text).replace('&', "&&"));
}

void CTmTabCtrl::UpdateTabCtrl() {
  {
    const QSignalBlocker quiet(bar_);
    items_.clear();
    while (bar_->count() > 0) bar_->removeTab(0);
    for (int position = 0; isValid(position); ++position) {
      const Tab& tab = tabs_[position];
      if (!tab.shown) continue;
      items_.push_back({position, tab.text});
      const int item = bar_->addTab(QString(tab.text).replace('&', "&&"));  // else it would become a short cut
      if (tab.chosen) bar_->setCurrentIndex(item);
    }
  }
  placeChildren();
  showChosenPage();
}

void CTmTabCtrl::showChosenPage() {
  const Tab* chosen = items_.empty() ? nullptr : &tabs_[items_[GetCurSel()].position];
  for (Tab& tab : tabs_) {
    tab.chosen = &tab == chosen;
    showPage(tab.page, chosen && tab.page == chosen->page);  // several tabs may share a page
  }
}

void CTmTabCtrl::placeChildren() {
  bar_->setGeometry(0, 0, width(), kBarHeight);
  for (const Tab& tab : tabs_)
    if (tab.page) tab.page->setGeometry(rect().adjusted(1, kBarHeight, -1, -1));
}

void CTmTabCtrl::resizeEvent(QResizeEvent*) { placeChildren(); }

QRect CTmTabCtrl::itemRect(int item) const { return bar_->tabRect(item); }

QRect CTmTabCtrl::closeRect(int item) const {
  if (item < 0 || item >= std::ssize(items_) || !tabs_[items_[item].position].closable) return {};
  const QRect whole = itemRect(item);
  return {look::rightOf(whole) - kCloseSide - 5, whole.y() + (item == GetCurSel() ? 5 : 6), kCloseSide, kCloseSide};
}

void CTmTabCtrl::paintEvent(QPaintEvent*) {
  CMMemDC painter(this, look::kBackground);
  look::drawFrame(painter, rect().adjusted(0, kBarHeight - 1, 0, 0), look::kLine);
}

void CTmTabCtrl::DrawItem(QPainter& painter, const QRect& rect, int item) {
  // Neighbours share the line between them. The chosen item stands higher, and is open towards its page.
  const bool chosen = item == GetCurSel();
  const QRect outline = rect.adjusted(item > 0 ? -1 : 0, chosen ? 0 : 3, 0, 0);
  look::drawFrame(painter, outline, look::kLine);
  painter.fillRect(outline.adjusted(1, 1, -1, chosen ? 0 : -1), look::kBackground);
  if (chosen) painter.fillRect(outline.x(), outline.y(), outline.width(), 2, look::kCaption);

  QRect place = outline.adjusted(0, chosen ? 2 : 0, 0, 0);
  if (const QRect close = closeRect(item); !close.isEmpty()) {
    resources::bitmap(resources::kCloseSymbol).draw(painter, close);
    place.setRight(place.right() - kCloseRoom);
  }
  painter.setPen(tabs_[items_[item].position].enabled ? look::kBlack : look::kGreyedLabel);
  painter.drawText(place, Qt::AlignCenter | Qt::TextSingleLine, items_[item].text);
}
