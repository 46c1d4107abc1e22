#include <span>

#include "data/school/sample.h"
#include "rules/common/codes.h"
#include "sql/columntexts.h"
#include "system/clock.h"

namespace school {
namespace {

struct Round {
  QString name;
  sql::Value graduation;
  bool entrance = false;
  bool held = false;
  int inDays = 0;
  QStringList classes;
};

/// Fills rooms by their seats, an envelope for each room.
class Seating {
 public:
  explicit Seating(Sample& sample)
      : rooms_(sample.db.query("select maPhong, sochothi from udePhongHoc where sochothi > 0 order by stt")),
        rows_(sample.db, "udeKhoaThiCT", "maKT, mahs, mahp, SBD, phong, sttPhong, Phach, tui, MaGV, SoDiem") {
  }

  /// Codes run against the numbers, so that nobody takes the one for the other.
  void seat(qint64 exam, const QString& subject, const QStringList& students, bool withCodes,
            const sql::Value& teacher = {}) {
    int room = 0, taken = 0, number = 0;
    for (const QString& student : students) {
      if (taken++ == rooms_.row(room).integer(1)) {
        ++room;
        taken = 1;
      }
      ++number;
      rows_.add({exam, student, subject, candidateNumber(number), rooms_.row(room).text(0), room + 1,
                 withCodes ? 101 + students.size() - number : 0, withCodes ? room + 1 : 0, teacher, 0});
    }
  }
  void finish() { rows_.finish(); }

  static QString candidateNumber(int number) { return QString::number(number).rightJustified(6, '0'); }

 private:
  const sql::Recordset rooms_;
  Bulk rows_;
};

QStringList studentsIn(const Sample& sample, const Class& one) {
  QStringList codes;
  for (const Student& student : std::span(sample.students).subspan(one.firstStudent, one.studentCount))
    codes += student.code;
  return codes;
}

qint64 addRound(Sample& sample, const Round& round) {
  return sample.db.insert(
      "insert into udeKhoaThi (ten, TotNghiep, thiTuyen, tcThi, hoanthanh, [view], ngaythi, GioThi, "
      "ThoiGianThi, Lop, manganh, Ghichu) values (?, ?, ?, ?, 0, 1, ?, '7h30', ?, ?, ?, ?)",
      {round.name, round.graduation, round.entrance, round.held, sys::today().addDays(round.inDays),
       "90 phút", round.classes.join(','), round.classes.first().left(kMajorCode),
       QString("Năm học %1 - %2").arg(schoolYear()).arg(schoolYear() + 1)});
}

/// The running classes of the first major sit two course units: one exam waits for its marks, one is to come.
void addCourseRounds(Sample& sample, Seating& seating) {
  const Major& major = sample.majors.front();
  QStringList classes, students;
  for (const Class& one : sample.classes)
    if (one.major == &major && one.termsBegun() == 1 && classes.size() < 3) {
      classes += one.code;
      students += studentsIn(sample, one);
    }
  if (classes.isEmpty()) return;
  const std::vector<CourseUnit>& units = major.terms.front();
  seating.seat(addRound(sample, {"Thi kết thúc học phần, đợt 1", false, false, true, -3, classes}),
               units.front().code, students, true);
  seating.seat(addRound(sample, {"Thi kết thúc học phần, đợt 2", false, false, false, 14, classes}),
               units.back().code, students, false);

  QList<sql::Params> numbers;
  for (const QString& student : students)
    numbers += sql::Params{Seating::candidateNumber(int(numbers.size()) + 1), student};
  sample.db.execMany("update udeHoSoSV set SBD = ? where mahs = ?", numbers);
}

void addGraduationRound(Sample& sample, Seating& seating) {
  const Class* ended = nullptr;  // the last to leave, whose marks are still open
  for (const Class& one : sample.classes)
    if (one.major == &sample.majors.front() && one.hasEnded() && (!ended || one.cohort > ended->cohort))
      ended = &one;
  if (!ended) return;
  const qint64 round =
      addRound(sample, {"Thi tốt nghiệp " + ended->name, true, false, true, -60, {ended->code}});
  for (const char* component : {"1", "2", "3"})
    seating.seat(round, component, studentsIn(sample, *ended), true);
}

void addEntranceRound(Sample& sample, Seating& seating) {
  const QString group = sample.db.value("select min(Malop) from udeLop where Malop like '2%'").text();
  const QStringList applicants = sql::textsIn(
      sample.db.query("select mahs from udeHoSoSV where left(mahs, 10) = ? order by stt", {group}));
  if (applicants.isEmpty()) return;
  seating.seat(
      addRound(sample, {QString("Thi tuyển sinh %1").arg(schoolYear() + 1), false, true, false, 25, {group}}),
      "Diem1", applicants, true);
}

/// Every running class has the list of one exam; a second one is only planned.
void addClassExams(Sample& sample, Seating& seating) {
  QHash<QString, QString> unitNames;
  for (const sql::Row row : sample.db.query("select mahp, TenHP from udeHocPhan"))
    unitNames.insert(row.text(0), row.text(1));
  int order = 0;
  for (const Class& one : sample.classes) {
    if (one.hasEnded()) continue;
    const std::vector<CourseUnit>& units = one.major->terms[one.termsBegun() - 1];
    for (size_t i = 1; i < std::min<size_t>(3, units.size()); ++i) {
      const QString& unit = units[i].code;
      const qint64 exam = sample.db.insert(
          "insert into udeKhoaThi (ten, ma, mahp, Lop, ngaythi, GioThi, ThoiGianThi, Nhom, stt) "
          "values (?, 'KD01', ?, ?, ?, ?, ?, ?, ?)",
          {QString("%1 - %2 (Thi lần 1)").arg(one.name, unitNames[unit]), unit, one.code,
           sys::today().addDays(3 + sample.number(25)), sample.chance(50) ? "7h30" : "13h30", "60 phút",
           "Học kỳ 1, đợt 1", ++order});
      if (i == 1) seating.seat(exam, unit, studentsIn(sample, one), true, sample.oneOf(sample.teachers).code);
    }
  }
}

}  // namespace

void addExams(Sample& sample) {
  Seating seating(sample);
  addCourseRounds(sample, seating);
  addGraduationRound(sample, seating);
  addEntranceRound(sample, seating);
  addClassExams(sample, seating);
  seating.finish();
}

}  // namespace school
