#include "rules/graduation/diplomaregister.h"

#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/requireright.h"
#include "rules/common/rights.h"
#include "rules/common/texts/texts.h"
#include "rules/common/visibility.h"
#include "rules/graduation/diplomas.h"
#include "sql/optionalvalue.h"

namespace graduation {
namespace {

enum class Kind : quint8 { Text, Date, Count, Tick };
constexpr char kDateForm[] = "dd/MM/yyyy";

// clang-format off
constexpr struct Fact {
  const char *column, *caption;
  Kind kind = Kind::Text;
} kFacts[] = {
    {"Xeploai",   "Xếp loại"},
    {"DanhHieu",  "Danh hiệu"},
    {"SoHieu",    "Số hiệu"},
    {"SovaoSo",   "Số vào sổ"},
    {"ngayvaoSo", "Ngày vào sổ", Kind::Date},
    {"SoQD",      "Số quyết định"},
    {"namTN",     "Năm tốt nghiệp"},
    {"ngayCap",   "Ngày cấp",    Kind::Date},
    {"lanCap",    "Lần cấp",     Kind::Count},
    {"CVNguoiKy", "Chức vụ người ký"},
    {"NguoiKy1",  "Người ký 1"},
    {"NguoiKy2",  "Người ký 2"},
    {"KyNhan",    "Ký nhận",     Kind::Tick},
};

constexpr char kBookNumber[] = "SovaoSo";
constexpr struct Numbering {
  const char *column, *caption;
} kNumberings[] = {{"SoHieu", "Số hiệu"}, {kBookNumber, "Số vào sổ"}};
// clang-format on

Facts factsOf(const sql::Row& row) {
  Facts facts;
  for (const auto& [column, caption, kind] : kFacts)
    facts[column] = kind == Kind::Date ? row.date(column).toString(kDateForm) : row.text(column).trimmed();
  return facts;
}

QString nameOf(const QString& student) {
  return maySee(student) ? GetHoSoSV(student).name + " (" + GetMaSV(student) + ')' : "sinh viên khác";
}

sql::Value valueOf(const Fact& fact, const DiplomaEdit& edit) {
  const QString text = edit.now.value(fact.column).trimmed();
  if (fact.kind == Kind::Text) return text;
  if (fact.kind == Kind::Tick) return text == "1";
  if (fact.kind == Kind::Date) return QDate::fromString(text, kDateForm);
  if (text.isEmpty()) return {};
  bool whole = false;
  const short count = text.toShort(&whole);
  if (!whole || count < 0) throw Refusal("Lần cấp phải là một số nguyên: " + nameOf(edit.student));
  return count;
}

Condition conditionOf(const RegisterChoice& choice) {
  Condition where = Condition{"s.ID > 0"} && visibleCodes("s.mahs");
  const auto part = [&](int from, const QString& text) {
    return Condition{QString("substring(d.mahs, %1, %2) = ?").arg(from).arg(text.size()), {text}};
  };
  if (!choice.node.isEmpty()) where = where && part(1, choice.node);
  if (!choice.cohort.isEmpty()) where = where && part(6, choice.cohort);
  if (choice.level > 0) where = where && part(9, QString::number(choice.level));
  if (choice.mode > 0) where = where && part(10, QString::number(choice.mode));
  QList<Condition> majors;
  for (const QString& major : choice.majors) majors += part(1, major);
  if (!majors.isEmpty()) where = where && anyOf(majors);
  if (!choice.students.isEmpty()) {
    const sql::InList around = aroundStudents(choice.students);
    where = where && Condition{"d.mahs " + around.sql, around.values};
  }
  if (!choice.search.isEmpty())
    where = where && Condition{"isnull(s.Hoten, '') + ',' + s.mahs + ',' + isnull(s.masv, '') like ?",
                               {HoldsPattern(choice.search)}};
  for (const auto& [column, value] :
       {std::pair("namTN", choice.year), {"SoQD", choice.decision}, {"xeploai", choice.rank}})
    if (value) where = where && Condition{QString("isnull(d.%1, '') = ?").arg(column), {*value}};
  return where;
}

QList<RegisterCount> countBy(const QString& column, bool andYear = false) {
  const QString value = "isnull(" + column + ", '')", year = andYear ? ", isnull(namTN, '')" : "";
  const Condition seen = visibleCodes("mahs");
  QList<RegisterCount> counts;
  for (const sql::Row row :
       db().query("select count(*), " + value + year + " from udeVanBang where " + seen.sql + " group by " +
                      value + year + " order by " + value + " collate Vietnamese_CI_AS" + year,
                  seen.values))
    counts.append({row.text(1), andYear ? row.text(2) : QString(), row.integer(0)});
  return counts;
}

/// What must differ between any two lines that have a number.
QString placeOf(const Numbering& numbering, const QString& student, const Facts& facts) {
  const QString number = lookupKey(facts.value(numbering.column).trimmed());
  return number.isEmpty() ? number : bookOf(numbering.column, student, facts.value("namTN")) + number;
}

void requireFree(const Numbering& numbering, const QList<DiplomaEdit>& edits) {
  QList<const DiplomaEdit*> numbered;
  QSet<QString> students;
  QStringList numbers;
  for (const DiplomaEdit& edit : edits) {
    const QString place = placeOf(numbering, edit.student, edit.now);
    if (place == placeOf(numbering, edit.student, edit.seen)) continue;
    students += edit.student;
    if (place.isEmpty()) continue;
    numbered += &edit;
    numbers += edit.now.value(numbering.column).trimmed();
  }
  QHash<QString, QString> holders;
  for (const sql::InList& some : sql::inLists(numbers))
    for (const sql::Row row :
         db().query(QString("select * from udeVanBang where ltrim(%1) in %2").arg(numbering.column, some.sql),
                    some.values))
      if (const QString student = row.text("mahs").trimmed(); !students.contains(student))
        holders[placeOf(numbering, student, factsOf(row))] = student;
  for (const DiplomaEdit* edit : std::as_const(numbered)) {
    QString& holder = holders[placeOf(numbering, edit->student, edit->now)];
    if (!holder.isEmpty())
      throw Refusal(QString("%1 %2 đã cấp cho %3, không thể cấp cho %4.")
                        .arg(numbering.caption, edit->now.value(numbering.column), nameOf(holder),
                             nameOf(edit->student)));
    holder = edit->student;
  }
}

/// Lays the edit over the student's line.
void join(Joining& joining, DiplomaEdit& edit, const sql::Recordset& lines) {
  const int line = lines.find("mahs", edit.student);
  if (line < 0) {
    if (edit.seen.isEmpty()) return;
    joining.loseRow("Văn bằng của " + nameOf(edit.student));
    edit.seen = edit.now = {};
    return;
  }
  const Facts stored = factsOf(lines.row(line));
  for (const Fact& fact : kFacts)
    joining.lay(edit.seen[fact.column], edit.now[fact.column], stored[fact.column],
                nameOf(edit.student) + " - " + fact.caption);
}

void enter(const DiplomaEdit& edit, sql::Recordset& lines) {
  int line = lines.find("mahs", edit.student);
  if (line < 0) lines.set(line = lines.addRow(), "mahs", edit.student);
  for (const Fact& fact : kFacts)
    if (lines.isAdded(line) || edit.now.value(fact.column) != edit.seen.value(fact.column))
      lines.set(line, fact.column, valueOf(fact, edit));
}

}  // namespace

QList<RegisterLine> registerLines(const RegisterChoice& choice) {
  const Condition where = conditionOf(choice);
  QList<RegisterLine> lines;
  QSet<QString> listed;  // older versions could enter a student twice; the first line counts
  for (const sql::Row row : db().query(
           "select d.*, s.masv, s.Hoten, s.ngaySinh, s.NoiSinh, s.DanToc, s.QuocTich, s.ChuyenNganhChinh, "
           "s.GioiTinh from udeVanBang d inner join udeHoSoSV s on s.mahs = d.mahs where " +
               where.sql + " order by left(d.mahs, 5), " +
               (choice.inClassOrder ? "left(d.mahs, 10), s.stt" : "s.tenviet collate Latin1_General_BIN") +
               ", d.ID",
           where.values)) {
    const QString student = row.text("mahs").trimmed();
    if (listed.contains(student)) continue;
    listed += student;
    lines.append({.student = student,
                  .number = GetMaSVFromRs(row),
                  .name = row.text("Hoten"),
                  .birthDate = row.text("ngaySinh"),
                  .birthplace = row.text("NoiSinh"),
                  .ethnicity = row.text("DanToc"),
                  .nationality = row.text("QuocTich"),
                  .specialisation = row.text("ChuyenNganhChinh"),
                  .male = row.flag("GioiTinh"),
                  .mark = sql::numberIn(row["DiemTN"]),
                  .facts = factsOf(row)});
  }
  return lines;
}

ui::ComboItems majorItems() {
  ui::ComboItems items;
  for (const sql::Row row : db().query("select manganh, tennganh, Mota from udeNganh order by tennganh "
                                       "collate Vietnamese_CI_AS, manganh")) {
    const QString code = row.text(0).trimmed();
    const QString about = row.text(2).isEmpty() ? "" : " (" + row.text(2) + ')';
    if (maySee(code))
      items.append({.text = row.text(1), .key = code, .more = {code + about, GetTenDonViMa(code)}});
  }
  return items;
}

QString bookOf(const QString& column, const QString& student, const QString& year) {
  return column == kBookNumber ? QString("%1|%2|").arg(int(levelOf(student))).arg(year.trimmed()) : QString();
}

QList<RegisterCount> countByYear() { return countBy("namTN"); }
QList<RegisterCount> countByDecision() { return countBy("SoQD", true); }
QList<RegisterCount> countByRank() { return countBy("xeploai"); }

void requireFreeNumbers(const QList<DiplomaEdit>& edits) {
  for (const Numbering& numbering : kNumberings) requireFree(numbering, edits);
}

/// Who gets no diploma gets no number either, whatever filled the column.
void withholdNumbers(QList<DiplomaEdit>& edits) {
  const auto isNew = [](const DiplomaEdit& edit, const char* column) {
    return !edit.now.value(column).isEmpty() && edit.now.value(column) != edit.seen.value(column);
  };
  QStringList numbered;
  for (const DiplomaEdit& edit : std::as_const(edits))
    if (std::ranges::any_of(kNumberings, [&](const Numbering& one) { return isNew(edit, one.column); }))
      numbered += edit.student;
  const Remarks leftOut = notMeantFor(Purpose::Diploma, numbered);
  for (DiplomaEdit& edit : edits)
    if (leftOut.contains(edit.student))
      for (const Numbering& numbering : kNumberings)
        edit.now[numbering.column] = edit.seen.value(numbering.column);
  nameWhenStored(leftOut);
}

void SaveVanBang(QList<DiplomaEdit>& edits) {
  RegisterChange change;
  requireRight(kRegister, Right::Edit);
  QHash<QString, DiplomaEdit*> byStudent;
  for (DiplomaEdit& edit : edits) {
    requireScope(edit.student);
    byStudent[edit.student] = &edit;
  }
  holdStudents(byStudent.keys());
  Joining joining;
  QList<sql::Recordset> registered;
  for (const sql::InList& some : sql::inLists(byStudent.keys())) {
    registered +=
        db().query("select * from udeVanBang where mahs in " + some.sql + " order by ID", some.values);
    for (const sql::Value& student : some.values)
      join(joining, *byStudent[student.text()], registered.last());
  }
  joining.finish();
  withholdNumbers(edits);
  requireFreeNumbers(edits);
  const QList<sql::InList> lists = sql::inLists(byStudent.keys());
  for (qsizetype i = 0; i < lists.size(); ++i) {
    for (const sql::Value& student : lists[i].values) enter(*byStudent[student.text()], registered[i]);
    registered[i].update();
  }
  change.commit();
}

void deleteDiplomas(const QStringList& students) {
  RegisterChange change;
  requireRight(kRegister, Right::Delete);
  for (const QString& student : students) requireScope(student);
  holdStudents(students);
  for (const sql::InList& some : sql::inLists(students))
    db().exec("delete from udeVanBang where mahs in " + some.sql, some.values);
  nameStillArchived(students);
  change.commit();
}

}  // namespace graduation
