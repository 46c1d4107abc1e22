#include <QtTest>

#include "grid/grid.h"
#include "rules/common/database.h"
#include "rules/common/lookups/markstates.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/session.h"
#include "rules/grades/book/markbook.h"
#include "rules/grades/entry/markentry.h"
#include "rules/grades/entry/marklocks.h"
#include "rules/grades/register/absences.h"
#include "rules/grades/register/retakes.h"
#include "rules/grades/register/studyregister.h"
#include "rules/grades/results/results.h"
#include "rules/grades/results/storedresults.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/studystatus.h"
#include "tests/support/smallschool.h"
#include "windows/shared/marks/transcriptgrid.h"

using namespace grades;

/// What the rules write and read beside the marks themselves.
class TestMarkRecords : public QObject {
  Q_OBJECT
  QStringList students_;
  QString unit_;

  QStringList rows(const QString& sql, const sql::Params& values) {
    QStringList texts;
    for (const sql::Row row : db().query(sql, values)) {
      QStringList cells;
      for (int column = 0; column < db().query(sql, values).columnCount(); ++column)
        cells += row.text(column);
      texts += cells.join(' ');
    }
    return texts;
  }
  QStringList marks(const QString& student) {
    return rows(
        "select mahp, maheso, diem, lan from udediem10101 where mahs = ? order by mahp, maheso, lan, diem",
        {student});
  }

 private slots:
  void init() {
    useSmallSchool();
    students_ = studentsOf("1010123").first(3);
    unit_ = db().value("select mahp from udeHocBong where malop = ? and lanhb = 1 order by mahp",
                       {students_[0].left(10)})
                .text();
    db().exec("delete from udeMienThi");
  }

  void stateChangesKeepTheRest() {
    const QString student = students_[0];
    const auto change = [&](const std::function<void(RegisterEntry&)>& how) {
      saveRegister({{student, unit_, how}});
      return StudyRegister({student}).entry(student, unit_);
    };
    const auto result = [&] { return GetKetQuaMon({student}, unit_).value(student); };
    const Registration fee{2, 50000, QDate(2025, 11, 3), QDate(2025, 11, 28)};
    db().exec("update udediem10101 set ketqua = N'Đạt' where mahs = ? and lan = 100", {student});
    change([&](RegisterEntry& entry) { entry.retake = fee; });
    QCOMPARE(change([](RegisterEntry& entry) { entry.state = Process::Banned; }).retake, fee);
    QCOMPARE(result(), "Đạt");
    change([](RegisterEntry& entry) { entry.state = Process::Exempt; });
    QCOMPARE(result(), "Miễn");
    QCOMPARE(change([](RegisterEntry& entry) { entry.state = Process::Normal; }).retake, fee);
    QCOMPARE(result(), "");

    // Absences that an older release left in the retake row outlive it.
    db().exec("delete from udeMienThi where Loai is null");
    db().exec("update udeMienThi set vangTH = 4");
    QCOMPARE(change([](RegisterEntry& entry) { entry.retake.reset(); }).absences.practice(), 4);

    logInAs("GIAOVU2");
    QVERIFY_THROWS_EXCEPTION(Refusal, change([](RegisterEntry& entry) { entry.note = "x"; }));
  }

  void graduationExemptionIsARowWithoutKind() {
    const QString student = students_[0];
    DangKyThiLai({student}, "TN1", Repetition::Retake);
    saveRegister({{student, "TN1", [](RegisterEntry& entry) { entry.state = Process::Exempt; }},
                  {student, "TN2", [](RegisterEntry& entry) { entry.note = "no exemption"; }}});
    const char* const entries = "select mahp, isnull(Loai, -1) from udeMienThi order by 2";
    QCOMPARE(rows(entries, {}), (QStringList{"TN1 -1", "TN1 4"}));
    saveRegister({{student, "TN1", [](RegisterEntry& entry) { entry.state = Process::Normal; }}});
    QCOMPARE(rows(entries, {}), QStringList("TN1 4"));
  }

