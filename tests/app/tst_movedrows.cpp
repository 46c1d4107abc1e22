#include <QTemporaryDir>
#include <QtTest>

#include "rules/common/database.h"
#include "rules/common/lookups/people.h"
#include "rules/plans/planrows.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/catalog/teacherunits.h"
#include "windows/marksheet/lockplanwindow.h"
#include "windows/plans/hoursplit.h"
#include "windows/plans/planeditor.h"

using plans::PlanRow;

namespace {

const QString kClass = "1010125A21", kSuccessor = "1030001", kOther = "1030002";
const TreeChoice kNode{"lo", kClass, "Lớp"};

/// Says yes to everything, and reads what he is told.
class Hasty : public Answers {
 public:
  void error(const QString&, const QString& text) override { shown += text; }
  bool question(const QString&, const QString& text) override { return shown.append(text), true; }
  std::optional<bool> decision(const QString& title, const QString& text) override {
    return question(title, text);
  }
};

int rowOf(const grid::Grid& grid, qint64 id) {
  int row = grid.rowCount();
  while (row > 0 && grid.rowId(row) != id) --row;
  return row;
}
int rowOf(const grid::Grid& grid, const QString& teacher) {
  int row = grid.rowCount();
  while (row > 0 && grid.text(row, "magv") != teacher) --row;
  return row;
}

/// What a clerk does while a colleague moves the row that he has listed, or gives the share in it to another
/// teacher.
using Colleague = std::function<void()>;
using Use = std::function<void(const PlanRow& row, const Colleague& colleague)>;

// --- The plan

template <class Act>
void inPlan(const PlanRow& row, const Colleague& colleague, const Act& act) {
  udeKehoach window(kNode);
  grid::Grid& grid = window.grid();
  const int at = rowOf(grid, row.id);
  grid.setCurrentCell(at == 1 ? 2 : 1, "magv");
  window.DoToolBar("copy");
  grid.setCurrentCell(at, "magv");
  colleague();
  act(window, at);
}
void chooseTeacher(const PlanRow& row, const Colleague& colleague) {
  inPlan(row, colleague, [](udeKehoach& window, int at) {
    window.grid().chooseItem(at, "magv", {.text = GetHoTenGV(kOther), .key = kOther});
  });
}
void typeDay(const PlanRow& row, const Colleague& colleague) {
  inPlan(row, colleague,
         [](udeKehoach& window, int at) { window.grid().editCell(at, "ngaykt", "05/01/2026"); });
}
Use tool(const char* key) {
  return [key](const PlanRow& row, const Colleague& colleague) {
    inPlan(row, colleague, [key](udeKehoach& window, int) { window.DoToolBar(key); });
  };
}
/// The row is in the faculty's list, too, below its unit.
void tickUnit(const PlanRow& row, const Colleague& colleague) {
  udeKehoach window({"ko", row.unit.left(3), "Khoa"});
  colleague();
  window.grid().editCell(window.grid().findRow(row.unit), "DaHoc", "1");
}

// --- Its hours

template <class Act>
void inSplit(const PlanRow& row, const Colleague& colleague, const Act& act) {
  udeKeHoach_Phantiet window(row.id, 30);
  colleague();
  window.grid().setCurrentCell(rowOf(window.grid(), row.teacher), "LT");
  act(window, window.grid().currentRow());
}
void splitHours(const PlanRow& row, const Colleague& colleague) {
  inSplit(row, colleague, [](udeKeHoach_Phantiet& window, int at) {
    window.grid().editCell(at, "LT", "7");
    window.DoToolBar("save");
  });
}
void lockInSplit(const PlanRow& row, const Colleague& colleague) {
  inSplit(row, colleague, [](udeKeHoach_Phantiet& window, int at) {
    window.grid().editCell(at, "KD01", "1");
    window.DoToolBar("save");
  });
}
void removeShare(const PlanRow& row, const Colleague& colleague) {
  inSplit(row, colleague, [](udeKeHoach_Phantiet& window, int) { window.DoToolBar("del"); });
}

// --- The plan of mark entry

template <class Act>
void inLockPlan(const PlanRow& row, const Colleague& colleague, const Act& act) {
  udeKeHoach_Diem window(kNode);
  window.findChildren<ui::ComboList*>().last()->selectKey(row.unit);
  window.DoToolBar("open1");
  colleague();
  act(window.grid(), rowOf(window.grid(), row.teacher));
  window.DoToolBar("save");
  window.DoToolBar("save");  // what it shows by then
}
void planHours(const PlanRow& row, const Colleague& colleague) {
  inLockPlan(row, colleague, [](grid::Grid& grid, int at) { grid.editCell(at, "LT", "7"); });
}
void lockColumn(const PlanRow& row, const Colleague& colleague) {
  inLockPlan(row, colleague, [](grid::Grid& grid, int at) { grid.editCell(at, "KD01", "1"); });
}

// --- The teacher's own list

void finishOwn(const PlanRow& row, const Colleague& colleague) {
  logInAs(db().value("select account from udeHosoGV where mahs = ?", {row.teacher}).text());
  udeGV window;
  grid::Grid& grid = window.plan();
  const int at = grid.findRow('#' + QString::number(row.id));
  colleague();
  grid.editCell(at, "hoanthanh", "1");
}

enum class Gone : quint8 { ToPlan, ToTeacher };
struct Tool {
  const char* name;
  Use use;
  QList<Gone> after = {Gone::ToPlan, Gone::ToTeacher};
};
const Tool kTools[] = {
    {"teacher", chooseTeacher},
    {"day", typeDay, {Gone::ToPlan}},
    {"tick of a unit", tickUnit, {Gone::ToPlan}},
    {"pasted teachers", tool("paste")},
    {"deleted row", tool("del"), {Gone::ToPlan}},
    {"opened hours", tool("GG"), {Gone::ToPlan}},
    {"hours", splitHours},
    {"closed column", lockInSplit},
    {"deleted share", removeShare},
    {"hours of mark entry", planHours},
    {"closed column of mark entry", lockColumn},
    {"finished unit", finishOwn},
};

/// What the school has of plans, and of their teachers' hours, columns and lessons.
QStringList stored() {
  QStringList rows;
  for (const char* table : {"udeTKB", "udeTKB_GV", "udeTKBCT", "udeDiemLock"}) {
    const sql::Recordset all = db().query(QString("select * from %1 order by ID").arg(table));
    for (const sql::Row row : all) {
      rows += table;
      for (int column = 0; column < all.columnCount(); ++column) rows.last() += '|' + row.text(column);
    }
  }
  return rows;
}

}  // namespace

