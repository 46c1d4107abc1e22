#pragma once
#include "rules/statistics/fieldcounts.h"
#include "windows/statistics/statisticswindow.h"

class ConditionEditor;
class QButtonGroup;

/// Finds students, applicants or staff by conditions, and counts them by a field.
class udeThongke : public StatisticsWindow {
  Q_OBJECT
 public:
  udeThongke();

  /// Runs the saved search that the choice names, if any.
  void choose(const TreeChoice& choice) override;
  /// Takes over a search and runs it, under the chosen node unless "Tất cả" is chosen.
  void LoadDSFind(statistics::Search search);

 private:
  static const ToolOf<udeThongke> kTools[];

  QWidget* makePanel();
  void takeOption(int option);
  void setPersons(statistics::Persons persons);
  /// Where the persons are sought while the tree's node counts.
  QString soughtNode() const;
  /// What the boxes and the tree say now.
  statistics::Search asked(bool underNode) const;
  bool ignoresNode() const;
  void find();
  void showFound(const statistics::Search& search);
  void addRecords(const sql::Recordset& records);
  void CountByField();
  void showCounted(int row);

  QStringList& clipboard() const;
  void toClipboard(const QStringList& codes);
  void printForms();
  void findInTree();
  void ShowClipList();
  void removeFromClipboard();
  void clipCurrent();
  void clipAll();
  void saveSearch();
  void openSearch();

  statistics::Persons persons_ = statistics::Persons::Students;
  QList<RecordField> listed_, countable_;
  std::optional<statistics::Search> shown_;  ///< what filled the list
  statistics::Search counted_;
  QList<statistics::Counted> countedRows_;

  grid::Grid *grid_, *counts_;
  QButtonGroup* options_;
  ui::ComboList *level_, *mode_, *countField_;
  ConditionEditor* conditions_;
};
