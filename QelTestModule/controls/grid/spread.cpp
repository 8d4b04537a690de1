#include "QelTestModule/controls/grid/spread.h"

#include <QCoreApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QPainter>
#include <QPointer>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QTableWidget>
#include <algorithm>
#include <cmath>

#include "QelTestModule/controls/base/look.h"

namespace {

constexpr int kLongestEdit = 255;
constexpr int kPadding = 4;  // left and right of a cell's content
constexpr int kBoxSide = 14;
constexpr int kArrowWidth = 12;
constexpr int kHeaderPixels = 23;
constexpr int kRowPixels = 18;
constexpr int kColumnPixels = 72;

// A cell of the body or of the header, and how it is painted.
struct Cell : QTableWidgetItem {
  explicit Cell(bool ofHeader = false) : isHeader(ofHeader), background(ofHeader ? QColor() : look::kWhite) {}

  // Only screen readers ask this way.
  QVariant data(int role) const override { return role == Qt::DisplayRole ? shownText() : QVariant(); }

  const QString& shownText() const { return type.kind == CellType::kCheckBox ? type.label : value; }
  QSize neededSize(const QFont& gridFont) const;
  void paint(QPainter& painter, const QRect& rect, const QWidget& grid) const;

  bool isHeader;
  QString value;
  CellType type;
  bool locked = false;
  QColor background;  // none: that of the header
  QColor foreground = look::kBlack;
  std::optional<QFont> ownFont;
  Qt::Alignment alignment;  // none: as suits the cell
  int hiddenWidth = 0;      // of a header: the width of its column while that is hidden
};

QSize Cell::neededSize(const QFont& gridFont) const {
  QSize size = QFontMetrics(ownFont.value_or(gridFont)).size(0, shownText());
  if (type.kind == CellType::kCheckBox) size.rwidth() += kBoxSide + (type.label.isEmpty() ? 0 : kPadding);
  if (type.kind == CellType::kDropDown) size.rwidth() += kArrowWidth;
  return size + QSize(2 * kPadding + 2, 4);  // with the grid's line
}

void paintArrow(QPainter& painter, const QPointF& centre, const QColor& colour) {
  const QPointF corners[] = {centre + QPointF(-3.5, -1.5), centre + QPointF(3.5, -1.5), centre + QPointF(0, 2.5)};
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(colour);
  painter.drawConvexPolygon(corners, 3);
}

void Cell::paint(QPainter& painter, const QRect& rect, const QWidget& grid) const {
  if (background.isValid()) painter.fillRect(rect, background);
  // A coloured cell tells a state, which must stay readable in a disabled grid.
  const bool isPlain = !background.isValid() || background == look::kWhite;
  const QColor ink = !grid.isEnabled() && isPlain && foreground == look::kBlack ? look::kDisabledText : foreground;
  painter.setFont(ownFont.value_or(grid.font()));
  const QFontMetrics metrics = painter.fontMetrics();
  const bool isBox = type.kind == CellType::kCheckBox;
  Qt::Alignment side = alignment;
  if (!side) side = isHeader || (isBox && type.label.isEmpty()) ? Qt::AlignHCenter : Qt::AlignLeft;

  QRect room = rect.adjusted(kPadding, 0, -kPadding, 0);
  if (type.kind == CellType::kDropDown) {
    room.setRight(room.right() - kArrowWidth);
    const QPointF centre(rect.right() - kArrowWidth / 2.0 - 1.5, QRectF(rect).center().y());
    paintArrow(painter, centre, locked || !grid.isEnabled() ? look::kGreyedText : look::kGrey);
  }
  if (isBox) {
    const int width = kBoxSide + (type.label.isEmpty() ? 0 : kPadding + metrics.horizontalAdvance(type.label) + 1);
    room = QStyle::alignedRect(Qt::LeftToRight, side, {std::min(width, room.width()), room.height()}, room);
    QStyleOptionButton box;
    box.palette = grid.palette();
    box.rect = {room.x(), room.y() + (room.height() - kBoxSide) / 2, kBoxSide, kBoxSide};
    box.state = value == "1" ? QStyle::State_On : QStyle::State_Off;
    if (!grid.isEnabled() || foreground == look::kGreyedText) box.palette.setCurrentColorGroup(QPalette::Disabled);
    grid.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter);
    room.setLeft(room.x() + kBoxSide + kPadding);
    side = Qt::AlignLeft;
  }
  QStringList lines = shownText().split('\n');
  for (QString& line : lines) line = metrics.elidedText(line.remove('\r'), Qt::ElideRight, room.width());
  painter.setPen(ink);
  painter.drawText(room, side | Qt::AlignVCenter, lines.join('\n'));
}

