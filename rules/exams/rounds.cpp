#include "rules/exams/rounds.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/oneof.h"
#include "rules/common/texts/codelist.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/grades/register/studyterms.h"

namespace exams {
namespace {

Kind kindOfExam(const sql::Row& row) {
  if (row.flag("thiTuyen")) return Kind::Entrance;
  if (row.flag("TotNghiep")) return Kind::Graduation;
  return row.isNull("TotNghiep") && row.isNull("mahp") ? Kind::RoomsOnly : Kind::CourseUnit;
}

Exam examOf(const sql::Row& row) {
  return {.id = row["ID"].integer(),
          .name = row.text("ten"),
          .kind = kindOfExam(row),
          .majors = codesOf(row.text("manganh")),
          .classes = codesOf(row.text("Lop")),
          .unit = row.text("mahp").trimmed(),
          .column = row.text("ma").trimmed(),
          .date = row.date("ngaythi"),
          .time = row.text("GioThi"),
          .duration = row.text("ThoiGianThi"),
          .note = row.text("Ghichu"),
          .held = row.flag("tcThi"),
          .completed = row.flag("hoanthanh"),
          .published = row.flag("view")};
}

bool concernsUser(const Exam& exam) {
  const QStringList& codes = exam.classes.isEmpty() ? exam.majors : exam.classes;
  return codes.isEmpty() || std::ranges::any_of(codes, maySee);
}

QList<Subject> subjectsOf(const sql::Recordset& rows) {
  QList<Subject> subjects;
  for (const sql::Row row : rows) subjects += Subject{row.text(0).trimmed(), row.text(1)};
  return subjects;
}

QList<Subject> unitsOf(const sql::Recordset& rows) {
  QList<Subject> units;
  for (const sql::Row row : rows)
    units += Subject{row.text(0).trimmed(),
                     row.text(1) + (row.text(2).isEmpty() ? QString() : " [" + row.text(2) + ']')};
  return units;
}

}  // namespace

bool Exam::follows(const Exam& other) const {
  return !isRound() && id > other.id &&
         std::tie(unit, column, classes) == std::tie(other.unit, other.column, other.classes);
}

QString Exam::owner() const {
  if (isGroup(unit)) return unit;
  return !isRound() && classes.size() == 1 ? classes.first() : QString();
}

QString Exam::timeText(const QString& room, const QString& label) const {
  return QStringList{time, dateText(), room, duration, label}.join('|');
}

std::optional<Exam> findExam(qint64 id) {
  const sql::Recordset rows = db().query("select * from udeKhoaThi where ID = ?", {id});
  if (rows.isEmpty()) return {};
  return examOf(rows.first());
}

QList<Exam> examsWhere(const Condition& condition, const QString& order) {
  QList<Exam> found;
  for (const sql::Row row :
       db().query("select * from udeKhoaThi where " + condition.sql + " order by " + order, condition.values))
    if (Exam exam = examOf(row); concernsUser(exam)) found += std::move(exam);
  return found;
}

QString termOf(const Exam& exam) {
  if (exam.id == 0 && exam.isRound()) return {};
  const QString running = schoolTermOf(exam.date.isValid() ? exam.date : sys::today());
  QString last;
  if (isGroup(exam.unit)) {
    last = db().value("select left(idcode, 5) from udeLopHocPhan where malopHP = ?", {exam.unit}).text();
  } else {
    const Condition listed = exam.classes.isEmpty() ? anyOf({}) : oneOf("Malop", exam.classes);
    for (const sql::Row row :
         db().query("select Malop, lanhb from udeHocBong where mahp = ? and " + listed.sql +
                        " union select p.Malop, p.lanhb from udeKhoaThiCT c inner join udeHocBong p on "
                        "p.Malop = left(c.mahs, 10) and p.mahp = c.mahp where c.maKT = ?",
                    sql::Params{exam.unit} + listed.values + sql::Params{exam.id}))
      if (const QString term = grades::termOfClass(row.text(0), row.integer(1)); term <= running)
        last = std::max(last, term);
  }
  return last.isEmpty() ? running : last;
}

Condition listedFor(const QString& owner, const QString& unit) {
  if (isGroup(owner)) return {"mahp = ?", {owner}};  // its members change
  return {"mahp = ? and ',' + replace(Lop, ' ', '') + ',' like ?", {unit, "%," + owner + ",%"}};
}

QList<Exam> allRounds() { return examsWhere({"mahp is null"}, "isnull(tcThi, 0), ID desc"); }

QList<Exam> openRounds() {
  QList<Exam> rounds = allRounds();
  rounds.removeIf([](const Exam& round) { return round.completed; });
  return rounds;
}

QList<Exam> openForMarks() {
  return examsWhere({"isnull(hoanthanh, 0) = 0 and (mahp is null or (len(mahp) = ? and len(Lop) < ?))",
                     {kCourseUnitCode, kClassCode}},
                    "isnull(tcThi, 0), ID desc");
}

QList<Exam> examsOnSheet(const QString& owner, const QString& unit) {
  const Condition members =
      isGroup(owner) ? Condition{"in (select mahs from udeLopHocPhanCT where malopHP = ?)", {owner}}
                     : Condition{"like ?", {LiteralPattern(owner) + '%'}};
  return examsWhere(
      anyOf({listedFor(owner, unit),
             {"mahp = ? and exists (select 1 from udeKhoaThiCT c where c.maKT = udeKhoaThi.ID and c.mahs " +
                  members.sql + ')',
              sql::Params{unit} + members.values}}));
}

QList<Subject> graduationSubjects(const QStringList& majors) {
  if (majors.isEmpty()) return {};
  return subjectsOf(db().query("select distinct MaDiem, tendiem from udeNganhdiem where manganh in (" +
                                   sql::placeholders(majors.size()) + ") order by MaDiem, tendiem",
                               sql::Params(majors.begin(), majors.end())));
}

QList<Subject> entranceSubjects() {
  return subjectsOf(db().query(
      "select TenField, TenGoi from udeSysFields where tab = 'udehososv' and left(TenField, 4) = 'diem' "
      "order by stt, ID"));
}

QList<Subject> curriculumSubjects(const QStringList& majors, const QStringList& classes) {
  QStringList codes;
  for (const QString& code : majors + classes) codes += code.left(kMajorCode);
  if (codes.isEmpty()) return {};
  codes.removeDuplicates();
  const Condition ofMajors = oneOf("manganh", codes),
                  own = classes.isEmpty() ? anyOf({}) : oneOf("Malop", classes);
  return unitsOf(db().query(
      "select u.mahp, u.TenHP, u.VietTat from (select 1 as part, mahp, stt, ID from udeNganh_HocPhan where " +
          ofMajors.sql + " union all select 2, mahp, stt, ID from udeHocBong where lanhb > 0 and " + own.sql +
          ") c inner join udeHocPhan u on c.mahp = u.mahp group by u.mahp, u.TenHP, u.VietTat "
          "order by min(c.part), min(c.stt), min(c.ID)",
      ofMajors.values + own.values));
}

QList<Subject> examinedUnits(qint64 round) {
  return unitsOf(
      db().query("select mahp, TenHP, VietTat from udeHocPhan "
                 "where mahp in (select mahp from udeKhoaThiCT where maKT = ?) order by TenHP collate "
                 "Vietnamese_CI_AS, mahp",
                 {round}));
}

QString subjectName(const Exam& exam, const QString& subject) {
  if (exam.kind == Kind::Graduation || exam.kind == Kind::Entrance)
    for (const Subject& one :
         exam.kind == Kind::Entrance ? entranceSubjects() : graduationSubjects(exam.majors))
      if (one.code.compare(subject, Qt::CaseInsensitive) == 0) return one.name;
  return GetHocPhanInfo(subject.left(kCourseUnitCode)).name;
}

}  // namespace exams
