#pragma once
#include <QHash>
#include <array>
#include <optional>
#include <vector>

#include "rules/grades/book/formulaset.h"
#include "rules/grades/formulas/formula.h"

// One student's row of a mark sheet: what follows from a mark that is typed.

namespace grades {

/// A student's marks of one course unit by column key; an empty cell has no entry.
using Marks = QHash<QString, double>;
std::optional<double> markOf(const Marks& marks, const QString& key);

inline constexpr int kTestKey = 5;  ///< characters: "KDZZ" or "KD~~" and a digit
/// How often an added test counts in the mean, 1 or 2; 0 for every other column. Takes both stored forms of a
/// test: the key alone, and the caption followed by the key.
int testCoefficient(const QString& column);
/// The key of a column in whichever form it is stored.
QString columnKey(const QString& stored);

/// Formulas have figures before the exam, too: averages of the tests alone, and zeros. Computed anew, a row
/// gets all but the zeros; or it keeps those that are stored, and no other comes in.
enum class BeforeExam : bool { Computed, AsStored };

/// A course unit's formula, ready for many rows. `passMark` is that of a sitting: a part of the exam that
/// reached it at the first sitting stands in for the same part at the second.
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
  /// column stands as it is, and a typed mean of the tests until one of them is edited.
  bool enter(Marks& marks, const QString& key, std::optional<double> mark, double passMark) const;
  /// Computes everything anew, unless the row has no typed mark: a final mark brought along stays. `failures`
  /// takes the components whose formulas have no value, each with the reason.
  bool recompute(Marks& marks, double passMark, BeforeExam before = BeforeExam::Computed,
                 QHash<QString, QString>* failures = nullptr) const;
  /// Stored marks as a sheet shows them: with the mean of the tests, and the final mark by the best sitting.
  Marks shown(Marks marks) const;

 private:
  struct Step {
    FormulaRow row;
    /// The final mark has one for each sitting that may be the best; the others only the first.
    std::array<Formula, 3> formulas;
    std::array<int, 3> examCoefficients{};  ///< of elementary formulas
  };
  /// What stands behind the mean: elementary formulas count the tests one by one.
  struct Tests {
    double sum = 0;
    int count = 0;
  };

  bool hasTypedMark(const Marks& marks) const;
  int bestSitting(const Marks& marks) const;
  Tests TinhDiemTBKiemTra(Marks& marks, const QString& edited) const;
  Marks ChuyenDiemThanhPhan(Marks marks, double passMark) const;
  bool TinhDiemDong(Marks& marks, const Tests& tests, double passMark,
                    QHash<QString, QString>* failures = nullptr) const;
  bool staysEmpty(const Step& step, const Marks& marks) const;
  double tinhdiemTKHP(const Step& step, const Marks& marks, const Tests& tests) const;
  QString keyOf(double weight) const;

  FormulaSet set_;
  std::vector<Step> steps_;  ///< operands before those that need them
  FormulaRow mean_;          ///< takes the mean of the tests
};

}  // namespace grades
