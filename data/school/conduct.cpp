#include "data/school/sample.h"

namespace school {
namespace {

constexpr struct {
  int from;
  const char* code;
} kOldRanks[] = {{90, "RL01"}, {80, "RL02"}, {70, "RL03"}, {60, "RL04"},
                 {50, "RL05"}, {30, "RL06"}, {0, "RL07"}},
  kNewRanks[] = {{90, "R301"}, {80, "R302"}, {70, "R303"}, {50, "R304"}, {0, "R305"}};

const char* rank(const Major& major, int mark) {
  if (major.faculty() == "102") {
    for (const auto& rank : kNewRanks)
      if (mark >= rank.from) return rank.code;
  }
  for (const auto& rank : kOldRanks)
    if (mark >= rank.from) return rank.code;
  return "";
}

}  // namespace

void addConduct(Sample& sample) {
  Bulk discipline(sample.db, "udeKyLuat",
                  "mahs, stt, Nam, HocKy, MaHinhThuc, NgayKL, noidungkl, xet, buocth, viewWeb");
  Bulk rewards(sample.db, "udeKhenthuong", "mahs, stt, Nam, HocKy, MaLydo, NgayKt, NoiDungKT, diem, viewWeb");
  for (const Major& major : sample.majors) {
    Bulk marks(sample.db, "udediem" + major.code, "mahs, mahp, maheso, diem, lan, viewWeb");
    for (const Class& one : sample.classes) {
      if (one.major != &major) continue;
      const int terms = std::min<int>(one.termsBegun() - 1, major.terms.size());
      for (int i = 0; i < one.studentCount; ++i) {
        const Student& student = sample.students[one.firstStudent + i];
        for (int term = 1; term <= terms; ++term) {
          const int year = one.cohort + term / 2;
          const bool warned = sample.number(1000) < 8;
          const int mark = warned ? 40 + sample.number(15)
                                  : std::clamp(int(sample.around(60 + 3 * student.talent, 9)), 50, 100);
          marks.add({student.code, "RLHK", "TC", mark, term, true});
          marks.add({student.code, "RLXL", rank(major, mark), 0, term, true});
          if (warned)
            discipline.add({student.code, 1, year, term, "KL93", sample.date(year, 1),
                            "Vi phạm nội quy lớp học", true, false, false});
          else if (mark >= 92 && student.talent > 8)
            rewards.add({student.code, 1, year, term, "KK01", sample.date(year, 1),
                         "Thành tích học tập xuất sắc", 5, true});
        }
      }
    }
    marks.finish();
  }
  discipline.finish();
  rewards.finish();
}

}  // namespace school
