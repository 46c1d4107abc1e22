#pragma once
#include <QSplitter>

namespace ui {

/// A main part with a panel at its left or right side. The panel keeps its width when the window changes; the
/// bar between them is dragged, and a double click on it hides the panel or brings it back.
class SideSplitter : public QSplitter {
  Q_OBJECT
 public:
  enum class Side : quint8 { Left, Right };
  SideSplitter(QWidget* panel, QWidget* main, Side side = Side::Left, QWidget* parent = nullptr);

  int panelWidth() const { return width_; }
  void setPanelWidth(int width);
  bool isPanelShown() const { return shown_; }
  void setPanelShown(bool shown);

 signals:
  void panelChanged();  ///< its width or whether it shows, by the user

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  void place();
  QWidget* panel_;
  int width_;  ///< also while the panel is hidden
  bool shown_ = true;
};

}  // namespace ui
