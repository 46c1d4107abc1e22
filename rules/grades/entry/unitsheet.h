#pragma once
#include "rules/common/persons/addedtests.h"
#include "rules/grades/entry/marktable.h"
#include "rules/grades/entry/sheetverdict.h"
#include "rules/grades/register/studyregister.h"

// The marks of some students in one course unit, as every window that enters them shows them.

namespace grades {

struct MarkColumn {
  QString key;
  QString caption;
  double weight = kTestLan;  ///< of the component: a `Lan`, or 0.1 ... 2.2 for a part of an exam
  QString pattern = "0.0";
  QString formula;  ///< empty for a column that is typed

  int lan() const { return lanOf(weight); }
  bool isTest() const { return testCoefficient(key) > 0; }
  bool isExam() const { return lan() >= Lan::First && lan() <= Lan::Third; }
  bool isComputed() const { return !formula.isEmpty(); }
  /// A mark as the column's cells show it.
  QString text(std::optional<double> mark) const;
};

struct MarkLine {
  QString student;
  /// As shown: averages that say nothing yet, such as those before the first sitting, are left out.
  Marks marks;
  Marks firstStudy;                 ///< set aside, of a student who studies the unit again
  Process state = Process::Normal;  ///< as `RegisterEntry::shown` has it
  bool studiesAgain = false;        ///< registered for a re-study
  /// Registered for a retake that he needs. Who is exempt or passes after all needs none, unless he has paid
  /// for it. A registration from before he studied the unit again counts once he has sat the new exam.
  bool retakes = false;
  Absences missed, missedAtFirst;
  QString group;  ///< a study group in which some were missed, by whose rules they count
  QString note;
  SheetVerdict verdict;
  bool formulaFailed = false;  ///< at the last entry; the column kept its mark
  /// What is stored counts his absences otherwise, or has a 0 for those that are allowed now. A recomputation
  /// would mend that.
  bool isOutdated = false;

  QString conditionText() const;
  QString outcomeText() const;
  /// What is stored with the final mark.
  QString result() const { return state == Process::Exempt ? kExemptResult : outcomeText(); }
  /// Whether a recomputation touches his marks.
  bool isRecomputed() const { return state != Process::Exempt && !verdict.carriedOver; }
};

/// Names of the conditions from `ExamCondition::None` on, and of the outcomes from `Outcome::Retake` on.
extern const QStringList kConditionNames, kOutcomeNames;

/// What the sheets of several course units are made of, read with as many statements as for one.
class SheetData {
 public:
  SheetData() = default;
  SheetData(const QStringList& units, const QString& owner, const QStringList& students);
  /// Writes what has changed on all the sheets, and gives the number of marks.
  int save() const { return rows_ ? rows_->save() : 0; }

 private:
  friend class UnitSheet;
  struct UnitFormula {
    QString code;
    double theoryPeriods = 0, practicePeriods = 0;
    QList<FormulaRow> rows;
  };
  void readFormulas(const QStringList& units, const QString& major);

  StudyRegister register_;
  AddedTests tests_;
  QHash<QString, UnitFormula> formulas_;  ///< by unit
  std::shared_ptr<MarkRows> rows_;
};

class UnitSheet {
 public:
  UnitSheet() = default;
  /// `unit` is a course unit, or "L" + attempt + subject for a graduation subject with a formula. `owner` is
  /// the class, major or study group whose sheet it is; without one, each student's own class. The number of
  /// statements depends on the majors among the students only. `countAbsences` stands in for the setting.
  UnitSheet(const QString& unit, const QString& owner, const QStringList& students,
            std::optional<bool> countAbsences = {});
  /// One of the units that were read together; what changes on it is saved with the others.
  UnitSheet(const SheetData& data, const QString& unit, const QString& owner, const QStringList& students,
            std::optional<bool> countAbsences = {});

  enum class Fault : quint8 { None, NoFormula, BadFormula, UnknownOperand };
  /// With `NoFormula` and `BadFormula` there are no columns.
  Fault fault() const { return fault_; }
  QString faultText() const;

  const QString& formulaCode() const { return formulaCode_; }
  /// The added tests, those that only hold marks too, then the formula's components.
  const QList<MarkColumn>& columns() const { return columns_; }
  /// Nothing when the sheet has no such column.
  const MarkColumn* column(const QString& key) const;
  const MarkColumn* columnOfWeight(double weight) const;
  /// In the order of the students asked for.
  const QList<MarkLine>& lines() const { return lines_; }
  const MarkLine& line(const QString& student) const { return lines_[index_.value(student)]; }
  /// With the result that is stored. The line may have another one, by today's hours and limits.
  Mark finalMark(const QString& student) const;
  /// Whoever has another result than the sheet's was judged by other hours or limits. That stays until his
  /// class is computed anew.
  bool hasOtherResultStored(const MarkLine& line) const;

