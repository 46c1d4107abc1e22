#include "tests/support/everystatus.h"

#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/persons/studentmoves.h"
#include "sql/columntexts.h"

namespace {

constexpr int kDeferred = 1, kBanned = 2;  ///< `udeMienThi.Loai`

QStringList membersOf(const QString& classCode) {
  const Condition members = inClass("mahs", classCode);
  return sql::codesIn(
      db().query("select mahs from udeHoSoSV where " + members.sql + " order by mahs", members.values));
}

void archive(const QString& student, const char* reason) {
  db().exec("update udeHoSoSV set luu = 1, lydoluu = ?, ngayluu = '2025-03-03' where mahs = ?",
            {reason, student});
}

void enter(const QString& student, const QString& unit, int state) {
  db().exec("delete from udeMienThi where mahs = ? and mahp = ?", {student, unit});
  db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)", {student, unit, state});
}

void certify(const QString& student, const char* rank) {
  db().exec("insert into udeVanBang (mahs, xeploai, namTN) values (?, ?, '2025')", {student, rank});
}

}  // namespace

QMap<QString, QString> oneOfEachStatus(const QString& unit) {
  QMap<QString, QString> people;
  const auto call = [&](QStringList members, std::initializer_list<const char*> statuses) {
    for (const char* status : statuses) people[status] = members.takeFirst();
  };
  call(membersOf(kMixedClass), {"đang học", "buộc thôi học", "thôi học", "bảo lưu", "tốt nghiệp", "không đạt",
                                "cấm thi", "hoãn thi", "chuyển ngành"});
  const QStringList groups = sql::codesIn(
      db().query("select distinct top 2 left(mahs, 10) from udeHoSoSV where mahs like '2%' order by 1"));
  call(membersOf(groups[0]), {"trúng tuyển", "trượt", "rút hồ sơ"});
  call(membersOf(groups[1]), {"chưa xét"});
  for (const auto& [status, code] : people.asKeyValueRange())
    db().exec("update udeHoSoSV set Hoten = ?, sohs = 0 where mahs = ?", {"SV " + status, code});

  archive(people["buộc thôi học"], "LD05");
  archive(people["thôi học"], "LD02");
  archive(people["bảo lưu"], "LD03");
  archive(people["tốt nghiệp"], "LD01");
  certify(people["tốt nghiệp"], "Khá");
  certify(people["không đạt"], "Không đạt");
  enter(people["cấm thi"], unit, kBanned);
  enter(people["hoãn thi"], unit, kDeferred);
  ChangeMaHsAll({people["chuyển ngành"]},
                db().value("select min(Malop) from udeLop where ketthuc = 0 and Malop like '10102%'").text());

  db().exec("update udeHoSoSV set TrungTuyen = 0 where left(mahs, 10) = ?", {groups[1]});
  db().exec("update udeHoSoSV set TrungTuyen = 0 where mahs = ?", {people["trượt"]});
  db().exec("update udeHoSoSV set TrungTuyen = 1 where mahs in (?, ?)",
            {people["trúng tuyển"], people["rút hồ sơ"]});
  archive(people["rút hồ sơ"], "LD06");
  return people;
}
