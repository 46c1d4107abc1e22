#pragma once
#include "rules/statistics/classes.h"
#include "windows/base/childwindow.h"

/// Base of the windows that count and search. Their lists are for reading, and they take the node of the main
/// window's tree as it is when a command is given.
class StatisticsWindow : public ChildWindow {
  Q_OBJECT
 protected:
  /// The rights are those on its own command, whoever opens it.
  StatisticsWindow(const QString& caption, const QString& command);

  grid::Grid* addList(const QString& layoutName);
  /// In place of the list's columns and rows. A row's id is its place in the table, also after sorting.
  void showTable(grid::Grid& list, const statistics::Table& table) const;
  /// Shows what follows from marks, and once more when these may have changed since.
  void follow(const std::function<void()>& show);
  /// Under the list's own title.
  static void print(const grid::Grid& list);

  ui::ComboList* makeList(const char* name, const ui::ComboItems& items, std::function<void()> chosen = {});
  /// Levels ("CD") or study modes ("HT"); the number is the weight. With `withAll` "Tất cả" is chosen.
  ui::ComboList* makeWeightList(const char* name, const QString& group, bool withAll);
  /// The years from 2005 to two years ahead below "Tất cả"; the key is the last two digits.
  static ui::ComboItems years();

  /// The tree's root where no node is chosen.
  static TreeChoice chosenNode();
  /// Names the cohort that is chosen there behind a title: its code is its major's.
  static QString withCohort(const QString& title);
  /// The unit or section whose staff that node stands for; empty for all units.
  static QString chosenStaff();
};
