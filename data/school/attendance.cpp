#include "data/school/sample.h"
#include "data/school/terms.h"
#include "rules/attendance/conductmarks.h"
#include "rules/attendance/criteria.h"
#include "rules/common/texts/dates.h"
#include "rules/grades/register/absences.h"
#include "system/clock.h"

namespace school {
namespace {

// The first students of a class miss nothing.
constexpr int kUntouched = 3;

/// In the running term somebody misses every second lesson; one student of each class misses many. A full
/// school has two absences in every lesson of every term.
void addAbsences(Sample& sample) {
  const QStringList reasons{"Ốm, có giấy của trạm y tế", "Việc gia đình", "Đi thi bằng lái xe"};
  QHash<QString, const Class*> classes;
  for (const Class& one : sample.classes) classes.insert(one.code, &one);
  QSet<QString> practical;
  for (const sql::Row row : sample.db.query("select mahp from udeHocPhan where thuchanh > lythuyet"))
    practical += row.text(0);

  Bulk records(sample.db, "udeDiemdanh", "mahs, mahp, ngay, Ca, Loai, SoTietVang, HPChiTiet, Ghichu");
  QMap<QString, QStringList> absentees;  // by course unit or group
  QHash<QString, int> held;
  for (const sql::Row lesson : sample.db.query(
           "select Malop, mahp, NgayHoc, Ca, sum(sogio) from v_TKBChiTiet where NgayHoc >= ? and NgayHoc < ? "
           "group by Malop, mahp, NgayHoc, Ca order by NgayHoc, Ca, Malop, mahp",
           {sample.isFull() ? QDate(schoolYear() - 10, 1, 1) : Term::running().begins(), sys::today()})) {
    const Class* one = classes.value(lesson.text(0));
    const QString unit = lesson.text(1);
    const int number = ++held[lesson.text(0) + unit];
    if (!one || one->studentCount <= kUntouched) continue;
    const int missing =
        sample.isFull() ? std::min(2, one->studentCount - kUntouched) : int(sample.chance(50));
    for (int i = 0, last = -1; i < missing; ++i) {
      int who = sample.chance(30) ? one->studentCount - 1
                                  : kUntouched + sample.number(one->studentCount - kUntouched);
      if (who == last) who = who > kUntouched ? who - 1 : who + 1;
      last = who;
      const QString& student = sample.students[one->firstStudent + who].code;
      const bool excused = sample.chance(45);
      records.add(
          {student, unit, lesson[2], lesson[3],
           QString(excused ? "P" : "K") + (practical.contains(unit) && sample.chance(25) ? "TH" : "LT"),
           sample.chance(60) ? 1 : lesson.integer(4), std::min(number, 5),
           excused ? sample.oneOf(reasons) : QString()});
      absentees[unit] += student;
    }
  }
  const QDate yesterday = sys::today().addDays(-1);
  for (const sql::Row member :
       sample.db.query("select rtrim(malopHP), mahs from udeLopHocPhanCT where stt = 2")) {
    records.add({member[1], member[0], yesterday, 1, "KLT", 2, 1, ""});
    absentees[member.text(0)] += member.text(1);
  }
  records.finish();
  for (auto [unit, students] : absentees.asKeyValueRange()) {
    students.removeDuplicates();
    grades::CapNhatTietVang(students, unit);
  }

  Bulk locks(sample.db, "udeDiemDanh_lock", "ngay, KhoaNhap");
  for (QDate day = Term::running().begins(); day < GetThuNgay(sys::today()).addDays(-7); day = day.addDays(1))
    locks.add({day, true});
  locks.finish();
}

void addLessonTeachers(Sample& sample) {
  QList<sql::Params> teachers;
  for (const sql::Row row :
       sample.db.query("select MaGV, NgayBD, Malop, mahp from udeTKB where idcode = ? and len(Malop) = 10",
                       {Term::running().plan()}))
    teachers.append({row[0], row[1], row[2], row[3]});
  sample.db.execMany(
      "update udeHocPhanCT set MaGV = ?, NgayHoc = dateadd(day, 21 * (stt - 1), ?) where Malop = ? and mahp "
      "= ? and MaGV is null",
      teachers);
}

/// Spreads a sum over the criteria in proportion to their maximums; what they can't hold is given back.
int spread(int sum, const QList<attendance::Criterion>& criteria, QList<int>& scores) {
  double highest = 0;
  for (const attendance::Criterion& criterion : criteria) highest += criterion.maximum;
  int left = sum;
  for (const attendance::Criterion& criterion : criteria)
    left -= scores.emplace_back(int(criterion.maximum * std::min(sum / highest, 1.0)));
  for (qsizetype i = 0; i < criteria.size(); ++i)
    if (left > 0 && scores[i] < criteria[i].maximum) {
      ++scores[i];
      --left;
    }
  return left;
}

/// The last finished term of the running classes has the scores behind its conduct marks.
void addConductScores(Sample& sample) {
  Bulk reasons(sample.db, "udeRenluyen", "mahs, HocKy, MaTieuChi, lydo");
  Bulk online(sample.db, "udeDiemLock_RL", "Malop, HocKy, NGAYLOCK");
  for (const Class& one : sample.classes) {
    if (one.hasEnded()) continue;
    online.add({one.code, one.termsBegun(), Term::running().ends()});
    const int term = one.termsBegun() - 1;
    const QString table = "udediem" + one.major->code;
    const QList<attendance::Criterion> criteria =
        attendance::loadCriteria(attendance::criteriaSetOf(one.code));
    Bulk marks(sample.db, table, "mahs, mahp, maheso, diem, lan, viewWeb");
    for (const sql::Row row :
         sample.db.query("select mahs, diem from " + table +
                             " where mahs like ? and mahp = 'RLHK' and maheso = 'TC' and lan = ?",
                         {one.code + '%', term})) {
      const QString student = row.text(0);
      const auto addScores = [&](int sum, QString (*component)(int), const char* code) {
        QList<int> scores;
        const int left = spread(sum, criteria, scores);
        for (int i = 0; i < scores.size(); ++i)
          marks.add({student, "RLHK", component(i + 1), scores[i], term, true});
        marks.add({student, code, "TC", sum - left, term, true});
        return left;
      };
      addScores(row.integer(1) + sample.number(6), attendance::selfScore, "RLSV");
      if (const int reward = addScores(row.integer(1), attendance::classScore, "RLLO"); reward > 0) {
        marks.add({student, "RLHK", attendance::kReward, reward, term, true});
        reasons.add({student, term, "KT", "Tham gia tích cực công tác Đoàn"});
      }
      if (row.integer(1) < 70) reasons.add({student, term, "TC2", "Đi học muộn nhiều lần"});
    }
    marks.finish();
  }
  reasons.finish();
  online.finish();
}

void addCriteriaDetails(Sample& sample) {
  constexpr std::pair<const char*, int> kPoints[] = {{"Đi học đầy đủ, đúng giờ", 10},
                                                     {"Kết quả học tập từ trung bình trở lên", 15},
                                                     {"Chấp hành nội quy, quy chế của nhà trường", 25},
                                                     {"Tham gia hoạt động của lớp, của trường", 15}};
  Bulk points(sample.db, "udetieuChiCT", "MaTieuChi, NoiDung, diem, stt");
  for (const char* set : {"R101", "R102"}) {
    int place = 0;
    for (const auto& [text, maximum] : kPoints) points.add({set, text, maximum, ++place});
  }
  points.finish();
  sample.db.exec("update udeTieuChi set TieuchiCT = ? where MaTieuChi = 'TC1'",
                 {"Đi học đầy đủ, đúng giờ: 10 điểm. Kết quả học tập từ trung bình trở lên: 15 điểm."});
}

}  // namespace

void addAttendance(Sample& sample) {
  addAbsences(sample);
  addLessonTeachers(sample);
  addConductScores(sample);
  addCriteriaDetails(sample);
}

}  // namespace school
