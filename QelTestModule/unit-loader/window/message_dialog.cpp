#include "QelTestModule/unit-loader/window/message_dialog.h"

#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScrollArea>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>
#include <utility>

#include "QelTestModule/controls/base/look.h"

namespace {

constexpr int kMargin = 16, kCaptionHeight = 40;
constexpr int kNarrowest = 260, kWidest = 560, kTallest = 400;  // of the text; what is more can be scrolled

}  // namespace

CTMDialog::CTMDialog(QWidget* parent, Buttons buttons) : QDialog(parent), text_(new QLabel), view_(new QScrollArea) {
  setModal(true);
  text_->setTextFormat(Qt::PlainText);
  text_->setWordWrap(true);
  text_->setAlignment(Qt::AlignLeft | Qt::AlignTop);
  view_->setWidget(text_);
  view_->setWidgetResizable(true);
  view_->setFrameShape(QFrame::NoFrame);
  view_->setFocusPolicy(Qt::NoFocus);

  auto* row = new QHBoxLayout;
  row->addStretch();
  const auto addButton = [&](const char* label, DialogCode answer) {
    auto* button = new QPushButton(label);
    connect(button, &QPushButton::clicked, this, [this, answer] { done(answer); });
    row->addWidget(button);
    return button;
  };
  if (buttons == Buttons::YesNo) addButton("Yes", Accepted);
  // The Enter key starts nothing.
  QPushButton* harmless = buttons == Buttons::YesNo ? addButton("No", Rejected) : addButton("OK", Accepted);

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(kMargin, kCaptionHeight, kMargin, kMargin);
  layout->setSpacing(kMargin);
  layout->setSizeConstraint(QLayout::SetFixedSize);
  layout->addWidget(view_);
  layout->addLayout(row);
  harmless->setDefault(true);
  harmless->setFocus();
}

void CTMDialog::SetMessage(const QString& text, const QString& caption) {
  setWindowTitle(caption);
  text_->setText(text.trimmed().remove('\r'));
  const int unwrapped = text_->fontMetrics().size(0, text_->text()).width() + 1;
  const int width = std::clamp(unwrapped, kNarrowest, kWidest);
  const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  view_->setFixedSize(width + scrollBar, std::min(text_->heightForWidth(width) + scrollBar, kTallest));
}

// A terminal's screen may have no window manager to draw frame and caption.
void CTMDialog::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  look::drawFrame(painter, rect(), look::kShadow);
  painter.setFont(look::font(look::kUsualHeight, look::kBold));
  painter.drawText(QRect(kMargin, 0, width() - 2 * kMargin, kCaptionHeight), Qt::AlignLeft | Qt::AlignVCenter,
                   windowTitle());
}

void MessageBoxes::add(const QString& caption, const QString& text, std::function<void()> yes) {
  if (std::ranges::any_of(boxes_, [&](const Box& box) { return box.caption == caption && box.text == text; })) return;
  boxes_.push_back({caption, text, std::move(yes)});
  if (boxes_.size() == 1) QTimer::singleShot(0, this, &MessageBoxes::showFirst);
}

void MessageBoxes::showFirst() {
  const Box& box = boxes_.front();
  auto* dialog = new CTMDialog(&window_, box.yes ? CTMDialog::Buttons::YesNo : CTMDialog::Buttons::Ok);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->SetMessage(box.text, box.caption);
  connect(dialog, &QDialog::finished, this, [this](int answer) {
    const auto yes = std::move(boxes_.front().yes);
    boxes_.pop_front();
    if (!boxes_.empty()) QTimer::singleShot(0, this, &MessageBoxes::showFirst);
    if (yes && answer == QDialog::Accepted) yes();
  });
  dialog->show();
}