class Header : public QHeaderView {
 public:
  explicit Header(QTableWidget* table) : QHeaderView(Qt::Horizontal, table), table_(*table) {
    setSectionsClickable(true);
    setMinimumSectionSize(1);
    setDefaultSectionSize(kColumnPixels);
    setFixedHeight(kHeaderPixels);
  }

  bool highlight = false;

 protected:
  void paintEvent(QPaintEvent* event) override {
    {
      QPainter painter(viewport());
      paintGround(painter, viewport()->rect(), false);  // also behind the last column
    }
    QHeaderView::paintEvent(event);
  }
  void paintSection(QPainter* painter, const QRect& rect, int index) const override {
    painter->setClipRect(rect);
    paintGround(*painter, rect, highlight && table_.currentColumn() == index);
    painter->fillRect(rect.right(), rect.y(), 1, rect.height(), look::kGreyedLabel);
    if (const auto* cell = static_cast<const Cell*>(table_.horizontalHeaderItem(index)))
      cell->paint(*painter, rect.adjusted(0, 0, -1, -1), table_);
  }
  void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }

 private:
  static void paintGround(QPainter& painter, const QRect& rect, bool highlighted) {
    painter.fillRect(rect, highlighted ? look::mixed(look::kSkinBackground, look::kBlue, 12) : look::kSkinBackground);
    painter.fillRect(rect.x(), rect.bottom(), rect.width(), 1, look::kLine);
  }

  const QTableWidget& table_;
};

// The open list of a drop-down cell. It lies beside the cell and marks only the text that the cell has, so neither a
// double click nor the Enter key chooses anything that the operator hasn't pointed at.
class ChoiceList : public QFrame {
 public:
  ChoiceList(QWidget* parent, const Cell& cell, const QRect& cellOnScreen, std::function<void(QString)> chosen)
      : QFrame(parent, Qt::Popup), list_(new QListWidget(this)), chosen_(std::move(chosen)) {
    setAttribute(Qt::WA_NoMouseReplay);  // the click that closes it must not open it again
    list_->addItems(cell.type.choices);
    list_->setCurrentRow(static_cast<int>(cell.type.choices.indexOf(cell.value)));
    list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list_->setMouseTracking(true);
    connect(list_, &QListWidget::itemEntered, list_, qOverload<QListWidgetItem*>(&QListWidget::setCurrentItem));
    connect(list_, &QListWidget::itemClicked, this, [this](const QListWidgetItem* item) { choose(item); });

    constexpr int kMostRows = 12;
    const int frame = 2 * list_->frameWidth();
    const int scrollBar = list_->count() > kMostRows ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
    list_->resize(std::max(cellOnScreen.width(), list_->sizeHintForColumn(0) + frame + scrollBar),
                  std::min(list_->count(), kMostRows) * list_->sizeHintForRow(0) + frame);
    QRect place({cellOnScreen.x(), look::bottomOf(cellOnScreen)}, list_->size());
    const QRect desktop = parent->screen()->availableGeometry();
    if (place.bottom() > desktop.bottom()) place.moveBottom(cellOnScreen.top() - 1);
    if (place.right() > desktop.right()) place.moveRight(desktop.right());
    setGeometry(place);
    list_->setFocus();
  }