  void setAsideAndBroughtBack() {
    const QStringList before = marks(students_[0]);
    DangKyThiLai(students_, unit_, Repetition::Restudy, 2);
    const MarkBook book = loadMarks(students_);
    const StudentMarks& student = book.students()[0];
    QVERIFY(GetDiemMon(student, unit_, MarkKind::Final).value);  // until he has a new one
    QCOMPARE(GetLoaiMienThi(student, unit_), Process::Normal);
    QVERIFY(studiesAgain(student, unit_));
    ChuyenDiemLan1(students_, unit_);  // a second time changes nothing

    // Who has new marks keeps them; the others get theirs back.
    db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 7, 1)",
              {students_[1], unit_});
    const QString refused = KhoiPhucDiemLan1(students_, unit_);
    const QString name = db().value("select HoTen from udeHosoSV where mahs = ?", {students_[1]}).text();
    QCOMPARE(refused, "Học viên: " + name + "\nKhông chuyển được điểm lần 1 sang điểm thực tế");
    QCOMPARE(marks(students_[0]), before);
    QVERIFY(!loadMarks(students_).students()[1].marks(unit_, true).empty());
  }

  void theLastFinishedStudyCounts() {
    const QString student = students_[0];
    for (const double mark : {2, 3, 4}) {
      db().exec("delete from udediem10101 where mahs = ? and mahp = ?", {student, unit_});
      db().exec("insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD10', ?, 100)",
                {student, unit_, mark});
      DangKyThiLai({student}, unit_, Repetition::Restudy);
      QCOMPARE(GetDiemMon(loadMarks({student}).students()[0], unit_, MarkKind::Final).value, mark);
    }
  }

  void registeredOnce() {
    const QString student = students_[0];
    db().exec("delete from udeMienThi where mahs = ?", {student});
    DangKyThiLai({student}, unit_, Repetition::Retake);
    DangKyThiLai({student}, unit_, Repetition::Retake, 2);
    const char* const entries = "select Loai, solan, LePhi from udeMienThi where mahs = ? and mahp = ?";
    QCOMPARE(rows(entries, {student, unit_}), QStringList("4 2 0"));
    db().exec("update udeMienThi set Loai = 0, LePhi = 50 where mahs = ?", {student});
    DangKyThiLai({student}, unit_, Repetition::Retake);  // beside another kind it gets a row of its own
    QCOMPARE(rows(entries, {student, unit_}).size(), 2);
  }

  void computedZeros() {
    db().exec("insert into udeCongThuc (mact, MaDiem, CongThuc) values ('KC09', 'KD02', '[KD91]')");
    const char* const insert =
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD02', 0, 2)";
    for (const QString& student : std::as_const(students_)) db().exec(insert, {student, unit_});
    QCOMPARE(XoaDiemThiLai0(students_[0], unit_), "Xóa: 1 dòng điểm thi lần 2, lần 3 = 0");
    QCOMPARE(XoaDiemThiLai0({}, unit_), "Xóa: 2 dòng điểm thi lần 2, lần 3 = 0");
  }

  void absences() {
    const QDate day(2025, 10, 6);
    for (const int periods : {2, 3, 0})
      db().exec("insert into udeDiemdanh (mahs, mahp, ngay, Loai, SoTietVang) values (?, ?, ?, 'KLT', ?)",
                {students_[0], unit_, day, periods});
    DangKyThiLai({students_[0]}, unit_, Repetition::Retake);
    QCOMPARE(CapNhatTietVang(students_, unit_).value(students_[0]).theoryUnexcused, 5);
    QCOMPARE(rows("select isnull(Loai, -1), vangLTK from udeMienThi where mahp = ? and mahs = ? order by 1",
                  {unit_, students_[0]}),
             (QStringList{"-1 5", "4 0"}));
    QCOMPARE(DemTietVangTheoNgay(unit_, students_[0].left(10)).value(day), 1);
  }

  void locks() {
    const QString one = students_[0].left(10);
    const MarkLock lock{one, unit_, "KD01", "1010001", Study::First, true};
    GetMaDiemLopHP("2025211", {lock, {one, unit_, "KD02", "", Study::Again, true}}, "GIAOVU1");
    const auto closed = [&](const char* component, const char* teacher, Study study) {
      return ClosedColumns({one}).IsDiemLocked(one, unit_, component, teacher, study);
    };
    QVERIFY(closed("KD01", "1010002", Study::First));  // locks are not teacher by teacher
    QVERIFY(!closed("KD01", "", Study::Again));
    MarkLock open = lock;
    open.locked = false;
    GetMaDiemLopHP("2025211", {open}, "GIAOVU1");
    QVERIFY(!closed("KD01", "", Study::First));
    QCOMPARE(db().value("select count(*) from udeDiemLock where idcode = '2025211' and Malop = ?", {one})
                 .integer(),
             2);
  }

  void disciplineAndReasons() {
    SaveKyLuat(1, {{students_[0], "KL93", 2025, "Đi muộn", true}, {students_[1], "KL92", 0, {}, false}});
    SaveKyLuat(1, {{students_[0], "KL92", 0, {}, true}, {students_[1], {}, 0, {}, false}});
    QCOMPARE(rows("select MaHinhThuc, Nam, noidungkl, xet from udeKyLuat where HocKy = 1 and mahs in (?, ?)",
                  {students_[0], students_[1]}),
             QStringList("KL92 2025 Đi muộn 1"));
    SaveLyDoRenLuyen(1, "KT", {{students_[0], "Giúp bạn"}});
    SaveLyDoRenLuyen(1, "KT", {{students_[0], "Hiến máu"}});
    QCOMPARE(GetLyDoRenLuyen(students_, 1, "KT"), (QHash<QString, QString>{{students_[0], "Hiến máu"}}));
  }

  void awards() {
    for (const auto& [kind, number, title] :
         {std::tuple("HK", 1, "Khá"), std::tuple("NH", 1, "Giỏi"), std::tuple("NH", 2, "")})
      db().exec("insert into udeKetQua (mahs, Loai, HocKy, khenthuong) values (?, ?, ?, ?)",
                {students_[0], kind, number, title});
    QCOMPARE(GetKhenThuong(students_)[students_[0]], "Khá (HK: 1); Giỏi (Năm: 1)");
    QCOMPARE(GetKhenThuong(students_, 2)[students_[0]], "Không");
    db().exec("delete from udeKhenthuong");
    db().exec("insert into udeKhenthuong (mahs, Nam) values (?, 2025)", {students_[0]});
    QVERIFY(CoKhenThuongNam(students_, 2).contains(students_[0]));  // cohort 2023: 2024 and 2025
    QVERIFY(CoKhenThuongNam(students_, 1).isEmpty());
  }

  void resultsOfTranscript() {
    grid::Grid list;
    list.setColumns(std::array<grid::Column, 4>{
        {{"mahs", "Mã", 90}, {"DTB", "TBCHT", 60}, {"xeploai", "Xếp loại", 60}, {"ketqua", "Kết quả", 60}}});
    list.setRowCount(2);
    const int row = list.addRow(students_[0]);
    list.setText(row, "DTB", "7.5");
    list.setCell(row, "xeploai", "Khá", "HA03");
    list.setNumber(row, "xeploai", 5);
    QList<TranscriptResult> results = shownResults(list, ResultKind::Year);
    for (int time = 0; time < 2; ++time)
      FillXepLoaiColumns(results, ResultKind::Year, 2, StoredResults(students_));
    QCOMPARE(rows("select Loai, HocKy, DiemTB, xeploai, xepLoaiso, isnull(Ghichu, '-') from udeKetQua where "
                  "mahs = ? and "
                  "Loai = 'NH' and HocKy = 2",
                  {students_[0]}),
             QStringList("NH 2 7.5 Khá 5 -"));
    const StoredResults stored(students_);
    QCOMPARE(stored.value(students_[0], ResultKind::Year, 2).average, 7.5);
    QCOMPARE(stored.value(students_[0], ResultKind::Year, 2).classificationCode, 5);
    QVERIFY(!stored.find(students_[0], ResultKind::Year, 7));
  }

  void substitutes() {
    db().exec("update udeNganh_hocPhan set tuChon = '7770001, 7770002' where manganh = '10101' and mahp = ?",
              {unit_});
    QCOMPARE(LoadHocPhanTuChon("10101").value(unit_), (QStringList{unit_, "7770001", "7770002"}));
    QVERIFY(LoadHocPhanTuChon("10102").isEmpty());
  }

  void componentsAndTerm() {
    const QString one = students_[0].left(10);
    const QStringList components = GetCongThucDiem(one, {unit_}).value(unit_);
    QCOMPARE(components,
             (QStringList{"KD98", "KD01", "KD99", "KD02", "KD97", "KD10", "HS1KDZZ0", "HS2KD~~0"}));
    QCOMPARE(GetHocKyHocPhan(unit_, one), 1);
    QCOMPARE(GetHocKyHocPhan("9999999", one), 0);
  }

  void lockedGraduationMarks() {
    const QString one = students_[0].left(10);
    logInAs("GIAOVU1");
    db().exec("delete from udeRights where menukey = 'nhapdiemTN'");
    QVERIFY(CoQuyenNhapDiemTN(gMaHs, one));
    db().exec("update udeLop set KhoaTN = 1 where malop = ?", {one});
    QVERIFY(!CoQuyenNhapDiemTN(gMaHs, one));
    db().exec("insert into udeRights (mahs, menukey, quyen) values (?, 'nhapdiemTN', 1)", {gMaHs});
    QVERIFY(CoQuyenNhapDiemTN(gMaHs, one));
  }

  void marksFollowTheStudent() {
    const QString target = db().value(
                                   "select malop from udeLop where left(malop, 5) <> '10101' and left(malop, "
                                   "1) = '1' order by malop")
                               .text();
    const QString moved = target + "99";
    GetDiemRowId({{students_[0], moved}});
    GetMaHeSo(moved, students_[0]);
    GetMaHeSo(moved, students_[0]);
    const QString table = db().table("udediem" + target.left(5));
    QCOMPARE(rows("select mahp, maheso, diem, lan from " + table +
                      " where mahs = ? order by mahp, maheso, lan, diem",
                  {moved}),
             marks(students_[0]));
    QCOMPARE(db().value("select count(*) from " + table + " where mahs = ? and mahp = ?", {target, unit_})
                 .integer(),
             2);
  }
};

QTEST_MAIN(TestMarkRecords)
#include "tst_markrecords.moc"
