#include "data/school/sample.h"
#include "data/school/terms.h"
#include "rules/common/codes.h"
#include "rules/plans/planunits.h"

namespace school {
namespace {

/// What the running plan offers, and a few classes whose students registered for it.
void addRegistrations(Sample& sample) {
  constexpr int kClasses = 4;
  const QString plan = Term::running().plan();
  plans::offerCurricula(plan);
  Bulk registrations(sample.db, "udeKeHoachDKy", "idcode, mahp, mahs, malopHP");
  int classes = 0;
  for (const Class& one : sample.classes)
    if (!one.hasEnded() && classes++ < kClasses)
      for (const CourseUnit& unit : one.major->terms[one.termsBegun() - 1])
        for (int i = 0; i < one.studentCount; ++i)
          registrations.add({plan, unit.code, sample.students[one.firstStudent + i].code, ""});
  registrations.finish();
}

}  // namespace

void addPlans(Sample& sample) {
  Bulk heads(sample.db, "udeKehoach", "idcode, NgayBD, NgayKt, Ghichu");
  for (int year = schoolYear() - 4; year <= schoolYear(); ++year)
    for (const Term term : {Term{year, 1}, Term{year, 2}})
      heads.add({term.plan(), term.begins(), term.ends(), ""});
  heads.finish();

  QHash<QString, std::vector<const Teacher*>> ofFaculty;
  for (const Teacher& teacher : sample.teachers) ofFaculty[teacher.faculty].push_back(&teacher);

  constexpr int kStep = 7;  // parallel classes have teachers of their own
  Bulk rows(sample.db, "udeTKB",
            "idcode, mahp, MaGV, hoanthanh, Malop, NgayBD, NgayKt, DaHoc, Giaodiem, KhoaDiem, soluong");
  for (const Class& one : sample.classes)
    for (int term = 1; term <= std::min<int>(one.termsBegun(), one.major->terms.size()); ++term) {
      const Term when = Term::of(one, term);
      const bool done = term < one.termsBegun();
      for (const CourseUnit& unit : one.major->terms[term - 1]) {
        const auto& teachers = ofFaculty[unit.code.left(kUnitCode)];
        const Teacher& teacher =
            *teachers[(unit.code.right(4).toInt() + one.cohort + kStep * one.number) % teachers.size()];
        rows.add({when.plan(), unit.code, teacher.code, done, one.code, when.begins(), when.ends(), done,
                  done, done, one.studentCount});
      }
    }
  rows.finish();
  sample.db.exec(
      "insert into udeTKB_GV (makh, MaGV, LT, TH, sogio, soSV, Cotdiem, Them) "
      "select w.ID, w.MaGV, u.lythuyet, u.thuchanh, u.sogio, w.soluong, "
      "'HS1KDZZ0,HS2KD~~0,KD98,KD01,KD99,KD02,KD97,KD10', 1 "
      "from udeTKB w inner join udeHocPhan u on u.mahp = w.mahp where w.Tuan is null");
  addRegistrations(sample);
}

}  // namespace school
