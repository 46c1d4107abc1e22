#include <QTemporaryDir>
#include <QtTest>

#include "rules/attendance/roll.h"
#include "rules/common/lookups/terms.h"
#include "rules/exams/admission.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/entry/recompute.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/standing/averages.h"
#include "rules/marksheet/restudies.h"
#include "rules/printcentre/itemoptions.h"
#include "rules/records/students.h"
#include "rules/statistics/classifications.h"
#include "system/clock.h"
#include "system/machine.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/pages.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "tests/transcripts/driving.h"
#include "widgets/style.h"
#include "windows/marksheet/marksheet.h"
#include "windows/printcentre/printcentre.h"
#include "windows/printcentre/printswitch.h"
#include "windows/printing/reportpreview.h"
#include "windows/records/recordwindow.h"

namespace {

struct Sheet : udeDiemNhap_QD22 {
  Sheet(const QString& classCode, const QString& unit)
      : udeDiemNhap_QD22({.code = classCode, .name = classCode, .courseUnit = unit}) {
    setAttribute(Qt::WA_DeleteOnClose, false);
  }
};

QString textsOf(const grid::Grid& list) {
  QStringList texts;
  for (int row = 1; row <= list.rowCount(); ++row)
    for (int column = 1; column <= list.columnCount(); ++column) texts += list.shownText(row, column);
  return texts.join(u'|');
}

/// A student's rows as they are stored, but for their numbers.
QStringList storedRows(const QString& classCode) {
  QStringList rows;
  for (const sql::Row row :
       db().query("select mahs, mahp, maheso, lan, diem, ketqua, viewWeb from udediem" + classCode.left(5) +
                      " where mahs like ? order by mahs, mahp, lan, maheso",
                  {classCode + '%'})) {
    QStringList cells;
    for (int column = 0; column < 7; ++column) cells += row.text(column);
    rows += cells.join(u'|');
  }
  return rows;
}

}  // namespace

/// Marks as clerks type them, where the sample school has them from its generator.
class BeforeExam : public QObject {
  Q_OBJECT
  QTemporaryDir folder_;
  QString printed_;

  QString print(const printcentre::Item& item, const Taught& taught, int term) {
    Answers answers;
    const bool ofClass = item.kinds & printcentre::OneClass;
    udeListReport window(ofClass ? TreeChoice{.kind = udeListReport::kClassToPrint, .code = taught.classCode}
                                 : TreeChoice{.students = taught.students});
    window.catalogue().setCurrentCell(window.catalogue().findRow(item.key), "rpt");
    chooseIn(window, printcentre::kUnitBox, taught.unit);
    if (window.findChild<QWidget*>(printcentre::offered::kPeriod))
      chooseIn(window, printcentre::offered::kPeriod, QString("= %1").arg(term));
    if (ofClass && QStringList{"dsthi", "dsthi2", "dsthiTH", "diemth"}.contains(item.key))
      answers.give("1-99");
    printed_.clear();
    press(window, "Xem trang &in");
    return printed_;
  }

