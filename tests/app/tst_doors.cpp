#include <QCheckBox>
#include <QtTest>

#include "rules/attendance/conductmarks.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "sql/columntexts.h"
#include "system/clock.h"
#include "tests/support/answers.h"
#include "tests/support/choosing.h"
#include "tests/support/everystatus.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"
#include "windows/admissions/registrationlist.h"
#include "windows/admissions/selectionlist.h"
#include "windows/attendance/conduct/assessmentsheet.h"
#include "windows/records/archivewindow.h"
#include "windows/records/recordwindow.h"
#include "windows/records/studentlist.h"

namespace {

using People = QMap<QString, QString>;

const TreeChoice kHigherClass{"lo", "1010125K11", "Đại học"}, kNewGroup{"lo", "2010126K21", "TS"};
constexpr int kTerm = 3;

/// Where people are, by their names: each record with its class, whether it is archived, and what lies there.
QStringList whereabouts(const QStringList& statuses) {
  QStringList places;
  for (const QString& status : statuses) {
    QStringList records;
    for (const sql::Row row :
         db().query("select mahs, luu, (select count(*) from udeVanBang v where v.mahs = s.mahs) from "
                    "udeHoSoSV s where Hoten = ? order by ID",
                    {"SV " + status})) {
      const QString code = row.text(0).trimmed(), marks = "udediem" + code.left(kMajorCode);
      records +=
          code.left(kClassCode) + (row.flag(1) ? " lưu" : "") + (row.integer(2) > 0 ? " bằng" : "") +
          (db().value("select count(*) from " + marks + " where mahs = ?", {code}).integer() > 0 ? " điểm"
                                                                                                 : "");
    }
    places += status + ": " + records.join(", ");
  }
  return places;
}

}  // namespace

/// What can be done in several windows asks, sets aside and tells the same in each.
class Doors : public QObject {
  Q_OBJECT

  People people_;

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() {
    useSmallSchool();
    LoadOptions();
    gListChoice = {};
    people_ = oneOfEachStatus("1010001");
    for (const TreeChoice& one : {kHigherClass, kNewGroup})
      db().exec("insert into udeLop (Malop, tenLop, khoa, ketthuc) values (?, ?, 'K', 0)",
                {one.code, one.name});
  }

  void aPlaceInAClass_data() {
    QTest::addColumn<bool>("fromArchive");
    QTest::addColumn<bool>("yes");
    for (const bool fromArchive : {false, true})
      for (const bool yes : {false, true})
        QTest::addRow("%s, %s", fromArchive ? "archive" : "clipboard", yes ? "yes" : "Return")
            << fromArchive << yes;
  }
  void aPlaceInAClass() {
    QFETCH(bool, fromArchive);
    QFETCH(bool, yes);
    const QStringList moving{"buộc thôi học", "thôi học", "bảo lưu", "tốt nghiệp"};
    const QStringList before = whereabouts(moving);
    Answers answers;
    if (fromArchive) {
      udeLuuTru archive(kHigherClass);
      chooseIn(archive, "cboNam", "2024-2025");
      grid::Grid& list = archive.archived();
      list.select({list.findRow(people_[moving.first()]), 2, list.findRow(people_[moving.last()]), 3});
      archive.DoToolBar("ra");
      archive.studying().setCurrentCell(archive.studying().findRow(kHigherClass.code), "hoten");
      answers.give(yes);
      emit archive.studying().activated(archive.studying().currentRow(), 3);
    } else {
      gClipSV.clear();
      for (const QString& status : moving) gClipSV += people_[status];
      for (const bool answer : {true, true, yes}) answers.give(answer);
      udeListHosoSV(kHigherClass).DoToolBar("clipmove");
    }
    const QString told = answers.shown.join('\n');
    for (const QString& status : moving) QVERIFY2(told.contains("SV " + status), qPrintable(told));
    QVERIFY2(told.contains("hồ sơ đã lưu trữ (Tốt nghiệp): SV tốt nghiệp"), qPrintable(told));
    // The archive's own door brings them back; whom the other one leaves archived, it names.
    const QString there = kHigherClass.code + (fromArchive ? "" : " lưu") + " điểm";
    const QStringList moved{
        "buộc thôi học: " + there, "thôi học: " + there, "bảo lưu: " + there,
        QString("tốt nghiệp: %1 lưu bằng điểm, %2 điểm").arg(kMixedClass, kHigherClass.code)};
    QCOMPARE(whereabouts(moving), yes ? moved : before);
    QVERIFY(answers.shown.last().contains("SV bảo lưu"));
  }

