#include "rules/catalog/units.h"

#include "rules/catalog/change.h"
#include "rules/catalog/reprints.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

constexpr char kUnitList[] = "ql_tcdt";

/// Majors, classes and people carry the code of their unit at the head of theirs, and its first digit tells
/// the school's own from the applicants'. What begins otherwise would be missing in most lists.
bool isOfSchoolOrApplicants(const QString& code) { return code.startsWith('1') || code.startsWith('2'); }

/// Staff of the unit itself have 00 where those of a department have its number, 01 to 99.
bool isDepartment(const QString& code) { return code.size() == kUnitCode + 2 && code.last(2).toInt() > 0; }

void refuseWhileInUse(const QString& code) {
  const sql::Recordset uses = db().query(
      "select (select count(*) from udeDonvi where madv like ? and madv <> ?) as departments, "
      "(select count(*) from udeNganh where left(manganh, 3) = ?) as majors, "
      "(select count(*) from udeHocPhan where left(mahp, 3) = ?) as courses",
      {LiteralPattern(code) + '%', code, code, code});
  const sql::Row use = uses.first();
  if (use.integer("departments") > 0) throw Refusal("Cần phải xóa các đơn vị trực thuộc trước");
  QStringList kept;
  if (const int majors = use.integer("majors")) kept += QString::number(majors) + " ngành học";
  if (const int courses = use.integer("courses")) kept += QString::number(courses) + " học phần";
  if (!kept.isEmpty()) throw Refusal("Không xóa được vì bộ phận này còn " + kept.join(" và ") + ".");
}

/// The order of the units is the whole school's. Who keeps some of them orders their departments.
Lines ownOrder(const QStringList& codes, Lines lines) {
  const bool wholeSchool = visibleCodes("mahs").isEmpty();
  for (qsizetype i = 0; !wholeSchool && i < lines.size(); ++i)
    if (codes[i].size() == kUnitCode || !maySeeStaff(codes[i])) lines[i] = -1;
  return lines;
}

QMultiHash<QString, QString> majorsOf(const QStringList& units) {
  QMultiHash<QString, QString> majors;
  for (const sql::InList& some : sql::inLists(units))
    for (const sql::Row row :
         db().query("select manganh from udeNganh where len(manganh) = 5 and left(manganh, 3) in " + some.sql,
                    some.values))
      majors.insert(row.text(0).trimmed(), row.text(0).left(kUnitCode));
  return majors;
}

}  // namespace

sql::Recordset loadUnits() {
  return db().query(R"(
      select * from udeDonvi
      where len(madv) = 3 or left(madv, 3) in (select madv from udeDonvi)
      order by (select top 1 unit.stt from udeDonvi unit where unit.madv = left(udeDonvi.madv, 3)),
               left(madv, 3), len(madv), stt, madv)");
}

void saveUnits(const sql::Recordset& seen, sql::Recordset& units, const Lines& lines,
               const Replacing& replacing) {
  Change transaction;
  requireRight(kUnitList, Right::Edit);
  for (const int unit : changedRecords(seen, units, lines)) {
    requireStaff({units.row(unit).text("madv").trimmed()});
    if (!units.isAdded(unit)) requireStaff({seen.row(unit).text("madv").trimmed()});
  }
  QStringList codes;
  for (const int unit : lines) codes += unit < 0 ? QString() : units.row(unit).text("madv").trimmed();
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i] < 0) continue;
    if (codes[i].isEmpty()) throw Refusal(QString("Dòng %1 thiếu mã bộ phận").arg(i + 1));
    if (codes[i].size() < kUnitCode || !codes.contains(codes[i].left(kUnitCode), Qt::CaseInsensitive))
      throw Refusal(QString("Dòng %1: mã bộ phận phải là 3 ký tự, hoặc bắt đầu bằng mã của đơn vị cấp trên")
                        .arg(i + 1));
    if (!units.isAdded(lines[i])) continue;
    if (!isOfSchoolOrApplicants(codes[i]))
      throw Refusal(
          QString("Dòng %1: mã bộ phận '%2' phải bắt đầu bằng 1, ví dụ 101; đơn vị tuyển sinh bắt đầu bằng 2")
              .arg(i + 1)
              .arg(codes[i]));
    refuseOddSigns(codes[i]);
    if (codes[i].size() != kUnitCode && !isDepartment(codes[i]))
      throw Refusal(QString("Dòng %1: mã bộ phận trực thuộc là mã %2 và hai chữ số từ 01 đến 99")
                        .arg(i + 1)
                        .arg(codes[i].left(kUnitCode)));
  }
  refuseDoubles(units, lines, "madv", "Mã bộ phận '%1' bị trùng");
  numberLines(units, ownOrder(codes, lines));
  refuseTaken(units, lines, "udeDonvi", "madv", "Mã bộ phận '%1' đã có");
  const QMap<QString, QString> others = switched(seen, units, lines, {"madv", "tendv", "Quydinhmoi"});
  requireReprints(replacing, others, majorsOf(others.keys()));
  units.update();
  transaction.commit();
}

QList<Faculty> trainingFaculties() {
  QList<Faculty> faculties;
  for (const sql::Row unit :
       db().query("select madv, tendv from udeDonvi where len(madv) = 3 and IsDaotao > 0 "
                  "order by stt, madv"))
    faculties.append({unit.text("madv").trimmed(), unit.text("tendv")});
  return faculties;
}

QStringList staffOfUnit(const QString& code) {
  if (code.size() != kUnitCode && !isDepartment(code)) return {};
  return sql::codesIn(
      db().query("select mahs from udeHosoGV where mahs like ?", {LiteralPattern(code) + '%'}));
}

void deleteUnit(const QString& code) {
  Change transaction;
  requireRight(kUnitList, Right::Delete);
  requireStaff({code});
  refuseWhileInUse(code);
  DeleteHoSoGV(staffOfUnit(code));
  if (code.size() == kUnitCode)
    deleteCodes(CodeOf::Unit, {code});
  else  // a major may have the code of a department
    db().exec("delete from udeDonvi where madv = ?", {code});
  transaction.commit();
}

}  // namespace catalog
