#pragma once
#include <QString>

class QWidget;

namespace ui {

// What the user sees while the program works. All of it goes by itself when the program listens again.

/// The waiting cursor at once: for what the user has just asked for, which may be one long statement.
void showWaiting();
/// A sign of life from work that can't count its steps. Once that has lasted a moment, the waiting cursor and
/// a bar appear. Statements and the rows of grids give it by themselves, so most windows need nothing more.
void stillWorking();

/// Progress of a long action that knows its steps, shown in the main window's status bar while it lives.
/// Steps are drawn at most every few hundredths of a second, so a loop may call `step` for every row. Short
/// actions show no bar; without a host nothing is shown.
///
///     ui::Progress progress(rows.rowCount(), "Đọc danh sách phòng");
///     for (...) progress.step();
class Progress {
 public:
  explicit Progress(qint64 maximum, const QString& caption = {});
  ~Progress();
  Progress(const Progress&) = delete;
  void step(const QString& caption = {});
  void step(qint64 count);

  /// The widget the bars are drawn in, set by the start form and then the main window.
  static void setHost(QWidget* host);

 private:
  friend void stillWorking();
  qint64 maximum_, value_ = 0;
  QString caption_;
  Progress* outer_;  ///< the action that this one is a part of
};

}  // namespace ui
