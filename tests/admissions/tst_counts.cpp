#include <QCheckBox>
#include <QDialog>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "grid/listing.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/studentmoves.h"
#include "tests/admissions/intake.h"
#include "tests/support/choosing.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "windows/admissions/countwindow.h"
#include "windows/admissions/intakelist.h"

using namespace intake;

/// The two statistics of the admissions.
class Counts : public QObject {
  Q_OBJECT
  static grid::Grid& gridOf(QWidget& window, const char* name) {
    return *window.findChild<grid::Grid*>(name);
  }
  static void run(ts_Tke_SoLuong& window, const QString& kind) {
    grid::Grid& kinds = gridOf(window, "GridMau");
    kinds.setCurrentCell(kinds.findRow(kind), 2);
    window.DoToolBar("open");
  }
  static QString line(const grid::Grid& grid, int row) {
    QStringList cells;
    for (int column = 4; column <= grid.columnCount(); ++column) cells += grid.shownText(row, column);
    return cells.join('|');
  }
  /// Every count opens a list of its length, or schools whose total it is.
  static void compareWithLists(ts_Tke_SoLuong& window, grid::Grid& counts) {
    grid::Grid &schools = gridOf(window, "GridTruong"), &list = gridOf(window, "GridCT");
    for (int column = 4; column <= counts.columnCount(); ++column) {
      if (!counts.columnAt(column).format.isEmpty()) continue;
      double sum = 0;
      for (int row = 1; row <= counts.rowCount(); ++row) {
        if (row == counts.rowCount()) QCOMPARE(counts.number(row, column), sum);
        sum += counts.number(row, column);
        list.parentWidget()->hide();
        emit counts.activated(row, column);
        if (list.parentWidget()->isHidden()) {
          QCOMPARE(schools.number(schools.rowCount(), column), counts.number(row, column));
          compareWithLists(window, schools);
        } else {
          QCOMPARE(list.rowCount(), counts.number(row, column));
        }
      }
    }
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { beginTest(); }

  void everyCountIsTheLengthOfItsList() {
    db().exec(
        "update udeHoSoSV set NguonTin = null, DiaChiMa = null, TNPTTH = left(TNPTTH, 2) where stt = 1");
    db().exec("update udeHoSoSV set NguonTin = 'NT99', TNPTTH = null where stt = 2");
    Answers answers;
    ts_Tke_SoLuong window;
    showAsOnScreen(window);
    chooseIn(window, "CboNam", "2026");
    const QString everybody = one("select count(*) from udeHoSoSV where substring(mahs, 6, 2) = '26'");
    grid::Grid &kinds = gridOf(window, "GridMau"), &counts = gridOf(window, "Grid");
    for (int kind = 1; kind <= kinds.rowCount(); ++kind) {
      run(window, kinds.rowKey(kind));
      const qint64 before = db().statementCount();
      run(window, kinds.rowKey(kind));
      QVERIFY(db().statementCount() - before <= 10);
      const int total = counts.rowCount();
      QCOMPARE(counts.text(total, "S") + counts.text(total, "tong") + counts.text(total, "sl"), everybody);
      compareWithLists(window, counts);
      grab(window, "admissions-counts-" + kinds.rowKey(kind));
    }
  }

  void periodsAndStepsAreCountedFromWhatIsStored() {
    db().exec("delete from udeHoSoSV");
    db().exec("delete from udeChiTietHP");
    const auto enter = [](const QString& code, const QDateTime& at) {
      addApplicant(code, "An");
      db().exec("update udeHoSoSV set Ngaytao = ?, NopHS = 1 where mahs = ?", {at, code});
    };
    const QDateTime lastEvening(kSmallSchoolDay, QTime(17, 0));
    enter("2010125A2101", lastEvening.addYears(-1));
    enter("2010125A2102", lastEvening.addYears(-1));
    enter("2010126A2101", lastEvening);
    enter("2010126A2102", lastEvening.addDays(1));
    enter("2010126A2103", lastEvening);
    enter("1020126A2101", lastEvening);
    pay("2010126A2101", "T901");
    pay("1020126A2101", "0");
    Answers answers;
    ts_Tke_SoLuong window;
    grid::Grid& counts = gridOf(window, "Grid");
    gListChoice.cohorts = {{.number = 2026}};  // ticked in the main window
    chooseIn(window, "CboNam", "2026");
    run(window, "nguontin");
    QCOMPARE(counts.text(1, "ten"), "Chưa xác định *");
    QCOMPARE(line(counts, 1), "2|3|50.0");
    QCOMPARE(line(counts, counts.rowCount()), "2|3|");
    db().exec("update udeHoSoSV set khoa = N'Tuyển sinh 20' + substring(mahs, 6, 2)");
    chooseIn(window, "CboKhoa", "Tuyển sinh 2026");
    run(window, "nguontin");
    QCOMPARE(line(counts, 1), "2|3|50.0");
    run(window, "tntinhnop");
    QCOMPARE(line(counts, 1), "3|3|100.0|1|33.3|1|33.3|1|33.3");
    run(window, "nganhxeplop");
    QCOMPARE(counts.rowKey(1), admissions::GetMaNganhDT("20101"));

    // The days that are typed count at once, and last year's with them.
    auto* from = window.findChild<ui::DateBox*>("N3");
    from->selectAll();
    QTest::keyClicks(from, "1/11");
    window.findChild<QCheckBox*>("bmCheck1")->setChecked(false);
    run(window, "nguontin");
    QCOMPARE(counts.columnAt(4).caption, "01/11/2024 -20/11/2024");

    window.findChild<QCheckBox*>("cLP1")->setChecked(false);
    for (const char* account : {"ADMIN", "GIAOVU1", "KHOA2025"}) {
      logInAs(account);
      run(window, "nguontin");
      QCOMPARE(line(counts, 1), "2|2|00.0");
      emit counts.activated(1, 5);
      const grid::Grid& list = gridOf(window, "GridCT");
      const bool isWhole = QString(account) == "ADMIN";
      QCOMPARE(list.rowCount(), isWhole ? 2 : 1);
      QCOMPARE(list.title().contains(kNotEverybody), !isWhole);
    }
  }

  /// Going on after graduation, or with the next intake, is another study.
  void whoChangesHisMajorCountsWhereHeIsNow_data() {
    QTest::addColumn<QString>("before");
    QTest::addColumn<QString>("to");
    QTest::addColumn<QString>("counted");
    const QString studying = "update udeHoSoSV set luu = 0 where mahs = ?";
    QTest::newRow("within the year") << studying << "1020126A21"
                                     << "1020126A2101";
    QTest::newRow("back from leave") << "update udeHoSoSV set luu = 1, lydoluu = 'LD03' where mahs = ?"
                                     << "1020126A21"
                                     << "1020126A2101";
    QTest::newRow("with the next intake") << studying << "1020127A21"
                                          << "1010126A2101";
    QTest::newRow("after graduation") << "update udeHoSoSV set luu = 1, lydoluu = 'LD01' where mahs = ?"
                                      << "1020126A21"
                                      << "1010126A2101 1020126A2101";
  }
  void whoChangesHisMajorCountsWhereHeIsNow() {
    QFETCH(QString, before);
    QFETCH(QString, to);
    QFETCH(QString, counted);
    db().exec("delete from udeHoSoSV");
    const QString student = "1010126A2101";
    for (const QString& group : {student.left(10), to}) newGroup(group, {});
    addApplicant(student, "An");
    db().exec(before, {student});
    QCOMPARE(ChangeMaHsAll({student}, to).moved, 1);
    Answers answers;
    ts_Tke_SoLuong counts;
    ts_Tke records;
    for (QWidget* window : {static_cast<QWidget*>(&counts), static_cast<QWidget*>(&records)})
      chooseIn(*window, "CboNam", "2026");
    run(counts, "nganh");
    grid::Grid& sums = gridOf(counts, "Grid");
    emit sums.activated(sums.rowCount(), 5);
    records.DoToolBar("refresh");
    QCOMPARE(shownKeys(gridOf(counts, "GridCT")).join(' '), counted);
    QCOMPARE(shownKeys(records.grid()).join(' '), counted);
  }

  void theRecordsOfAnIntakeAreListedAndCounted() {
    Answers answers;
    ts_Tke window;
    showAsOnScreen(window);
    grid::Grid& grid = window.grid();
    const QString ofIntake = "select count(*) from udeHoSoSV where substring(mahs, 6, 2) = '26' and ";
    chooseIn(window, "CboNam", "2026");
    window.DoToolBar("refresh");
    grab(window, "admissions-records");
    QCOMPARE(window.findChild<QCheckBox*>("cTT1")->text(),
             "Đã Trúng tuyển: " + one(ofIntake + "TrungTuyen = 1"));

    chooseIn(window, "cboGoi", "1->20");
    const QDate day =
        db().value("select ngaynopHS from udeHoSoSV where sohs = 1 and mahs like '20101%'").date();
    window.findChild<ui::DateBox*>("NopDen")->setDate(day);
    window.DoToolBar("refresh");
    QVERIFY(shownTexts(grid, "soHS").contains("00001"));
    QCOMPARE(QString::number(grid.rowCount()),
             one(ofIntake + "sohs <= 20 and ngaynopHS < ?", {day.addDays(1)}));

    window.findChild<QLineEdit*>("txtTim")->setText("3");
    window.DoToolBar("refresh");
    QCOMPARE(shownTexts(grid, "soHS"), QStringList{"00003"});
    QVERIFY(!grid.editCell(1, "Mobile", "1"));
    answers.giveDialog([](QDialog& memo) {
      memo.findChild<QPlainTextEdit*>()->setPlainText("Gọi lại");
      return true;
    });
    emit grid.buttonClicked(1, grid.column("CSKH"));
    answers.give(true);
    QVERIFY(window.close());
    QCOMPARE(one("select CSKH from udeHoSoSV where stt = 3 and mahs = ?", {grid.rowKey(1)}), "Gọi lại");
  }
};

QTEST_MAIN(Counts)
#include "tst_counts.moc"