/// A plan row has gone to another term since somebody listed it, or a share in it to another teacher. What he
/// does to it then reaches nothing there, and he is told.
class MovedRows : public QObject {
  Q_OBJECT
  const QTemporaryDir folder_;

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void cleanupTestCase() { useSmallSchool(); }  // lets go of the file

  void everyTool_data() {
    QTest::addColumn<int>("tool");
    QTest::addColumn<Gone>("gone");
    for (int i = 0; i < int(std::size(kTools)); ++i)
      for (const Gone gone : kTools[i].after)
        QTest::addRow("%s, gone to another %s", kTools[i].name, gone == Gone::ToPlan ? "plan" : "teacher")
            << i << gone;
  }
  void everyTool() {
    QFETCH(int, tool);
    QFETCH(Gone, gone);
    useSmallSchool();
    const sql::Login school{sql::kEmbeddedServer,
                            folder_.filePath(QString(QTest::currentDataTag()).remove(' ') + ".db")};
    db().copyTo(school.database);
    useConnection(std::make_unique<sql::Connection>(school));
    logInAs("ADMIN");
    currentChoice = [] { return TreeChoice(); };
    const PlanRow row = plans::planRows(plans::ofPlan("2025111") && plans::ofClasses(kClass) &&
                                        Condition{"w.mahp like '101%'"})
                            .first();
    db().exec("insert into udeTKB_GV (makh, MaGV, LT, Cotdiem) values (?, '1030009', 5, 'KD01')", {row.id});

    QStringList before;
    const auto colleague = [&] {
      sql::Connection theirs(school);
      if (gone == Gone::ToPlan) {
        theirs.exec("update udeTKB set idcode = '2025211' where ID = ?", {row.id});
      } else {
        theirs.exec("update udeTKB set MaGV = ? where ID = ?", {kSuccessor, row.id});
        theirs.exec("update udeTKB_GV set MaGV = ? where makh = ? and MaGV = ?",
                    {kSuccessor, row.id, row.teacher});
      }
      before = stored();
    };
    Hasty answers;
    kTools[tool].use(row, colleague);
    QCOMPARE(stored(), before);
    static const QRegularExpression kTold("vừa được chuyển|[Nn]gười khác (vừa )?sửa");
    QVERIFY2(answers.shown.join('\n').contains(kTold), qPrintable(answers.shown.join('\n')));
  }

  /// A colleague gives the unit to somebody else, beside those who have hours in it.
  void whoChangesHoursLeavesTheMainTeacher() {
    useSmallSchool();
    const PlanRow row = plans::planRows(plans::ofPlan("2025111") && plans::ofClasses(kClass)).first();
    udeKeHoach_Phantiet window(row.id, 30);
    plans::LuuOKeHoach({{row.id, "magv", kSuccessor}}, true);
    window.grid().editCell(1, "LT", "7");
    window.DoToolBar("save");
    QCOMPARE(plans::planRow(row.id).teacher, kSuccessor);
  }
};

QTEST_MAIN(MovedRows)
#include "tst_movedrows.moc"
