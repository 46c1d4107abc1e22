#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>

#include "office/sheetreader.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/results/storedresults.h"
#include "rules/transcripts/debtlists.h"
#include "rules/transcripts/decisions.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/menu/gridactions.h"

using grades::ResultKind;

namespace {

const QString kCourse = "Toàn khóa học", kYear1 = "Năm thứ 1";

void addMarks(const QString& student, const QString& unit, double assessment, double exam, double final) {
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, ?, ?, ?)",
                {{student, unit, "KD98", assessment, 98},
                 {student, unit, "KD01", exam, 1},
                 {student, unit, "KD99", final, 99},
                 {student, unit, "KD10", final, 100}});
}

/// A third student, with the same mark in every unit that counts, and good conduct in the first year.
QString addStudent(const QString& classCode, double mark) {
  const QString student = classCode + "03";
  db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, ?)", {student, "Vũ Minh Châu"});
  for (const char* unit : {"9990001", "9990002", "9990003", "9990004"})
    addMarks(student, unit, mark, mark, mark);
  db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'RLHK', 'TC', 85, ?)",
                {{student, 1}, {student, 2}});
  return student;
}

}  // namespace

class Transcripts : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useTranscriptSchool(); }

  void wholeCourse_data() {
    QTest::addColumn<QString>("course");
    QTest::addColumn<QString>("figures");
    QTest::newRow("25") << "21"
                        << "5.83|7.17|Khá|7.44|Khá|Đạt";
    QTest::newRow("36") << "22"
                        << "5.8|7.2|Khá|7.44|Khá|Đạt";
    QTest::newRow("40") << "31"
                        << "5.8|7.2|Trung bình khá|7.6|Trung bình khá|Đạt";
    QTest::newRow("13") << "32"
                        << "5.8|7.2|Khá|7.6|Khá|Đạt";
    QTest::newRow("14") << "33"
                        << "5.8|7.2|Khá|7.6|Khá|Đạt";
    QTest::newRow("42") << "43"
                        << "5.8|7.2|Khá|7.4|Khá|Đạt";
    QTest::newRow("22") << "37"
                        << "6.5|7.2|Khá|7.6|Khá|Đạt";
  }
  // Reckoned by hand, and the same on both sheets.
  void wholeCourse() {
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course);
    for (const char* command : {"ql_bdiem", "ql_bdiemHL"}) {
      const Window window = readWindow(command, code, kCourse);
      QTEST(cells(window, code + "01", "DTB1 DTB xeploai diemTK XloaiTK ketqua"), "figures");
      QCOMPARE(cells(window, code + "02", "diemTK XloaiTK ketqua"), "||");  // has sat no exam
      window->DoToolBar("loaddk");
      QCOMPARE(cells(window, code + "01", "XloaiTK ketqua"), "none|Đủ điều kiện dự thi");
      QVERIFY(cells(window, code + "02", "ketqua").startsWith("Không đủ điều kiện"));
    }
  }

  /// Whatever his mark. The second unit is conditional, which under regulation 7 stops no graduate.
  void whoIsBarredForHisAbsencesDoesNotGraduate_data() { wholeCourse_data(); }
  void whoIsBarredForHisAbsencesDoesNotGraduate() {
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course);
    for (const QString& unit : QStringList{"9990001", "9990005"}.first(course == "37" ? 1 : 2)) {
      db().exec("update udediem10101 set ketqua = case when mahp = ? then ? else ? end where lan = 100",
                {unit, "Học lại (Vắng 30%)", "Miễn"});
      const Window window = readWindow("ql_bdiem", code, kCourse);
      QCOMPARE(cells(window, code + "01", "ketqua"), "Không đạt");
      window->DoToolBar("loaddk");
      QVERIFY(cells(window, code + "01", "ketqua").startsWith("Không đủ điều kiện"));
    }
  }

  /// In the whole sample school, where the marks of many don't tell what became of the unit.
  void everybodyOwesTheSameEverywhere() {
    for (const bool isNew : {false, true}) {
      db().exec("update udeDonVi set Quydinhmoi = ?", {isNew});
      int owing = 0;
      for (const sql::Row row : db().query("select Malop from udeLop where left(Malop, 1) = '1'")) {
        const QString code = row.text(0).trimmed();
        const transcripts::Review review{.regulation = regulationOf(code)};
        const transcripts::MarkColumns columns(code, review);
        for (const grades::StudentMarks& student : grades::loadMarks(grades::studentsOf(code))) {
          const transcripts::Figures figures = transcripts::figuresOf(student, review);
          const double owed = review.by22() ? figures.sums.SoNo : figures.older.final.failedCredits;
          if (!review.by22()) QCOMPARE(owed, figures.older.failed.section(" /", 0, 0).toDouble());
          if (owed <= 0) continue;
          ++owing;
          grades::TranscriptRow line = columns.lineOf(student);
          QVERIFY2(keepDebts(line, student, columns,
                             review.by22() ? transcripts::DebtList::Retakes22 : transcripts::DebtList::Debts),
                   qPrintable(student.code));
        }
      }
      QVERIFY(owing > 50);
    }
  }

  void opensOnTheLatestTermWithMarks() {
    const QString code = addTranscriptClass("21");
    sys::setToday(QDate(2052, 3, 1));
    const auto opened = [&](const char* command) {
      const Window window = openWindow(command, code);
      return window->findChild<ui::ComboList*>("cboHK")->current().text + ": " + listed(window);
    };
    QCOMPARE(opened("ql_nam"), "Năm 2: 01 02");
    db().exec("delete from udediem10101 where mahp = '9990005'");
    QCOMPARE(opened("ql_bdiem"), "Học kỳ 3: 01 02");
    QCOMPARE(opened("ql_nam"), "Năm 1: 01 02");
    db().exec("delete from udediem10101 where mahs like ?", {code + '%'});
    QCOMPARE(opened("ql_bdiem"), "Học kỳ 1: 01 02");
  }

  void marksAndFailures() {
    const QString code = addTranscriptClass("31"), student = code + "01";
    const Window plain = readWindow("ql_bdiem", code, kCourse);
    QCOMPARE(cells(plain, student, "9990002 9990003 9990004 sono1 sono thi1 hoclai TN101011 TN101012"),
             "6.0|M|7.0|2 / 01||2 / 01|1(4)|M|6.0");
    QCOMPARE(plain->grid().text(1, "DTB"), "8");  // without the conditional unit
    plain->DoToolBar("loadd1");
    QCOMPARE(cells(plain, student, "9990002"), "4.0");
    QCOMPARE(cells(readWindow("ql_bdiemHL", code, kCourse), student, "9990004 HL9990004 DTB2 DTBHL"),
             "3.0|7.0|6.5|7.2");
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'LAN1', ?, 4.5, ?)",
                  {{student, "KD02 9990004", 2}, {student, "KD97 9990004", 97}});
    QCOMPARE(cells(readWindow("ql_bdiemHL", code, kCourse), student, "9990004 HL9990004"), "3.0/4.5|7.0");
  }

  /// Marks, averages and counts, but no amounts of money, in which a point parts the thousands.
  void workbooksCanCountTheFigures() {
    const QTemporaryDir folder;
    const QString code = addTranscriptClass("31"), path = folder.filePath("marks.xlsx");
    for (const auto& [command, period, scholarship] : {std::tuple("ql_bdiem", "Học kỳ 1", "muchb"),
                                                       {"ql_bdiemHL", "Học kỳ 1", "muchb"},
                                                       {"ql_nam", "Năm 1", ""}}) {
      const Window window = readWindow(command, code, period);
      grid::Grid& list = window->grid();
      const int row = list.findRow(code + "01");
      if (*scholarship) list.setText(row, scholarship, "180.000");
      ExportGridToExcel(list, path);
      const QList<QStringList> book = office::readOpenSheet(path).rows;
      const auto line =
          std::ranges::find_if(book, [](const QStringList& cells) { return cells.contains("Lê Văn An"); });
      QVERIFY(line != book.end());
      QCOMPARE(line->filter(QRegularExpression("^\\d+\\.0+$")),
               *scholarship ? QStringList("180.000") : QStringList());
      QVERIFY(line->contains("8") || line->contains("7.2"));
    }
  }

  void withoutAnExamTheCourseStandsAlone() {
    const QString code = addTranscriptClass("37");
    db().execMany("insert into udeMienThi (mahs, mahp) values (?, ?)",
                  {{code + "01", "TN2"}, {code + "01", "TN3"}});
    QCOMPARE(cells(readWindow("ql_bdiem", code, kCourse), code + "01", "diemTK ketqua"), "7.2|Đạt");
  }

  void aYearIsTheSameInEveryWindow_data() {
    QTest::addColumn<QString>("course");
    QTest::addColumn<QString>("figures");
    QTest::newRow("25") << "21"
                        << "8.50|Giỏi|85|Học tiếp";
    QTest::newRow("22") << "37"
                        << "8.5|Giỏi|85|Học tiếp";
  }
  void aYearIsTheSameInEveryWindow() {
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course), student = addStudent(code, 8.5);
    const Window plain = readWindow("ql_bdiem", code, kYear1), yearly = readWindow("ql_nam", code, "Năm 1");
    QTEST(cells(plain, student, "DTB xeploai diemrl ketqua"), "figures");
    QTEST(cells(readWindow("ql_bdiemHL", code, kYear1), student, "DTB xeploai diemrl ketqua"), "figures");
    QTEST(cells(yearly, student, "CN2 CNXL RLN ketqua"), "figures");
    QVERIFY(cells(yearly, code + "02", "ketqua").endsWith("hôi học"));  // though nothing is accumulated
    QVERIFY(cells(plain, student, "danhhieu muchb").endsWith(" Giỏi|Loại giỏi"));
    plain->DoToolBar("loc7");
    QCOMPARE(listed(plain), "03");

    db().exec("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, xet) values (?, 2, 'KL93', 1)", {student});
    plain->DoToolBar("load");
    QCOMPARE(listed(plain), "01 02 03");
    QCOMPARE(cells(plain, student, "kyluat danhhieu1 danhhieu muchb"), "Cảnh cáo (Kỳ:2)|||");
    chooseIn(*yearly, "cboHK", kCourse);
    QCOMPARE(cells(yearly, student, "KyLuat1 DanhHieu1"), "Cảnh cáo (Kỳ:2)|");
    QCOMPARE(cells(yearly, code + "01", "ketqua"), "Đủ điều kiện dự thi");
  }

  /// In June the marks are complete, and the spring's conduct isn't.
  void aYearsTitlesWaitForItsConduct_data() { aYearIsTheSameInEveryWindow_data(); }
  void aYearsTitlesWaitForItsConduct() {
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course), student = addStudent(code, 8.5);
    const auto shown = [&](const QString& period) {
      return cells(readWindow("ql_bdiem", code, period), student, "danhhieu1 muchb").section(' ', 1);
    };
    QCOMPARE(shown(kYear1), "Giỏi|Loại giỏi");
    db().exec("delete from udediem10101 where mahs = ? and mahp = 'RLHK' and lan = 2", {student});
    QCOMPARE(shown(kYear1), "");
    QCOMPARE(shown("Học kỳ 1"), "Giỏi|Loại giỏi");
    Answers answers;
    const Window window = readWindow("ql_bdiem", code, kYear1);
    window->DoToolBar("luu");
    const auto onRecordSheet = [&] {
      const QStringList texts = pages::texts(gReport().InlyLich(student).document);
      return texts.filter(" Giỏi") + texts.filter(QRegularExpression("^Không$"));
    };
    QCOMPARE(onRecordSheet(), QStringList("Không"));  // without discipline
    const sql::Params spring{student, 2};
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'RLHK', 'TC', 85, ?)",
              spring);
    QCOMPARE(onRecordSheet().size(), 2);
    db().exec("update udeKetQua set nhaptay = null where mahs = ?", {student});  // by an older version
    QCOMPARE(onRecordSheet(), QStringList({"Không", "Không"}));
    db().exec("delete from udediem10101 where mahs = ? and mahp = 'RLHK' and lan = ?", spring);
    QVERIFY(window->grid().editCell(window->grid().findRow(student), "danhhieu", "Giấy khen"));
    window->DoToolBar("luu");
    QCOMPARE(cells(readWindow("ql_bdiem", code, kYear1), student, "danhhieu muchb"), "Giấy khen|");
    db().exec("delete from udeHocBong where Malop = ? and lanhb = 2", {code});  // a year of one term
    QCOMPARE(shown(kYear1), "Giỏi|Loại giỏi");
  }

  void scholarsWhoAwaitTheirConductAreCounted_data() {
    QTest::addColumn<QString>("period");
    QTest::addColumn<QString>("missing");
    QTest::addColumn<bool>("waits");
    QTest::newRow("a year's spring") << kYear1 << "lan = 2" << true;
    QTest::newRow("a year without any") << kYear1 << "lan <= 2" << true;
    QTest::newRow("a term") << "Học kỳ 1"
                            << "lan = 1" << true;
    QTest::newRow("another term") << "Học kỳ 1"
                                  << "lan = 2" << false;
  }
  void scholarsWhoAwaitTheirConductAreCounted() {
    QFETCH(QString, period);
    QFETCH(QString, missing);
    QFETCH(bool, waits);
    for (const char* course : {"21", "31", "37"}) {
      const QString code = addTranscriptClass(course), student = addStudent(code, 8.5);
      db().exec("delete from udediem10101 where mahp = 'RLHK' and " + missing);
      Answers answers;
      const Window window = readWindow("ql_bdiem", code, period);
      window->DoToolBar("loc7");
      QCOMPARE(listed(window), waits ? "" : "03");
      const QString told = answers.shown.join('|');
      QVERIFY2(waits ? told.startsWith("1 sinh viên") : told.isEmpty(), qPrintable(told));

      answers.shown.clear();
      db().exec("update udeHoSoSV set luu = 1 where mahs = ?", {student});
      window->DoToolBar("load");
      QCOMPARE(listed(window), "01 02 03");
      window->DoToolBar("loc7");
      QCOMPARE(answers.shown, QStringList());
    }
  }

  void whereNothingCountsThereIsNoResult() {
    for (const char* course : {"21", "37"}) {
      const QString code = addTranscriptClass(course), student = code + "01";  // exempt from the second term
      QCOMPARE(cells(readWindow("ql_bdiem", code, "Học kỳ 2"), student, "DTB1 DTB xeploai danhhieu1 diemrl"),
               "||||80");
      QVERIFY(!pages::texts(gReport().InKetQuaHT(student, "= 2", false).document).join(u' ').contains("Kém"));
      db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, 0)",
                    {{student, "9990001"}, {student, "9990002"}});
      QCOMPARE(cells(readWindow("ql_nam", code, "Năm 1"), student, "HK22 CN2 CNXL KhenThuong ketqua RLN"),
               "|||||80");
      grades::TinhKetQuaHocKy({student}, ResultKind::Year, 1);
      QVERIFY(
          db().value("select maheso from udediem10101 where mahs = ? and mahp = 'KQNH'", {student}).isNull());
    }
  }

  // Another class under other rules is open, and is chosen in the tree.
  void substitutesAndTwoClassesSideBySide() {
    const QString code = addTranscriptClass("37"), other = addTranscriptClass("21"), student = code + "02";
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, tuChon) values ('10101', '9990001', '9990004')");
    addMarks(student, "9990001", 3, 3, 3);
    addMarks(student, "9990004", 9, 9, 9);
    addMarks(student, "9990002", 6, 6, 6);
    const Window window = openWindow("ql_bdiem", code), beside = readWindow("ql_bdiem", other, "Học kỳ 1");
    const QScopedValueRollback tree(currentChoice, std::function<TreeChoice()>([&] {
                                      return TreeChoice{"lo", other};
                                    }));
    chooseIn(*window, "cboHK", "Học kỳ 1");
    window->DoToolBar("load");
    QCOMPARE(cells(window, student, "9990001 9990004 DTB"), "|9.0|7.0");  // (9 + 2 x 6) / 3
    QCOMPARE(window->grid().text(1, "DTB1"), "5");
    QCOMPARE(cells(readWindow("ql_nam", code, "Năm 1"), student, "HK12"), "7.0");
    beside->DoToolBar("load");
    QCOMPARE(cells(beside, other + "01", "9990004 DTB"), "none|7.20");
  }

  void anybodyIsJudgedByHisOwnPlan() {
    const QString host = addTranscriptClass("31"), own = "1010151A31";
    db().exec("insert into udeLop (malop, tenLop, Namhoc) values (?, N'Khác', '2051-2053')", {own});
    db().execMany("insert into udeHocBong (malop, mahp, lanhb, stt) values (?, ?, ?, 1)",
                  {{own, "9990001", 1}, {own, "9990003", 2}});
    const QString student = addStudent(own, 8);
    db().exec("delete from udediem10101 where mahs = ? and mahp = '9990002'", {student});
    const QScopedValueRollback tree(currentChoice, std::function<TreeChoice()>([] {
                                      return TreeChoice{"ng", "10101"};
                                    }));
    const Window window = readWindow("ql_bdiem", host, kYear1);
    QCOMPARE(cells(window, student, "sono sono1 muchb"), "||Loại giỏi");
    for (const char* debts : {"thilai", "thi1"}) {  // his class never has the unit without a mark
      window->DoToolBar(debts);
      QVERIFY2(!window->grid().isRowVisible(window->grid().findRow(student)), debts);
    }
    db().exec("insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, '9990001', 'KD02', 2, 8)",
              {student});
    QCOMPARE(cells(readWindow("ql_bdiemHL", host, kYear1), student, "DTB2"), "8.0");
  }

  void aFailedSittingWithoutCreditsCostsNoScholarship() {
    const QString student = addStudent(addTranscriptClass("31"), 8);
    db().exec("update udediem10101 set diem = 4 where mahs = ? and mahp = '9990002' and lan = 1", {student});
    const auto honours = [&](const char* classCode) {
      return cells(readWindow("ql_bdiem", classCode, kYear1), student, "thi1 muchb");
    };
    QCOMPARE(honours("1010150A31"), "2 / 01|");
    db().exec("update udeHocPhan set hpdieukien = 1 where mahp = '9990002'");
    QCOMPARE(honours("1010150A31"), "0 / 01|Loại giỏi");
  }

  void wholeMajorOnTheMinistrysForm() {
    const Window window = readWindow("ql_bdiem", "1010324A37", kYear1);
    const int ofClass = window->grid().rowCount();
    const QScopedValueRollback tree(currentChoice, std::function<TreeChoice()>([] {
                                      return TreeChoice{"ng", "10103"};
                                    }));
    window->DoToolBar("load");
    QVERIFY(window->grid().rowCount() > ofClass);
    for (int row = 3; row <= window->grid().rowCount(); ++row)
      QCOMPARE(window->grid().rowKey(row).mid(8, 2), "37");

    const Window form = readWindow("ql_bdiemHL", "1010124A21", kYear1, "loadMau");
    grab(*form, "transcript-form3");
    const report::Document document = printed(form);
    pages::grab(document, "transcript-form3", 1);
    QVERIFY(!pages::texts(document).contains("Độc lập - Tự do - Hạnh phúc"));
    QVERIFY(form->grid().columnAt("DTB").hidden && !form->grid().columnAt("hoclai").hidden);
  }

  void debtLists_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("course");
    QTest::addColumn<QString>("tool");
    QTest::addColumn<QString>("students");
    QTest::addColumn<QString>("ofThird");
    QTest::newRow("debts") << "ql_bdiem"
                           << "31"
                           << "thilai"
                           << "02 03"
                           << "4.0||CT";
    QTest::newRow("first sitting") << "ql_bdiem"
                                   << "31"
                                   << "thi1"
                                   << "01 03"
                                   << "4.0|3.0|CT";
    QTest::newRow("vocational") << "ql_bdiem"
                                << "33"
                                << "thilai"
                                << "02 03"
                                << "4.0|5.0|CT";
    QTest::newRow("bans") << "ql_bdiem"
                          << "33"
                          << "thilai1"
                          << "03"
                          << "||CT";
    QTest::newRow("re-study") << "ql_bdiem"
                              << "33"
                              << "thilai2"
                              << "02 03"
                              << "4.0||CT";
    QTest::newRow("re-study sheet") << "ql_bdiemHL"
                                    << "33"
                                    << "thilai"
                                    << "02 03"
                                    << "C.T|5.0|CT";
    QTest::newRow("22") << "ql_bdiem"
                        << "37"
                        << "thilai"
                        << "03"
                        << "4.0|5.0|";
  }
  void debtLists() {
    QFETCH(QString, command);
    QFETCH(QString, course);
    QFETCH(QString, tool);
    const QString code = addTranscriptClass(course), student = code + "03";
    db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'C')", {student});
    addMarks(student, "9990001", 4, 4, 4);
    addMarks(student, "9990002", 8, 3, 5);
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, '9990003', 2)", {student});
    const Window window = readWindow(command, code, kYear1);
    window->DoToolBar("thi1");  // an earlier list changes nothing
    window->DoToolBar(tool);
    QTEST(listed(window), "students");
    QTEST(cells(window, student, "9990001 9990002 9990003"), "ofThird");
    QVERIFY(window->grid().columnAt("DTB").hidden);
  }

  void whoMustRepeatAUnitOwesIt_data() {
    QTest::addColumn<QString>("course");
    QTest::addColumn<QString>("tool");
    QTest::addColumn<double>("mark");
    QTest::addColumn<QString>("result");
    QTest::addColumn<bool>("isOwed");
    const QString debts = "thilai", restudies = "thilai2";
    for (const QString course : {"21", "31", "33", "37"}) {
      QTest::newRow(qPrintable(course + " barred")) << course << debts << 8.0 << "Học lại (Vắng 30%)" << true;
      QTest::newRow(qPrintable(course + " exempt")) << course << debts << 8.0 << "Miễn" << false;
    }
    QTest::newRow("to study again") << "33" << restudies << 8.0 << "Học lại" << true;
    QTest::newRow("to sit again") << "33" << restudies << 4.0 << "Thi lại" << false;
  }
  void whoMustRepeatAUnitOwesIt() {
    QFETCH(QString, course);
    QFETCH(QString, tool);
    QFETCH(double, mark);
    QFETCH(QString, result);
    QFETCH(bool, isOwed);
    const QString code = addTranscriptClass(course), student = addStudent(code, 8);
    db().exec(
        "update udediem10101 set diem = ?, ketqua = ? where mahs = ? and mahp = '9990002' and lan = 100",
        {mark, result, student});
    for (const char* command : {"ql_bdiem", "ql_bdiemHL"}) {
      const Window window = readWindow(command, code, kYear1, tool);
      QCOMPARE(window->grid().isRowVisible(window->grid().findRow(student)), isOwed);
      QCOMPARE(cells(window, student, "9990002").toDouble(), isOwed ? mark : 0);
    }
  }

  void onlyTheOldRegulationAsksForTheExamsOwnMark() {
    const QString code = addTranscriptClass("33"), student = addStudent(code, 6);
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990002', 'KD02', 4, 2)",
              {student});
    for (const bool isNew : {false, true}) {
      db().exec("update udeDonVi set Quydinhmoi = ?", {isNew});
      QCOMPARE(cells(readWindow("ql_bdiem", code, kYear1, "thilai2"), student, "9990002"),
               isNew ? "" : "6.0");
    }
  }

  /// Until there is a new one; and he owes the unit.
  void whoStudiesAgainKeepsHisMark_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("course");
    for (const char* command : {"ql_bdiem", "ql_bdiemHL"})
      for (const char* course : {"21", "31", "33", "37"})
        QTest::addRow("%s %s", command, course) << command << course;
  }
  void whoStudiesAgainKeepsHisMark() {
    QFETCH(QString, command);
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course), student = addStudent(code, 8);
    const auto told = [&] {
      return cells(readWindow(command, code, kYear1), student, "9990001 9990002 DTB xeploai ketqua");
    };
    const QString before = told();
    grades::DangKyThiLai({student}, "9990002", grades::Repetition::Restudy);
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, '9990002', 'KD98', 3, 98)",
              {student});
    QCOMPARE(told(), before);
    if (course == "37") return;  // its list shows what is below the pass marks
    const auto owed = [&] {
      return cells(readWindow(command, code, kYear1, "thilai"), student, "9990001 9990002");
    };
    QCOMPARE(owed(), "|HL");
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, '9990002', 1)", {student});
    QCOMPARE(told(), before);  // the new exam is deferred
    QCOMPARE(owed(), "|C");
  }

  /// The unit has none, or the mark was brought along.
  void aMarkThatNeedsNoTestsIsNoDebt_data() {
    QTest::addColumn<QString>("course");
    for (const char* course : {"33", "37"}) QTest::newRow(course) << course;
  }
  void aMarkThatNeedsNoTestsIsNoDebt() {
    QFETCH(QString, course);
    const QString code = addTranscriptClass(course), student = addStudent(code, 8);
    db().exec("insert into udeCongThuc (mact, MaDiem, stt) values ('KC09', 'KD01', 1)");
    db().exec("update udeHocPhan set macongthuc = 'KC09' where mahp = '9990001'");
    db().exec(
        "delete from udediem10101 where mahs = ? and (mahp = '9990001' and lan = 98 or mahp = "
        "'9990002' and lan <> 100)",
        {student});
    const Window window = readWindow("ql_bdiemHL", code, kYear1, "thilai");
    QVERIFY(!listed(window).contains("03"));
  }

  void reviewOfAYear() {
    SetConfig("isThaythehoctiep", "1");
    SetConfig("Thaythehoctiep", "Tiếp tục học");
    const QString code = addTranscriptClass("21");
    addStudent(code, 4.5);
    const Window window = readWindow("ql_bdiem", code, kYear1, "loadxet");
    QCOMPARE(listed(window), "01 03 02");
    QCOMPARE(window->grid().text(5, 2), "Danh sách buộc thôi học");
    QCOMPARE(cells(window, code + "03", "~stt dvhttong dvht no HPno"),
             "1|7|7|100|Toán(4.5); Lý(4.5); Hóa(4.5)");
    grab(*window, "transcript-review");
    lists::filterRows(window->grid(), window->grid().column("dvhttong"), {"5", "7"});  // without the headings
    QCOMPARE(cells(window, code + "02", "~stt"), "3");
    SetConfig("Thaythehoctiep", " ");
    QCOMPARE(cells(readWindow("ql_bdiem", code, kYear1), code + "01", "ketqua"), "Học tiếp");
    window->DoToolBar("luu");
    QVERIFY(!grades::StoredResults({code + "01"}).find(code + "01", ResultKind::Year, 1));
    chooseIn(*window, "cboHK", "Học kỳ 5");  // without a credit
    window->DoToolBar("dsno");
    QCOMPARE(cells(window, code + "01", "no TBCHT"), "|7.17");
  }

  void savesWhatWasReviewed() {
    Answers answers;
    const QString code = addTranscriptClass("37"), student = code + "01";
    const Window window = readWindow("ql_bdiem", code, kCourse);
    grid::Grid& list = window->grid();
    QVERIFY(!list.editCell(list.findRow(student), "DTB", "9"));
    QVERIFY(list.editCell(list.findRow(student), "GhiChu", "a|b"));
    list.sort({{"hoten", true}});
    QCOMPARE(list.text(1, "hoten"), "ĐVHT");
    answers.give(true);
    window->DoToolBar("load");  // asks first
    QCOMPARE(cells(window, student, "GhiChu"), "a|b");
    const grades::StoredResult stored = grades::StoredResults({student}).value(student, ResultKind::Course);
    QCOMPARE(stored.average, 7.6);
    QCOMPARE((QStringList{stored.classification, stored.firstClassification, stored.status}),
             (QStringList{"Khá", "HA04", "Đạt"}));

    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {code});
    logInAs("GIAOVU1");
    db().exec("delete from udeRights where menukey = 'nhapdiemTN'");
    const Window locked = readWindow("ql_bdiem", code, kCourse);
    QCOMPARE(cells(locked, code + "02", "XloaiTK ketqua"), "none|");
    answers.expectError("không có điểm tốt nghiệp");
    locked->DoToolBar("luu");
    QCOMPARE(grades::StoredResults({student}).value(student, ResultKind::Course).status, "Đạt");
  }

  /// However often the results are saved, until somebody changes it.
  void whatTheOfficeDecidesStays_data() {
    QTest::addColumn<QString>("course");
    for (const char* course : {"21", "37"}) QTest::newRow(course) << course;
  }
  void whatTheOfficeDecidesStays() {
    QFETCH(QString, course);
    Answers answers;
    const QString code = addTranscriptClass(course), student = addStudent(code, 8.5);
    const auto shown = [&] {
      return cells(readWindow("ql_bdiem", code, kYear1), student, "ketqua danhhieu GhiChu");
    };
    const auto typed = [&](const char* result, const char* reward) {
      const Window window = readWindow("ql_bdiem", code, kYear1);
      grid::Grid& list = window->grid();
      const int row = list.findRow(student);
      QVERIFY(list.editCell(row, "ketqua", result) && list.editCell(row, "danhhieu", reward));
      QVERIFY(list.editCell(row, "GhiChu", "theo đơn"));
      window->DoToolBar("luu");
    };
    const QString computed = shown();
    QVERIFY(computed.startsWith("Học tiếp|"));
    typed("Ngừng học", "");  // which the rules could have said, too
    for (int clerk = 0; clerk < 2; ++clerk) {
      QCOMPARE(shown(), "Ngừng học||theo đơn");
      readWindow("ql_bdiem", code, kYear1)->DoToolBar("luu");
    }
    // What nobody has decided follows the marks.
    typed("Học tiếp", computed.section(u'|', 1, 1).toUtf8());
    db().exec("update udediem10101 set diem = 2 where mahs = ? and mahp like '999%'", {student});
    QVERIFY(!shown().startsWith("Học tiếp"));
    // Older versions didn't tell the two apart.
    for (const char* result : {"Bảo lưu", "Lưu ban"}) {
      db().exec("update udeKetQua set nhaptay = null, ketqua = ? where mahs = ?", {result, student});
      QVERIFY(shown().startsWith(QString(result) + '|') && shown().endsWith("|theo đơn"));
    }
  }

  /// The same of the whole course under decision 22, which the transcript on paper tells.
  void reviewedTitlesAndDisciplineStayOnlyWhereTyped() {
    Answers answers;
    SetConfig("noidungkhenky", "");
    SetSettingDb("Options", "InKT", "0");
    const QString code = addTranscriptClass("37"), student = addStudent(code, 8.5);
    addMarks(student, "9990005", 8.5, 8.5, 8.5);
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, 'TN', ?, 9, ?)",
                  {{student, "TN1", {}}, {student, "TN2", {}}, {student, "TN3", {}}, {student, "", 100}});
    readWindow("ql_bdiem", code, kCourse)->DoToolBar("luu");
    const auto shown = [&] {
      const Window window = readWindow("ql_bdiem", code, kCourse);
      const QString review = cells(window, student, "khenthuongXet kyluatXet");
      const auto told = [&](int part) {
        const QString text = review.section(u'|', part, part);
        return text.isEmpty() ? "Không" : text;
      };
      const QString paper = pages::texts(gReport().InKetQuaMau2(student, "", true).document).join(u' ');
      const QString line = QString("II. Khen thưởng: %1;  Kỷ luật: %2").arg(told(0), told(1));
      window->DoToolBar("luu");
      return paper.contains(line) ? review : "On paper not " + line + ": " + paper;
    };
    const auto type = [&](const char* reward, const char* discipline) {
      const Window window = readWindow("ql_bdiem", code, kCourse);
      const int row = window->grid().findRow(student);
      window->grid().editCells({{row, "khenthuongXet", reward}, {row, "kyluatXet", discipline}});
      window->DoToolBar("luu");
    };
    const auto warn = [&] {
      db().exec("insert into udeKyLuat (mahs, HocKy, MaHinhThuc, xet) values (?, 2, 'KL93', 1)", {student});
    };
    const auto forgive = [&] { db().exec("delete from udeKyLuat where mahs = ?", {student}); };

    const QString honoured = shown(), warned = "|Cảnh cáo (Kỳ:2)";
    QVERIFY2(honoured.endsWith(" Giỏi|"), qPrintable(honoured));
    for (int time = 0; time < 2; ++time) {
      warn();
      QCOMPARE(shown(), warned);
      forgive();
      QCOMPARE(shown(), honoured);
    }
    type("Bằng khen", "Đã xóa");
    for (const auto& happens : {std::function(warn), std::function(forgive), std::function(warn)}) {
      happens();
      QCOMPARE(shown(), "Bằng khen|Đã xóa");
    }
    type("", "");  // takes it back
    QCOMPARE(shown(), warned);
    db().exec("update udeKetQua set nhaptay = null, khenthuongxet = N'Giấy khen' where mahs = ?", {student});
    QCOMPARE(shown(), "Giấy khen" + warned);  // of older versions, which didn't tell
  }

  /// Whoever has the same transcript open neither takes a colleague's decision back nor makes one.
  void colleaguesDecideSideBySide() {
    Answers answers;
    const QString code = addTranscriptClass("21"), student = addStudent(code, 8.5);
    const auto shown = [&] { return cells(readWindow("ql_bdiem", code, kYear1), student, "ketqua"); };
    readWindow("ql_bdiem", code, kYear1)->DoToolBar("luu");
    const Window mine = readWindow("ql_bdiem", code, kYear1);
    const auto decide = [&](const char* result) {
      const Window window = readWindow("ql_bdiem", code, kYear1);
      window->grid().editCell(window->grid().findRow(student), "ketqua", result);
      window->DoToolBar("luu");
    };
    const auto saveMine = [&] {
      for (int time = 0; time < 2; ++time) mine->DoToolBar("luu");
    };
    decide("Bảo lưu");
    saveMine();
    QCOMPARE(shown() + ' ' + cells(mine, student, "ketqua"), "Bảo lưu Bảo lưu");

    decide("");  // as the marks say
    QCOMPARE(shown(), "Học tiếp");
    const char* const correct = "update udediem10101 set diem = ? where mahs = ? and mahp like '999%'";
    db().exec(correct, {2, student});
    readWindow("ql_bdiem", code, kYear1)->DoToolBar("luu");
    saveMine();
    QCOMPARE(shown(), "Thôi học");
    db().exec(correct, {8.5, student});
    QCOMPARE(shown(), "Học tiếp");

    decide("Thôi học");
    db().exec(correct, {2, student});
    decide("");  // while the marks say the same
    db().exec(correct, {8.5, student});
    QCOMPARE(shown(), "Học tiếp");
  }

  /// Of what he has typed beside the word that a colleague has decided, too, nothing is lost.
  void whoeverIsOvertakenSavesTheRestAgain() {
    Answers answers;
    const QString code = addTranscriptClass("21"), student = addStudent(code, 8.5), other = code + "01";
    const auto type = [](const Window& window, const QString& whose, const char* column, const char* text) {
      QVERIFY(window->grid().editCell(window->grid().findRow(whose), column, text));
    };
    const Window before = readWindow("ql_bdiem", code, kYear1);
    type(before, student, "ketqua", "Bảo lưu");
    before->DoToolBar("luu");
    const Window mine = readWindow("ql_bdiem", code, kYear1),
                 colleagues = readWindow("ql_bdiem", code, kYear1);
    type(mine, student, "GhiChu", "theo đơn");
    type(mine, student, "ketqua", "");  // as the marks say
    type(mine, other, "GhiChu", "đã nộp đơn");
    type(mine, other, "danhhieu", "Giỏi");
    type(colleagues, other, "danhhieu", "Xuất sắc");
    colleagues->DoToolBar("luu");
    answers.expectError("Người khác vừa sửa");
    mine->DoToolBar("luu");
    QCOMPARE(cells(mine, other, "danhhieu GhiChu"), "Xuất sắc|đã nộp đơn");
    mine->DoToolBar("luu");
    const Window stored = readWindow("ql_bdiem", code, kYear1);
    for (const Window* window : {&mine, &stored}) {
      QCOMPARE(cells(*window, other, "danhhieu GhiChu"), "Xuất sắc|đã nộp đơn");
      QCOMPARE(cells(*window, student, "ketqua GhiChu"), "Học tiếp|theo đơn");
    }
  }

  void rightsAndScope() {
    const QString code = addTranscriptClass("37");
    const auto save = [&] {
      QList<grades::TranscriptResult> results{{.student = code + "01"}};
      transcripts::saveResults(results, {.period = grades::Period::term(1)},
                               grades::StoredResults({code + "01"}), "ql_bdiem");
    };
    for (const char* account : {"HIEUTRUONG", "GIAOVU2"}) {
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, save());
    }
    const Window window = openWindow("ql_bdiem", code);
    chooseIn(*window, "cboHK", kYear1);
    Answers answers;
    answers.expectError("Không tìm thấy học viên này");
    QTest::keyClicks(window->findChild<QLineEdit*>("txtMaSV"), code + "01\r");
    QCOMPARE(listed(window), "");
    logInAs("GIAOVU1");
    window->DoToolBar("load");
    QCOMPARE(listed(window), "01");
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, transcripts::saveReviewOptions({}, "ql_bdiem"));
  }

  void archivesOnlyTheChosenGroup() {
    Answers answers;
    const QString code = addTranscriptClass("21");
    const Window window = readWindow("ql_bdiem", code, kYear1);
    window->DoToolBar("chuyen");
    auto* apply = window->findChild<QPushButton*>("bmButton1");
    chooseIn(*window, "cboLydo", "Buộc thôi học");
    answers.expectError("Chọn loại lưu trữ");
    apply->click();
    chooseIn(*window, "CboXet", "Thôi học");
    QCOMPARE(listed(window), "02");
    window->findChild<QLineEdit*>("txtGhiChu")->setText("QĐ 5'");
    grab(*window, "transcript-decision");
    window->DoToolBar("hien");
    answers.give(true);
    apply->click();
    QVERIFY(answers.shown.last().contains("(1 sinh viên)"));
    QVERIFY(!pages::texts(printed(window)).contains("Trần Thị Bình"));
    QCOMPARE(listed(window), "01");
    const sql::Recordset moved = db().query(
        "select mahs, lydoluu, namLB, GhiChuluu from udeHoSoSV where luu = 1 and mahs like ?", {code + '%'});
    QCOMPARE(moved.rowCount(), 1);
    QCOMPARE(moved.first().text(0) + moved.first().text(1) + moved.first().text(2) + moved.first().text(3),
             code + "02LD052050-2051QĐ 5'");
    QCOMPARE(
        transcripts::archiveByDecision({code + "02"}, {.reason = "LD02", .day = kSmallSchoolDay}, "ql_bdiem"),
        0);
    QCOMPARE(db().value("select count(*) from udeQTHT where mahs = ? and noidunghoc = ?",
                        {code + "02", "Chuyển nhóm: Buộc thôi học"})
                 .integer(),
             1);
    const Window review = readWindow("ql_bdiem", code, kYear1, "loadxet");  // tells whom, and why
    QCOMPARE(cells(review, code + "02", "TBCNaM"), "0.00");
  }

  void aYearThatIsNotOverHasNoResults() {
    Answers answers;
    const QString code = addTranscriptClass("21"), student = code + "01";
    db().exec("delete from udediem10101 where mahp = '9990002'");
    const Window window = readWindow("ql_bdiem", code, kYear1);
    QCOMPARE(cells(window, student, "DTB xeploai danhhieu1 ketqua diemrl"), "||||80");
    QCOMPARE(cells(readWindow("ql_nam", code, "Năm 1"), student, "CN2 CNXL ketqua"), "||");
    grab(*window, "transcript-open");
    answers.expectError("Lý");
    window->DoToolBar("luu");
    window->DoToolBar("chuyen");
    chooseIn(*window, "cboLydo", "Buộc thôi học");
    chooseIn(*window, "CboXet", "Thôi học");
    answers.expectError("Lý");
    window->findChild<QPushButton*>("bmButton1")->click();
    const transcripts::Decision decision{.period = grades::Period::year(1), .reason = "LD02"};
    QVERIFY_THROWS_EXCEPTION(Refusal, transcripts::archiveByDecision({student}, decision, "ql_bdiem"));
    window->DoToolBar("loadxet");
    QVERIFY(answers.shown.last().contains("Lý"));
    QCOMPARE(listed(window), "");

    const Window early = readWindow("ql_bdiem", code, kYear1);
    addMarks(student, "9990002", 6, 6, 6);
    early->DoToolBar("luu");  // the list had no results yet
    QVERIFY(!grades::StoredResults({student}).value(student, ResultKind::Year, 1).classification.isEmpty());
  }

  /// Only some take general education; its exam keeps nobody else's results back, unless most have to sit it.
  void whoWaitsForAnExamWaitsAlone() {
    Answers answers;
    SetConfig("btvh", "1");
    const QString code = addTranscriptClass("21"), waiting = addStudent(code, 8.5);
    db().exec("update udeHocPhan set btvh = 1 where mahp = '9990002'");
    db().exec("delete from udediem10101 where mahp = '9990002'");
    const auto takes = [&](const QString& student) {
      db().exec("update udeHoSoSV set btvh = 1 where mahs = ?", {student});
    };
    const auto withResults = [&] {
      const QStringList students{code + "01", code + "02", waiting};
      grades::TinhKetQuaHocKy(students, ResultKind::Year, 1);
      const grades::StoredResults saved(students);
      QString found;
      for (const QString& student : students) {
        const bool computed =
            db().value("select count(*) from udediem10101 where mahp = 'KQNH' and mahs = ?", {student})
                .integer() > 0;
        found += (computed ? "c" : "-") + QString(saved.find(student, ResultKind::Year, 1) ? "s" : "-");
      }
      return found;
    };
    takes(waiting);
    const Window window = readWindow("ql_bdiem", code, kYear1);
    QVERIFY(window->grid().editCell(window->grid().findRow(waiting), "GhiChu", "chưa thi"));
    window->DoToolBar("luu");
    QVERIFY2(answers.shown.last().contains("2 sinh viên") && answers.shown.last().contains("Vũ Minh Châu") &&
                 answers.shown.last().contains("(chỉ tính ai phải thi)"),
             qPrintable(answers.shown.last()));
    QCOMPARE(withResults(), "cscs--");
    const transcripts::Decision decision{
        .period = grades::Period::year(1), .reason = "LD02", .day = kSmallSchoolDay};
    QCOMPARE(transcripts::archiveByDecision({code + "02", waiting}, decision, "ql_bdiem"), 1);

    db().exec("update udeHoSoSV set luu = 0");
    db().exec("delete from udeKetQua");
    takes(code + "02");
    answers.expectError("(chỉ tính ai phải thi)");
    readWindow("ql_bdiem", code, kYear1)->DoToolBar("luu");
    QCOMPARE(withResults(), "------");

    // What was typed for him is there when his exam is over.
    for (const QString& student : {code + "02", waiting}) addMarks(student, "9990002", 6, 6, 6);
    window->DoToolBar("luu");
    QCOMPARE(grades::StoredResults({waiting}).value(waiting, ResultKind::Year, 1).note, "chưa thi");

    // Nothing is kept for who has left, and nobody is asked about it again.
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD03' where mahs = ?", {waiting});
    QVERIFY(window->grid().editCell(window->grid().findRow(waiting), "GhiChu", "bảo lưu"));
    window->DoToolBar("luu");
    window->DoToolBar("loadd1");
    QVERIFY2(answers.shown.last().contains("2 sinh viên"), qPrintable(answers.shown.last()));
  }

  /// The exams that he never sat would count as 0. Who was still there by what was saved, or sat later exams,
  /// has what he had.
  void whoLeftBeforeATermsEndHasNoResultsOfIt() {
    Answers answers;
    const QString code = addTranscriptClass("21"), left = addStudent(code, 8.5);
    db().exec("delete from udeMienThi where mahp = '9990003'");
    db().exec("delete from udediem10101 where mahs = ? and mahp in ('9990003', '9990004')", {left});
    for (const char* classmate : {"01", "02"}) addMarks(code + classmate, "9990003", 7, 7, 7);
    addMarks(code + "02", "9990004", 7, 7, 7);
    const auto archive = [&](bool archived) {
      db().exec("update udeHoSoSV set luu = ?, lydoluu = 'LD02' where mahs = ?", {archived, left});
    };
    const auto shown = [&] {
      return cells(readWindow("ql_nam", code, "Năm 1"), left, "HK12 CN2 CNXL ketqua") + ", " +
             cells(readWindow("ql_bdiem", code, kCourse), left, "DTB xeploai") + ", " +
             listed(readWindow("ql_bdiem", code, kYear1, "loadxet"));
    };
    const auto save = [&] {
      readWindow("ql_bdiem", code, kYear1)->DoToolBar("luu");
      return db().value("select count(*) from udeKetQua where mahs like ?", {code + '%'}).integer();
    };
    QCOMPARE(shown(), "8.50|6.07|Trung bình khá|Học tiếp, 5.31|Trung bình, 01 03 02");
    archive(true);
    QCOMPARE(shown(), "8.50|||, |, 01 02");
    QCOMPARE(save(), 2);  // the others
    archive(false);
    QCOMPARE(save(), 3);
    archive(true);
    const QString toTheEnd = "8.50|6.07|Trung bình khá|Học tiếp, |, 01 03 02";
    QCOMPARE(shown(), toTheEnd);
    QCOMPARE(cells(readWindow("ql_bdiem", code, "Học kỳ 2"), left, "DTB"), "0.00");
    db().exec("delete from udeKetQua where mahs = ?", {left});
    QCOMPARE(shown(), "8.50|||, |, 01 02");
    db().exec("insert into udeHocPhan (mahp, TenHP, heso) values ('9990006', 'Karate', 1)");
    db().exec("insert into udeNganh_HocPhan (manganh, mahp, tuChon) values ('10101', '9990005', '9990006')");
    addMarks(left, "9990006", 7, 7, 7);  // in place of the last term's
    QCOMPARE(shown().section(", ", 0, 0), toTheEnd.section(", ", 0, 0));

    // He sat one of the second term's two exams.
    db().exec("update udeHocBong set lanhb = 2 where Malop = ? and mahp = '9990002'", {code});
    const auto secondTerm = [&](const char* archived) {
      db().exec("update udeHoSoSV set ngayluu = ? where mahs = ?", {archived, left});
      return cells(readWindow("ql_bdiem", code, "Học kỳ 2"), left, "DTB");
    };
    const QString withBoth = secondTerm("2051-08-01");
    QVERIFY(!withBoth.isEmpty());
    QCOMPARE(secondTerm("2051-05-10"), "");
    db().exec("insert into udeMienThi (mahs, mahp, Loai) values (?, '9990003', 1)", {left});
    QVERIFY(secondTerm("2051-05-10") > withBoth);
  }

  void conductIsCountedByTheScaleThatRanked() {
    db().exec("update udeDonVi set Quydinhmoi = 1");
    const QString code = addTranscriptClass("43");
    db().exec("update udediem10101 set diem = 55 where mahp = 'RLHK'");
    const Window window = readWindow("ql_bdiem", code, kYear1);
    window->findChild<QCheckBox*>("bmCheck3")->setChecked(true);
    const QString rank = cells(window, code + "01", "xeploairl");
    const QString paper = pages::texts(printed(window)).join(u' ');
    QVERIFY2(paper.contains(QRegularExpression(rank + " +: +1\\|100.0")), qPrintable(rank + paper));
  }

  void optionsHoldAtTheNextReading() {
    const QString code = addTranscriptClass("37"), student = code + "02";
    addMarks(student, "9990001", 9, 3, 6);
    addMarks(student, "9990002", 6, 6, 6);
    const Window window = readWindow("ql_bdiem", code, "Học kỳ 1");
    QCOMPARE(cells(window, student, "no_TL"), "3");
    window->DoToolBar("tchon");
    window->findChild<QCheckBox*>("CTBHS")->click();
    window->findChild<QPushButton*>("save")->click();
    grab(*window->findChild<QDialog*>(), "transcript-options");
    window->DoToolBar("load");
    QCOMPARE(cells(window, student, "no_TL"), "");
  }

  void theSameStatementsForAnyClass() {
    Answers answers;
    const QString code = addTranscriptClass("37");
    const Window window = readWindow("ql_bdiem", code, kCourse);
    const qint64 reading = statementsOf(window, "load"), saving = statementsOf(window, "luu");
    for (int number = 10; number < 60; ++number) {
      const QString student = code + QString::number(number);
      db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'X')", {student});
      for (const char* unit : {"9990001", "9990002", "9990003", "9990004"}) addMarks(student, unit, 7, 7, 7);
    }
    QVERIFY(statementsOf(window, "load") <= reading);
    QVERIFY(statementsOf(window, "luu") <= saving);
  }

  void aRangeOfTheYearsStudentsGoesOnTheExamList() {
    Answers answers;
    const Window window = readWindow("ql_nam", "1010124A21", "Năm 1");
    const grid::Grid& list = window->grid();
    window->grid().setCurrentCell(1, "CN");
    answers.give("2-3");
    const QString paper = pages::texts(printed(window, "inthi")).join(u' ');
    for (int row = 1; row <= 4; ++row) QCOMPARE(paper.contains(list.text(row, "mahs")), row == 2 || row == 3);
  }

  void adjustedProgressIsAGroupWhereTheRulesGiveIt() {
    const QString code = addTranscriptClass("31");
    const Window window = readWindow("ql_bdiem", code, kYear1);
    window->grid().setText(window->grid().findRow(code + "01"), "ketqua", "Điều chỉnh tiến độ");
    chooseIn(*window, "CboXet", "Điều chỉnh tiến độ");
    QCOMPARE(listed(window), "01");
  }

  void everyToolOnTheSample_data() {
    QTest::addColumn<QString>("command");
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("period");
    for (const QString code : {"1010124A21", "1010324A37", "1010223A23"}) {
      for (const char* command : {"ql_bdiem", "ql_bdiemHL"})
        for (const QString& period : {kYear1, kCourse})
          QTest::addRow("%s-%s-%d", command, qPrintable(code), period == kCourse)
              << command << code << period;
      if (code.endsWith("23")) continue;
      QTest::addRow("ql_nam-%s-0", qPrintable(code)) << "ql_nam" << code << "Năm 1";
      QTest::addRow("ql_nam-%s-1", qPrintable(code)) << "ql_nam" << code << kCourse;
    }
  }
  void everyToolOnTheSample() {
    QFETCH(QString, command);
    QFETCH(QString, code);
    QFETCH(QString, period);
    Answers answers;
    const Window window = readWindow(command, code, period);
    window->findChild<QCheckBox*>("bmCheck3")->setChecked(true);
    grab(*window, QTest::currentDataTag());
    const report::Document document = printed(window);
    pages::grab(document, QTest::currentDataTag(), 2);
    QVERIFY(pages::texts(document).join(u' ').contains(
        QString("Tổng số danh sách: %1;").arg(listed(window).split(u' ').size())));
    QCOMPARE(pages::faults(document), QStringList());
    if (period != kCourse && command != "ql_bdiemHL")  // the last column is on the first sheet
      QVERIFY(pages::texts(document, 0).join(u' ').contains(command == "ql_nam" ? "Kết quả" : "Ghi chú"));
    for (const ui::Tool& tool : window->tools()) {
      if (tool.key == "in" || (tool.key == "inthi" && command == "ql_nam")) continue;
      window->grid().setCurrentCell(window->grid().rowCount(), 6);
      window->DoToolBar(tool.key == "luu" ? "load" : tool.key);
    }
  }
};

QTEST_MAIN(Transcripts)
#include "tst_transcripts.moc"
