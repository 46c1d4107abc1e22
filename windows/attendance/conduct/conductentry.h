#pragma once
#include "rules/attendance/conductmarks.h"
#include "rules/attendance/criteria.h"
#include "windows/attendance/conduct/conductwindow.h"

/// "Điểm rèn luyện": the scores of a class in one term, criterion by criterion. What is typed is stored at
/// once, with the sums, the term's score and the rank that follow from it.
class RL_NhapDiem : public ConductWindow {
  Q_OBJECT
 public:
  explicit RL_NhapDiem(const TreeChoice& theClass);

 private:
  void LoaddiemRenLuyen();
  void layOutScores();
  QString title() const;
  void showStored(const QStringList& students, attendance::WithAverage withAverage);
  void showColumns();
  bool mayTake(int column, const QString& text) const;
  void cellChanged(int row, int column);
  void SavediemCell();

  void requireEntry() const;
  void fillWithMaximum();
  void deleteTerm();
  void saveAll();
  void importCells();
  void defineCriteria();

  static const ToolOf<RL_NhapDiem> kTools[];
  const QString class_;
  int term_ = 0;
  QList<attendance::Criterion> criteria_;
  QCheckBox *classScores_, *selfScores_, *blank_;
  QLabel* refusal_;                               ///< why nothing can be typed
  QHash<QString, attendance::TermConduct> seen_;  ///< by student, as the list shows it
  QList<attendance::ConductEdit> edits_;          ///< of the action that is being typed or pasted
};
