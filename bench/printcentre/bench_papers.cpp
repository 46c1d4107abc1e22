#include <QElapsedTimer>
#include <QStandardPaths>

#include "bench/figure.h"
#include "bench/watchedschool.h"
#include "rules/catalog/unitlist.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/settingsonscreen.h"
#include "rules/printcentre/itemoptions.h"
#include "system/machine.h"
#include "tests/support/sweeping.h"
#include "widgets/progress.h"
#include "windows/printcentre/printswitch.h"
#include "windows/printing/reportpreview.h"

// Every item of the print centre is printed with 400 and with 20,000 students: for the fullest class, and for
// a list with a student of every class. Some of them alone: bench_papers CNQS dsToanKhoa

using namespace printcentre;

namespace {

/// The longest time that somebody waits without seeing the progress bar move, in seconds of the processor, so
/// that a busy machine counts for less.
class Waiting : public QObject {
 public:
  Waiting() {
    host_.show();
    QCoreApplication::processEvents();
    ui::Progress::setHost(&host_);
    qApp->installEventFilter(this);
  }
  ~Waiting() override { ui::Progress::setHost(nullptr); }

  double during(const std::function<void()>& work) {
    longest_ = 0;
    last_ = std::clock();
    work();
    note();
    return double(longest_) / CLOCKS_PER_SEC;
  }

 private:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() == QEvent::Paint && object->parent() == &host_) note();
    return false;
  }
  void note() { longest_ = std::max(longest_, std::clock() - std::exchange(last_, std::clock())); }

  QWidget host_;
  std::clock_t last_ = 0, longest_ = 0;
};

struct Cost {
  QHash<QString, int> statements;
  double silence = 0;
  QString refusal;
};

report::Document shown;

QStringList column(const QString& select, const sql::Params& values) {
  QStringList texts;
  for (const sql::Row row : db().query(select, values)) texts += row.text(0).trimmed();
  return texts;
}

/// The codes of those whom an item is for. Some transcripts take one level and mode only.
QString whom(const Item& item) {
  static const QHash<QString, QString> kinds{
      {"dsToanKhoaM3", "31"}, {"dsToanKhoaM4", "_1"}, {"dsToanKhoaM5", "33"}, {"dsToanKhoaM6", "_1"},
      {"dsToanKhoaM7", "21"}, {"dsToanKhoaM8", "31"}, {"dsToanKhoaM9", "38"}};
  return "1_______" + kinds.value(item.key, "__") + "__";
}

Target targetFor(const Item& item, Kind kind) {
  // Few classes of a small school have graduates, so one of each major does for them.
  const bool forGraduates = QString(item.key).contains("CNTN") || QString(item.key) == "CNSongNgu",
             forStudying = QStringList{"CNDangHoc", "CNQS", "CNdanghocA5", "gioithieu"}.contains(item.key);
  const QString those = forGraduates  ? "and mahs in (select mahs from udeVanBang)"
                        : forStudying ? "and luu = 0 and mahs not in (select mahs from udeVanBang)"
                        : item.options == offered::examCard ? "and mahs in (select mahs from udeKhoaThiCT)"
                                                            : "";
  const QString from = " from udeHoSoSV where mahs like ? " + those + " group by left(mahs, %1) order by ";
  // By name, so that levels and cohorts are mixed.
  if (kind == StudentList)
    return {kind, column("select min(mahs)" + from.arg(forGraduates ? kMajorCode : kClassCode) +
                             "min(Hoten), min(mahs)",
                         {whom(item)})};
  return {kind, column("select top 1 left(mahs, 10)" + from.arg(kClassCode) + "count(*) desc, min(mahs)",
                       {whom(item)})};
}

Cost print(const Item& item, const Target& target, Waiting& waiting) {
  PrintOptions options;
  options.loadIn(offered::always() + (item.options ? item.options(item.key) : OptionList()), target);
  for (const Option& option : options.options())
    if (option.name == "KTHP" || option.name == "GhiChuHP" || option.name == "ghichucam")
      options.set(option.name, "1");  // these read more
  options.saveForPrinting();
  const bool needsTerm = item.options == offered::termMarks || item.options == offered::letter;
  const qint64 stored = item.options == offered::designedList
                            ? LoadCboMauIn("10").first().number
                            : db().value("select min(ID) from udeBaoCao where Loai = 0").integer();
  const Job job{item, target, unitInKey(LoadHocPhanLop(target.classCode()).first().key), stored,
                [&](const QString& name) {
                  return name == offered::kPeriod && needsTerm ? QString("= 1") : options.value(name);
                }};
  Cost cost;
  const SettingsOnScreen shown(options.ofThisPrint());
  bench::sent.clear();
  try {
    cost.silence = waiting.during([&] { printItem(job); });
  } catch (const std::exception& failure) {
    cost.refusal = failure.what();
  }
  cost.statements = bench::sent;
  return cost;
}

