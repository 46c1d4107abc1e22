#pragma once
#include <QSet>
#include <functional>
#include <list>

#include "rules/common/mainwindow.h"
#include "rules/common/storednews.h"
#include "windows/base/childwindow.h"

/// The results that a window shows. They follow from marks that people go on entering, so what was computed
/// before mustn't be printed or stored any more: `ChildWindow` has them read anew when its user comes back to
/// them. He then finds the lists as he left them: what he typed and hasn't saved, the rows that he hid, his
/// columns, and his place.
class ShownResults {
 public:
  using Reading = ChildWindow::Reading;

  /// Keeps what the user does in this grid, which lives as long as the window.
  void watch(grid::Grid& grid);
  /// To be given by whatever reads results, before it does: how to read once more what is chosen now, also
  /// above the main window's tree.
  void readBy(std::function<void()> read, Reading kind);
  bool isReading() const { return reading_; }
  /// The rows that are hidden now are the window's own choice. All others are hidden, or shown, by the user.
  void noteFiltered(grid::Grid& grid);

  /// Whether something may have been stored since. The program asks that by itself: without a server its user
  /// goes on with what is shown.
  bool mayBeOld() const;
  /// Reads them anew if something may have been stored since, and in any case before they are stored.
  /// `number` counts the shown rows.
  void renew(bool storing, const std::function<void()>& number);
  /// Saving itself joins what others have stored, and says where that goes before what was typed.
  bool areJoined() const { return read_ && kind_ == Reading::AroundTyped; }
  /// They are lists to type and paste in, which stay as they are while the window is in front.
  bool waitForReturn() const { return read_ && kind_ == Reading::OnReturn; }
  /// What has changed since the user was told last, in words; mostly nothing.
  QString takeNews();

 private:
  struct List {
    grid::Grid* grid;
    QSet<QString> filteredOut = {};
  };
  struct Typed;
  struct AsLeft;
  QString lineOf(const grid::Grid& grid, int row, QList<Typed>& typed) const;
  AsLeft leave(const List& list) const;
  static void putBackColumns(grid::Grid& grid, const QList<grid::Column>& columns);
  void putBack(List& list, const AsLeft& left);

  std::list<List> lists_;
  std::function<void()> read_;
  Reading kind_ = Reading::Whole;
  ListChoice narrowedTo_;  ///< when the user read them last
  bool reading_ = false;
  StoredNews stored_;

  QSet<QString> changedRows_;
  QStringList kept_, lost_;  ///< whose typed cells stay, though his results are others now; and whose can't
};
