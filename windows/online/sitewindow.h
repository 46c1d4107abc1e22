#pragma once
#include "rules/online/sites.h"
#include "windows/base/childwindow.h"

class QStackedWidget;
namespace ui {
class TabStrip;
}

/// One tab of a `SiteWindow`, with tools of its own.
class SitePage : public ChildWindow {
  Q_OBJECT
 public:
  /// After each connection to the site.
  virtual void start() {}
  /// Whenever the tab comes to the front.
  virtual void enter() {}
  /// Asks about what isn't saved; false when the user has to mend something first.
  virtual bool mayLeave() { return mayLeaveRows(); }

 protected:
  /// Its caption, for the audit rows, and its rights are those of the command.
  explicit SitePage(const QString& command);

  /// A grid in which nothing is stored; what isn't locked in it only picks rows.
  grid::Grid* addList(const QString& layoutName, std::span<const grid::Column> columns,
                      const QString& title = {});
  /// Calls back, guarded, when another row of the grid becomes the current one.
  void whenRowChosen(grid::Grid* grid, std::function<void(int row)> chosen);
  /// Takes all rows out of such a grid; whichever is chosen next counts as another one.
  void empty(grid::Grid* grid);
  void leaveRow(grid::Grid* grid);  ///< none is the current one, and the same can be chosen again

  /// Widgets that share the room by their weights; the user can move the line between them.
  static QWidget* split(Qt::Orientation orientation, std::initializer_list<std::pair<QWidget*, int>> parts);

 private:
  QHash<grid::Grid*, std::pair<QString, qint64>> chosenRows_;
};

/// A window whose tabs work on the database of another program. While that doesn't answer, only the tab with
/// the connection can be shown.
class SiteWindow : public ChildWindow {
  Q_OBJECT
 public:
  static QString captionOf(const QString& command);
  /// Brings a tab to the front, as a click does.
  void showTab(const QString& key);
  SitePage& page() const;  ///< the one in front

 protected:
  SiteWindow(const QString& command, online::Site site);

  void addTab(const QString& key, const QString& caption, const QString& icon, SitePage* page);
  /// The boxes for the login and "Kết nối", for the tab with this key.
  QWidget* makeConnectionPanel(const QString& tab, const QString& heading);
  /// When all tabs stand: connects, and shows the first one or the connection.
  void open();

  /// Brings the site's tables to the shape that the tabs need; `byButton` after "Kết nối".
  virtual void prepare(bool /*byButton*/) {}
  /// The user has asked for a tab while connected.
  virtual void tabChosen(const QString& /*key*/) {}
  void closeEvent(QCloseEvent* event) override;

 private:
  QList<SitePage*> pages() const;
  bool mayLeavePages();
  bool answers() const;
  void start(bool byButton);
  void connectWith(const sql::Login& login);
  void switchTo(const QString& key);

  const online::Site site_;
  ui::TabStrip* tabs_;
  QStackedWidget* pages_;
  QString connectionTab_;
  bool connected_ = false;
};
