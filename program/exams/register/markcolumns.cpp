#include "program/exams/register/markcolumns.h"

#include "program/common/codes.h"
#include "program/common/database.h"
#include "program/common/messages.h"
#include "program/grades/formula.h"

namespace exams {

QHash<QString, MarkColumns> formulaColumns(const QStringList& units) {
  QHash<QString, MarkColumns> columns;
  for (const sql::InList& some : sql::inLists(units))
    for (const sql::Row row :
         db().query("select u.mahp, f.MaDiem, c.ten, f.fMat, f.CongThuc, c.trongso, f.stt from udeHocPhan u "
                    "join udeCongThuc f on f.mact = u.macongthuc join udeTieuthuc c on c.ma = f.MaDiem "
                    "where u.mahp in " +
                        some.sql + " order by f.stt, f.ID",
                    some.values)) {
      const MarkColumn column{
          row.text(1).trimmed(), row.text(2),   row.text(3).isEmpty() ? "0.0" : row.text(3),
          row.text(4).trimmed(), row.number(5), row.integer(6)};
      try {
        if (!column.formula.isEmpty()) grades::Formula{column.formula};
      } catch (const grades::FormulaError&) {
        throw Refusal("Công thức điểm có lỗi: " + column.formula);
      }
      columns[row.text(0).trimmed()] += column;
    }
  return columns;
}

MarkColumns testColumns(const QString& classCode, const QString& unit) {
  constexpr int kKey = 5;
  const QString table = "udediem" + classCode.left(kMajorCode);
  MarkColumns columns;
  if (kindOf(classCode) != CodeKind::Class || !db().tableExists(table)) return columns;
  for (const sql::Row row : db().query("select maheso from " + db().table(table) +
                                           " where mahs = ? and mahp = ? and lan is not null and "
                                           "len(maheso) > 6 order by lan",
                                       {classCode, unit}))
    columns.append({.component = row.text(0).right(kKey), .name = row.text(0).chopped(kKey)});
  std::ranges::stable_partition(columns,
                                [](const MarkColumn& test) { return test.component.startsWith("KDZZ"); });
  return columns;
}

std::optional<double> markIn(const grades::UnitMarks& marks, const MarkColumn& column) {
  for (const grades::MarkRow& row : marks)
    if (row.value && row.component.compare(column.component, Qt::CaseInsensitive) == 0) return row.value;
  return {};
}

}  // namespace exams
