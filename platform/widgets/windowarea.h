#pragma once
#include <QWidget>
#include <functional>
#include <memory>

namespace ui {

/// Where a window takes keys: where it took them last, or else in its first part that does.
QWidget* keyTaker(QWidget& window);

/// The main window's inner area: every child window fills it and has a tab. Behind them a picture is painted.
/// Wherever the keyboard is, Ctrl+Tab goes to the next window and Ctrl+W or Ctrl+F4 closes one, as a middle
/// click on its tab does.
class WindowArea : public QWidget {
  Q_OBJECT
 public:
  explicit WindowArea(QWidget* parent = nullptr);
  ~WindowArea() override;

  /// Takes the window over and shows it; its title is the tab's caption, also when it changes. It is deleted
  /// when it closes, however it is closed.
  void add(QWidget* window);
  QList<QWidget*> windows() const;
  QWidget* current() const;
  void activate(QWidget* window);
  /// False when the window refused to close.
  bool close(QWidget* window);
  bool closeAll();
  /// Windows of which this is true come to the front before they are closed, as they may ask something.
  void setMayAsk(std::function<bool(const QWidget&)> mayAsk);
  void setBackground(std::function<void(QPainter&, const QRect&)> paint);

 signals:
  void currentChanged(QWidget* window);
  void windowAdded(QWidget* window);
  void windowRemoved(QWidget* window);
  void tabMenuRequested(QWidget* window, QPoint globalPos);

 protected:
  void paintEvent(QPaintEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace ui
