// What the operator is told or asked. A box is modal, but runs no loop of its own: texts come from the midst of
// handlers, which must not be entered again.
#pragma once

#include <QDialog>
#include <deque>
#include <functional>

class QLabel;
class QScrollArea;

class CTMDialog : public QDialog {
 public:
  enum class Buttons { Ok, YesNo };  // "OK" and "Yes" accept

  CTMDialog(QWidget* parent, Buttons buttons);
  void SetMessage(const QString& text, const QString& caption);  // plain text

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  QLabel* text_;
  QScrollArea* view_;
};

// Shows boxes one after the other, each when the event that brought it is done with.
class MessageBoxes : public QObject {
 public:
  explicit MessageBoxes(QWidget& window) : window_(window) {}

  // A text that is shown or waits isn't added again. With `yes` it is a question.
  void add(const QString& caption, const QString& text, std::function<void()> yes = {});

 private:
  struct Box {
    QString caption, text;
    std::function<void()> yes;
  };

  void showFirst();

  QWidget& window_;
  std::deque<Box> boxes_;  // the first one is shown
};