 protected:
  // The keys that the list itself leaves. Escape closes, as for every popup.
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter) return QFrame::keyPressEvent(event);
    choose(list_->selectedItems().value(0));
  }

 private:
  void choose(const QListWidgetItem* item) {
    close();
    if (item) chosen_(item->text());
  }

  QListWidget* list_;
  std::function<void(QString)> chosen_;
};

}  // namespace

// Qt's table, which scrolls, moves the focus and places the editor. It counts from 0; `find` and `change` take the
// grid's numbers. Every place of it holds a `Cell`.
class TSpread::Table : public QTableWidget {
 public:
  explicit Table(TSpread* grid) : QTableWidget(grid), header(new Header(this)), grid_(*grid) {
    setHorizontalHeader(header);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(1);
    verticalHeader()->setDefaultSectionSize(kRowPixels);
    setItemDelegate(new Delegate(this));
    setSelectionMode(NoSelection);
    setEditTriggers(AnyKeyPressed | EditKeyPressed);
    setHorizontalScrollMode(ScrollPerPixel);
    setTabKeyNavigation(false);
    connect(this, &QTableWidget::cellClicked, this, [this](int row, int column) { click(column + 1, row + 1); });
    connect(header, &QHeaderView::sectionClicked, this, [this](int column) { click(column + 1, 0); });
    connect(this, &QTableWidget::currentCellChanged, header->viewport(), qOverload<>(&QWidget::update));
  }

  Cell* find(int column, int row) const {
    if (column < 1 || column > columnCount() || row < 0 || row > rowCount()) return nullptr;
    return static_cast<Cell*>(row == 0 ? horizontalHeaderItem(column - 1) : item(row - 1, column - 1));
  }
  const Cell& read(int column, int row) const {
    static const Cell kNone;
    const Cell* cell = find(column, row);
    return cell ? *cell : kNone;
  }

  // The part of a block that exists: x is the column, y the row.
  QRect blockOf(Cells cells) const {
    const auto span = [](int one, int other, int first, int last) {
      if (one == kAll || other == kAll) return std::pair(1, last);
      return std::pair(std::max(std::min(one, other), first), std::min(std::max(one, other), last));
    };
    const auto [left, right] = span(cells.column, cells.otherColumn, 1, columnCount());
    const auto [top, bottom] = span(cells.row, cells.otherRow, 0, rowCount());
    return {QPoint(left, top), QPoint(right, bottom)};
  }
  template <class Visit>
  void forEach(Cells cells, Visit visit) const {
    const QRect block = blockOf(cells);
    for (int row = block.top(); row <= block.bottom(); ++row)
      for (int column = block.left(); column <= block.right(); ++column) visit(*find(column, row));
  }

  // What the operator began in a cell no longer fits when its text, type or lock has changed.
  enum class Input { Keep, Drop };
  template <class Value>
  void change(Cells cells, Value Cell::* member, const std::type_identity_t<Value>& value, Input input) {
    bool changed = false;
    forEach(cells, [&](Cell& cell) {
      if (cell.*member == value) return;
      cell.*member = value;
      changed = true;
      if (input == Input::Drop && &cell == inputCell_) endInput(false);
    });
    if (!changed) return;
    viewport()->update();
    header->viewport()->update();
  }

  void resizeTo(int columns, int rows) {
    if (columns == columnCount() && rows == rowCount()) return;
    endInput(false);
    setColumnCount(std::max(columns, 0));
    setRowCount(std::max(rows, 0));
    for (int column = 0; column < columnCount(); ++column) {
      if (!horizontalHeaderItem(column)) setHorizontalHeaderItem(column, new Cell(true));
      for (int row = 0; row < rowCount(); ++row)
        if (!item(row, column)) setItem(row, column, new Cell);
    }
  }

