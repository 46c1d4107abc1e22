#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "bench/visit.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/retakes.h"
#include "system/machine.h"

// Every command is given for a class, a major, a faculty and the whole school, and the tools of its
// window are run on all rows and with all these students in the clipboard, with 400 and with 20,000 students.
// Some of them alone: bench_commands ql_sv bc_th

using namespace sweeping;
using bench::Cost, bench::Costs, bench::Visit;

namespace {

constexpr double kLongSeconds = 0.5, kSlowSeconds = 2;

/// A small school lacks, by chance, cases that cost a statement wherever they occur. Both schools get them.
constexpr const char* kCases[] = {
    // Men and women in every class and group.
    "update udeHoSoSV set GioiTinh = stt % 2 where stt > 0",
    // Photos are files for the first people only; now all are looked for in their records.
    "delete from udeConfig where VarName = 'pathanh'",
    // A fee reduction in every class.
    "insert into udemiengiam (mahs, HocKy, Doituong) select s.mahs, t.lanhb, 'DO02' from udeHoSoSV s join "
    "(select distinct Malop, lanhb from udeHocBong) t on t.Malop = left(s.mahs, 10) where s.stt = 2",
    // A re-study and a retake in every running class, in the unit that the lists open with.
    "delete from udeMienThi where mahp = '1030002' and right(mahs, 2) in ('02', '03') and isnull(Loai, 0) <> "
    "3",
    "insert into udeMienThi (mahs, mahp, Loai, solan) select mahs, '1030002', stt + 1, 1 from udeHoSoSV "
    "where right(mahs, 2) in ('02', '03') and luu = 0 and mahs like '1%' "
    "and (stt = 3 or mahs not in (select mahs from udeMienThi where mahp = '1030002'))",
    // In the unit that a major's sheet opens with, somebody of each of two majors studies again with the other.
    "insert into udeMienThi (mahs, mahp, Loai, solan) select min(mahs), '1030001', 3, 1 from udeHoSoSV where "
    "left(mahs, 5) in ('10101', '10102') and luu = 0 group by left(mahs, 5)",
    "insert into udeHocLai (mahs, mahp, Malop) select r.mahs, r.mahp, (select min(Malop) from udeLop where "
    "left(Malop, 5) in ('10101', '10102') and left(Malop, 5) <> left(r.mahs, 5)) from udeMienThi r where "
    "r.mahp = '1030001' and r.Loai = 3 and left(r.mahs, 5) in ('10101', '10102')",
    // In the unit that a major's sheet opens with, nobody who has left has to study again, and to be named.
    "delete from udediem10101 where mahp = '1030001' and mahs in (select mahs from udeHoSoSV where luu = 1)",
    // Everybody has an entry in the unit that a major's sheet opens with, which a re-study changes.
    "insert into udeMienThi (mahs, mahp, vangLTK) select mahs, '1030001', 1 from udeHoSoSV where mahs like "
    "'1%' and mahs not in (select mahs from udeMienThi where mahp = '1030001')",
    // A second class of applicants: who goes on to it reads the whole major.
    "insert into udeHoSoSV (mahs, Hoten, GioiTinh, stt, luu, NGUOITAO) select left(mahs, 7) + 'B' + "
    "right(mahs, 4), Hoten, GioiTinh, stt, 0, NGUOITAO from udeHoSoSV where mahs like '20101__A%' and not "
    "exists (select 1 from udeLop where Malop like '20101__B%')",
    "insert into udeLop (Malop, tenlop) select left(Malop, 7) + 'B' + right(Malop, 2), tenlop + ' B' from "
    "udeLop where Malop like '20101__A%' and not exists (select 1 from udeLop where Malop like '20101__B%')",
    // A late applicant, so that the latest of a group aren't all of them.
    "insert into udeHoSoSV (mahs, Hoten, stt, luu, NGUOITAO) "
    "select min(Malop) + 'ZZ', N'Võ Văn Vinh', 999, 0, '0000000' from udeLop where Malop like '2%'",
    // That one has paid, and so stays when all are deleted.
    "insert into udeChiTietHP (mahs, HocKy, sotien, Thu) select mahs, 1, 100000, 1 from udeHoSoSV where stt "
    "= 999",
    // An absence in every study group, on a day that isn't locked.
    "insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) select min(mahs), malopHP, "
    "cast(getdate() as date), 1, 'KLT', 1 from udeLopHocPhanCT group by malopHP",
    // And in every unit of every class.
    "insert into udeDiemdanh (mahs, mahp, ngay, Ca, Loai, SoTietVang) select distinct Malop + '01', mahp, "
    "cast(getdate() as date), 1, 'KLT', 1 from udeTKB where len(Malop) = 10",
    // The register has them, too.
    "insert into udeMienThi (mahs, mahp, vangLTK) select a.mahs, a.mahp, 1 from udeDiemdanh a where a.ngay = "
    "cast(getdate() as date) and not exists (select 1 from udeMienThi m where m.mahs = a.mahs and m.mahp = "
    "a.mahp)",
    // Somebody of every study group, and who repeats the unit above, has missed something in another group.
    "insert into udeMienThi (mahs, mahp, vangLTK) select min(mahs), left(malopHP, 9) + '99', 1 from "
    "udeLopHocPhanCT group by left(malopHP, 9)",
    "insert into udeMienThi (mahs, mahp, vangLTK) select mahs, '10300029999', 1 from udeMienThi where mahp = "
    "'1030002' and Loai > 2",
    // So has whoever left the school, whom lists for an exam mark.
    "insert into udeMienThi (mahs, mahp, vangLTK) select mahs, '10300019999', 1 from udeHoSoSV where luu = 1 "
    "and mahs like '1%'",
    // The first student and the first applicant of every major have paid nothing, and so can be deleted.
    "delete from udeChiTietHP where mahs in (select min(mahs) from udeHoSoSV group by left(mahs, 5))",
    // Every exam round uses a second room, which becomes the current one when the first is hidden.
    "update udeKhoaThiCT set phong = 'A102', sttPhong = 2 where ID in (select max(c.ID) from udeKhoaThiCT c "
    "join udeKhoaThi k on k.ID = c.maKT where k.mahp is null group by c.maKT having count(distinct phong) = "
    "1)",
};

void addCases(const sql::Login& school) {
  useConnection(std::make_unique<sql::Connection>(school));
  logInAs("ADMIN");
  for (const char* statement : kCases) db().exec(statement);
  // Who studies again has failed before; those marks are set aside, and can come back as long as there are no
  // new ones.
  const QString restudying =
      "select mahs from udeMienThi where mahp = '1030002' and Loai = 3 and left(mahs, 5) = ?";
  const QString forget = "delete from %1 where mahp = '1030002' and mahs in (" + restudying + ')';
  const QString fail =
      "insert into %1 (mahs, mahp, maheso, lan, diem) select s.mahs, '1030002', m.ma, m.lan, 3 from (" +
      restudying + ") s, (select 'KD01' as ma, 1 as lan union all select 'KD10', 100) m";
  const auto forEachMajor = [](const QString& statement) {
    for (const QString& marks : markTables()) db().exec(statement.arg(marks), {marks.right(5)});
  };
  forEachMajor(forget);
  forEachMajor("delete from %1 where mahp like 'LAN_' and right(maheso, 7) = '1030002' and left(mahs, 5) = ?");
  forEachMajor(fail);
  // On every major's first sheet somebody is due for a retake, and somebody for a re-study.
  for (const QString& marks : markTables()) {
    const QString classCode =
        db().value("select min(left(m.mahs, 10)) from " + marks +
                   " m join udeHoSoSV s on s.mahs = m.mahs where s.luu = 0 and m.mahp = '1030001' and m.lan = 1")
            .text();
    db().exec("delete from " + marks + " where mahp = '1030001' and lan = 2 and mahs in (?, ?)",
              {classCode + "04", classCode + "06"});
    db().exec("insert into " + marks +
                  " (mahs, mahp, maheso, lan, diem) select mahs, mahp, 'KD02', 2, 2 from " + marks +
                  " where mahp = '1030001' and lan = 1 and mahs = ?",
              {classCode + "06"});
    db().exec("update " + marks +
                  " set diem = 2 where mahp = '1030001' and lan in (1, 99, 100) and mahs in (?, ?)",
              {classCode + "04", classCode + "06"});
  }
  grades::ChuyenDiemLan1(
      grades::studentsOf("1", {"mahs in (select mahs from udeMienThi where mahp = '1030002' and Loai = 3)"}),
      "1030002");
  forEachMajor(forget);
  db().exec(
      "insert into udeMienThi (mahs, mahp, vangLTK) select mahs, mahp, 1 from udeMienThi where mahp = "
      "'1030002' and Loai = 3");
  // Absences in a study group decide its members' results.
  std::map<QString, QStringList> members;
  for (const sql::Row member : db().query("select mahs, left(malopHP, 7) from udeLopHocPhanCT"))
    members[member.text(1)] += member.text(0).trimmed();
  sql::Transaction transaction(db());
  grades::renewResults(members);
  transaction.commit();
}

void giveForEachNode(const Command& command, const sql::Login& login, Costs& costs, WillingUser& user) {
  bench::watch(login);
  for (const TreeChoice& choice : choicesFor(command)) {
    bench::watch(login);
    gClipSV.clear();
    Visit(command.key + " for " + (choice.code.size() > 5 ? choice.kind : choice.code), costs, user)
        .give(command, choice);
  }
}

/// One school after the other: what the program remembers from a command is of the same school.
Costs costsIn(int students, const QStringList& keys, WillingUser& user) {
  const QTemporaryDir folder;
  const sql::Login login = bench::schoolIn(folder, students);
  addCases(login);
  QFile::remove(sys::appFolder() + "Velmoran.ini");
  Costs costs;
  for (const Command& command : CommandRegistry::instance().all())
    if (keys.contains(command.key)) giveForEachNode(command, login, costs, user);
  useConnection(smallSchool());  // lets go of the file
  return costs;
}

/// Names what the large school sends more often.
bool grows(const QString& name, const Cost& small, const Cost& large) {
  const int few = bench::total(small.statements), many = bench::total(large.statements);
  if (many <= few) return false;
  std::printf("grows: %s, from %d to %d\n", qPrintable(name), few, many);
  for (const auto& [statement, count] : large.statements.asKeyValueRange())
    if (count > small.statements[statement])
      std::printf("  from %d to %d: %s\n", small.statements[statement], count,
                  qPrintable(statement.left(150)));
  return true;
}

/// All commands, shared out among a few runs of this program side by side.
int giveAll() {
  constexpr int kRuns = 4;
  QStringList keys[kRuns];
  for (int count = 0; const Command& command : CommandRegistry::instance().all())
    if (!kLeftOut.contains(command.key)) keys[count++ % kRuns] += command.key;
  QProcess runs[kRuns];
  for (int i = 0; i < kRuns; ++i) {
    runs[i].setProcessChannelMode(QProcess::ForwardedChannels);
    runs[i].start(QCoreApplication::applicationFilePath(), keys[i]);
  }
  int failed = 0;
  for (QProcess& run : runs)
    failed += !run.waitForFinished(-1) || run.exitStatus() != QProcess::NormalExit || run.exitCode() != 0;
  bench::atMost("commands: runs that fell short", failed, 0);
  return bench::result();
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  const QStringList keys = app.arguments().mid(1);
  if (keys.isEmpty()) return giveAll();
  WillingUser user(folder.path());
  const Costs small = costsIn(400, keys, user), large = costsIn(20000, keys, user);
  int growing = 0, unseen = 0;
  for (const auto& [name, cost] : large.asKeyValueRange()) {
    const bool isUnseen = cost.seconds > kLongSeconds && !cost.showedWork;
    if (isUnseen || cost.seconds > kSlowSeconds)
      std::printf("%s: %s, %.1f s\n", isUnseen ? "shows no work" : "slow", qPrintable(name), cost.seconds);
    unseen += isUnseen;
    growing += grows(name, small[name], cost);
  }
  for (const QString& fault : std::as_const(user.faults)) std::printf("fails: %s\n", qPrintable(fault));
  bench::atMost("commands: steps whose statements grow with the school", growing, 0);
  bench::atMost("commands: long steps without bar or waiting cursor", unseen, 0);
  bench::atMost("commands: failures", double(user.faults.size()), 0);
  return bench::result();
}