QMap<QString, Cost> printAll(const sql::Login& school, const QStringList& keys, Waiting& waiting) {
  QMap<QString, Cost> costs;
  for (const ItemGroup& group : BuildPrintMenu())
    for (const Item& item : group.items)
      for (const Kind kind : {OneClass, StudentList}) {
        if (!(item.kinds & kind) || !(keys.isEmpty() || keys.contains(item.key))) continue;
        if (QLatin1String(item.key) == "linkNhapdiem") continue;  // opens a window
        bench::watch(school);
        costs[QString(item.key) + (kind == OneClass ? " for a class" : " for a list")] =
            print(item, targetFor(item, kind), waiting);
      }
  return costs;
}

/// A small school has no timetable of earlier terms. Both get a lesson with a teacher in every unit, and in
/// each class one who has left; nobody has failed. Everybody has missed something in a study group.
sql::Login schoolIn(const QTemporaryDir& folder, int students) {
  const sql::Login school = bench::schoolIn(folder, students);
  sql::Connection connection(school);
  connection.exec(
      "insert into udeTKB (idcode, Tuan, Malop, mahp, MaGV) "
      "select distinct '20001', 1, Malop, mahp, (select min(mahs) from udeHosoGV) from udeHocBong");
  connection.exec(
      "insert into udeTKBCT (TkbID, Thu, Tiet1, Tiet2, Ca, NgayHoc) "
      "select ID, 2, 1, 3, 1, '2000-09-04' from udeTKB where idcode = '20001'");
  connection.exec("update udeHoSoSV set luu = 0, lydoluu = '' where luu = 1");
  connection.exec(
      "update udeHoSoSV set luu = 1, lydoluu = 'LD02' where mahs in "
      "(select max(mahs) from udeHoSoSV where mahs like '1%' group by left(mahs, 10))");
  connection.exec("update udeVanBang set xeploai = N'Khá' where xeploai like N'Không%'");
  connection.exec(
      "insert into udeMienThi (mahs, mahp, vangLTK) select mahs, '10300019999', 1 from udeHoSoSV where mahs "
      "like '1%'");
  return school;
}

/// From the click to the three kinds of files.
double silenceOfCards(const sql::Login& school, Waiting& waiting) {
  bench::watch(school);
  const QStringList students = column("select top 1000 mahs from udeHoSoSV where mahs like ?", {"1%"});
  double longest = print(*findItem("thesv"), Target::ofStudents(students), waiting).silence;
  for (const auto save :
       {&report::Document::savePdf, &report::Document::saveXlsx, &report::Document::saveDocx})
    longest = std::max(longest, waiting.during([&] { (shown.*save)(sys::appFolder() + "cards"); }));
  return longest;
}

}  // namespace

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QStandardPaths::setTestModeEnabled(true);
  const QTemporaryDir folder, smallFolder, largeFolder;
  sys::setAppFolder(folder.path());
  const sweeping::WillingUser user(folder.path());
  ShowChildForm = [](QWidget* window) {
    shown = static_cast<udeRptPrev*>(window)->document();
    delete window;
  };
  Waiting waiting;
  const QStringList keys = app.arguments().mid(1);
  const sql::Login largeSchool = schoolIn(largeFolder, 20000);
  const auto small = printAll(schoolIn(smallFolder, 400), keys, waiting),
             large = printAll(largeSchool, keys, waiting);

  int growing = 0, refused = 0;
  double silence = 0;
  for (const auto& [name, cost] : large.asKeyValueRange()) {
    const Cost before = small[name];
    if (const QString why = cost.refusal + before.refusal; !why.isEmpty()) {
      std::printf("fails: %s: %s\n", qPrintable(name), qPrintable(why));
      ++refused;
    }
    // Long lists are asked for in other words, which are no more statements.
    const bool sendsMore = bench::total(cost.statements) > bench::total(before.statements);
    for (const auto& [statement, count] : cost.statements.asKeyValueRange())
      if (sendsMore && count > before.statements[statement]) {
        std::printf("grows: %s, from %d to %d: %s\n", qPrintable(name), before.statements[statement], count,
                    qPrintable(statement.left(110)));
        ++growing;
      }
    if (cost.silence > 1) std::printf("silent: %s, %.1f s\n", qPrintable(name), cost.silence);
    silence = std::max(silence, cost.silence);
  }
  bench::atMost("papers: statements that grow with the school", growing, 0);
  bench::atMost("papers: failures", refused, 0);
  bench::atMost("papers: seconds without a sign of progress", silence, 2);
  bench::atMost("1,000 cards: seconds without a sign of progress", silenceOfCards(largeSchool, waiting), 2);
  return bench::result();
}
