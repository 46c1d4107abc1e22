#pragma once
#include <QSet>
#include <functional>
#include <list>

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
  /// To be given by whatever reads results, before it does: how to read once more what is chosen now.
  void readBy(std::function<void()> read, Reading kind);
  bool isReading() const { return reading_; }
  /// The rows that are hidden now are the window's own choice. All others are hidden, or shown, by the user.
  void noteFiltered(grid::Grid& grid);
  /// What was typed is stored, or given up.
  void forgetTyped();

  /// Reads them anew if something may have been stored since, and in any case before they are stored.
  /// `number` counts the shown rows.
  void renew(bool storing, const std::function<void()>& number);
  /// Saving itself joins what others have stored, and says where that goes before what was typed.
  bool areJoined() const { return read_ && kind_ == Reading::AroundTyped; }
  /// What has changed since the user was told last, in words; mostly nothing.
  QString takeNews();

 private:
  /// A cell, by its row and column.
  using Place = std::pair<QString, QString>;
  struct List {
    grid::Grid* grid;
    QHash<Place, QString> typed = {};  ///< with what stood there
    QSet<QString> filteredOut = {};
  };
  struct Typed;
  struct AsLeft;
  static QString lineOf(const List& list, int row, QList<Typed>& typed);
  static AsLeft leave(const List& list);
  static void putBackColumns(grid::Grid& grid, const QList<grid::Column>& columns);
  void putBack(List& list, const AsLeft& left);

  std::list<List> lists_;
  std::function<void()> read_;
  Reading kind_ = Reading::Whole;
  bool reading_ = false;
  StoredNews stored_;

  QSet<QString> changedRows_;
  QStringList kept_, lost_;  ///< whose typed cells stay, though his results are others now; and whose can't
};
