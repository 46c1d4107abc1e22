#include "data/school/sample.h"
#include "data/school/terms.h"
#include "rules/grades/register/retakes.h"

namespace school {
namespace {

// clang-format off
constexpr struct {
  const char *code, *name, *shortName;
} kGeneralUnits[] = {{"1030901", "Toán (văn hóa)", "Toán"}, {"1030902", "Ngữ văn (văn hóa)", "Văn"}};
// clang-format on

/// The first study of the term before is closed, and so is the conduct of all terms before that one.
void addLocks(Sample& sample) {
  const Term last = Term::running().before();
  sample.db.exec(
      "insert into udeDiemLock (Malop, mahp, MaDiem, MaGV, idcode, Loai, lock, NGAYLOCK, USERS) "
      "select p.Malop, p.mahp, f.MaDiem, '', p.idcode, 1, 1, ?, 'DAOTAO' from udeTKB p "
      "join udeHocPhan u on u.mahp = p.mahp join udeCongThuc f on f.mact = u.macongthuc "
      "where p.idcode = ? and p.Tuan is null and f.MaDiem in ('KD98', 'KD01', 'KD99')",
      {last.ends(), last.plan()});

  Bulk conduct(sample.db, "udeLockRL", "Malop, ListHK");
  for (const Class& one : sample.classes) {
    QString list;
    for (int term = 1; term < one.termsBegun() - 1 && term <= int(one.major->terms.size()); ++term)
      list += QString::number(term) + ',';
    if (one.hasEnded() && one.cohort == schoolYear() - 4) list += "TN,";
    if (!list.isEmpty()) conduct.add({one.code, list});
  }
  conduct.finish();
}

/// The teachers of the study groups enter their marks.
void addGroupTeaching(Sample& sample) {
  sample.db.exec(
      "insert into udeTKB (idcode, mahp, MaGV, hoanthanh, Malop, NgayBD, NgayKt) "
      "select g.idcode, left(g.malopHP, 7), g.MaGV, 0, rtrim(g.malopHP), g.NgayBD, g.NgayKt from "
      "udeLopHocPhan g "
      "where not exists (select 1 from udeTKB p where p.Malop = g.malopHP)");
  sample.db.exec(
      "insert into udeTKB_GV (makh, MaGV, Them, LT, TH, sogio, soSV) select p.ID, p.MaGV, 1, u.lythuyet, "
      "u.thuchanh, u.sogio, (select count(*) from udeLopHocPhanCT m where m.malopHP = p.Malop) "
      "from udeTKB p inner join udeHocPhan u on u.mahp = p.mahp "
      "where len(p.Malop) > 10 and p.Tuan is null and not exists (select 1 from udeTKB_GV t where t.makh = "
      "p.ID)");
}

/// In each major somebody studies a failed unit again with a younger class, and has a first test there.
void addRestudies(Sample& sample) {
  QSet<const Major*> done;
  for (const Class& host : sample.classes) {
    if (host.hasEnded() || done.contains(host.major)) continue;
    const std::vector<CourseUnit>& units = host.major->terms[host.termsBegun() - 1];
    const auto failure = std::ranges::find_if(sample.failures, [&](const Failure& one) {
      return one.student.startsWith(host.major->code) &&
             std::ranges::find(units, one.unit, &CourseUnit::code) != units.end();
    });
    if (failure == sample.failures.end()) continue;
    done += host.major;
    const auto& [unit, student] = *failure;
    sample.db.exec("insert into udeHocLai (mahs, Malop, mahp) values (?, ?, ?)", {student, host.code, unit});
    sample.db.exec("insert into udeMienThi (mahs, mahp, Loai, solan, LePhi) values (?, ?, 3, 1, 0)",
                   {student, unit});
    grades::ChuyenDiemLan1({student}, unit);
  }
}

/// Every second student of the running intermediate classes makes up for general education.
void addGeneralEducation(Sample& sample) {
  int order = 900;
  for (const auto& unit : kGeneralUnits)
    sample.db.exec(
        "insert into udeHocPhan (mahp, TenHP, VietTat, heso, lythuyet, thuchanh, sogio, macongthuc, btvh, "
        "stt) "
        "values (?, ?, ?, 4, 60, 0, 60, 'KC01', 1, ?)",
        {unit.code, unit.name, unit.shortName, ++order});
  QList<sql::Params> takers;
  for (const Class& one : sample.classes) {
    if (one.hasEnded() || one.major->code != "10201") continue;
    Bulk marks(sample.db, "udediem" + one.major->code, "mahs, mahp, maheso, lan, diem");
    for (int i = 1; i < one.studentCount; i += 2) {
      const QString& student = sample.students[one.firstStudent + i].code;
      takers.append(sql::Params{student});
      for (const auto& unit : kGeneralUnits) {
        const int tests = 4 + sample.number(6), exam = 3 + sample.number(7);
        const double result = (4 * tests + 6 * exam) / 10.0;
        marks.add({student, unit.code, "KD98", 98, tests});
        marks.add({student, unit.code, "KD01", 1, exam});
        marks.add({student, unit.code, "KD99", 99, result});
        marks.add({student, unit.code, "KD10", 100, result});
      }
    }
    marks.finish();
  }
  sample.db.execMany("update udeHoSoSV set btvh = 1 where mahs = ?", takers);
}

/// A unit of the first major's last term may be replaced by one of the second major.
void addSubstitute(Sample& sample) {
  const Major& major = sample.majors[0];
  const auto& own = major.terms.back();
  for (const CourseUnit& other : sample.majors[1].terms.back())
    if (std::ranges::find(own, other.code, &CourseUnit::code) == own.end()) {
      sample.db.exec("update udeNganh_HocPhan set tuChon = ? where manganh = ? and mahp = ?",
                     {other.code, major.code, own.front().code});
      return;
    }
}

}  // namespace

void addMarkEntry(Sample& sample) {
  addLocks(sample);
  addGroupTeaching(sample);
  addRestudies(sample);
  addGeneralEducation(sample);
  addSubstitute(sample);
}

}  // namespace school
