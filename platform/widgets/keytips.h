#pragma once
#include <QLabel>
#include <QPointer>
#include <functional>

namespace ui {

/// Small labels with a letter or digit each over what the keyboard can reach.
class KeyTips {
 public:
  explicit KeyTips(QWidget* over) : over_(over) {}
  ~KeyTips() { clear(); }

  /// Takes the first free one of the wanted signs, then any that is free.
  void add(const QString& wanted, QPoint middle, std::function<void()> run);
  void clear();
  bool isShown() const { return !tips_.isEmpty(); }
  /// Runs what the typed sign stands for; false when nothing does.
  bool type(QChar sign);

 private:
  struct Tip {
    QChar sign;
    QPointer<QLabel> label;
    std::function<void()> run;
  };
  QWidget* over_;
  QList<Tip> tips_;
};

}  // namespace ui
