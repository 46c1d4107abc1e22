#pragma once
#include "rules/exams/entrants.h"
#include "windows/exams/allocation/examchoice.h"
#include "windows/shared/exams/examparts.h"

class QCheckBox;
class QLabel;
class QRadioButton;

namespace exams {

/// The students who are to be placed, read for each subject anew: exemptions and marks are the subject's.
class EntrantList : public QObject {
  Q_OBJECT
 public:
  static std::span<const grid::Column> columns();
  /// Lives as long as the grid, which has those columns.
  EntrantList(grid::Grid* grid, const ExamChoice& chosen);

  // What stands beside the grid.
  QCheckBox* const withMarks;
  NumberBoxes* const numbers;
  QRadioButton* const byName;
  QLabel* const remarks;  ///< who isn't on the list, and why

  grid::Grid& grid() { return *grid_; }
  void clear();           ///< for another round
  void show();            ///< anew, if any were listed
  void showForSubject();  ///< the same, or else those of the round

  void LoadDSThiSinh();
  void loadUnplaced();
  void LoadDSClipboard();
  void listUnder(const QStringList& codes);  ///< of classes, or what codes begin with
  /// Who was taken out of a room waits for another one, wherever he came from.
  void listAgain(const QStringList& students);

  void hide(const QList<int>& rows);
  void hideSelected();
  void hidePassed();
  void sortByName();

  void numberStudents();
  QList<Numbered> numbered(const QList<int>& rows) const;
  void KtraSBD() const;  ///< refuses when somebody has no number

 private:
  using Read = std::function<QList<Entrant>(Remarks*)>;
  int add(const Entrant& one);
  void showRemarks();
  EntrantChoice choice(bool onlyUnplaced) const;
  void list(const Read& read);

  grid::Grid* grid_;
  const ExamChoice chosen_;
  Read read_;                 ///< how those that are shown were read
  Remarks told_;              ///< of them
  QSet<QString> leftOut_;     ///< of them by the user, for all subjects
  QSet<QString> renumbered_;  ///< though they had numbers in the round
};

}  // namespace exams