  // For markstore.h, which has tested that the user may.
  std::optional<double> stored(const QString& student, const QString& key) const;
  /// What he had each time that he studied the unit before.
  QList<Marks> earlierStudies(const QString& student) const;
  /// Whether the column shows the mark there.
  bool hasAlready(const QString& student, const MarkColumn& column, std::optional<double> mark) const;
  /// A mark that stands there already changes nothing.
  void enter(const QString& student, const MarkColumn& column, std::optional<double> mark);
  /// Whether the sheet has computed what stands there: it would come back if somebody emptied the cell.
  bool isMade(const QString& student, const MarkColumn& column) const;
  /// What somebody typed of the student's marks, or brought along; the formula makes the rest.
  Marks typed(const QString& student) const;
  /// Puts these in the place of all marks that the student has, and computes the rest.
  void replace(const QString& student, const Marks& typed);
  /// What the entry would replace by the formula's: a final mark, or the whole mark of an exam with parts.
  /// Only one that was typed or brought along counts; empty when there is none.
  QString replacedBy(const QString& student, const MarkColumn& column, std::optional<double> mark) const;
  /// Before a retake: a deferred exam that was sat with the retakes leaves its column to it (deferredexam.h).
  /// Gives whether there was one.
  bool countDeferredExam(const QString& student);
  /// A 0 for who missed too much to sit the exam.
  void enterBarred(const QString& student, const MarkColumn& column);
  /// Empties the open sittings with such a 0 for which the absences no longer ask. Gives lines for the audit
  /// trail.
  QStringList takeBackZeros(const QString& student,
                            const std::function<bool(const MarkColumn&)>& isOpen = {});
  /// Empties the averages of an exam whose mark was taken back on the web, unless the student is exempt.
  /// Gives lines for the audit trail.
  QStringList takeBackAverages(const QString& student);
  /// `failures` takes the components whose formulas have no value, each with the reason. `fromWeb` as
  /// `RowFormulas::recomputeStored` takes it.
  void recompute(const QString& student, QHash<QString, QString>* failures = nullptr, bool fromWeb = false);
  /// The same for the set-aside marks of a first study.
  void recomputeFirstStudy(const QString& student, QHash<QString, QString>* failures = nullptr);
  /// Stores with the final mark, if there is one, what the row comes to.
  void storeResult(const QString& student);
  void save() const;

 private:
  void prepare(const SheetData::UnitFormula& formula);
  void addTests(const AddedTests& tests);
  void takeRegister(const StudyRegister& entries);
  void findTestsOfMost();
  Marks marksOf(const QString& student) const;   ///< with all that the formula makes of what is stored
  bool isFromWeb(const QString& student) const;  ///< not all of that is stored
  const SheetRules& rulesOf(const MarkLine& line);
  void judge(MarkLine& line);
  void compareWithStored(MarkLine& line) const;
  const MarkColumn* groundlessZero(const MarkLine& line, const MarkRow& row) const;
  bool needsNoRetake(const MarkLine& line) const;
  bool isPassedByHand(const MarkLine& line) const;
  void change(const QString& student, const std::function<bool(Marks&, double passMark)>& how);
  /// For absences; or takes it back.
  void putZero(const QString& student, const MarkColumn& column, std::optional<double> mark);
  void markEntered(const QString& student, const MarkColumn& column, const QString& reason);

  QString unit_, owner_, formulaCode_, badFormula_;
  std::optional<bool> countAbsences_;
  Fault fault_ = Fault::None;
  SheetRules shared_;  ///< what doesn't depend on level and mode
  QHash<QString, SheetRules> rules_;
  QHash<QString, int> allowances_;       ///< by study group
  QHash<QString, QStringList> retakes_;  ///< by student, under what he is registered for one
  QSet<QString> retakeBefore_;           ///< students who were so before they studied the unit again
  QSet<QString> banned_;                 ///< students (bans.h)
  QHash<QString, int> testsOfMost_;      ///< by deferred student, in a unit without an exam
  RowFormulas formulas_;
  QList<MarkColumn> columns_;
  std::optional<SheetLayout> layout_;
  std::shared_ptr<MarkRows> rows_;
  QList<MarkLine> lines_;
  QHash<QString, qsizetype> index_;
};

/// What would be stored with a final mark that the formula makes of rows from the web. Absences aren't known
/// there.
QString resultOfMarks(const UnitMarks& rows, const RowFormulas& formulas, SheetRules rules);

/// What a sheet with these columns computes is typed only in order to replace it; so is the tests' mean.
bool isFollowing(const MarkColumn& column, const QList<MarkColumn>& columns);

/// Whether the code is that of a graduation subject's own sheet.
inline bool isGraduationUnit(const QString& unit) { return unit.size() < 7 && unit.startsWith(u'L'); }

}  // namespace grades
