#include "rules/catalog/majors.h"

#include "rules/catalog/change.h"
#include "rules/catalog/classes.h"
#include "rules/catalog/reprints.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/texts.h"
#include "rules/upgrade/marktables.h"
#include "sql/columntexts.h"

namespace catalog {
namespace {

constexpr int kSpecialisationCode = 7, kMostTerms = 20;
constexpr char kMajorList[] = "ql_khung";

QStringList studentsOfMajor(const QString& code) {
  return sql::codesIn(
      db().query("select mahs from udeHosoSV where mahs like ?", {LiteralPattern(code) + '%'}));
}

void check(const sql::Row& major, int line, const QString& faculty) {
  const QString code = major.text("manganh").trimmed();
  if (major.text("tennganh").trimmed().isEmpty())
    throw Refusal(QString("Phải nhập tên ngành dòng: %1").arg(line));
  // Majors of applicants begin with "2" and have no terms.
  if (code.startsWith('1') && major.integer("sohk") <= 0)
    throw Refusal(QString("Phải nhập số học kỳ dòng: %1").arg(line));
  if (major.integer("sohk") > kMostTerms)
    throw Refusal(QString("Số học kỳ dòng %1 nhiều nhất là %2").arg(line).arg(kMostTerms));
  if (code.left(kUnitCode) != faculty) throw Refusal(QString("Sai mã khoa ở dòng thứ %1").arg(line));
  if (code.size() != kMajorCode && code.size() != kSpecialisationCode)
    throw Refusal(QString("Mã ngành dòng %1 là 5 ký tự hoặc chuyên ngành là 7 ký tự").arg(line));
}

}  // namespace

sql::Recordset loadMajors(const QString& faculty) {
  return db().query("select * from udeNganh where left(manganh, 3) = ? order by stt, manganh", {faculty});
}

void saveMajors(const sql::Recordset& seen, sql::Recordset& majors, const Lines& lines,
                const QString& faculty, const Replacing& replacing) {
  Change transaction;
  requireRight(kMajorList, Right::Edit);
  requireKeeping(faculty);
  for (int i = 0; i < lines.size(); ++i)
    if (lines[i] >= 0) {
      check(majors.row(lines[i]), i + 1, faculty);
      if (majors.isAdded(lines[i])) refuseOddSigns(majors.row(lines[i]).text("manganh").trimmed());
    }
  refuseDoubles(majors, lines, "manganh", "Mã ngành '%1' bị trùng");
  numberLines(majors, lines);

  refuseWithout("udeDonvi", "madv", faculty);
  refuseTaken(majors, lines, "udeNganh", "manganh", "Mã ngành '%1' đã có");
  const QMap<QString, QString> others =
      renamed(seen, majors, lines, {"manganh", "tennganh", "tennganhE", "ThoiGian"});
  QMultiHash<QString, QString> toldBy;
  for (const QString& code : others.keys()) toldBy.insert(code, code);
  requireReprints(replacing, others, toldBy);
  majors.update();
  for (const int major : lines) {
    if (major < 0) continue;
    const QString marks = "udediem" + majors.row(major).text("manganh").trimmed();
    if (!db().tableExists(marks)) upgrade::CreateTableDiem(db(), marks);
  }
  transaction.commit();
}

QString nextMajorCode(const QString& faculty, const QStringList& used) {
  for (int number = 1; number <= 99; ++number) {
    const QString code = faculty + QString::number(number).rightJustified(2, '0');
    if (!used.contains(code)) return code;
  }
  return {};
}

MajorContents contentsOfMajor(const QString& code) {
  MajorContents contents;
  contents.courseUnits =
      int(db().value("select count(*) from udeNganh_HocPhan where manganh = ?", {code}).integer());
  if (code.size() != kMajorCode) return contents;
  contents.classes =
      int(db().value("select count(*) from udeLop where left(Malop, 5) = ?", {code}).integer());
  const QStringList students = studentsOfMajor(code);
  contents.students = int(students.size());
  contents.results = resultsOf(students);
  return contents;
}

void deleteMajor(const QString& code) {
  Change transaction;
  const QStringList running =
      sql::codesIn(db().query("select Malop from udeLop where left(Malop, 5) = ? order by Malop", {code}));
  lockRecords(studentsOfMajor(code) + QStringList{code});  // nobody joins its classes meanwhile
  for (const QString& classCode : running) lockStudentCodes(classCode);
  requireRight(kMajorList, Right::Delete);
  requireKeeping(code);
  if (db().value("select count(*) from udeNganh where manganh like ? and manganh <> ?",
                 {LiteralPattern(code) + '%', code})
          .integer())
    throw Refusal("Cần phải xóa các chuyên ngành của ngành này trước");

  if (code.size() == kMajorCode) {
    requireStudents(running);
    if (const QStringList refused = DeleteHoSoSV(studentsOfMajor(code)); !refused.isEmpty())
      throw Refusal(refused.join('\n'));
    // Also of classes that left something when an earlier version deleted them.
    QStringList classes = codesWhere(CodeOf::Class, CodePlace::Deletion::Row, LiteralPattern(code));
    classes.removeIf([](const QString& one) { return one.size() != kClassCode; });
    deleteClassCodes(classes);
    if (const QString marks = markTable(code); !marks.isEmpty()) db().exec("delete from " + marks);
  }
  deleteCodes(CodeOf::Major, {code});
  transaction.commit();
}

}  // namespace catalog
