#pragma once
#include <optional>

#include "rules/admissions/applicants.h"
#include "rules/grades/formulas/formula.h"

// Applicants are scored, narrowed down by conditions, admitted, and given the numbers of their notices.

namespace admissions {

/// Whose rights hold for everything that is written here.
inline constexpr char kSelectionCommand[] = "xt_xt";

inline constexpr char kUsualFormula[] = "[DIEM1]+[DIEM2]+[DIEM3]+[DIEM4]*2";

/// The school's formula for the total score, over [DIEM1] to [DIEM6] and the total so far, [DIEMTONG].
class ScoreFormula {
 public:
  /// An empty one leaves totals as they are. Refuses a faulty text and names the spot.
  explicit ScoreFormula(const QString& text = {});
  static QString stored();
  /// `seen` is the one that the user has changed: a colleague's newer one is `Overtaken`.
  void store(QString seen) const;

  const QString& text() const { return text_; }
  bool isEmpty() const { return formula_.isEmpty(); }
  /// Scores enter it with one decimal, and so does the total come out. Throws `grades::FormulaError` when
  /// there is none, as after a division by zero.
  double total(const std::function<double(const QString& score)>& read) const;

 private:
  QString text_;
  grades::Formula formula_;
};

/// The named applicants of a group that are admitted, or not, or both.
Condition candidatesIn(const QString& group, bool admitted, bool others);
/// Stores scores, totals and admissions: all or nothing.
void saveSelection(const records::Edits& edits);

/// Gives those without a number the next ones of their own groups' notice books, in this order. So it does
/// for whoever has come from another year's intake with a number of its book. No two workstations give the
/// same. Tells how many got one.
///
/// Who isn't admitted gets none and is named. So is who is in a group without a book while others of that
/// year's intake have theirs.
int GenerateNoticeNumbers(const RecordIds& applicants);
/// The notice template of a group; 0 for none.
int noticeTemplateOf(const QString& group);

/// Whether a number stands to another as a sign such as ">=" says. Any other sign lets it pass.
bool compares(double number, const QString& sign, double other);

inline constexpr char kAscending[] = "Tăng dần", kDescending[] = "Giảm dần";
inline constexpr char kDiffers[] = "Khác", kContains[] = "Chứa trong";

/// What the school asks of one column of the selection list, in the words that the user chose or typed.
struct ColumnRule {
  QString priority, direction;  ///< of sorting
  QString sought;               ///< for `kContains`
  QString sign, value;          ///< without a sign and something to compare with there is no condition

  /// A number is compared with the cell's, or else with the one that its text begins with; words are compared
  /// with the text. For `kContains` either box may be filled.
  bool passes(const QString& text, std::optional<double> number = {}) const;
  /// Compares by the calendar; a birth date that can't be read is in no range.
  bool passesBirthDate(const QString& typed) const;
};
/// By the keys of the columns.
using ColumnRules = QHash<QString, ColumnRule>;
ColumnRules LoadSelectionSettings(const QStringList& columns);
/// Stores what differs from the rules as they were `seen`.
void SaveSelectionSettings(const ColumnRules& rules, const ColumnRules& seen);

}  // namespace admissions
