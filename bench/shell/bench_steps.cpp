#include <QStandardPaths>
#include <QTemporaryDir>

#include "app/subsystems.h"
#include "bench/figure.h"
#include "bench/steps.h"
#include "bench/visit.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/schema.h"
#include "sql/columntexts.h"
#include "system/machine.h"

// Work on one class must cost the same, however large the school around it is. The small school is the large
// one without the students, plans, marks and lessons of most classes, so that both have the same rows of the
// class. Some commands alone: bench_steps ql_sv bc_th

namespace {

constexpr double kMostTimes = 1.5;
/// The activity log is shown by days; a small school has fewer of them.
constexpr int kActivitiesKept = 1000;

/// These work on the whole school, a plan, a major, the staff or a catalogue, whatever class is chosen.
const QStringList kOfSchool =
    QString(
        "bc_th gv kh_hocphan ql_canbo ql_gv ql_hocphan ql_khung ql_llop ql_lop ql_luutru ql_nd ql_phong "
        "ql_phongtuan ql_tcdt ql_td ql_tdonline ql_thi ql_tieuthuc ql_trung ql_tt rep_KhaGioi rep_LenLop "
        "rep_kg rep_nl rep_rl sys_ks sys_user tn_tk ts_goi ts_tinh ts_tk tsonline udeGV")
        .split(' ');
/// And these in the windows of a class.
const QStringList kListsOfSchool = {
    // A course unit in all classes.
    "ql_gd > movevaoKH", "ql_gd > movevaoLop", "ql_gd > open", "ql_gd > open0", "ql_gd > openHTMon",
    "ql_gd > tiendo", "ql_khthi > open", "ql_view > open",
    // Boxes with all units and teachers of a plan.
    "TK_GV_CT > opening", "bc_dd > opening", "ql_diem > opening", "ql_khthi > tiendoct",
    // Exams name their classes in a text, which no index answers.
    "ql_dst > opening", "ql_dst > openlop", "ql_kh > save", "ql_khthi > doclai", "ql_khthi > open1",
    "ql_khthi > opening", "ql_tiendo > opening", "ql_tiendo > refresh",
    // Whatever any class of the major studies has online tests.
    "sys_tn > register", "sys_tn > units+",
    // All students of a cohort, or without a password.
    "ql_sv > masv1", "ql_sv > mksv",
    // All marks of a major, under which a new subject's number may have been used.
    "ql_nganh > newthi"};

/// The first running class of each major, and those that have students in the first study group.
QStringList keptClasses() {
  return sql::textsIn(
      db().query("select min(Malop) from udeLop where isnull(ketthuc, 0) = 0 group by left(Malop, 5) union "
                 "select left(mahs, 10) from udeLopHocPhanCT where malopHP = (select min(malopHP) from "
                 "udeLopHocPhanCT)"));
}

void takeAwayOtherClasses() {
  const QStringList kept = keptClasses();
  QStringList others = sql::textsIn(db().query("select Malop from udeLop"));
  others.removeIf([&](const QString& code) { return kept.contains(code); });
  sql::Transaction transaction(db());
  QStringList tables = upgrade::markTables(db());
  for (const schema::Table& table : schema::tables()) tables += table.name;
  tables.removeOne("udeLop");  // a catalogue like the others
  for (const sql::InList& some : sql::inLists(others))
    for (const QString& table : std::as_const(tables))
      for (const sql::ColumnInfo& column : db().columns(table))
        if (QStringList{"mahs", "malop"}.contains(column.name.toLower()))
          db().exec("delete from " + table + " where left(" + column.name + ", 10) in " + some.sql,
                    some.values);
  for (const char* lost : {"udeTKBCT where TkbID not in (select ID from udeTKB)",
                           "udeTKB_GV where makh not in (select ID from udeTKB)",
                           "udeKhoaThi where len(Lop) = 10 and ID not in (select maKT from udeKhoaThiCT)"})
    db().exec(QString("delete from ") + lost);
  db().exec("delete from udeGiamSat where ID <= (select max(ID) from udeGiamSat) - ?", {kActivitiesKept});
  transaction.commit();
}

bench::Costs costsIn(const sql::Login& school, const QMap<QString, TreeChoice>& choices,
                     sweeping::WillingUser& user) {
  bench::Costs costs, first;
  for (const auto& [key, choice] : choices.asKeyValueRange()) {
    const Command& command = *CommandRegistry::instance().find(key);
    bench::watch(school);
    gClipSV.clear();
    bench::Visit(key, first, user).look(command, choice);
    bench::Visit(key, costs, user).give(command, choice);
  }
  useConnection(smallSchool());  // lets go of the file
  return costs;
}

qint64 total(const bench::Cost& cost) {
  const QList<qint64> each = cost.steps.values();
  return std::accumulate(each.begin(), each.end(), qint64(0));
}

/// Names what takes more steps in the large school, the worst statements first.
bool grows(const QString& name, const bench::Cost& small, const bench::Cost& large) {
  const qint64 few = total(small), many = total(large);
  if (double(many) <= kMostTimes * double(few)) return false;
  std::printf("grows: %s, from %lld to %lld\n", qPrintable(name), few, many);
  QMultiMap<qint64, QString> more;
  for (const auto& [statement, steps] : large.steps.asKeyValueRange())
    more.insert(small.steps[statement] - steps, statement);
  for (const auto& [less, statement] : more.asKeyValueRange())
    if (double(-less) > 0.1 * double(many - few))
      std::printf("  from %lld to %lld: %s\n", small.steps[statement], large.steps[statement],
                  qPrintable(statement.left(400)));
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder, smallFolder, largeFolder;
  sys::setAppFolder(folder.path());
  addAllCommands();
  bench::countSteps();
  const sql::Login large = bench::schoolIn(largeFolder, 20000), small = bench::schoolIn(smallFolder, 20000);
  useConnection(std::make_unique<sql::Connection>(small));
  takeAwayOtherClasses();

  const QStringList keys = app.arguments().mid(1);
  logInAs("ADMIN");
  QMap<QString, TreeChoice> choices;
  for (const Command& command : CommandRegistry::instance().all()) {
    const bool isLeftOut = sweeping::kLeftOut.contains(command.key) || kOfSchool.contains(command.key);
    if (keys.isEmpty() ? isLeftOut : !keys.contains(command.key)) continue;
    const TreeChoice choice = sweeping::choiceFor(command);
    if (shell::missingChoice(command, choice).isEmpty()) choices[command.key] = choice;
  }
  sweeping::WillingUser user(folder.path());
  const bench::Costs few = costsIn(small, choices, user), many = costsIn(large, choices, user);
  int growing = 0;
  for (const auto& [name, cost] : many.asKeyValueRange())
    if (!kListsOfSchool.contains(name)) growing += grows(name, few[name], cost);
  bench::atMost("steps: actions on a class that take more of them in a large school", growing, 0);
  return bench::result();
}
