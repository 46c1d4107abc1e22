#include <QDate>

#include "data/school/sample.h"
#include "rules/common/texts/names.h"

namespace school {
namespace {

constexpr int kCohorts = 5;
constexpr int kClassSize = 40;
constexpr char kLetters[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";

/// Levels and modes that no major has by itself, but that choose windows and papers of their own.
constexpr struct {
  const char* major;
  const char* levelAndMode;
  const char* name;
} kOtherCourses[] = {{"10102", "13", "ĐH"},    {"10102", "22", "CĐ VLVH"},   {"10102", "25", "CĐ LT"},
                     {"10103", "31", "TC CQ"}, {"10103", "32", "TC VLVH"},   {"10103", "33", "TC nghề"},
                     {"10103", "36", "TC LT"}, {"10103", "38", "TC VLVH22"}, {"10203", "53", "ĐTTX"}};
constexpr int kOtherClassSize = 4;

/// Of each a small class in its last year, and one that has ended.
void layOutOtherClasses(Sample& sample) {
  for (const auto& course : kOtherCourses) {
    const Major& major = *std::ranges::find(sample.majors, QString(course.major), &Major::code);
    const int years = (int(major.terms.size()) + 1) / 2;
    for (const int cohort : {schoolYear() - years, schoolYear() - years + 1}) {
      const QString year = QString::number(cohort % 100);
      sample.classes.push_back({.code = major.code + year + 'Z' + course.levelAndMode,
                                .name = QString("%1 %2 %3").arg(course.name, major.shortName, year),
                                .major = &major,
                                .cohort = cohort,
                                .studentCount = kOtherClassSize});
    }
  }
}

/// Splits the students over majors and cohorts; classes that still run are twice as large.
void layOutClasses(Sample& sample) {
  std::vector<Class> cohorts;
  int shares = 0;
  for (int cohort = schoolYear() - kCohorts + 1; cohort <= schoolYear(); ++cohort)
    for (const Major& major : sample.majors) {
      cohorts.push_back({.code = {}, .name = {}, .major = &major, .cohort = cohort});
      shares += cohorts.back().hasEnded() ? 1 : 2;
    }
  int given = 0, sharesGiven = 0;
  for (const Class& cohort : cohorts) {
    sharesGiven += cohort.hasEnded() ? 1 : 2;
    const int students = int(qint64(sample.studentsWanted) * sharesGiven / shares) - given;
    given += students;
    const int classes = std::clamp((students + kClassSize - 1) / kClassSize, 1, int(sizeof kLetters) - 1);
    for (int i = 0; i < classes; ++i) {
      Class one = cohort;
      const QString year = QString::number(cohort.cohort % 100);
      one.code = cohort.major->code + year + kLetters[i] + cohort.major->levelAndMode();
      one.name = cohort.major->classPrefix() + ' ' + year + kLetters[i];
      one.number = i;
      one.studentCount = students * (i + 1) / classes - students * i / classes;
      sample.classes.push_back(one);
    }
  }
}

}  // namespace

void addClasses(Sample& sample) {
  layOutClasses(sample);
  layOutOtherClasses(sample);
  Bulk classes(sample.db, "udeLop",
               "Malop, ketthuc, tenLop, khoa, Namhoc, NgayBD, NgayKt, LichHoc, diadiemhoc, phong, MaGV, "
               "loptruong, vweb");
  Bulk plans(sample.db, "udeHocBong", "Malop, mahp, lanhb, stt");
  Bulk students(
      sample.db, "udeHoSoSV",
      QString(
          "mahs, masv, account, stt, manganh, khoa, luu, lydoluu, ngayluu, namLB, MaChucvu, NgayVaoTruong, "
          "Noitru, NGUOITAO, Ngaytao, NguonTin, ") +
          kPersonalColumns);
  QHash<QString, int> inCohort;
  int room = 0;
  for (Class& one : sample.classes) {
    const Major& major = *one.major;
    const int years = (int(major.terms.size()) + 1) / 2, lastYear = one.cohort + years;
    const QDate start(one.cohort, 9, 5), end(lastYear, 7, 15);
    const QString cohortName = "Khóa " + QString::number(one.cohort);

    one.firstStudent = int(sample.students.size());
    std::vector<Person> people;
    for (int i = 0; i < one.studentCount; ++i) people.push_back(sample.person());
    std::ranges::sort(people, {}, [](const Person& person) { return NameSortKey(person.name); });
    for (int i = 0; i < one.studentCount; ++i) {
      const QString code = one.code + QString::number(i + 1).rightJustified(2, '0');
      const QString number = QString("%1%2%3")
                                 .arg(one.cohort % 100)
                                 .arg(major.code.mid(1))
                                 .arg(++inCohort[one.code.left(7)], 4, 10, QChar('0'));
      const bool graduated = one.hasEnded() && sample.chance(92);
      const bool left = !graduated && (one.hasEnded() || (i > 2 && sample.chance(3)));
      const char* reason = graduated ? "LD01" : left ? (sample.chance(70) ? "LD02" : "LD03") : "";
      const QDate archived = graduated ? end : left ? start.addDays(100 + sample.number(200)) : QDate();
      students.add(
          sql::Params{code, number, number, i + 1, major.code, cohortName, graduated || left, reason,
                      archived,
                      archived.isValid() ? sql::Value(QString::number(archived.year())) : sql::Value(),
                      i == 0   ? "CO01"
                      : i == 1 ? "CO02"
                      : i == 2 ? "CO04"
                               : "",
                      start.toString("dd/MM/yyyy"), sample.chance(20), "1110001",
                      QDateTime(start, QTime(8, 0)), QString("NT0%1").arg(1 + i % 7 % 4)} +
          personalData(sample, people[i], one.cohort - 18 - (sample.chance(15) ? 1 + sample.number(5) : 0)));
      sample.students.push_back({code, std::clamp(sample.around(6.9, 1.3), 3.5, 9.6)});
    }

    const Teacher* formTeacher = &sample.oneOf(sample.teachers);
    while (formTeacher->faculty != major.faculty()) formTeacher = &sample.oneOf(sample.teachers);
    classes.add({one.code, one.hasEnded(), one.name, cohortName,
                 QString("%1-%2").arg(one.cohort).arg(lastYear), start, end,
                 one.hasEnded() ? ""
                 : ++room % 2   ? "10,2,4"
                                : "20,2,4",
                 "VT01", QString("A%1%2").arg(1 + room / 8 % 3).arg(1 + room % 8, 2, 10, QChar('0')),
                 formTeacher->code, one.studentCount ? one.code + "01" : QString(), true});
    for (size_t term = 0; term < major.terms.size(); ++term)
      for (size_t i = 0; i < major.terms[term].size(); ++i)
        plans.add({one.code, major.terms[term][i].code, int(term) + 1, int(i) + 1});
  }
  students.finish();
  classes.finish();
  plans.finish();
}

}  // namespace school
