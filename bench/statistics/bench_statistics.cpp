#include <QApplication>
#include <QTemporaryDir>

#include "bench/figure.h"
#include "bench/filedriver.h"
#include "rules/common/cachedtable.h"
#include "rules/common/database.h"
#include "rules/statistics/classifications.h"
#include "rules/statistics/fieldcounts.h"
#include "rules/statistics/organisation.h"
#include "rules/statistics/promotion.h"
#include "rules/statistics/summaries.h"
#include "system/machine.h"
#include "tests/support/schoolfile.h"
#include "tests/support/smallschool.h"
#include "windows/statistics/statisticswindow.h"

// Every statistic of the whole school, counted and shown, with 400 and with 20,000 students.

using namespace statistics;

namespace {

double querySeconds = 0;

/// The embedded file, with a clock on its statements.
class TimedDriver : public bench::FileDriver {
 public:
  using FileDriver::FileDriver;
  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    const double begun = bench::processorSeconds();
    const sql::Effect effect = FileDriver::run(command, result);
    querySeconds += bench::processorSeconds() - begun;
    return effect;
  }
};

class Viewer : public StatisticsWindow {
 public:
  Viewer() : StatisticsWindow("Thống kê", "bc_th"), list_(addList("ThongKe")) {}
  void view(const Table& table) { showTable(*list_, table); }

 private:
  grid::Grid* list_;
};

QList<std::pair<QString, std::function<Table()>>> allStatistics() {
  constexpr Stretch kTerm{Stretch::Kind::Term, 1};
  QList<std::pair<QString, std::function<Table()>>> all{
      {"by field",
       [] {
         return countByField(Persons::Students, inRunningClasses(), {"DanToc", {}, "DT"}, true).table;
       }},
      {"classes", [=] { return ThongKeTheoLop(kTerm, {}, false); }},
      {"majors", [=] { return ThongKeTheoNganh(kTerm, {.level = 2}); }},
      {"course units", [=] { return ThongKeHocPhan(kTerm, {}, "1"); }},
      {"standing",
       [=] {
         return standingList(kTerm, {"24", 2, 1}, "1");
       }},
      {"promotion", [] { return ThongKeLenLop({.mode = 1}); }},
      {"organisation", [] { return ThongKeNganhLop("1"); }},
      {"lessons", [] { return ThongKeBaiGiangLop("1", CurriculumView::Lessons); }},
      {"published marks", [] { return ThongKeBaiGiangLop("1", CurriculumView::PublishedMarks); }},
  };
  for (const char* kind : {"tkkhoa", "tknoisinh", "luu", "tkhs", "tktuoi", "tknam", "tkxl", "tktl",
                           "tklenlop", "tn_khoa1", "tn_xl2", "tn_qd3"})
    all.append({kind, [kind] { return summary(kind, {.node = "1", .term = "20242"}); }});
  return all;
}

void useSchool(int students) {
  const sql::Login login{sql::kEmbeddedServer, schoolFile(students)};
  useConnection(std::make_unique<sql::Connection>(
      login, [](const sql::Login& to) { return std::make_unique<TimedDriver>(to); }));
  logInAs("DAOTAO");
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  const QTemporaryDir folder;
  sys::setAppFolder(folder.path());
  gStudentRowsAge = std::chrono::hours(1);
  QHash<QString, qint64> fewStatements;
  double worstTime = 0, mostAdded = 0;
  for (const int students : {400, 20000}) {
    useSchool(students);
    Viewer viewer;
    for (const auto& [name, count] : allStatistics()) {
      const auto show = [&viewer, &count = count] { viewer.view(count()); };
      show();  // fills what is kept in memory
      // The fastest of a few runs, as one that the machine interrupts says nothing.
      double shown = 1e9, queried = 0;
      qint64 statements = 0;
      for (int run = 0; run < 5; ++run) {
        const qint64 before = db().statementCount();
        querySeconds = 0;
        if (const double took = bench::seconds(show, 1); took < shown) {
          shown = took;
          queried = querySeconds;
        }
        statements = db().statementCount() - before;
      }
      if (students == 400) {
        fewStatements[name] = statements;
        continue;
      }
      std::printf("%s: shown in %.0f ms, %.0f ms of them in %lld statements\n", qPrintable(name), shown * 1e3,
                  queried * 1e3, statements);
      worstTime = std::max(worstTime, shown / queried);
      mostAdded = std::max(mostAdded, double(statements - fewStatements[name]));
    }
  }
  bench::atMost("statistics: time shown / time of the statements, the worst", worstTime, 3);
  bench::atMost("statistics: statements that the large school adds", mostAdded, 0);
  return bench::result();
}