  /// Everything that windows, statistics and papers tell of a class that is taking the unit.
  QMap<QString, QString> toldOf(const Taught& taught) {
    QMap<QString, QString> told;
    const int term = int(db().value("select lanhb from udeHocBong where Malop = ? and mahp = ?",
                                    {taught.classCode, taught.unit})
                             .integer());
    const QString periods[] = {QString("Học kỳ %1").arg(term), "Toàn khóa học"};
    for (const QString& period : periods)
      for (const auto& [command, tool] : {std::pair("ql_bdiem", "load"),
                                          {"ql_bdiem", "dsno"},
                                          {"ql_bdiemHL", "load"},
                                          {"ql_chitiet", "open"},
                                          {"ql_chitietmax", "open"}})
        told[QString(command) + ' ' + tool + ' ' + period] =
            textsOf(readWindow(command, taught.classCode, period, tool)->grid());
    udeHoso record({"sv", taught.students[0]});
    record.openPage("diem");
    told["record"] = textsOf(record.grid());
    QStringList counts;
    for (const statistics::TableRow& row :
         statistics::ThongKeHocPhan({statistics::Stretch::Kind::Term, term}, {}, taught.classCode).rows)
      for (const auto& [column, count] : row.counts.asKeyValueRange())
        counts += row.texts["Lop"] + ' ' + column + '=' + QString::number(count);
    counts.sort();
    told["statistics"] = counts.join(u'|');
    for (const printcentre::ItemGroup& group : printcentre::BuildPrintMenu())
      for (const printcentre::Item& item : group.items)
        // Some are for other classes and for graduates, one for candidates only.
        if (item.kinds & (printcentre::OneClass | printcentre::StudentList) &&
            !QString(item.key).startsWith("dsToanKhoaM") && !QString(item.key).startsWith("CNTN") &&
            !QStringList{"theduthi", "linkNhapdiem", "CNSongNgu"}.contains(item.key))
          told[item.key] = print(item, taught, term);
    return told;
  }

 private slots:
  void initTestCase() {
    sys::setAppFolder(folder_.path());
    ui::applyStyle();
    ShowChildForm = [this](QWidget* window) {
      if (auto* preview = qobject_cast<udeRptPrev*>(window))
        printed_ = pages::texts(preview->document()).join(u'|');
      delete window;
    };
  }
  void init() { useSmallSchool(); }

  /// He came from an older class.
  void whoHasPassedBeforeHisClassIsNamed() {
    const Taught taught;
    const auto examine = [&](const QStringList& students) {
      QList<grades::MarkEdit> marks;
      for (const QString& student : students) marks += {{student, "KD98", 7}, {student, "KD01", 7}};
      grades::storeMarks({grades::kMarkSheetCommand, taught.unit, taught.classCode}, marks);
    };
    const auto told = [&](const QStringList& listed = {}) {
      return exams::Admission(0, taught.unit, listed.isEmpty() ? taught.students : listed, "KD01")
          .remarks()
          .value(taught.students[0]);
    };
    QCOMPARE(told(), "");
    examine({taught.students[0]});
    QVERIFY2(told().contains("dù đã đạt"), qPrintable(told()));
    // It may also take the place of another one, whose exam is behind them.
    const QString other = grades::loadMarks(taught.students).students()[0].rules->plan[0].course.code;
    QVERIFY(other != taught.unit);
    db().exec("update udeNganh_hocPhan set tuChon = ? where manganh = '10101' and mahp = ?",
              {taught.unit, other});
    db().exec("delete from udediem10101 where mahp = ?", {other});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select mahs, ?, 'KD01', 7, 1 from "
        "udeHoSoSV where mahs like ?",
        {other, taught.classCode + '%'});
    QVERIFY(told().contains("dù đã đạt"));
    const QStringList group = taught.students.first(3);  // has its exam before the rest
    examine(group);
    QCOMPARE(told(group), "");
    QVERIFY(told().contains("dù đã đạt"));
    examine(taught.students);
    QCOMPARE(told(), "");

