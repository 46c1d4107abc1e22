#pragma once
#include <QHash>
#include <array>
#include <optional>
#include <vector>

#include "rules/grades/book/markbook.h"
#include "rules/grades/formulas/formula.h"

// One student's row of a mark sheet: what follows from a mark that is typed.

namespace grades {

/// A student's marks of one course unit by column key; an empty cell has no entry.
using Marks = QHash<QString, double>;
std::optional<double> markOf(const Marks& marks, const QString& key);
/// Of several rows of a column the first one with a mark.
Marks marksIn(const UnitMarks& rows);

inline constexpr int kTestKey = 5;  ///< characters: "KDZZ" or "KD~~" and a digit
/// How often an added test counts in the mean, 1 or 2; 0 for every other column. Takes both stored forms of a
/// test: the key alone, and the caption followed by the key.
int testCoefficient(const QString& column);
/// The key of a column in whichever form it is stored.
QString columnKey(const QString& stored);

/// A course unit's formula, ready for many rows. `passMark` is that of a sitting: a part of the exam that
/// reached it at the first sitting stands in for the same part at the second.
///
/// Until somebody has sat the exam, the first average and the final mark aren't computed: of the tests alone
/// they would tell what nobody knows yet. Only what was typed there, or brought along, stands before it.
///
/// Those that compute return false when a formula has no value for the row; its column then keeps its mark.
class RowFormulas {
 public:
  RowFormulas() = default;
  /// Throws `FormulaError`, with the formula as its message, for one that is no expression.
  explicit RowFormulas(FormulaSet set);

  const FormulaSet& set() const { return set_; }
  /// A formula names a component that the set doesn't have.
  bool hasUnknownOperands() const;

  /// Puts a mark into a column, or empties it, and computes what depends on it. A mark typed into a computed
  /// column stands as it is until somebody empties it, and a typed mean of the tests until one of them is
  /// edited.
  bool enter(Marks& marks, const QString& key, std::optional<double> mark, double passMark) const;
  /// Computes everything anew. Averages that were typed or brought along stay where no typed column has a
  /// mark. `failures` takes the components whose formulas have no value, each with the reason.
  bool recompute(Marks& marks, double passMark, QHash<QString, QString>* failures = nullptr) const;
  /// The same for marks of which tests may come from the web, and no mean with them. A stored one stands like
  /// a typed one when more come, so none is added before the exam. `fromWeb` says that they have: theirs is
  /// computed anew.
  ///
  /// A final mark that the formula hasn't made stays where the tests are missing, and `fromWeb` also while
  /// the averages beside it come out as they were.
  bool recomputeStored(Marks& marks, double passMark, QHash<QString, QString>* failures, bool fromWeb) const;
  /// Whether a sitting that is computed from parts, or a part that is, has a mark that they don't make: they
  /// are missing. It was typed or brought along, and counts like a typed one until a part is entered. A 0 may
  /// stand for no sitting.
  bool isWhole(const QString& key, const Marks& marks) const;
  /// Empties the averages of an exam whose mark was taken back on the web. Gives whether there were any.
  bool leaveOutTakenBack(Marks& marks) const;
  /// From the web come tests and exams alone, also of retakes. Puts beside a student's rows what the formula
  /// makes of them, and gives whether that has a result which isn't stored. Marks from a sheet stay as they
  /// are, and a pass stays one.
  bool complete(UnitMarks& rows, double passMark) const;

  /// The first average and the final mark as far as the formula doesn't make them of the row's other marks:
  /// they were typed, or brought along.
  Marks given(const Marks& marks, double passMark) const;
  /// Sheets once stored what the formula makes of the tests alone. Whoever loads a student's rows of the unit
  /// leaves that out, and knows the final mark that is left before the exam by `MarkRow::alone`. Gives
  /// whether anything went.
  bool leaveOutAwaited(UnitMarks& rows) const;
  void leaveOutAwaited(Marks& marks) const;

 private:
  struct Step {
    FormulaRow row;
    /// The final mark has one for each sitting that may be the best; the others only the first.
    std::array<Formula, 3> formulas;
    std::array<int, 3> examCoefficients{};  ///< of elementary formulas
    bool ofExam = false;  ///< a sitting, or a part that is computed, such as from two examiners' marks
    QStringList parts;    ///< without which that has no mark
  };
  /// What stands behind the mean: elementary formulas count the tests one by one.
  struct Tests {
    double sum = 0;
    int count = 0;
  };

  /// As few schools give parts their weights, every column below the sittings is one. Only beside others that
  /// have theirs, one without is a bonus.
  QStringList partsIn(const FormulaRow& exam) const;
  bool hasTypedMark(const Marks& marks) const;
  bool hasTests(const Marks& marks) const;
  bool lacksTests(const Marks& marks) const;  ///< the mean of those that the formula counts
  bool isWhole(const Step& step, const Marks& marks) const;
  QStringList wholeMarks(const Marks& marks) const;
  bool isSat(int sitting, const Marks& marks) const;
  Marks computed(Marks marks, double passMark) const;  ///< with the averages that the formula makes
  bool isComplete(const UnitMarks& rows) const;        ///< has these already; quickly told
  /// Made by the formula, without a later retake.
  bool isOfFirstSitting(double final, const Marks& stored, Marks made) const;
  bool awaitsExam(const Marks& marks) const;  ///< the unit has one, and the row no mark of a sitting
  /// Who has brought a pass along may have a 0 for the exam that he needn't sit.
  bool needsNoExam(const Marks& marks) const;
  /// The formula has made the stored final mark, if only of marks that have changed since: an exam can give
  /// it, and it equals an average beside it. Where averages don't tell, such as after a third sitting, the
  /// mean of the tests does, which is stored with it. Any other final mark was typed or brought along.
  bool isMade(double final, const Marks& marks) const;
  bool equalsAverage(double final, const Marks& marks) const;
  double highestFinal(Marks marks) const;  ///< that an exam can give
  bool keepsFinal(const Marks& before, const Marks& now, bool fromWeb) const;
  void leaveUntilExam(Marks& marks, const Marks& given) const;
  int bestSitting(const Marks& marks) const;
  Tests TinhDiemTBKiemTra(Marks& marks, const QString& edited) const;
  Marks ChuyenDiemThanhPhan(Marks marks, double passMark) const;
  bool TinhDiemDong(Marks& marks, const Tests& tests, double passMark,
                    QHash<QString, QString>* failures = nullptr) const;
  bool staysEmpty(const Step& step, const Marks& marks) const;
  double tinhdiemTKHP(const Step& step, const Marks& marks, const Tests& tests) const;
  QString keyOf(double weight) const;

  FormulaSet set_;
  std::vector<Step> steps_;     ///< operands before those that need them
  FormulaRow mean_;             ///< takes the mean of the tests
  QList<FormulaRow> averages_;  ///< computed ones that an exam decides: the first average, the final mark
};

/// One that cannot be used computes nothing.
RowFormulas usableFormulas(const FormulaSet& set);

}  // namespace grades