  void endInput(bool take) {
    if (list_) list_->close();
    if (const QPointer<QLineEdit> editor = std::exchange(editor_, nullptr)) {
      // One that has lost the focus has given its text, and only waits to be deleted.
      const auto isOpen = [&] { return editor && indexWidget(currentIndex()) == editor; };
      if (take && isOpen()) commitData(editor);
      inputCell_ = nullptr;  // the editor offers its text once more when it loses the focus
      if (isOpen()) closeEditor(editor, QAbstractItemDelegate::NoHint);
    }
    inputCell_ = nullptr;
  }

  // Qt lays a table out some time after a change, and a hidden one not at all. This does it now. The scroll bars
  // depend on the viewport and the viewport on them, hence twice.
  void settle() {
    setGeometry(grid_.rect());
    for (int pass = 0; pass < 2; ++pass) {
      updateGeometries();
      QResizeEvent same(size(), size());
      QCoreApplication::sendEvent(this, &same);
    }
  }

  Header* const header;

 protected:
  void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
  void keyPressEvent(QKeyEvent* event) override {
    if (event->key() != Qt::Key_Space) return QTableWidget::keyPressEvent(event);
    const bool isShown = !isRowHidden(currentRow()) && !isColumnHidden(currentColumn());
    if (currentItem() && isShown && !event->isAutoRepeat()) click(currentColumn() + 1, currentRow() + 1);
  }
  void keyboardSearch(const QString&) override {}  // a letter on a locked cell must not move the focus elsewhere

 private:
  class Delegate : public QStyledItemDelegate {
   public:
    explicit Delegate(Table* table) : QStyledItemDelegate(table), table_(*table) {}

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
      painter->save();
      painter->setClipRect(option.rect, Qt::IntersectClip);
      cellAt(index).paint(*painter, option.rect, table_);
      if (option.state & QStyle::State_HasFocus) look::drawFrame(*painter, option.rect, look::kBlue);
      painter->restore();
    }
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
      const Cell& cell = cellAt(index);
      if (cell.locked || cell.type.kind != CellType::kEdit) return nullptr;
      table_.inputCell_ = &cell;
      table_.editor_ = new QLineEdit(parent);
      table_.editor_->setMaxLength(kLongestEdit);
      table_.editor_->setFrame(false);
      return table_.editor_;
    }
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option, const QModelIndex&) const override {
      editor->setGeometry(option.rect.adjusted(1, 1, -1, -1));
    }
    void setEditorData(QWidget* editor, const QModelIndex& index) const override {
      static_cast<QLineEdit*>(editor)->setText(cellAt(index).value);
    }
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override {
      if (&cellAt(index) != table_.inputCell_) return;
      const QString typed = static_cast<QLineEdit*>(editor)->text();
      table_.take(index.column() + 1, index.row() + 1, typed, table_.grid_.onEdit);
    }

   private:
    const Cell& cellAt(const QModelIndex& index) const { return table_.read(index.column() + 1, index.row() + 1); }

    Table& table_;
  };

  // The owner hears of it first: it may lock the cell, or take it away.
  void click(int column, int row) {
    if (grid_.onClick) grid_.onClick(column, row);
    const Cell* cell = find(column, row);
    if (!cell || cell->isHeader || cell->locked || !isEnabled()) return;
    const QModelIndex index = model()->index(row - 1, column - 1);
    if (cell->type.kind == CellType::kEdit && state() != EditingState) edit(index);
    if (cell->type.kind != CellType::kDropDown || cell->type.choices.isEmpty()) return;
    const QRect onScreen = visualRect(index).translated(viewport()->mapToGlobal(QPoint()));
    if (list_) list_->deleteLater();
    list_ = new ChoiceList(this, *cell, onScreen,
                           [this, column, row](const QString& chosen) { take(column, row, chosen, grid_.onChoice); });
    inputCell_ = cell;
    list_->show();
  }

  void take(int column, int row, const QString& text, const Report& report) {
    if (read(column, row).value == text) return;
    change({column, row}, &Cell::value, text, Input::Keep);
    if (report) report(column, row);
  }

  TSpread& grid_;
  const Cell* inputCell_ = nullptr;  // of the editor or list that was opened last
  QPointer<QLineEdit> editor_;
  QPointer<ChoiceList> list_;
};

