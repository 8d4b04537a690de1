// A dialog whose background, size and labels come from a skin file; docs/controls.md tells its format. What is missing
// or damaged is left out without a word: the labels then stand on a plain ground.
#pragma once

#include <QImage>
#include <filesystem>
#include <vector>

#include "QelTestModule/controls/dialogs/templates.h"
#include "QelTestModule/controls/widgets/statics.h"

class CIniFile;

class CSkinDialog : public OwnerDrawn<CTmDialog> {
 public:
  struct Label {
    QString name;
    int keyPosition;  // in the file's section, from 0 on; empty keys count too
    CxStatic* control;
  };

  using OwnerDrawn::OwnerDrawn;

  void SetSkinFile(const std::filesystem::path& file) { file_ = file; }  // for the first showing, or `LoadSkins`
  void LoadSkins();
  void ReadLaBeltInfo(const CIniFile& skin);  // adds its labels
  void Free();
  void LoadBitmapW(const std::filesystem::path& picture);  // another background; the size stays

  // Of several labels with one name, the first.
  void SetLableText(const QString& name, const QString& text);
  void SetLabelTextColor(const QString& name, const QColor& colour);
  int GetLabelIndex(const QString& name) const;  // -1: there is none
  const std::vector<Label>& labels() const { return labels_; }

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  void OnInitDialog() override;

 private:
  std::filesystem::path file_;
  QImage background_;
  std::vector<Label> labels_;
};
