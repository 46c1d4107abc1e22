#include "rules/records/internships.h"

#include "rules/common/cachedtable.h"
#include "rules/common/lookups/people.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/chosencohorts.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace records {
namespace {

constexpr char kLock[] = "internships";

bool isChosenCohort(const QString& classCode, const QString& name) {
  if (!gListChoice.classes.isEmpty() && !gListChoice.classes.contains(classCode)) return false;
  return isInCohorts(gListChoice.cohorts, classCode, name);
}

void addTo(InternshipCount& sum, const InternshipCount& part) {
  sum.students += part.students;
  sum.placedBySchool += part.placedBySchool;
  sum.selfArranged += part.selfArranged;
  sum.without += part.without;
}

QHash<QString, InternshipCount> countsOfClasses(const QString& code) {
  QSet<QString> bySchool, bySelf;
  for (const sql::Row row :
       db().query("select i.mahs, p.TuTuc from udeThucTap i left join UdeDoiTac p on p.MaDT = i.Congty "
                  "where i.Congty <> '' and i.mahs like ?",
                  {code + '%'}))
    (row.flag(1) ? bySelf : bySchool) += row.text(0).trimmed();
  QHash<QString, InternshipCount> counts;
  for (const ListedStudent& student : listStudents(code)) {
    const bool placed = bySchool.contains(student.code), arranged = bySelf.contains(student.code);
    addTo(
        counts[student.code.left(kClassCode)],
        {.students = 1, .placedBySchool = placed, .selfArranged = arranged, .without = !placed && !arranged});
  }
  return counts;
}

Internship internshipOf(const sql::Row& row) {
  return {row.text("mahs").trimmed(), row.integer("lan"), row.text("Congty").trimmed(),
          row.text("Nhom"),           row.date("NgayBD"), row.date("NgayKt"),
          row.text("NoiDung"),        row.flag("lock"),   row.text("Ghichu")};
}

QString partnerName(const QString& code) {
  return db().value("select TenDT from UdeDoiTac where MaDT = ?", {code}).text();
}

}  // namespace

QList<Internship> internshipsUnder(const QString& code) {
  QList<Internship> found;
  for (const sql::Row row :
       db().query("select * from udeThucTap where mahs like ? order by mahs, lan", {code + '%'}))
    found.append(internshipOf(row));
  return found;
}

QStringList internshipGroups() {
  return sql::textsIn(
      db().query("select Nhom from udeThucTap where Nhom <> '' group by Nhom "
                 "order by Nhom collate Vietnamese_CI_AS"));
}

void saveInternships(int attempt, QList<Edited<Internship>>& edits) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  requireRight(kInternshipList, Right::Edit);
  QStringList students, placed;
  for (const auto& [seen, now] : std::as_const(edits)) {
    students += now.student;
    if (!now.company.isEmpty() && now.company != seen.company) placed += now.student;
  }
  for (const QString& student : std::as_const(students)) requireScope(student);
  holdStudents(students);
  requireMeant(Purpose::Person, students);
  requireMeant(Purpose::Study, placed);
  QHash<QString, Internship> stored;
  for (const sql::Row row :
       StudentRows(students, "select * from udeThucTap where lan = ? and mahs %1", {attempt}))
    stored.insert(row.text("mahs").trimmed(), internshipOf(row));
  Joining joining;
  QList<sql::Params> changed, added;
  for (Edited<Internship>& edit : edits) {
    const QString name = GetHoSoSV(edit.now.student).name;
    const auto is = stored.constFind(edit.now.student);
    if (is != stored.cend())
      joining.lay(edit, *is, name, Part{"Đơn vị thực tập", &Internship::company, partnerName},
                  Part{"Nhóm", &Internship::group}, Part{"Ngày bắt đầu", &Internship::begins},
                  Part{"Ngày kết thúc", &Internship::ends}, Part{"Nội dung", &Internship::content},
                  Part{"Khóa đăng ký", &Internship::locked}, Part{"Ghi chú", &Internship::note});
    const Internship& now = edit.now;
    if (now.begins.isValid() && now.ends.isValid() && now.ends < now.begins)
      throw Refusal("Ngày kết thúc trước ngày bắt đầu: " + name);
    (is == stored.cend() ? added : changed) +=
        sql::Params{now.company, now.group, now.begins,  now.ends, now.content,
                    now.locked,  now.note,  now.student, attempt};
  }
  joining.finish();
  db().execMany(
      "update udeThucTap set Congty = ?, Nhom = ?, NgayBD = ?, NgayKt = ?, NoiDung = ?, lock = ?, Ghichu = ? "
      "where mahs = ? and lan = ?",
      changed);
  db().execMany(
      "insert into udeThucTap (Congty, Nhom, NgayBD, NgayKt, NoiDung, lock, Ghichu, mahs, lan) "
      "values (?, ?, ?, ?, ?, ?, ?, ?, ?)",
      added);
  transaction.commit();
}