TSpread::TSpread(QWidget* parent) : QWidget(parent), table_(new Table(this)) { setFocusProxy(table_); }

TSpread::~TSpread() { cancelInput(); }  // else an editor that loses the focus would report to an owner that is gone

void TSpread::resizeEvent(QResizeEvent*) { table_->setGeometry(rect()); }

void TSpread::commitEdit() { table_->endInput(true); }
void TSpread::cancelInput() { table_->endInput(false); }

void TSpread::setColumnCount(int count) { table_->resizeTo(count, rowCount()); }
void TSpread::setRowCount(int count) { table_->resizeTo(columnCount(), count); }
int TSpread::columnCount() const { return table_->columnCount(); }
int TSpread::rowCount() const { return table_->rowCount(); }

void TSpread::setText(Cells cells, const QString& text) {
  table_->change(cells, &Cell::value, text, Table::Input::Drop);
}
QString TSpread::text(int column, int row) const { return table_->read(column, row).value; }

void TSpread::setCellType(Cells cells, const CellType& type) {
  table_->change(cells, &Cell::type, type, Table::Input::Drop);
}
CellType TSpread::cellType(int column, int row) const { return table_->read(column, row).type; }

void TSpread::setLocked(Cells cells, bool locked) { table_->change(cells, &Cell::locked, locked, Table::Input::Drop); }
bool TSpread::isLocked(int column, int row) const { return table_->read(column, row).locked; }

void TSpread::setColors(Cells cells, const QColor& background, const QColor& text) {
  table_->change(cells, &Cell::background, background, Table::Input::Keep);
  table_->change(cells, &Cell::foreground, text, Table::Input::Keep);
}
QColor TSpread::backgroundColor(int column, int row) const { return table_->read(column, row).background; }
QColor TSpread::textColor(int column, int row) const { return table_->read(column, row).foreground; }

void TSpread::setCellFont(Cells cells, const QFont& font) {
  table_->change(cells, &Cell::ownFont, font, Table::Input::Keep);
}

void TSpread::setAlignment(Cells cells, Qt::Alignment horizontal) {
  table_->change(cells, &Cell::alignment, horizontal & Qt::AlignHorizontal_Mask, Table::Input::Keep);
}

void TSpread::setSpan(Cells cells) {
  const QRect block = table_->blockOf(cells);
  if (block.isValid() && block.top() > 0)
    table_->setSpan(block.top() - 1, block.left() - 1, block.height(), block.width());
}

int TSpread::spanStartRow(int column, int row) const {
  // Qt tells of each cell only how high its span is. Counting the spans from the top finds the one around the row.
  int start = 1;
  while (start <= row && start + table_->rowSpan(start - 1, column - 1) <= row)
    start += table_->rowSpan(start - 1, column - 1);
  return std::min(start, row);
}

void TSpread::setHighlightHeaders(bool highlight) {
  table_->header->highlight = highlight;
  table_->header->viewport()->update();
}

void TSpread::showColumn(int column, bool shown) {
  const QRect block = table_->blockOf({column, 0});
  for (int each = block.left(); each <= block.right(); ++each) {
    table_->find(each, 0)->hiddenWidth = columnPixels(each);
    table_->setColumnHidden(each - 1, !shown);
  }
}

void TSpread::showRow(int row, bool shown) {
  const QRect block = table_->blockOf({kAll, row});
  for (int each = std::max(block.top(), 1); each <= block.bottom(); ++each) table_->setRowHidden(each - 1, !shown);
}

bool TSpread::isColumnHidden(int column) const { return table_->isColumnHidden(column - 1); }
bool TSpread::isRowHidden(int row) const { return table_->isRowHidden(row - 1); }

void TSpread::setColumnWidth(int column, double units) { setColumnPixels(column, qRound(units * kPixelsPerWidthUnit)); }

