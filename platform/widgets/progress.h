#pragma once
#include <QString>

class QWidget;

namespace ui {

/// Progress of a long action, shown in the main window's status bar while it lives. Steps are drawn at most
/// every few hundredths of a second, so a loop may call `step` for every row. Short actions show no bar;
/// without a host nothing is shown.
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
  qint64 maximum_, value_ = 0;
  QString caption_;
  Progress* outer_;  ///< the action that this one is a part of
};

}  // namespace ui
