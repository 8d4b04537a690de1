// Tabs that can be hidden, greyed and closed, each with a page.
//
// A *position* counts all tabs from 0, hidden ones too; an *item* counts those in sight. A position that no tab has
// changes nothing and reads as empty. The page of the chosen tab is shown and enabled, and no other.
#pragma once

#include <QPointer>
#include <cstdint>
#include <vector>

#include "QelTestModule/controls/base/control.h"

inline constexpr std::uint32_t WM_TM_TAB_CLOSED = 2054;  // the first value is the position that the tab had

class CTmTabCtrl : public QWidget, public Notifying {
 public:
  explicit CTmTabCtrl(QWidget* parent = nullptr);

  // The page, which may be null, becomes a child of the control. It stays one, hidden, when its tab is deleted.
  void AddTab(QWidget* page, const QString& text) { AddTab(static_cast<int>(tabs_.size()), page, text); }
  void AddTab(int position, QWidget* page, const QString& text);
  void DelTab(int position);
  bool DeleteAllItems();  // posts nothing

  void ShowTab(int position, bool shown) { setFlag(position, &Tab::shown, shown); }
  void EnableTab(int position, bool enabled) { setFlag(position, &Tab::enabled, enabled); }  // grey, yet can be chosen
  void ShowClose(int position, bool shown) { setFlag(position, &Tab::closable, shown); }
  bool IsShowTab(int position) const { return isValid(position) && tabs_[position].shown; }
  QString GetItemText(int position) const { return isValid(position) ? tabs_[position].text : QString(); }
  void SetItemText(int position, const QString& text);

  int GetCurSel() const;    // an item; -1 when none is in sight
  int SetCurSel(int item);  // gives the one before; -1 when there is no such item
  QString GetCurText() const;
  void SetCurText(const QString& text);  // until the tabs change next

  // In the control's coordinates. The second is empty while the item has no close symbol.
  QRect itemRect(int item) const;
  QRect closeRect(int item) const;

  virtual void DrawItem(QPainter& painter, const QRect& rect, int item);

 protected:
  virtual void UpdateTabCtrl();  // makes the items anew from the tabs

  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  class Bar;
  struct Tab {
    QString text;
    QPointer<QWidget> page;
    bool shown = true;
    bool enabled = true;
    bool closable = false;
    bool chosen = false;
  };
  struct Item {
    int position;
    QString text;
  };

  bool isValid(int position) const { return position >= 0 && position < std::ssize(tabs_); }
  void setFlag(int position, bool Tab::* flag, bool value);
  void showChosenPage();
  void placeChildren();

  std::vector<Tab> tabs_;
  std::vector<Item> items_;
  Bar* bar_;
};
