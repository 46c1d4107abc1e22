#include "rules/grades/formulas/formularecords.h"

#include <QRegularExpression>

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "rules/grades/book/marks.h"
#include "rules/grades/formulas/markrow.h"
#include "sql/lock.h"
#include "system/numberformat.h"

namespace grades {
namespace {
QString extraColumnsKey(const QString& formula) { return formula + "ThemCot"; }

bool isSame(const FormulaEntries& a, const FormulaEntries& b) {
  const auto stored = [](const FormulaEntry& entry) {
    return std::tie(entry.id, entry.component, entry.text, entry.pattern, entry.notOnline);
  };
  return a.extraColumns == b.extraColumns && std::ranges::equal(a.rows, b.rows, {}, stored, stored);
}
}  // namespace

int extraColumnsOf(const QString& formula) {
  // Databases may hold the setting with the two halves of its key the other way round.
  const QString key = extraColumnsKey(formula), turned = "ThemCot" + formula;
  const StoredSettings stored({key, turned});
  return stored.value(key, stored.value(turned)).toInt();
}

QStringList componentOrder() {
  QStringList order;
  QString formula;
  qsizetype place = 0;
  for (const sql::Row row : db().query("select mact, MaDiem from udeCongThuc order by mact, stt, ID")) {
    if (std::exchange(formula, row.text(0).trimmed()) != formula) place = 0;
    const QString component = row.text(1).trimmed().toUpper();
    // One that no formula before this had stands behind its neighbour.
    if (!order.contains(component)) order.insert(place, component);
    place = order.indexOf(component) + 1;
  }
  return order;
}

FormulaEntries LoadCongThuc(const QString& formula) {
  FormulaEntries entries;
  for (const sql::Row row :
       db().query("select * from udeCongThuc where mact = ? order by stt, ID", {formula})) {
    const Category* component = findCategory(row.text("MaDiem"));
    FormulaEntry entry;
    entry.id = row["ID"].integer();
    entry.component = row.text("MaDiem").trimmed();
    entry.text = row.text("CongThuc");
    entry.pattern = row.text("fMat");
    entry.notOnline = row.flag("konhaponline");
    if (component) {
      entry.name = component->name;
      entry.weight = component->weight;
    }
    entries.rows.append(entry);
  }
  entries.extraColumns = extraColumnsOf(formula);
  return entries;
}

void SaveCongThuc(const QString& formula, FormulaEntries& entries, const FormulaEntries& seen) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "formula " + formula);
  requireRight(kFormulaCommand, Right::Edit);
  if (!isSame(LoadCongThuc(formula), seen))
    throw Refusal("Công thức này vừa được người khác sửa. Hãy đọc lại rồi sửa tiếp.");
  sql::Recordset stored = db().query("select * from udeCongThuc where mact = ?", {formula});
  QHash<qint64, int> rows;
  for (const sql::Row row : stored) rows.insert(row["ID"].integer(), row.index());
  QList<int> rowOf;
  static const QRegularExpression kPattern("^([0#]+([.][0#]+)?)?$");
  for (qsizetype i = 0; i < entries.rows.size(); ++i) {
    const FormulaEntry& entry = entries.rows[i];
    if (!kPattern.match(entry.pattern.trimmed()).hasMatch())
      throw Refusal("Định dạng điểm không đúng: " + entry.pattern + "\nVí dụ: 0, 0.0 hoặc 0.00");
    const auto known = rows.constFind(entry.id);
    const int row = known == rows.constEnd() ? stored.addRow() : *known;
    if (known == rows.constEnd()) {
      stored.set(row, "mact", formula);
      stored.set(row, "MaDiem", entry.component);
    }
    stored.set(row, "stt", i + 1);
    stored.set(row, "CongThuc", QString(entry.text).remove('\t'));
    stored.set(row, "fMat", entry.pattern);
    stored.set(row, "konhaponline", entry.notOnline);
    rowOf.append(row);
  }
  stored.update();
  SetConfig(extraColumnsKey(formula), QString::number(entries.extraColumns));
  transaction.commit();
  for (qsizetype i = 0; i < rowOf.size(); ++i) entries.rows[i].id = stored.row(rowOf[i])["ID"].integer();
}

void XoaDongCongThuc(qint64 id) {
  requireRight(kFormulaCommand, Right::Delete);
  db().exec("delete from udeCongThuc where ID = ?", {id});
}

bool KiemTra(const QList<FormulaEntry>& rows, qsizetype row) {
  const FormulaSet set{QList<FormulaRow>(rows.begin(), rows.end())};
  const FormulaEntry& entry = rows[row];
  for (const QString& operand : operandsOf(entry.text))
    if (!set.find(operand)) return false;
  if (set.needsItself(entry.component)) return false;
  try {
    const Formula formula(entry.text);
  } catch (const FormulaError&) {
    return false;
  }
  return true;
}

QString markAbove10(const QString& formula, const QList<FormulaEntry>& rows) {
  if (isElementary(formula)) return {};
  Marks marks;
  for (const FormulaEntry& row : rows)
    if (!row.isComputed()) marks[row.component] = 10;
  RowFormulas(QList<FormulaRow>(rows.begin(), rows.end())).recompute(marks, kPass);
  for (const FormulaEntry& row : rows) {
    const Category* component = findCategory(row.component);
    // Others may be sums on the way to an average.
    if (!component || component->weight < Lan::AfterRetake) continue;
    if (sys::roundHalfUp(marks.value(row.component), 2) > 10) return row.name;  // thirds may add a trace
  }
  return {};
}

}  // namespace grades
