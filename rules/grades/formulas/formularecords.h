#pragma once
#include "rules/grades/book/formulaset.h"

// The rows of a grading formula as the formula editor keeps them.

namespace grades {

inline constexpr char kFormulaCommand[] = "sys_diem";

struct FormulaEntry : FormulaRow {
  qint64 id = 0;  ///< 0 until it is stored
  QString name;   ///< of the component; empty when the category dictionary has lost it
  bool notOnline = false;
};

struct FormulaEntries {
  QList<FormulaEntry> rows;
  int extraColumns = 0;  ///< columns that mark sheets add for units with this formula
};
/// How many empty tests of each coefficient a mark sheet with this formula begins with.
int extraColumnsOf(const QString& formula);
FormulaEntries LoadCongThuc(const QString& formula);
/// The components of all formulas, each where mark sheets have it; codes in capitals.
QStringList componentOrder();
/// Stores the rows in their order, in one transaction; new ones get their id. Refuses when the formula isn't
/// as it was `seen` any more: half of one and half of another would grade everybody wrongly.
void SaveCongThuc(const QString& formula, FormulaEntries& entries, const FormulaEntries& seen);
void XoaDongCongThuc(qint64 id);

/// Whether a row's formula can be used: an expression over components of the same rows that doesn't need its
/// own result. Nothing to compute is fine.
bool KiemTra(const QList<FormulaEntry>& rows, qsizetype row);
/// The name of an average that the formula makes higher than 10 where only tens were typed, as weights of 4
/// and 6 do; empty for none. What elementary formulas sum up is divided by the number of tests.
QString markAbove10(const QString& formula, const QList<FormulaEntry>& rows);

}  // namespace grades
