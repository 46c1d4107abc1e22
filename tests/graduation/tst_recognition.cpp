#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/settings.h"
#include "rules/graduation/diplomas.h"
#include "rules/records/archivelists.h"
#include "sql/columntexts.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/grabs.h"
#include "tests/support/pages.h"
#include "tests/support/reopenedclass.h"
#include "tests/support/smallschool.h"
#include "widgets/datebox.h"
#include "widgets/style.h"
#include "windows/graduation/recognitionwindow.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/lists/menu/gridcolumns.h"
#include "windows/printing/reportpreview.h"
#include "windows/shared/marks/transcriptgrid.h"

using namespace graduation;

class Recognition : public QObject {
  Q_OBJECT
  static void read(TN_udeCongNhanTN& window, const QString& code) {
    currentChoice = [code] { return TreeChoice{"lo", code}; };
    window.DoToolBar("lop");
    window.DoToolBar("loc");
  }
  static void save(TN_udeCongNhanTN& window) {
    window.DoToolBar("luu");
    window.findChild<QPushButton*>("bmButton4")->click();
  }
  static void setMarks(const QString& student, double mark) {
    db().exec("update udediem" + student.left(5) +
                  " set diem = ?, ketqua = null where mahs = ? and mahp not like 'RL%'",
              {mark, student});
    db().exec("delete from udeKyLuat where mahs = ?", {student});
    db().exec("delete from udeMienThi where mahs = ?", {student});
  }
  /// Only its first students take general education, and have still to sit the exam.
  static QString classWhereSomeWait(int waiting) {
    SetConfig("btvh", "1");
    const QString code = reopenedClass("33");
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 7.4);
    const QString unit =
        db().value("select max(mahp) from udeHocBong where Malop = ? and lanhb > 1", {code}).text();
    db().exec("update udeHocPhan set btvh = 1 where mahp = ?", {unit});
    db().exec("update udeHoSoSV set btvh = case when mahs between ? and ? then 1 else 0 end",
              {code, code + QString("0%1").arg(waiting)});
    db().exec("delete from udediem" + code.left(5) + " where mahs like ? and mahp = ?", {code + '%', unit});
    return code;
  }
  static void archiveAll(TN_udeCongNhanTN& window) {
    window.findChild<QCheckBox*>("bmCheck2")->click();
    chooseIn(window, "cboLydo", "Tốt nghiệp");
    window.grid().select({1, 1, window.grid().rowCount(), 1});
    save(window);
  }
  static QStringList shown(grid::Grid& list) {
    QStringList students;
    for (int row = 1; row <= list.rowCount(); ++row)
      if (list.isRowVisible(row)) students += list.rowKey(row);
    return students;
  }

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    currentChoice = [] { return TreeChoice(); };
  }

  void everyRegulationAgreesWithItsTranscript_data() {
    QTest::addColumn<QString>("pair");
    QTest::addColumn<bool>("isNew");
    QTest::addColumn<QString>("layout");
    for (const bool isNew : {false, true})
      for (const auto& [pair, layout] : {std::pair("21", "CongNhanTNDHCD"),
                                         {"22", "CongNhanTNDHCD"},
                                         {"13", "CongNhannghe1"},
                                         {"31", "CongNhanTNTHCN"},
                                         {"32", isNew ? "CongNhannghe3" : "CongNhanTNVHVL"},
                                         {"33", "CongNhannghe3"},
                                         {"36", "CongNhanTNTHCN"},
                                         {"37", "CongNhanTNTHCN"},
                                         {"38", "CongNhanTNTHCN"},
                                         {"43", "CongNhannghe4"},
                                         {"53", "CongNhannghe5"}})
        QTest::addRow("%s%s", pair, isNew ? "new" : "") << pair << isNew << layout;
  }
  void everyRegulationAgreesWithItsTranscript() {
    QFETCH(QString, pair);
    QFETCH(bool, isNew);
    db().exec("update udeDonvi set Quydinhmoi = ?", {isNew});
    const QString code = reopenedClass(pair);
    setMarks(code + "01", 7.4);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    QTEST(window.grid().layoutName(), "layout");
    save(window);
    window.resize(1340, 420);
    window.show();
    grab(window, QString("recognition-") + QTest::currentDataTag());

    const QStringList students = grades::studentsOf(code);
    const QHash<QString, Diploma> diplomas = diplomasOf(students);
    QCOMPARE(diplomas.size(), students.size());
    const Diploma& first = diplomas[code + "01"];
    QCOMPARE(QStringList({QString::number(*first.DiemTN), first.xeploai, first.XeploaiE, first.namTN}),
             QStringList({"7.4", "Khá", "Good", "2025"}));
    for (const grades::StudentMarks& student : grades::loadMarks(students)) {
      const transcripts::Figures sheet =
          transcripts::figuresOf(student, {.goal = transcripts::Goal::Graduation});
      QCOMPARE(diplomas[student.code].DiemTN, sheet.graduation->mark);
      QCOMPARE(diplomas[student.code].xeploai, sheet.graduation->rank.name);
    }
  }

  void withNothingToSitTheCourseDecides_data() {
    QTest::addColumn<QString>("pair");
    for (const char* pair : {"21", "31", "32", "33", "37"}) QTest::newRow(pair) << pair;
  }
  void withNothingToSitTheCourseDecides() {
    QFETCH(QString, pair);
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass(pair), student = code + "01";
    setMarks(student, 7.4);
    db().exec("delete from udediem" + code.left(5) + " where mahs = ? and mahp = 'TN'", {student});
    db().execMany("insert into udeMienThi (mahs, mahp, Loai) values (?, ?, ?)",
                  {{student, "TN1", {}}, {student, "TN2", 0}, {student, "TN3", {}}});
    TN_udeCongNhanTN window;
    read(window, code);
    const grid::Grid& list = window.grid();
    const QString subject = "TN" + code.left(5);
    QCOMPARE(list.text(1, subject + '1') + list.text(1, subject + '2') + list.text(1, "diemThiTN"), "MM");
    QCOMPARE(list.number(1, "diemTBCTK"), 7.4);
    QCOMPARE(list.text(1, "XloaiTK"), "Khá");
  }

  /// Each major has a second subject of its own.
  void aRenamedSubjectIsItsMajorsOwn() {
    const auto caption = [](const QString& classCode, const QString& renamed = {}) {
      TN_udeCongNhanTN window;
      window.show();
      read(window, classCode);
      GridColumns chosen(window.grid(), window.metaObject()->className());
      const int row = chosen.columns().findRow("TN" + classCode.left(5) + '2');
      const QString shown = chosen.columns().text(row, "caption");
      if (!renamed.isEmpty()) chosen.columns().setText(row, "caption", renamed);
      chosen.apply();
      return shown;
    };
    const QString code = reopenedClass("31"), other = reopenedClass("33"), usual = caption(other);
    caption(code, "Tay nghề");
    QCOMPARE(caption(code), "Tay nghề");
    QCOMPARE(caption(other), usual);
  }

  void theRegisterGetsTheMarkAsItStandsBesideItsClass() {
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass("21"), first = code + "01", second = code + "02";
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    grid::Grid& list = window.grid();
    const grades::GraduationResult result = grades::graduationOf(*grades::loadMarks({first}).begin());
    QVERIFY(result.mark != std::round(*result.mark));
    QVERIFY(list.editCell(2, "diemTBCTK", "6.875"));
    save(window);
    const QHash<QString, Diploma> diplomas = diplomasOf({first, second});
    QCOMPARE(diplomas[first].DiemTN, result.mark);
    QCOMPARE(diplomas[first].xeploai, result.rank.name);
    QCOMPARE(diplomas[second].DiemTN, 6.88);
  }

  void aFailedExamFailsOnTheTranscriptAndInTheStatistics() {
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass("33"), failed = code + "01";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    db().exec(
        "update udediem" + code.left(5) + " set diem = 3 where mahs = ? and mahp = 'TN' and maheso = 'TN2'",
        {failed});
    TN_udeCongNhanTN window;
    read(window, code);
    QCOMPARE(window.grid().text(1, "XloaiTK"), "Không");
    QCOMPARE(
        transcripts::figuresOf(*grades::loadMarks({failed}).begin(), {.goal = transcripts::Goal::Graduation})
            .result,
        "Không đạt");
    QVERIFY(grades::ThongKeXepLoai(window.grid(), 1, {}, {}, "XloaiTK", false)
                .contains(QRegularExpression("Không đạt +: +1\\|")));
  }

  void aShortCourseIsNotLoweredForUnitsPassedAtOnce() {
    db().exec("update udeDonvi set Quydinhmoi = 1");
    const QString code = reopenedClass("43"), student = code + "01";
    db().exec("delete from udediem" + code.left(5) + " where mahs = ? and lan in (2, 3, 97, 99)", {student});
    setMarks(student, 8.2);
    TN_udeCongNhanTN window;
    read(window, code);
    QCOMPARE(window.grid().text(1, "ssono"), "");
    QCOMPARE(window.grid().text(1, "XloaiTK"), "Giỏi");
  }

  void filtersDecideWhoIsSavedAndArchived() {
    const QString code = reopenedClass("33"), passed = code + "01", failed = code + "02",
                  retook = code + "03";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    const QString marks = "update udediem" + code.left(5);
    db().exec(marks + " set diem = 3 where mahs = ? and mahp = 'TN' and maheso = 'TN2'", {failed});
    db().exec(marks + " set maheso = '9999' where mahs = ? and mahp = 'TN' and lan = 100", {retook});
    db().exec("insert into udeVanBang (mahs, namTN, SoQD) values (?, '2019', '7')", {passed});
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    grid::Grid& list = window.grid();
    chooseIn(window, "CboLoai", "9");
    QCOMPARE(shown(list), QStringList{failed});
    chooseIn(window, "CboLoai", "34567");
    window.findChild<QCheckBox*>("bmCheck1")->click();
    QCOMPARE(shown(list), QStringList{retook});
    window.findChild<QCheckBox*>("bmCheck1")->click();

    QVERIFY(list.editCell(1, "XloaiTK", "khá"));
    list.setCurrentCell(1, "hoten");
    window.findChild<QCheckBox*>("bmCheck2")->click();
    answers.expectError("Chọn lý do lưu trữ");
    save(window);
    chooseIn(window, "cboLydo", "LD01");
    answers.give(true);
    save(window);
    QCOMPARE(answers.shown.filter("Chắc chắn chuyển 1 sinh viên đang chọn").size(), 1);
    QCOMPARE(db().value("select count(*) from udeVanBang where left(mahs, 10) = ?", {code}).integer(),
             shown(list).size());
    const QHash<QString, Diploma> diplomas = diplomasOf({passed, failed});
    QCOMPARE(diplomas.keys(), QStringList{passed});
    const Diploma& kept = diplomas[passed];
    QCOMPARE(QStringList({kept.namTN, kept.SoQD, kept.xeploai, kept.XeploaiE}),
             QStringList({"2019", "7", "Khá", "Good"}));

    // No school year was named, and the archive's window finds the graduate all the same.
    const auto archivedIn = [&](const char* year) {
      QStringList students;
      for (const records::ArchiveClass& one : records::archivedOf(code.left(5), year))
        for (const records::ArchiveEntry& entry : one.students)
          if (one.code == code) students += entry.code;
      return students;
    };
    QCOMPARE(archivedIn("2025-2026"), QStringList{passed});
    QCOMPARE(archivedIn("2024-2025"), QStringList{});

    window.DoToolBar("anh");
    QVERIFY(list.text(1, "GioitinhE").endsWith("ale") && !list.text(1, "tenNganh").isEmpty());
    window.resize(1340, 420);
    window.show();
    grab(window, "recognition-saved");
    std::unique_ptr<QWidget> preview;
    const QScopedValueRollback showing(ShowChildForm,
                                       decltype(ShowChildForm)([&](QWidget* made) { preview.reset(made); }));
    window.DoToolBar("loc");
    window.DoToolBar("in");
    const report::Document& printed = qobject_cast<udeRptPrev*>(preview.get())->document();
    pages::grab(printed, "recognition-list");
    QVERIFY(printed.pageText(0).contains("|100.0"));
  }

  /// His mark is corrected to a fail while he is chosen to be archived, and the filter hides him.
  void nobodyElseIsArchived() {
    const QString code = reopenedClass("33"), chosen = code + "02";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    chooseIn(window, "CboLoai", "34567");
    window.findChild<QCheckBox*>("bmCheck2")->click();
    chooseIn(window, "cboLydo", "LD01");
    window.grid().setCurrentCell(window.grid().findRow(chosen), "hoten");
    db().exec(
        "update udediem" + code.left(5) + " set diem = 3 where mahs = ? and mahp = 'TN' and maheso = 'TN2'",
        {chosen});
    const auto archived = [&] {
      return sql::textsIn(
          db().query("select mahs from udeHoSoSV where luu = 1 and left(mahs, 10) = ?", {code}));
    };
    const QStringList before = archived();
    answers.expectError("Chọn một dòng");
    window.findChild<QPushButton*>("bmButton4")->click();
    QVERIFY(!shown(window.grid()).contains(chosen));
    QCOMPARE(archived(), before);

    const int other = window.grid().findRow(code + "03");
    window.grid().setCurrentCell(other, "hoten");
    answers.give(true);
    save(window);
    QVERIFY(!answers.shown.filter("sang hồ sơ lưu trữ?\n" + window.grid().text(other, "hoten")).isEmpty());
    QCOMPARE(archived(), before + QStringList{code + "03"});
  }

  void whoGraduatedKeepsHisResult() {
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass("33"), raised = code + "01", usual = code + "02",
                  without = code + "03";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    const auto registered = [&] {
      QStringList texts;
      const QHash<QString, Diploma> diplomas = diplomasOf({raised, usual, without});
      for (const QString& student : {raised, usual, without})
        texts += QString::number(diplomas[student].DiemTN.value_or(0)) + ' ' + diplomas[student].xeploai;
      return texts.join(", ");
    };
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    QVERIFY(window.grid().editCell(1, "XloaiTK", "Xuất sắc"));
    save(window);
    QCOMPARE(registered(), "8.2 Xuất sắc, 8.2 Giỏi, 8.2 Giỏi");

    for (const QString& student : {usual, without}) setMarks(student, 7.4);
    db().exec("update udeVanBang set DiemTN = null where mahs = ?", {without});
    read(window, code);
    answers.shown.clear();
    answers.give(false);
    save(window);
    QCOMPARE(registered(), "8.2 Xuất sắc, 8.2 Giỏi, 7.4 Giỏi");
    const QString question = answers.shown.value(0), told = answers.shown.value(1);
    for (const char* change : {": 8.2 Xuất sắc → 8.2 Giỏi", ": 8.2 Giỏi → 7.4 Khá", ": Giỏi → 7.4 Khá",
                               "Nếu không thay, kết quả cũ vẫn được in"})
      QVERIFY2(question.contains(change), qPrintable(question));
    QVERIFY2(told.startsWith(QString("Đã lưu %1 sinh viên").arg(window.grid().rowCount() - 2)),
             qPrintable(told));

    QVERIFY(window.grid().editCell(2, "XloaiTK", "Trung bình"));
    answers.give(true);  // about the other two
    save(window);
    QCOMPARE(registered(), "8.2 Giỏi, 7.4 Trung bình, 7.4 Khá");

    const auto refusals = [&] {
      return answers.shown.last().count("\n1 người trong số này không được công nhận");
    };
    QCOMPARE(refusals(), 0);
    QVERIFY(window.grid().editCell(2, "XloaiTK", "Không đạt"));
    save(window);
    QCOMPARE(refusals(), 1);
  }

  void whoPassesAYearLaterGraduatesThen() {
    const QString code = reopenedClass("33"), student = code + "01";
    setMarks(student, 8.2);
    db().exec(
        "insert into udeVanBang (mahs, xeploai, DiemTN, namTN, SoQD, ngayVaoSo, NgayCap) values (?, "
        "N'Không', 4, '2024', '7', '2024-07-01', '2024-07-01')",
        {student});
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    save(window);
    const Diploma line = diplomasOf({student})[student];
    QCOMPARE(QStringList({line.xeploai, line.namTN, line.SoQD}), QStringList({"Giỏi", "2025", ""}));
    QVERIFY(!line.ngayVaoSo.isValid() && !line.NgayCap.isValid());
  }

  /// Whoever isn't refused in plain words gets a diploma.
  void theCouncilDecidesInTheCataloguesWords() {
    const QString code = reopenedClass("33");
    setMarks(code + "01", 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    for (const char* typed : {"Hoãn xét", "Chưa đạt", "Yếu", "TB", ""}) {
      answers.expectError("Xuất sắc, Giỏi, Khá, Trung bình khá, Trung bình hoặc Không đạt");
      QVERIFY2(!window.grid().editCell(1, "XloaiTK", typed), typed);
    }
    QCOMPARE(window.grid().text(1, "XloaiTK"), "Giỏi");
    for (const char* typed : {"trung bình", "Không công nhận"})
      QVERIFY2(window.grid().editCell(1, "XloaiTK", typed), typed);
  }

  void aRefusalHoldsUntilTheOfficeSaysOtherwise_data() {
    QTest::addColumn<bool>("asks");
    QTest::addColumn<bool>("onPapers");
    QTest::newRow("typed") << true << true;
    QTest::newRow("failed") << false << false;
    QTest::newRow("older") << true << false;
    QTest::newRow("older, with another mark") << false << false;
  }
  /// The next round has him among the others, with marks that suffice and the average of the last one.
  void aRefusalHoldsUntilTheOfficeSaysOtherwise() {
    QFETCH(bool, asks);
    QFETCH(bool, onPapers);
    const QString how = QTest::currentDataTag(), code = reopenedClass("33"), student = code + "01",
                  marks = "udediem" + code.left(5);
    for (const QString& one : grades::studentsOf(code)) setMarks(one, 8.2);
    const QString unit =
        db().value("select max(mahp) from udeHocBong where Malop = ? and lanhb > 1", {code}).text();
    db().exec("update udeHocPhan set hpdieukien = 1 where mahp = ?", {unit});
    if (how == "failed")
      db().exec("update " + marks + " set diem = 3 where mahs = ? and mahp = ?", {student, unit});
    const auto rank = [&] { return diplomasOf({student})[student].xeploai; };
    const auto isGraduate = [&] { return grades::hasGraduated(*grades::loadMarks({student}).begin()); };
    Answers answers;
    const auto saveRound = [&](const QString& typed = {}) {
      TN_udeCongNhanTN window;
      read(window, code);
      if (!typed.isEmpty()) QVERIFY(window.grid().editCell(1, "XloaiTK", typed));
      save(window);
      if (!typed.isEmpty()) save(window);  // it is still typed then
    };
    saveRound(how == "failed" ? "" : "Không đạt");
    QVERIFY(!isRecognised(rank()) && diplomasOf({student})[student].DiemTN == 8.2);
    if (how.startsWith("older")) db().exec("update udeVanBang set nhaptay = null");
    if (how.endsWith("another mark")) db().exec("update udeVanBang set DiemTN = 4 where mahs = ?", {student});
    setMarks(student, 8.2);
    QCOMPARE(isGraduate(), !onPapers);

    setMarks(code + "02", 7.4);
    answers.shown.clear();
    answers.give(true);  // he had a better mark
    if (asks) answers.give(false);
    saveRound();
    QCOMPARE(rank(), asks ? "Không đạt" : "Giỏi");
    QCOMPARE(isGraduate(), !onPapers);
    if (!asks) return;
    QVERIFY2(answers.shown[1].contains(": 8.2 Không đạt → 8.2 Giỏi"), qPrintable(answers.shown[1]));
    answers.give(true);
    saveRound();
    QVERIFY(rank() == "Giỏi" && isGraduate());
  }

  void aWithdrawnDiplomaLendsNothingToTheNext_data() {
    QTest::addColumn<bool>("isRefused");
    QTest::addColumn<bool>("isReplaced");
    QTest::addColumn<QString>("diploma");
    QTest::newRow("he sat the exam again") << false << true << "Khá 2025|||||0|0";
    QTest::newRow("he had been failed by mistake") << false << false << "Khá 2024|45|B1|7|Lê An|1|1";
    QTest::newRow("refused, and then not") << true << true << "Khá 2025|||||0|0";
    QTest::newRow("refused by mistake") << true << false << "Khá 2024|45|B1|7|Lê An|1|1";
  }
  /// He is in the archive by then, and stays there with his day.
  void aWithdrawnDiplomaLendsNothingToTheNext() {
    QFETCH(bool, isRefused);
    QFETCH(bool, isReplaced);
    const QString code = reopenedClass("33"), student = code + "01";
    for (const QString& one : grades::studentsOf(code)) setMarks(one, 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    save(window);
    db().exec(
        "update udeVanBang set namTN = '2024', SoQD = '45', sohieu = 'B1', SoVaoSo = '7', NguoiKy1 = N'Lê "
        "An', "
        "lanCap = 1, KyNhan = 1 where mahs = ?",
        {student});
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD01', ngayluu = '2025-07-04' where mahs = ?",
              {student});

    if (!isRefused) setMarks(student, 3);
    window.DoToolBar("loc");
    answers.shown.clear();
    if (isRefused)
      QVERIFY(window.grid().editCell(window.grid().findRow(student), "XloaiTK", "Không đạt"));
    else
      answers.give(true);  // another result
    save(window);
    const QString name = window.grid().text(window.grid().findRow(student), "hoten");
    QVERIFY2(answers.shown.value(isRefused ? 0 : 1).endsWith("vẫn lưu trữ là đã tốt nghiệp: " + name),
             qPrintable(answers.shown.join('|')));
    QCOMPARE(diplomasOf({student})[student].sohieu, "B1");

    setMarks(student, 7.4);
    window.DoToolBar("loc");
    window.findChild<QCheckBox*>("bmCheck2")->click();
    chooseIn(window, "cboLydo", "LD01");
    window.grid().setCurrentCell(window.grid().findRow(student), "hoten");
    answers.shown.clear();
    answers.give(true);                 // into the archive
    if (isRefused) answers.give(true);  // recognised after all
    answers.give(isReplaced);
    save(window);
    QVERIFY2(answers.shown.value(isRefused ? 2 : 1).contains(name + ": số hiệu B1, vào sổ 7, quyết định 45"),
             qPrintable(answers.shown.join('|')));
    const Diploma line = diplomasOf({student})[student];
    QTEST(QStringList({line.xeploai + ' ' + line.namTN, line.SoQD, line.sohieu, line.SoVaoSo, line.NguoiKy1,
                       QString::number(line.lanCap), QString::number(line.KyNhan)})
              .join('|'),
          "diploma");
    QCOMPARE(db().value("select ngayluu from udeHoSoSV where mahs = ?", {student}).date(), QDate(2025, 7, 4));
  }

  void whatWasTypedForSomebodyHiddenIsStillToBeSaved() {
    const QString code = reopenedClass("33");
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    window.setAttribute(Qt::WA_DeleteOnClose, false);
    read(window, code);
    QVERIFY(window.grid().editCell(1, "diemTBCTK", "9"));
    window.grid().setRowVisible(1, false);
    answers.give(true);
    QVERIFY(!window.close());
    QVERIFY(answers.shown.last().contains(window.grid().text(1, "hoten")));
    window.grid().setRowVisible(1, true);
    answers.give(true);
    QVERIFY(window.close());
    QCOMPARE(diplomasOf({code + "01"})[code + "01"].DiemTN, 9);
  }

  // Who fails by now leaves the filtered list and isn't saved; what the user has done to the list stays.
  void marksThatAreCorrectedMeanwhileCount() {
    db().exec("update udeDonvi set Quydinhmoi = 0");
    const QString code = reopenedClass("33"), typed = code + "01", lowered = code + "02",
                  failed = code + "03", hidden = code + "04";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    window.show();
    read(window, code);
    grid::Grid& list = window.grid();
    chooseIn(window, "CboLoai", "34567");
    QVERIFY(list.editCell(list.findRow(typed), "XloaiTK", "Xuất sắc"));
    list.setRowVisible(list.findRow(hidden), false);
    window.hide();
    for (const QString& student : {typed, lowered}) setMarks(student, 7.4);
    setMarks(failed, 3);
    window.show();
    QCOMPARE(list.text(list.findRow(lowered), "XloaiTK"), "Khá");
    QVERIFY(window.hasChanges());

    setMarks(lowered, 6.4);  // and once more, while the list is in front
    save(window);
    const QHash<QString, Diploma> diplomas = diplomasOf({typed, lowered, failed, hidden});
    QCOMPARE(diplomas.size(), 2);
    QCOMPARE(diplomas[typed].xeploai, "Xuất sắc");
    QCOMPARE(diplomas[lowered].DiemTN, 6.4);
    const QString told = answers.shown.value(0);
    QVERIFY2(told.startsWith("3 dòng đã thay đổi") &&
                 told.contains(list.text(list.findRow(typed), "hoten")) && told.contains("Đã lưu"),
             qPrintable(told));
  }

  void whatIsFilteredByItsValuesIsFilteredAgain() {
    const QString code = reopenedClass("33"), lowered = code + "01";
    for (const QString& student : grades::studentsOf(code)) setMarks(student, 8.2);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    grid::Grid& list = window.grid();
    lists::filterRows(list, list.column("XloaiTK"), {list.text(1, "XloaiTK")});
    setMarks(lowered, 6.4);
    save(window);
    const QStringList saved = diplomasOf(grades::studentsOf(code)).keys();
    QVERIFY(!saved.isEmpty() && !saved.contains(lowered));
  }

  void nobodyGraduatesWhileTheClassHasAnExamBeforeIt() {
    const QString code = reopenedClass("33");
    const QString unit =
        db().value("select max(mahp) from udeHocBong where Malop = ? and lanhb > 1", {code}).text();
    db().exec("delete from udediem" + code.left(5) + " where mahs like ? and mahp = ?", {code + '%', unit});
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    QVERIFY(!window.grid().rowKey(1).isEmpty());
    QCOMPARE(window.grid().text(1, "diemTBHT") + window.grid().text(1, "XloaiTK"), "");
    for (const char* outcome : {"9", "34567"}) {
      chooseIn(window, "CboLoai", outcome);
      QCOMPARE(shown(window.grid()), QStringList());
    }
    chooseIn(window, "CboLoai", "99");
    answers.expectError("chưa có điểm thi");
    save(window);
    QVERIFY(diplomasOf(grades::studentsOf(code)).isEmpty());
  }

  void aClassThatEndedBeforeHasItsRegisterAlone_data() {
    QTest::addColumn<QString>("pair");
    QTest::addColumn<bool>("hasPlan");
    for (const char* pair : {"21", "31", "33", "37"})
      for (const bool hasPlan : {true, false})
        QTest::addRow("%s%s", pair, hasPlan ? "" : " without a plan") << pair << hasPlan;
  }
  /// Its marks stay on paper.
  void aClassThatEndedBeforeHasItsRegisterAlone() {
    QFETCH(QString, pair);
    QFETCH(bool, hasPlan);
    const QString code = reopenedClass(pair), student = code + "01";
    db().exec("delete from udediem" + code.left(5) + " where mahs like ? and mahp not like 'RL%'",
              {code + '%'});
    if (!hasPlan) db().exec("delete from udeHocBong where Malop = ?", {code});
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    grid::Grid& list = window.grid();
    QVERIFY(list.editCell(1, "diemTBCTK", "7.2") && list.editCell(1, "XloaiTK", "Khá"));
    if (hasPlan) save(window);  // before anybody has asked for the day
    window.findChild<ui::DateBox*>()->setDate({2023, 6, 30});
    answers.give(true);
    archiveAll(window);
    const QHash<QString, Diploma> diplomas = diplomasOf(grades::studentsOf(code));
    QCOMPARE(diplomas.keys(), QStringList{student});
    const Diploma& line = diplomas[student];
    QCOMPARE(QStringList({QString::number(*line.DiemTN), line.xeploai, line.namTN}),
             QStringList({"7.2", "Khá", "2023"}));
    QCOMPARE(
        sql::codesIn(db().query("select mahs from udeHoSoSV where luu = 1 and mahs like ?", {code + '%'})),
        QStringList{student});
    QVERIFY(grades::hasGraduated(*grades::loadMarks({student}).begin()));
  }

  void theOthersGraduateWithoutWhoWaits() {
    const QString code = classWhereSomeWait(1), waiting = code + "01";
    QStringList others = grades::studentsOf(code);
    others.removeOne(waiting);
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    QVERIFY(window.grid().editCell(window.grid().findRow(waiting), "XloaiTK", "Không đạt"));
    answers.give(true);
    archiveAll(window);
    QStringList graduates = diplomasOf(grades::studentsOf(code)).keys();
    graduates.sort();
    QCOMPARE(graduates, others);
    QCOMPARE(sql::codesIn(db().query("select mahs from udeHoSoSV where luu = 1 and mahs like ? order by mahs",
                                     {code + '%'})),
             others);
    QVERIFY(window.hasChanges());
    QVERIFY(answers.shown.last().contains("chưa thi xong"));
  }

  /// Most of those who are left wait, but not most of the class.
  void whoPassesLateGraduatesAfterTheOthers() {
    const QString code = classWhereSomeWait(2), late = code + "03";
    setMarks(late, 3);
    Answers answers;
    TN_udeCongNhanTN first, second;
    read(first, code);
    answers.give(true);
    archiveAll(first);
    QCOMPARE(diplomasOf({late})[late].xeploai, "Không");
    setMarks(late, 7.4);
    const QScopedValueRollback studying(gListChoice.recordKinds, {"HT"});
    read(second, code);
    QCOMPARE(second.grid().rowCount(), 3);
    save(second);
    QCOMPARE(diplomasOf({late})[late].xeploai, "Khá");
  }

  void lockedMarksAndMissingRightsWriteNothing() {
    const QString code = reopenedClass("31"), student = code + "01";
    db().exec("update udeLop set KhoaTN = 1 where Malop = ?", {code});
    db().exec("insert into udeVanBang (mahs, DiemTN, xeploai) values (?, 8, 'G')", {student});
    db().exec("delete from udeRights where menukey = 'nhapdiemTN'");
    logInAs("DAOTAO");
    Answers answers;
    TN_udeCongNhanTN window;
    read(window, code);
    grid::Grid& list = window.grid();
    QVERIFY(list.number(1, "diemTB") > 0);
    QCOMPARE(list.text(1, "TN" + code.left(5) + '2') + list.text(1, "diemTBCTK") + list.text(1, "XloaiTK"),
             "");
    QVERIFY(!list.editCell(1, "XloaiTK", "Giỏi"));
    save(window);
    QVERIFY_THROWS_EXCEPTION(Refusal, ChuyenVanBang({{student, 4, "Kém"}}));
    QCOMPARE(diplomasOf({student})[student].xeploai, "G");

    const QString otherFaculty = reopenedClass("43") + "01";
    for (const char* account : {"HIEUTRUONG", "GIAOVU1"}) {
      logInAs(account);
      QVERIFY_THROWS_EXCEPTION(Refusal, ChuyenVanBang({{otherFaculty, 7, "Khá"}}));
    }
  }
};

QTEST_MAIN(Recognition)
#include "tst_recognition.moc"
