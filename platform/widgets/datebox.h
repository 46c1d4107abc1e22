#pragma once
#include <QDate>
#include <QLineEdit>

namespace ui {

/// A date as dd/MM/yyyy, typed or picked from a calendar (F4, Alt+Down); it may be empty. "5/3/26", "050326",
/// "5.3" and "2026-03-05" are understood as well; the arrows go a day up or down. What is no date stays as it
/// was typed, in red.
class DateBox : public QLineEdit {
  Q_OBJECT
 public:
  explicit DateBox(QWidget* parent = nullptr);

  /// An invalid QDate when the box is empty or holds no date.
  QDate date() const { return read(text()); }
  void setDate(const QDate& date);
  /// False when something was typed that is no date: ask before saving.
  bool isSound() const { return text().trimmed().isEmpty() || date().isValid(); }

  static QDate read(const QString& typed);

 signals:
  void dateChanged(const QDate& date);  ///< by the user, when the box is left or Enter was pressed

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool next) override;
  void focusOutEvent(QFocusEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;

 private:
  void openCalendar();
  void choose(const QDate& date);
  bool isBeside(const QWidget* part) const;
  void settle(bool mayGoOn = false);
  void settleUnasked();

  QString settled_;  ///< the text that was last told of
};

}  // namespace ui