  void aPlaceAmongApplicants_data() {
    QTest::addColumn<bool>("selection");
    QTest::addColumn<bool>("yes");
    for (const bool selection : {false, true})
      for (const bool yes : {false, true})
        QTest::addRow("%s, %s", selection ? "selection" : "registration", yes ? "yes" : "Return")
            << selection << yes;
  }
  void aPlaceAmongApplicants() {
    QFETCH(bool, selection);
    QFETCH(bool, yes);
    const QStringList students{"đang học", "thôi học", "tốt nghiệp"};
    const QStringList before = whereabouts(students);
    gClipSV = {people_["trượt"]};
    for (const QString& status : students) gClipSV += people_[status];
    Answers answers;
    for (const bool answer : {true, yes}) answers.give(answer);
    if (selection)
      udeListHoSoSV_XT(kNewGroup).DoToolBar("clipmove");
    else
      udeListHoSoSV_DK(kNewGroup).DoToolBar("clipmove");
    const QString told = answers.shown.join('\n');
    for (const QString& status : students) QVERIFY2(told.contains("SV " + status), qPrintable(told));
    QCOMPARE(whereabouts({"trượt"}), QStringList("trượt: " + kNewGroup.code));
    const QStringList moved{"đang học: " + kNewGroup.code + " điểm",
                            "thôi học: " + kNewGroup.code + " lưu điểm",
                            QString("tốt nghiệp: %1 lưu bằng điểm, %2").arg(kMixedClass, kNewGroup.code)};
    QCOMPARE(whereabouts(students), yes ? moved : before);
    // The graduate's new application is this clerk's, and of today.
    QCOMPARE(db().value("select count(*) from udeHoSoSV where mahs like ? and Hoten = N'SV tốt nghiệp' and "
                        "NGUOITAO = ? and Ngaytao >= ?",
                        {kNewGroup.code + '%', gMaHs, sys::today()})
                 .integer(),
             yes ? 1 : 0);
  }

  /// The registration list's own record window.
  void aFileNumber() {
    const QString holder = people_["trúng tuyển"], other = people_["trượt"];
    db().exec("update udeHoSoSV set sohs = 77 where mahs = ?", {holder});
    Answers answers;
    udeHoso record({"sv", other});
    record.grid().editCell(record.grid().findRow("SOHS"), "nd", "77");
    answers.expectError("Trùng số hồ sơ: 77, của SV trúng tuyển");
    record.DoToolBar("save");
    QCOMPARE(db().value("select sohs from udeHoSoSV where mahs = ?", {other}).integer(), 0);
    record.grid().editCell(record.grid().findRow("SOHS"), "nd", "78");
    record.DoToolBar("save");
    QCOMPARE(db().value("select sohs from udeHoSoSV where mahs = ?", {other}).integer(), 78);
  }

  void disciplineInALockedTerm_data() {
    QTest::addColumn<bool>("onSheet");
    QTest::newRow("assessment sheet") << true;
    QTest::newRow("record") << false;
  }
  void disciplineInALockedTerm() {
    QFETCH(bool, onSheet);
    using Of = attendance::ConductEdit::Of;
    QString student = people_["đang học"];
    db().exec("delete from udeLockRL");
    db().exec("delete from udeKyLuat");
    db().exec("insert into udeKyLuat (mahs, stt, HocKy, MaHinhThuc, xet) values (?, 1, ?, 'KL92', 1)",
              {student, kTerm});
    attendance::storeConduct("ql_rl", kMixedClass, kTerm, {{student, Of::Points, "D1", 95}},
                             {.allowed = {student}});
    const auto state = [&] {
      return db().value("select maheso from udediem10101 where mahs = ? and mahp = 'RLXL' and lan = ?",
                        {student, kTerm})
                 .text() +
             ' ' +
             sql::textsIn(
                 db().query("select MaHinhThuc from udeKyLuat where mahs = ? order by ID", {student}))
                 .join(' ');
    };
    Answers answers;
    const auto keep = [&](const std::function<void(grid::Grid&)>& edit) {
      if (onSheet) {
        RL_NhapDiemCT sheet({.code = kMixedClass, .students = {student}});
        edit(*sheet.findChild<grid::Grid*>("GridKy"));
        sheet.DoToolBar("luu");
      } else {
        udeHoso record({"sv", student});
        record.openPage("udeKyLuat");
        edit(record.grid());
        record.DoToolBar("save");
      }
    };
    const auto leave = [](grid::Grid&) {};
    const auto add = [](grid::Grid& list) {
      const int row = list.rowCount();
      list.editCells(
          {{row, "Nam", "2024"}, {row, "HocKy", "3"}, {row, "MaHinhThuc", "Cảnh cáo"}, {row, "xet", "1"}});
    };
    const auto change = [](grid::Grid& list) { list.editCell(1, "MaHinhThuc", "Cảnh cáo"); };
    const auto empty = [&](grid::Grid& list) {
      list.select({1, 2, 1, list.columnCount()});
      QTest::keyClick(&list, Qt::Key_Delete);
      answers.give(true);
    };
    const QString before = state();
    db().exec("insert into udeLockRL (Malop, ListHK) values (?, ',3,')", {kMixedClass});
    for (const std::function<void(grid::Grid&)>& edit :
         {std::function(add), std::function(change), std::function(empty)}) {
      answers.expectError("đã khóa");
      keep(edit);
      QCOMPARE(state(), before);
    }
    if (!onSheet) {
      udeHoso record({"sv", student});
      record.openPage("udeKyLuat");
      record.grid().setCurrentCell(1, 2);
      answers.give(true);
      answers.expectError("đã khóa");
      record.DoToolBar("del");
      QCOMPARE(state(), before);
    }
    db().exec("delete from udeLockRL");
    keep(change);
    QCOMPARE(state(), "RL05 KL93");

    logInAs("DAOTAO");
    student = people_["buộc thôi học"];
    keep(leave);
    const QString closed = state();
    if (!onSheet) answers.expectError(kRecordClosed);  // the sheet's list doesn't open
    keep(add);
    QCOMPARE(state(), closed);
  }
};

QTEST_MAIN(Doors)
#include "tst_doors.moc"
