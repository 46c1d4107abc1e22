#include <QDate>

#include "data/school/sample.h"

namespace school {
namespace {

/// Year, term, training form 1 and "1".
QString planCode(int year, int term) { return QString::number(year) + QString::number(term) + "11"; }
QDate termStart(int year, int term) { return term == 1 ? QDate(year, 9, 5) : QDate(year + 1, 1, 20); }
QDate termEnd(int year, int term) { return term == 1 ? QDate(year + 1, 1, 10) : QDate(year + 1, 6, 20); }

}  // namespace

void addPlans(Sample& sample) {
  Bulk heads(sample.db, "udeKehoach", "idcode, NgayBD, NgayKt, Ghichu");
  for (int year = schoolYear() - 4; year <= schoolYear(); ++year)
    for (int term : {1, 2}) heads.add({planCode(year, term), termStart(year, term), termEnd(year, term), ""});
  heads.finish();

  QHash<QString, std::vector<const Teacher*>> ofFaculty;
  for (const Teacher& teacher : sample.teachers) ofFaculty[teacher.faculty].push_back(&teacher);

  Bulk rows(sample.db, "udeTKB",
            "idcode, mahp, MaGV, hoanthanh, Malop, NgayBD, NgayKt, DaHoc, Giaodiem, KhoaDiem, soluong");
  for (const Class& one : sample.classes)
    for (int term = 1; term <= std::min<int>(one.termsBegun(), one.major->terms.size()); ++term) {
      const int year = one.cohort + (term - 1) / 2, half = 2 - term % 2;
      const bool done = term < one.termsBegun();
      for (const CourseUnit& unit : one.major->terms[term - 1]) {
        const auto& teachers = ofFaculty[unit.code.left(3)];
        const Teacher& teacher = *teachers[(unit.code.right(4).toInt() + one.cohort) % teachers.size()];
        rows.add({planCode(year, half), unit.code, teacher.code, done, one.code, termStart(year, half),
                  termEnd(year, half), done, done, done, one.studentCount});
      }
    }
  rows.finish();
  sample.db.exec(
      "insert into udeTKB_GV (makh, MaGV, LT, TH, sogio, soSV, Cotdiem, Them) "
      "select w.ID, w.MaGV, u.lythuyet, u.thuchanh, u.sogio, w.soluong, "
      "'HS1KDZZ0,HS2KD~~0,KD98,KD01,KD99,KD02,KD97,KD10', 1 "
      "from udeTKB w inner join udeHocPhan u on u.mahp = w.mahp where w.Tuan is null");
}

}  // namespace school
