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
};

/// A band of tools as a toolbar. Tools that don't fit go behind a "more" button.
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

  /// The same band as a popup; `run` gets the chosen tool.
  static void popup(const QList<Tool>& tools, QPoint globalPos, const std::function<void(const Tool&)>& run);
  /// The popup's menu itself, for those who show it their own way and for tests.
  static std::unique_ptr<QMenu> menu(const QList<Tool>& tools, const std::function<void(const Tool&)>& run);

 signals:
  void triggered(const ui::Tool& tool);  ///< with its new tick or text
  void menuRequested(const ui::Tool& tool, QPoint globalPos);

 private:
  struct Private;
  std::unique_ptr<Private> d;
};

}  // namespace ui
