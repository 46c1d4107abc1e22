#pragma once
#include <QList>
#include <QString>
#include <QWidget>
#include <functional>
#include <memory>

class QMenu;

namespace ui {

/// One tool of a band. A band is data: the same one serves as a toolbar and as a popup menu.
struct Tool {
  enum class Kind : quint8 { Button, Tick, Separator, Menu, List, TextBox, Label } kind = Kind::Button;
  QString key;
  QString caption;
  QString icon;  ///< name of a picture of the icon set; may be empty
  bool enabled = true;
  bool ticked = false;
  QStringList items;  ///< of a List
  QList<Tool> tools;  ///< of a Menu
  QString tip;
  QString text;      ///< of a TextBox, or the chosen item of a List
  QString shortcut;  ///< "Ctrl+S"; empty: the usual one of its picture (save, refresh, print, search, add,
                     ///< delete)
};

/// A band of tools as a toolbar. Tools that don't fit go behind a "more" button. In a bar made with a parent,
/// the tools' shortcuts work while the keyboard is anywhere in that parent, and F10 goes to the tools
/// themselves: then the arrows and Enter work, and Esc goes back.
class CommandBar : public QWidget {
  Q_OBJECT
 public:
  explicit CommandBar(QWidget* parent = nullptr);
  ~CommandBar() override;

  void setTools(const QList<Tool>& tools);
  const QList<Tool>& tools() const;
  void setEnabled(const QString& key, bool enabled);
  void setTicked(const QString& key, bool ticked);
  void setVisible(const QString& key, bool visible);
  void setCaption(const QString& key, const QString& caption);
  QString text(const QString& key) const;  ///< of a TextBox or the chosen item of a List
  void setText(const QString& key, const QString& text);
  using QWidget::setEnabled;
  using QWidget::setVisible;
  QSize sizeHint() const override;
  QSize minimumSizeHint() const override;

  /// The same band as a popup; `run` gets the chosen tool. Returns at once.
  static void popup(const QList<Tool>& tools, QPoint globalPos, const std::function<void(const Tool&)>& run);
  /// The popup's menu itself, for those who show it their own way and for tests.
  static std::unique_ptr<QMenu> menu(const QList<Tool>& tools, const std::function<void(const Tool&)>& run);

 signals:
  void triggered(const ui::Tool& tool);  ///< with its new tick or text
  void menuRequested(const ui::Tool& tool, QPoint globalPos);

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void changeEvent(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  static void fill(QMenu& menu, const QList<Tool>& tools, const std::function<void(const Tool&)>& run);
  struct Private;
  std::unique_ptr<Private> d;
};

/// A caption from data as a button or a menu shows it: its "&" is a letter, not a mark for the keyboard.
QString plainCaption(QString caption);

}  // namespace ui
