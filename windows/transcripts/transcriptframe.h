#pragma once
#include "rules/transcripts/classsheet.h"
#include "windows/shared/students/studentlistwindow.h"

class QLabel;
class QLineEdit;

namespace transcripts {

class DecisionPanel;

/// What the six transcripts of a class share: the choice of a period and of a single student, the list of
/// students, the filter by result with the move to the archive, and the tools that work on any such list.
///
/// A window keeps its class, its regulation and the marks it has read to itself, so any number of them can be
/// open side by side.
class TranscriptFrame : public StudentListWindow {
  Q_OBJECT
 public:
  /// Takes a class: its periods are offered, and the latest one with marks is read.
  void Malop(const QString& classCode);

 protected:
  TranscriptFrame(const QString& caption, QString command, Sheet sheet, const QString& classCode);

  /// The first tools; the frame's own follow with `finishTools`. Under regulation 22 reading needs no right.
  void addReading(const QString& key, const QString& caption, const char* icon, std::function<void()> run,
                  bool separatorBefore = false, ui::Tool::Kind kind = ui::Tool::Kind::Button);
  void finishTools();
  /// A tool that the period or the list at hand has no use for is away.
  void offer(const QString& tool, bool offered);

  /// Filters the list, also when it is read anew, until another filter of the same name takes its place.
  void filterBy(const QString& name, const std::function<void()>& filter);
  /// Asks what to do with changes, and reads the students for the chosen period. False when the list must
  /// stay. `again` does the whole reading once more.
  bool beginReading(Goal goal, const QString& heading, const std::function<void()>& again);
  /// Empties the list, gives it the students' columns and these, and names it.
  void setUpList(const QString& layoutName, const QList<grid::Column>& columns, int headingRows);
  int addStudentRow(const ListedStudent& student);
  /// Where an archived student's reason stands, and the statistics see that he has left.
  void noteArchived(int row, const ListedStudent& student);
  void finishReading();

  virtual void LoaddiemTHCN() = 0;  ///< the usual reading
  virtual void periodChanged();
  virtual void printExamList();
  virtual QString statistics() const = 0;
  virtual QStringList colourHelp() const { return {}; }

  bool by22() const { return regulation_.by22(); }
  std::optional<Period> chosenPeriod() const;
  /// The shown students with something in the current column; throws a `Refusal` when there is no such
  /// column.
  QStringList studentsOfColumn(bool onlyFilled) const;
  QString unitOfColumn() const;  ///< empty where it holds no course unit

  const QString command_;
  const Sheet sheet_;
  QString class_;
  Regulation regulation_;

  // What the list shows.
  Review review_;
  QList<ListedStudent> students_;
  grades::MarkBook book_;

  /// Those that a window has no use for stay hidden.
  QCheckBox *withMarks_, *countConduct_, *countGraduation_, *countStudying_;

 private:
  void choosePeriod();
  Listing chosenStudents() const;
  int readingRight() const { return by22() ? Right::None : Right::Print; }
  Outcome outcomeAt(int row) const;
  void showDecisions();
  void filterByResult();
  void archiveGroup();
  void hideRows();
  void showRows();
  void printList();
  void showHelp();

  ui::ComboList* cboHK_;
  QLineEdit* txtMaSV_;
  QLabel* heading_;
  DecisionPanel* decisions_;
  int shownPeriod_ = -1;  ///< its place in the list
  Listing listing_;
  QList<std::pair<QString, std::function<void()>>> filters_;
};

}  // namespace transcripts