sql::Recordset loadPartners() {
  return db().query("select * from UdeDoiTac order by TenDT collate Vietnamese_CI_AS, ID");
}

void savePartners(const sql::Recordset& seen, sql::Recordset& partners, const Lines& lines) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  requireRight(kInternshipList, Right::Edit);
  QStringList codes = sql::codesIn(db().query("select MaDT from UdeDoiTac"));
  for (const sql::Row row : partners) codes += row.text("MaDT").trimmed();
  QString cases;
  sql::Params changes, old;
  for (const int record : lines) {
    if (record < 0) continue;
    if (partners.row(record).text("MaDT").isEmpty())
      partners.set(record, "MaDT", codes.emplaceBack(FormatBoPhanMa("DT", codes, 3)));
    const QString before = partners.isAdded(record) ? QString() : seen.row(record).text("MaDT");
    if (before.isEmpty() || before == partners.row(record).text("MaDT")) continue;
    cases += " when ? then ?";
    changes << before << partners.row(record)["MaDT"];
    old << before;
  }
  const QString taken = "Mã đối tác bị trùng: %1";
  refuseDoubles(partners, lines, "MaDT", taken);
  refuseTaken(partners, lines, "UdeDoiTac", "MaDT", taken);
  partners.update();
  if (!old.isEmpty())  // one statement, as two partners may have changed places
    db().exec("update udeThucTap set Congty = case Congty" + cases + " end where Congty in (" +
                  sql::placeholders(old.size()) + ')',
              changes + old);
  transaction.commit();
}

void deletePartner(qint64 id) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), kLock);
  requireRight(kInternshipList, Right::Delete);
  if (const qint64 uses =
          db().value("select count(*) from udeThucTap i join UdeDoiTac p on p.MaDT = i.Congty "
                     "where p.ID = ? and p.MaDT <> ''",
                     {id})
              .integer())
    throw Refusal(QString("Đối tác này có %1 lượt thực tập, không xóa được.").arg(uses));
  db().exec("delete from UdeDoiTac where ID = ?", {id});
  transaction.commit();
}

QList<InternshipCount> CountInternships(const QString& code) {
  using Level = InternshipCount::Level;
  const QString scope = code.left(code.size() < kMajorCode ? kUnitCode : kMajorCode);
  const QHash<QString, InternshipCount> counts = countsOfClasses(scope);
  QList<InternshipCount> lines;
  InternshipCount total{Level::Total, "Tổng cộng"};
  struct Heading {
    QString key;
    qsizetype line = 0;
  } headings[3];
  for (const sql::Row row : db().query(
           "select l.Malop, l.tenLop, l.khoa, n.tennganh, n.Mota, d.tendv from udeLop l "
           "join udeNganh n on n.manganh = left(l.Malop, 5) join udeDonvi d on d.madv = left(l.Malop, 3) "
           "where d.IsDaotao = 1 and isnull(n.ketthuc, 0) = 0 and isnull(l.ketthuc, 0) = 0 and l.Malop like "
           "? "
           "order by d.stt, d.madv, n.stt, n.manganh, l.khoa, l.Malop",
           {scope + '%'})) {
    const QString classCode = row.text("Malop"), cohort = row.text("khoa"), about = row.text("Mota");
    if (!maySee(classCode) || !isChosenCohort(classCode, cohort)) continue;
    const std::pair<QString, QString> above[] = {
        {classCode.left(kUnitCode), row.text("tendv")},
        {classCode.left(kMajorCode), row.text("tennganh") + (about.isEmpty() ? "" : '(' + about + ')')},
        {classCode.left(kMajorCode) + cohort, cohort}};
    InternshipCount own = counts.value(classCode);
    own.level = Level::Class;
    own.name = row.text("tenLop");
    for (int level = 0; const auto& [key, name] : above) {
      if (headings[level].key != key) {
        headings[level] = {key, lines.size()};
        lines.append({Level(level), name});
      }
      addTo(lines[headings[level++].line], own);
    }
    addTo(total, own);
    lines += own;
  }
  return lines << total;
}

}  // namespace records
