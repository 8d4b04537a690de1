#include "QelTestModule/controls/dialogs/skin.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/helpers/files.h"
#include "QelTestModule/framework/base/settings/ini.h"
#include "platform/files.h"

namespace {

// All fields of a label's line but its name. They are taken in the order of these statements.
CxStatic* makeLabel(Fields& fields, QWidget* parent) {
  const auto text = [&] { return QString::fromStdString(fields.text()); };
  const auto flag = [&] { return fields.text().starts_with('T'); };
  const auto byte = [&] { return fields.number() & 0xFF; };
  const auto pixels = [&] { return std::clamp(fields.number(), -0x8000, 0x7FFF); };

  const QString face = text();
  const bool bold = flag();
  const bool italic = flag();
  QFont font = look::font(face, fields.number(), bold ? look::kBold : look::kNormal);
  font.setItalic(italic);
  const QColor colour{byte(), byte(), byte()};
  for (int unused = 0; unused < 3; ++unused) fields.text();
  const QRect rect{pixels(), pixels(), pixels(), pixels()};
  const QString side = text();
  const QString caption = text();
  const bool hasToolTip = flag();
  const QString toolTip = text();

  auto* label = new CxStatic(parent, caption.isEmpty() ? " " : caption,
                             {side == "L"   ? Qt::AlignLeft
                              : side == "M" ? Qt::AlignHCenter
                                            : Qt::AlignRight});
  label->setGeometry(rect);
  label->SetFont(font);
  label->SetTextColor(colour);
  label->SetTransparent(true);
  if (hasToolTip && !caption.isEmpty()) label->SetTooltipText(toolTip);
  label->show();
  return label;
}

}  // namespace

void CSkinDialog::OnInitDialog() {
  if (CxFile::IsFileExist(file_)) LoadSkins();
}

void CSkinDialog::LoadSkins() {
  Free();
  const CIniFile skin(file_);
  if (const std::string picture = skin.ReadString("BACK_IMAGE", "Main", ""); !picture.empty())
    LoadBitmapW(file_.parent_path() / nativePath(picture).relative_path());
  if (!background_.isNull()) {
    move(0, 0);
    resize(background_.size());
  }
  ReadLaBeltInfo(skin);
}

void CSkinDialog::ReadLaBeltInfo(const CIniFile& skin) {
  std::vector<std::string> keys;
  skin.ReadSection("LABELs", keys);
  for (int position = 0; position < std::ssize(keys); ++position) {
    const std::string line = skin.ReadString("LABELs", keys[position], "");
    if (line.empty()) continue;
    Fields fields(line);
    labels_.push_back({QString::fromStdString(fields.text()), position, makeLabel(fields, this)});
  }
}

void CSkinDialog::Free() {
  background_ = {};
  for (const Label& label : std::exchange(labels_, {})) delete label.control;
  update();
}

void CSkinDialog::LoadBitmapW(const std::filesystem::path& picture) {
  const QImage loaded = QImage::fromData(QByteArrayView(readFile(picture).value_or("")));
  if (!loaded.isNull()) background_ = loaded;
  update();
}

void CSkinDialog::SetLableText(const QString& name, const QString& text) {
  if (const int index = GetLabelIndex(name); index >= 0) labels_[index].control->SetWindowTextW(text);
}

void CSkinDialog::SetLabelTextColor(const QString& name, const QColor& colour) {
  if (const int index = GetLabelIndex(name); index >= 0) labels_[index].control->SetTextColor(colour);
}

int CSkinDialog::GetLabelIndex(const QString& name) const {
  const auto found = std::ranges::find(labels_, name, &Label::name);
  return found == labels_.end() ? -1 : static_cast<int>(found - labels_.begin());
}

void CSkinDialog::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, look::kSkinBackground);
  painter.drawImage(rect.topLeft(), background_);
}