    const QStringList others = grades::studentsOf("1010124A21").first(5), both = taught.students + others;
    for (const QString& other : others)
      db().exec("delete from udediem10101 where mahs = ? and mahp = ?", {other, taught.unit});
    QVERIFY(told(both).contains("dù đã đạt"));
    for (const QString& student : both)  // they have one exam
      db().exec("insert into udeLopHocPhanCT (malopHP, mahs) values (?, ?)", {taught.unit + "2501", student});
    QCOMPARE(told(both), "");
  }

  /// Graduates of this school fill half of a bridging class, and bring its units from there.
  void marksThatWereBroughtTellNothingOfAnExam_data() {
    QTest::addColumn<bool>("applied");
    QTest::newRow("with their marks") << false;
    QTest::newRow("as applicants, and somebody types what they had") << true;
  }
  void marksThatWereBroughtTellNothingOfAnExam() {
    QFETCH(bool, applied);
    const QString before = "1010322A37", bridging = "1010225Z25";
    db().exec("insert into udeLop (Malop, tenLop, NgayBD) values (?, 'LT', '2025-09-05')", {bridging});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {bridging, before});
    const QString unit = one("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {bridging});
    QStringList graduates = graduatesAmong(grades::studentsOf(before)).values();
    if (applied) graduates = ChangeMaHsAll(graduates, "2010226A23").newCodes.values();
    graduates = ChangeMaHsAll(graduates, bridging).newCodes.values();
    graduates.sort();
    QVERIFY(graduates.size() > 4);
    const auto enter = [&](const QString& student) {
      grades::storeMarks({grades::kMarkSheetCommand, unit, bridging}, {{student, "KD10", 7}});
    };
    if (applied) std::ranges::for_each(graduates, enter);
    QStringList others;
    for (const QString& graduate : std::as_const(graduates)) {
      others += graduate.chopped(2) + '9' + graduate.right(1);
      db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'N')", {others.last()});
    }

    const auto waits = [&] { return grades::awaitingExam(others, unit).size() == others.size(); };
    QVERIFY(waits());
    const QString passed = graduates.last();
    const QStringList everybody = graduates + others;
    const attendance::Excused excused = attendance::needNotAttend(everybody, unit);
    QVERIFY(excused.contains(passed) && !excused.contains(others[0]));
    QVERIFY(exams::Admission(0, unit, everybody, "KD01").remarks().value(passed).contains("dù đã đạt"));
    const QString repeater = others.last();
    marksheet::DangKyHocLai({grades::kMarkSheetCommand, unit, bridging}, {repeater});
    grades::DangKyThiLai({repeater}, unit, grades::Repetition::Retake);
    grades::saveRegister({{repeater, unit, [](grades::RegisterEntry& entry) {
                             entry.restudy.emplace();
                             entry.state = grades::Process::Banned;
                           }}});
    QVERIFY(grades::bannedFrom(unit, {repeater}).contains(repeater));

    sys::setToday(QDate(2026, 3, 1));  // the term is over
    QVERIFY(!waits());
    sys::setToday(kSmallSchoolDay);
    std::for_each(others.begin() + 1, others.end(), enter);  // teachers may type nothing else
    QVERIFY(grades::awaitingExam(others, unit).isEmpty());
  }

  /// It had the unit two terms before the class with which it was joined.
  void norDoThoseOfAParallelClassThatIsNoMore() {
    const QString before = "1010124A21", joined = "1010124B21";
    db().exec("insert into udeLop (Malop, tenLop, NgayBD) values (?, 'N', '2024-09-05')", {joined});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {joined, before});
    const QString unit = one("select min(mahp) from udeHocBong where Malop = ? and lanhb = 1", {joined});
    db().exec("update udeHocBong set lanhb = 3 where Malop = ? and mahp = ?", {joined, unit});
    QStringList others;
    for (const char* number : {"91", "92", "93"}) {
      others += joined + number;
      db().exec("insert into udeHoSoSV (mahs, Hoten) values (?, 'N')", {others.last()});
    }
    db().exec("update udeHoSoSV set luu = 0 where mahs like ?", {before + '%'});
    QVERIFY(ChangeMaHsAll(grades::studentsOf(before), joined).moved > others.size());
    QCOMPARE(grades::awaitingExam(others, unit).size(), others.size());
  }

  /// Earlier versions stored what the formula makes of the tests alone. Nothing tells a row of theirs from
  /// none.
  void testsTellNoResult() {
    const Taught taught;
    const QString table = "udediem" + taught.classCode.left(5),
                  results = table + " where mahs like ? and mahp = ? and lan in (99, 100)";
    Sheet sheet(taught.classCode, taught.unit);
    for (int row = 1; row <= taught.students.size(); ++row)
      sheet.grid().editCells({{row, "KDZZ0", "9.5"}, {row, "KD~~0", "9.5"}});
    QCOMPARE(count(results, {taught.classCode + '%', taught.unit}), 0);

    const QMap<QString, QString> told = toldOf(taught);
    QVERIFY(told.size() > 70);
    for (const QString& student : taught.students)
      for (const auto& [column, lan] : {std::pair("KD99", 99), {"KD10", 100}})
        db().exec("insert into " + table +
                      " (mahs, mahp, maheso, lan, diem, ketqua, viewWeb) values (?, ?, ?, ?, 3.8, ?, 1)",
                  {student, taught.unit, column, lan, lan == 100 ? "Chưa thi lần 1" : ""});
    const QMap<QString, QString> again = toldOf(taught);
    QStringList different;
    for (const auto& [place, texts] : told.asKeyValueRange())
      if (again[place] != texts) different += place;
    QCOMPARE(different, QStringList());

    int changed = 0;
    grades::TinhLaiDiemLop(taught.students, {taught.unit}, false, &changed);
    QCOMPARE(changed, 2 * int(taught.students.size()));
    QCOMPARE(count(results, {taught.classCode + '%', taught.unit}), 0);
  }

  void nobodyOwesAnExamToCome() {
    const Taught taught;
    const QString student = taught.students[0],
                  term = "Học kỳ " + one("select lanhb from udeHocBong where Malop = ? and mahp = ?",
                                         {taught.classCode, taught.unit});
    db().exec("delete from udeMienThi");
    Sheet sheet(taught.classCode, taught.unit);
    for (int row = 1; row <= taught.students.size(); ++row) sheet.grid().editCell(row, "KD98", "8");
    for (const char* command : {"ql_bdiem", "ql_bdiemHL"}) {
      const Window transcript = readWindow(command, taught.classCode, term);
      QCOMPARE(cells(transcript, student, "sono"), "");
      transcript->DoToolBar("thilai");
      QCOMPARE(listed(transcript), "");
    }
    QCOMPARE(cells(readWindow("ql_bdiem", taught.classCode, term, "dsno"), student, "dvht no HPno"), "0|0|");
    const Window best = readWindow("ql_chitietmax", taught.classCode, term, "open");
    QCOMPARE(best->grid().text(best->grid().findRow(student), 8), "");

    // Until most have sat it, only who did and failed goes to the next exam.
    Answers answers;
    const auto registered = [&] {
      answers.give(true);
      sheet.DoToolBar("kxthilai");
      return one("select count(*) from udeMienThi where mahp = ? and Loai = 4", {taught.unit});
    };
    sheet.grid().editCell(1, "KD01", "2");
    QCOMPARE(registered(), "1");
    for (int row = 2; row < taught.students.size(); ++row) sheet.grid().editCell(row, "KD01", "9");
    QCOMPARE(registered(), "2");
  }

  /// Theory on one day, and practice on another.
  void halfAnExamIsNone() {
    db().execMany("insert into udeTieuthuc (ma, ten, trongso) values (?, ?, ?)",
                  {{"KD11", "Lý thuyết", 0.1}, {"KD12", "Thực hành", 0.2}});
    db().execMany("insert into udeCongThuc (mact, MaDiem, fMat) values ('KC01', ?, '0.0')",
                  {{"KD11"}, {"KD12"}});
    db().exec(
        "update udeCongThuc set CongThuc = '([KD11]+[KD12])/2' where mact = 'KC01' and MaDiem = 'KD01'");
    const Taught taught;
    Answers answers;
    Sheet sheet(taught.classCode, taught.unit);
    const int all = int(taught.students.size());
    const auto registered = [&] {
      answers.give(true);
      sheet.DoToolBar("kxthilai");
      return count("udeMienThi where mahp = ? and Loai = 4", {taught.unit});
    };
    const QString results =
        "udediem" + taught.classCode.left(5) + " where mahs like ? and mahp = ? and lan in ";
    for (int row = 1; row <= all; ++row) sheet.grid().editCells({{row, "KD98", "6"}, {row, "KD11", "6"}});
    QCOMPARE(count(results + "(1, 99, 100)", {taught.classCode + '%', taught.unit}), 0);
    QCOMPARE(registered(), 0);
    for (int row = 1; row < all; ++row) sheet.grid().editCell(row, "KD12", "8");
    QCOMPARE(count(results + "(100)", {taught.classCode + '%', taught.unit}), all - 1);
    QCOMPARE(registered(), 1);  // who missed the practice
    sheet.grid().editCell(all, "KD12", "8");
    QCOMPARE(count(results + "(100)", {taught.classCode + '%', taught.unit}), all);
  }

  /// Their formulas have a column for the exam as well, since the editor asks for one.
  void testsAloneMakeAResult_data() {
    QTest::addColumn<QString>("firstAverage");
    QTest::newRow("both averages") << "[KD98]";
    QTest::newRow("the final mark only") << "[KD98]*0.4+[KD01]*0.6";
  }
  void testsAloneMakeAResult() {
    QFETCH(QString, firstAverage);
    for (const auto& [column, formula] : {std::pair("KD10", QString("[KD98]")), {"KD99", firstAverage}})
      db().exec("update udeCongThuc set CongThuc = ? where mact = 'KC01' and MaDiem = ?", {formula, column});
    const Taught taught;
    Sheet sheet(taught.classCode, taught.unit);
    sheet.grid().editCell(1, "KD98", "4.5");
    for (int row = 2; row <= taught.students.size(); ++row) sheet.grid().editCell(row, "KDZZ0", "8");
    QCOMPARE(sheet.grid().text(1, "KD10") + sheet.grid().text(1, "kq"), "4.5Thi lại");
    QCOMPARE(sheet.grid().text(2, "KD10") + sheet.grid().text(2, "kq"), "8.0");

    const grades::MarkBook book = grades::loadMarks(taught.students);
    const auto failures = [&](int student, grades::MarkKind kind) {
      return grades::TinhDiemTBKeHoach(book.students()[size_t(student)], grades::Period::all(), kind).failed;
    };
    QVERIFY(!book.students()[0].rules->open.contains(taught.unit));
    const QString failed = book.students()[0].major().courses[taught.unit].label();
    for (const auto kind :
         {grades::MarkKind::FirstSitting, grades::MarkKind::FirstAverage, grades::MarkKind::Final}) {
      QVERIFY(failures(0, kind).join(u'|').contains(failed));
      QVERIFY(!failures(1, kind).join(u'|').contains(failed));
    }
  }

  void typingWhatStandsThereChangesNothing() {
    const QString classCode = Taught().classCode;
    useSmallSchool();
    const QStringList before = storedRows(classCode);
    QVERIFY(before.size() > 100);
    int typed = 0;
    for (const sql::Row row : db().query(
             "select mahp from udeHocBong where Malop = ? and lanhb > 0 order by lanhb", {classCode})) {
      Answers answers;
      Sheet sheet(classCode, row.text(0).trimmed());
      grid::Grid& list = sheet.grid();
      for (int line = 1; line <= list.rowCount(); ++line)
        for (int column = 1; column <= list.columnCount(); ++column)
          if (const QString key = list.columnAt(column).key, text = list.text(line, column);
              key.startsWith("KD") && !text.isEmpty() && !list.isCellLocked(line, column))
            typed += list.editCell(line, key, text);
      QCOMPARE(answers.shown, QStringList());
    }
    QVERIFY(typed > 100);
    QCOMPARE(storedRows(classCode), before);
  }
};

QTEST_MAIN(BeforeExam)
#include "tst_beforeexam.moc"