void TSpread::setColumnPixels(int column, int pixels) {
  const QRect block = table_->blockOf({column, 0});
  for (int each = block.left(); each <= block.right(); ++each) {
    table_->find(each, 0)->hiddenWidth = pixels;
    table_->setColumnWidth(each - 1, pixels);
  }
}

int TSpread::columnPixels(int column) const {
  return isColumnHidden(column) ? table_->read(column, 0).hiddenWidth : table_->columnWidth(column - 1);
}

void TSpread::setRowHeight(int row, double units) {
  const int pixels = qRound(units * kPixelsPerHeightUnit);
  if (row == 0) {
    table_->header->setFixedHeight(pixels);
    return table_->settle();
  }
  const QRect block = table_->blockOf({kAll, row});
  for (int each = block.top(); each <= block.bottom(); ++each) table_->setRowHeight(each - 1, pixels);
}

std::optional<double> TSpread::textWidth(Cells cells) const {
  std::optional<double> widest;
  table_->forEach(cells, [&](const Cell& cell) {
    widest = std::max(widest.value_or(0), cell.neededSize(font()).width() / kPixelsPerWidthUnit);
  });
  return widest;
}

std::optional<double> TSpread::textHeight(Cells cells) const {
  std::optional<double> tallest;
  table_->forEach(cells, [&](const Cell& cell) {
    tallest = std::max(tallest.value_or(0), cell.neededSize(font()).height() / kPixelsPerHeightUnit);
  });
  return tallest;
}

QRect TSpread::clientRect() const {
  table_->settle();
  return table_->viewport()->geometry();
}

QRect TSpread::cellRect(int column, int row) const {
  if (!table_->find(column, row) || isColumnHidden(column) || isRowHidden(row)) return {};
  const QPoint origin = clientRect().topLeft();
  if (row > 0) return table_->visualRect(table_->model()->index(row - 1, column - 1)).translated(origin);
  const Header& header = *table_->header;
  return {origin.x() + header.sectionViewportPosition(column - 1), header.y(), columnPixels(column), header.height()};
}

void CTmSpread::SetEnable(int column, int row, bool enable) {
  setColors({column, row}, look::kWhite, enable ? look::kBlack : look::kGreyedText);
}

void CTmSpread::SetEqualColWidth() {
  const int width = clientRect().width();
  int visible = 0;
  for (int column = 1; column <= columnCount(); ++column) visible += !isColumnHidden(column);
  if (width < 1 || visible == 0) return;
  for (int column = 1, seen = 0; column <= columnCount(); ++column) {
    seen += !isColumnHidden(column);
    setColumnPixels(column, width / visible + (seen > visible - width % visible));
  }
}

void CTmSpread::SetLastColWidth() {
  const int width = clientRect().width();
  int taken = 0, last = 0;
  for (int column = 1; column <= columnCount(); ++column)
    if (!isColumnHidden(column)) taken += columnPixels(column), last = column;
  const int filling = columnPixels(last) + width - taken;
  if (width >= 1 && filling > 0) setColumnPixels(last, filling);
}

void CTmSpread::SetMaxTextColWidth(int column, double minimum) {
  if (const auto needed = textWidth({column, 0, column, rowCount()}))
    setColumnWidth(column, std::max(*needed, minimum));
}

void CTmSpread::SetMaxTextRowHeight(int row, double minimum) {
  auto needed = textHeight({kAll, row});
  if (!needed) return;
  // A span whose upper rows are all hidden shows its text in this row.
  int firstHidden = row;
  while (!isRowHidden(row) && firstHidden > 1 && isRowHidden(firstHidden - 1)) --firstHidden;
  for (int column = 1; firstHidden < row && column <= columnCount(); ++column)
    if (const int start = spanStartRow(column, row); start >= firstHidden)
      needed = std::max(needed, textHeight({kAll, start}));
  setRowHeight(row, std::max(*needed, minimum));
}

void CTmSpread::SetMaxTextRowsHeight(double) {
  for (int row = 1; row <= rowCount(); ++row) SetMaxTextRowHeight(row, 16);
}
