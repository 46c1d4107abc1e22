#include <QMap>
#include <QSet>

#include "data/school/sample.h"
#include "rules/grades/register/retakes.h"
#include "system/clock.h"

namespace school {
namespace {

enum Kind { Exempt, Deferred, Banned, Restudy, Retake };
constexpr int kRetakeFee = 50000, kFeePerCredit = 180000;

class Register {
 public:
  explicit Register(sql::Connection& db)
      : rows_(db, "udeMienThi", "mahs, mahp, Loai, Ghichu, solan, LePhi, NgayBDNop, NgayKTNop") {
    for (const sql::Row row : db.query("select mahs + mahp from udeMienThi where isnull(Loai, 0) <> 4"))
      states_ += row.text(0);
  }

  void addState(const QString& student, const QString& unit, const sql::Value& kind, const char* note) {
    if (claim(student, unit)) rows_.add({student, unit, kind, note, {}, {}, {}, {}});
  }
  /// False when the student has another state in the unit.
  bool addRegistration(const QString& student, const QString& unit, Kind kind, double fee) {
    if (kind != Retake && !claim(student, unit)) return false;
    rows_.add({student, unit, int(kind), {}, 1, fee, sys::today().addDays(-14), sys::today().addDays(14)});
    return true;
  }
  void finish() { rows_.finish(); }

 private:
  bool claim(const QString& student, const QString& unit) {
    const qsizetype before = states_.size();
    states_ += student + unit;
    return states_.size() > before;
  }

  Bulk rows_;
  QSet<QString> states_;
};

/// In every running class somebody is exempt, somebody deferred and somebody barred in the running term.
void addStates(Sample& sample, const Class& one, Register& entries) {
  constexpr std::pair<Kind, const char*> kStates[] = {{Exempt, "Đã có chứng chỉ tương đương"},
                                                      {Deferred, "Nằm viện, có đơn xin hoãn thi"},
                                                      {Banned, "Vi phạm quy chế kiểm tra"}};
  // The first students of a class go the normal way.
  constexpr int kUntouched = 4;
  if (one.studentCount <= kUntouched) return;
  const auto somebody = [&] {
    return sample.students[one.firstStudent + kUntouched + sample.number(one.studentCount - kUntouched)].code;
  };
  const std::vector<CourseUnit>& units = one.major->terms[one.termsBegun() - 1];
  for (const auto& [kind, note] : kStates) entries.addState(somebody(), units.front().code, int(kind), note);
  entries.addState(somebody(), units.back().code, int(Exempt), "Đã học ở bằng trước");
  if (one.termsBegun() + 2 > int(one.major->terms.size()))
    entries.addState(somebody(), "TN1", {}, "Đã tốt nghiệp một bằng khác");
}

}  // namespace

void addRegister(Sample& sample) {
  Register entries(sample.db);
  QHash<QString, double> credits;
  for (const Major& major : sample.majors) {
    for (const auto& term : major.terms)
      for (const CourseUnit& unit : term) credits[unit.code] = unit.credits;
    // Second sittings of the term before the running one.
    for (const sql::Row row : sample.db.query(
             "select m.mahs, m.mahp from udediem" + major.code +
                 " m join udeHocBong p on p.Malop = left(m.mahs, 10) and p.mahp = m.mahp "
                 "where m.maheso = 'KD02' and p.lanhb = 2 * (? - cast(substring(m.mahs, 6, 2) as int))",
             {schoolYear() % 100}))
      entries.addRegistration(row.text(0), row.text(1), Retake, kRetakeFee);
  }
  for (const Class& one : sample.classes)
    if (!one.hasEnded()) addStates(sample, one, entries);
  QMap<QString, QStringList> restudying;  // by unit
  for (const auto& [unit, student] : sample.failures)
    if (sample.chance(60) && entries.addRegistration(student, unit, Restudy, credits[unit] * kFeePerCredit))
      restudying[unit] += student;
  entries.finish();
  for (const auto [unit, students] : restudying.asKeyValueRange()) grades::ChuyenDiemLan1(students, unit);
  // They do so in their groups, and leave them when their first marks come back.
  sample.db.exec(
      "update udeLopHocPhanCT set hoclai = 1 where exists (select 1 from udeMienThi r where r.mahs = "
      "udeLopHocPhanCT.mahs and r.mahp = left(udeLopHocPhanCT.malopHP, 7) and r.Loai = ?)",
      {int(Restudy)});
}

}  // namespace school
