#include <QClipboard>
#include <QtTest>
#include <numeric>

#include "rules/catalog/classes.h"
#include "rules/catalog/courseunits.h"
#include "rules/catalog/curriculum.h"
#include "rules/catalog/dictionary.h"
#include "rules/catalog/majors.h"
#include "rules/catalog/rooms.h"
#include "rules/catalog/unitlist.h"
#include "rules/catalog/units.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/grades/formulas/formularecords.h"
#include "sql/columntexts.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/rowfinding.h"
#include "tests/support/smallschool.h"
#include "windows/catalog/categorylist.h"
#include "windows/catalog/courseunitlist.h"
#include "windows/catalog/curriculumeditor.h"
#include "windows/catalog/majorlist.h"
#include "windows/catalog/organisationlist.h"
#include "windows/catalog/teacherunits.h"
#include "windows/shared/pickers/classpicker.h"
#include "windows/shared/pickers/courseunitpicker.h"

namespace {

/// Types texts into a new last row.
int addRow(grid::Grid& grid, const QList<std::pair<const char*, QString>>& cells) {
  const int row = grid.addRow();
  for (const auto& [column, text] : cells)
    if (!grid.editCell(row, column, text)) qWarning() << "refused" << column << text;
  return row;
}

}  // namespace

class Catalogues : public QObject {
  Q_OBJECT
 private slots:
  void init() { useSmallSchool(); }

  /// What the training office does when a faculty opens a new major.
  void newFacultyWithMajorAndCurriculum() {
    Answers answers;
    int treesRead = 0;
    updateTrees = [&] { ++treesRead; };

    udeListTochuc units;
    addRow(units.grid(), {{"madv", "104"}, {"tendv", "Khoa Nông nghiệp"}, {"isdaotao", "Khoa đào tạo"}});
    units.DoToolBar("save");
    QVERIFY(!units.hasChanges());
    QCOMPARE(db().value("select IsDaotao from udeDonvi where madv = '104'").integer(), 1);

    udeListHocPhan courses({"ko", "104", {}});
    addRow(courses.grid(), {{"MaHP", "1040001"}, {"TenHP", "Trồng trọt"}, {"Heso", "3"}, {"LyThuyet", "45"}});
    addRow(courses.grid(), {{"MaHP", "1040002"}, {"TenHP", "Chăn nuôi"}, {"Heso", "2"}, {"ThucHanh", "60"}});
    addRow(courses.grid(), {{"MaHP", "1040003"}, {"TenHP", "Thú y"}, {"Heso", "2"}, {"SoGio", "30"}});
    courses.DoToolBar("tinh");
    courses.DoToolBar("savehp");
    QCOMPARE(db().value("select sogio from udeHocPhan where mahp = '1040002'").number(), 60.0);
    QCOMPARE(db().value("select sogio from udeHocPhan where mahp = '1040003'").number(), 30.0);
    QCOMPARE(db().value("select maThi from udeHocPhan where mahp = '1040001'").text(),
             GetDefaultTieuThuc("TI"));

    udeListNganh majors({"ko", "104", {}});
    majors.DoToolBar("new");
    const int major = majors.grid().rowCount();
    QCOMPARE(majors.grid().text(major, "manganh"), "10401");
    majors.grid().editCell(major, "tennganh", "Khoa học cây trồng");
    majors.grid().editCell(major, "sohk", "4");
    majors.DoToolBar("save");
    QVERIFY(db().tableExists("udediem10401"));
    QCOMPARE(treesRead, 2);

    {
      udeNganh curriculum({"ng", "10401", {}});
      curriculum.addCourseUnit("1040001", 1);
      curriculum.addCourseUnit("1040002", 4);
      curriculum.grid().setCurrentCell(rowWith(curriculum.grid(), "MaHP", "1040001"), 2);
      answers.giveDialog([](QDialog& dialog) {
        auto& picker = dynamic_cast<udeNganhSel&>(dialog);
        picker.faculties().selectKey("104");
        emit picker.faculties().chosen(picker.faculties().current());
        picker.grid().setCurrentCell(picker.grid().findRow("1040003"), 2);
        picker.confirm();
        return false;
      });
      curriculum.DoToolBar("Tuchon");
      curriculum.grid().setCurrentCell(1, 2);
      curriculum.DoToolBar("newthi");
      curriculum.grid().editCell(rowWith(curriculum.grid(), "MaHP", "1"), "TenHP", "Lý thuyết nghề");
      curriculum.grid().editCell(rowWith(curriculum.grid(), "MaHP", "1"), "VietTat", "LTN");
      curriculum.DoToolBar("save");
      QVERIFY(!curriculum.hasChanges());
    }

    udeNganh again({"ng", "10401", {}});
    const grid::Grid& grid = again.grid();
    QCOMPARE(grid.text(rowWith(grid, "MaHP", "1040001") + 1, "MaHP"), "1040003");
    QVERIFY(rowWith(grid, "MaHP", "1040002") > rowWith(grid, "MaHP", "HK 4"));
    QCOMPARE(grid.number(grid.findRow("h"), "Heso"), 5.0);
    QCOMPARE(grid.number(grid.rowCount(), "Heso"), 6.0);
    QCOMPARE(catalog::majorsWithUnit("1040003").size(), 1);

    // A longer course has units for terms that this one lacks.
    const QString late =
        one("select top 1 TenHP from udeNganh_HocPhan k join udeHocPhan u on u.mahp = k.mahp where manganh = "
            "'10101' and HocKy = 5");
    udeNganh longer({"ng", "10101", {}});
    longer.DoToolBar("copy");
    answers.give(true);
    again.DoToolBar("paste");
    QVERIFY2(answers.shown.last().contains(late), qPrintable(answers.shown.last()));
    updateTrees = [] {};
  }

  void savingTouchesOnlyWhatChanged() {
    Answers answers;
    udeListNganh majors({"ko", "101", {}});
    db().exec("update udeNganh set ThoiGian = 'elsewhere' where manganh = '10102'");
    majors.grid().editCell(1, "mota", "CLC");
    majors.DoToolBar("save");
    QCOMPARE(db().value("select Mota from udeNganh where manganh = '10101'").text(), "CLC");
    QCOMPARE(db().value("select ThoiGian from udeNganh where manganh = '10102'").text(), "elsewhere");

    answers.give(true);  // the papers of graduates
    answers.expectError("người khác");
    majors.grid().editCell(2, "ThoiGian", "4 năm");
    majors.DoToolBar("save");
    QVERIFY(majors.hasChanges());
  }

  void refusedListsStoreNothing_data() {
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("name");
    QTest::addColumn<int>("terms");
    QTest::addColumn<QString>("message");
    QTest::newRow("name") << "10109"
                          << "" << 4 << "Phải nhập tên ngành dòng: 4";
    QTest::newRow("terms") << "10109"
                           << "Hàn" << 0 << "Phải nhập số học kỳ dòng: 4";
    QTest::newRow("faculty") << "10209"
                             << "Hàn" << 4 << "Sai mã khoa ở dòng thứ 4";
    QTest::newRow("length") << "101091"
                            << "Hàn" << 4 << "Mã ngành dòng 4 là 5 ký tự";
    QTest::newRow("double") << "10101"
                            << "Hàn" << 4 << "bị trùng";
    QTest::newRow("a colleague's") << "10108"
                                   << "Hàn" << 4 << "Mã ngành '10108' đã có";
  }
  void refusedListsStoreNothing() {
    QFETCH(QString, code);
    QFETCH(QString, name);
    QFETCH(int, terms);
    QFETCH(QString, message);
    Answers answers;
    udeListNganh majors({"ko", "101", {}});
    db().exec("insert into udeNganh (manganh, tennganh, sohk) values ('10108', N'May', 4)");
    majors.grid().editCell(1, "tennganh", "Tin học");
    addRow(majors.grid(), {{"manganh", code}, {"tennganh", name}, {"sohk", QString::number(terms)}});
    answers.expectError(message);
    majors.DoToolBar("save");
    QVERIFY(majors.hasChanges());
    QCOMPARE(count("udeNganh where tennganh = N'Tin học' or tennganh = N'Hàn'"), 0);

    // Mended, it goes through, once.
    majors.grid().removeRow(4);
    answers.give(false);  // the papers of graduates
    majors.DoToolBar("save");
    QVERIFY(majors.hasChanges());
    answers.give(true);
    majors.DoToolBar("save");
    QCOMPARE(count("udeNganh where tennganh = N'Tin học'"), 1);
    majors.grid().editCell(1, "ThoiGian", "18 tháng");  // which they tell, too
    answers.give(false);
    majors.DoToolBar("save");
    QVERIFY(majors.hasChanges());
  }

  /// Most lists look for the school's units by the first digit of their codes.
  void unitCodesOfANewSchool() {
    Answers answers;
    db().exec("delete from udeDonvi");
    udeListTochuc units;
    const int row = addRow(units.grid(), {{"madv", "CNT"}, {"tendv", "Khoa Công nghệ"}});
    answers.expectError("'CNT' phải bắt đầu bằng 1");
    units.DoToolBar("save");
    QCOMPARE(count("udeDonvi"), 0);
    units.grid().editCell(row, "madv", "101");
    units.DoToolBar("save");
    QCOMPARE(count("udeDonvi where madv = '101'"), 1);
  }

  /// All its classes follow it, also those that have ended.
  void anotherRegulationIsAskedAbout() {
    Answers answers;
    udeListTochuc units;
    const int row = rowWith(units.grid(), "madv", "101");
    const QString before = units.grid().text(row, "quydinhmoi");
    units.grid().editCell(row, "quydinhmoi", before == "1" ? "0" : "1");
    answers.give(false);
    units.DoToolBar("save");
    QVERIFY2(answers.shown.last().contains("người đã tốt nghiệp"), qPrintable(answers.shown.last()));
    QVERIFY(units.hasChanges());
  }

  void unitsInUseStay() {
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteUnit("101"));
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteUnit("103"));
    QCOMPARE(count("udeDonvi where madv in ('101', '103')"), 2);
    const int others = count("udeHosoGV where mahs not like '114%'");
    catalog::deleteUnit("114");
    QCOMPARE(count("udeHosoGV"), others);
    QCOMPARE(count("udeDonvi where madv = '114'"), 0);
  }

  /// Staff of the whole unit have 00 where the others have their department, and a major may have a
  /// department's code.
  void departmentsTakeNobodyElseAlong() {
    db().exec("insert into udeDonvi (madv, tendv) values ('10300', N'Văn phòng')");
    const qint64 exam = db().insert("insert into udeKhoaThi (Lop) values ('10101,10102')");
    const int staff = count("udeHosoGV where mahs not like '10101%'");
    catalog::deleteUnit("10300");
    catalog::deleteUnit("10101");
    QCOMPARE(count("udeDonvi where madv in ('10300', '10101')"), 0);
    QCOMPARE(count("udeHosoGV"), staff);
    QCOMPARE(one("select Lop from udeKhoaThi where ID = ?", {exam}), "10101,10102");
  }

  /// For a search "_" and "%" are any sign.
  void newCodesHavePlainSigns() {
    const auto refuses = [](const std::function<void()>& save) {
      try {
        save();
      } catch (const Refusal&) {
        return true;
      }
      return false;
    };
    const auto unit = [](const char* code) {
      const sql::Recordset seen = catalog::loadUnits();
      sql::Recordset units = seen;
      units.set(units.addRow(), "madv", code);
      Lines lines(units.rowCount());
      std::iota(lines.begin(), lines.end(), 0);
      catalog::saveUnits(seen, units, lines);
    };
    const auto major = [](const char* code) {
      sql::Recordset majors = catalog::loadMajors("101");
      const int added = majors.addRow();
      majors.set(added, "manganh", code);
      majors.set(added, "tennganh", "Mới");
      majors.set(added, "sohk", 4);
      catalog::saveMajors({}, majors, {added}, "101");
    };
    const auto courseUnit = [](const char* code) {
      const sql::Recordset seen = catalog::loadCourseUnits("101");
      sql::Recordset units = seen;
      const int added = units.addRow();
      units.set(added, "mahp", code);
      catalog::saveCourseUnits(seen, units, {added}, "101");
    };
    for (const char* code : {"1_3", "19%", "1Đ3", "10300", "1031", "103011", "1030A"})
      QVERIFY2(refuses([&] { unit(code); }), code);
    for (const char* code : {"1010_", "101%1", "101Đ1", "1010101[a"})
      QVERIFY2(refuses([&] { major(code); }), code);
    for (const char* code : {"101_001", "101MĐ%1", "101 001"})
      QVERIFY2(refuses([&] { courseUnit(code); }), code);
    QVERIFY(refuses([] { catalog::newClassCode("10101", "2023", "_", 2, 1); }));
    unit("1A3");
    unit("10399");
    major("101A1");
    courseUnit("101MĐ01");
  }

  void majorsGoWholeOrNotAtAll() {
    const int students = count("udeHosoSV where mahs like '10101%'"), classes = count("udeLop");
    QVERIFY(students > 0);
    db().exec("insert into udeChiTietHP (mahs) select top 1 mahs from udeHosoSV where mahs like '10101%'");
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteMajor("10101"));
    QCOMPARE(count("udeHosoSV where mahs like '10101%'"), students);
    QCOMPARE(count("udeLop"), classes);

    // A specialisation takes nobody with it.
    db().exec("insert into udeNganh (manganh, tennganh, sohk) values ('1010101', 'CN', 6)");
    catalog::deleteMajor("1010101");
    QCOMPARE(count("udeHosoSV where mahs like '10101%'"), students);

    db().exec("delete from udeChiTietHP where mahs like '10101%'");
    db().exec("insert into udeHocPhanCT (Malop, mahp) values ('10101', '1010001')");
    logInAs("KHOA2025");  // works with one cohort only
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteMajor("10101"));
    QCOMPARE(count("udeHosoSV where mahs like '10101%'"), students);
    logInAs("ADMIN");
    catalog::deleteMajor("10101");
    for (const char* left : {"udeHosoSV where mahs like '10101%'", "udeLop where Malop like '10101%'",
                             "udeHocBong where Malop like '10101%'", "udeHocPhanCT where Malop like '10101%'",
                             "udeNganh_HocPhan where manganh = '10101'", "udediem10101 where len(mahs) = 12"})
      QCOMPARE(count(left), 0);
    QVERIFY(count("udeHosoSV where mahs like '10102%'") > 0);

    const int others = count("udeHosoSV"), otherClasses = count("udeLop");
    for (const char* code : {"10109", "1010_"}) {  // an older one for which any would stand
      db().exec("insert into udeNganh (manganh, tennganh, sohk) values (?, N'Chưa có sinh viên', 6)", {code});
      catalog::deleteMajor(code);
      QCOMPARE(count("udeNganh where manganh = ?", {code}), 0);
    }
    QCOMPARE(count("udeHosoSV"), others);
    QCOMPARE(count("udeLop"), otherClasses);
  }

  void newCourseUnitsGetTheNextCode() {
    Answers answers;
    udeListHocPhan courses({"ko", "101", {}});
    const int before = count("udeHocPhan where mahp like '101%'");
    const int row = addRow(courses.grid(), {{"TenHP", "Mới"}, {"Heso", "3"}});
    const int typed =
        addRow(courses.grid(), {{"TenHP", "Mã riêng"}, {"MaHP", "1010990"}, {"MaThi", "Vấn đáp"}});
    courses.grid().addRow();
    QCOMPARE(courses.grid().text(row, "MaHP"), "1010051");
    QCOMPARE(courses.grid().text(typed, "MaHP"), "1010990");
    courses.DoToolBar("savehp");
    QVERIFY(!courses.hasChanges());
    QCOMPARE(one("select TenHP from udeHocPhan where mahp = '1010051'"), "Mới");
    QCOMPARE(one("select maThi from udeHocPhan where mahp = '1010990'"), "TI03");
    QCOMPARE(count("udeHocPhan where mahp like '101%'"), before + 2);

    courses.show();
    courses.DoToolBar("insert");
    grid::Grid& list = courses.grid();
    const int inserted = list.currentRow();
    QTest::keyClicks(&list, "Kinh te vi mo");
    QTest::keyClick(&list, Qt::Key_Return);
    const QString code = list.text(inserted, "MaHP");
    QCOMPARE(list.text(inserted, "TenHP") + ' ' + code.left(3), "Kinh te vi mo 101");
    list.setCurrentCell(inserted, "MaHP");
    QTest::keyClicks(&list, "10100777");
    QTest::keyClick(&list, Qt::Key_Return);
    QCOMPARE(list.text(inserted, "MaHP"), code);
  }

  /// Their papers are printed again with today's credits.
  void newCreditsOfGraduatesAreAskedAbout() {
    const QString unit =
        one("select min(mahp) from udeHocBong where Malop like '1010121A%' and mahp like '101%'");
    const auto credits = [&] { return one("select Heso from udeHocPhan where mahp = ?", {unit}); };
    const QString before = credits();
    Answers answers;
    udeListHocPhan courses({"ko", "101", {}});
    const int row = rowWith(courses.grid(), "MaHP", unit);
    courses.grid().editCell(row, "GhiChu", "Mới");
    courses.DoToolBar("savehp");
    courses.grid().editCell(row, "Heso", "9");
    answers.give(false);
    courses.DoToolBar("savehp");
    QVERIFY2(answers.shown.last().contains("người đã tốt nghiệp"), qPrintable(answers.shown.last()));
    QVERIFY(courses.hasChanges());
    QCOMPARE(credits(), before);
    answers.give(true);
    courses.DoToolBar("savehp");
    QCOMPARE(credits(), "9");
    courses.grid().editCell(row, "HpDieuKien", "1");  // now it counts in no average
    answers.give(false);
    courses.DoToolBar("savehp");
    QVERIFY(courses.hasChanges());
    db().exec("update udeHocBong set lanhb = 0 where mahp = ?", {unit});  // for a common exam only
    courses.DoToolBar("savehp");
    QVERIFY(!courses.hasChanges());

    // So are those of who studies, as they change his past averages. The spelling of a name doesn't.
    db().exec("update udeHocPhan set hpdieukien = 0 where mahp = ?", {unit});
    db().exec("update udeHocBong set lanhb = 1 where mahp = ? and Malop = '1010124A21'", {unit});
    courses.DoToolBar("refresh");
    courses.grid().editCell(row, "TenHP", "Đổi tên");
    courses.DoToolBar("savehp");
    QVERIFY(!courses.hasChanges());
    courses.grid().editCell(row, "Heso", "4");
    const QString finals = "from udediem10101 where mahp = ? and lan = 100 and mahs like '1010124A21%'",
                  marked = one("select count(distinct mahs) " + finals, {unit});
    db().exec("insert into udediem10101 (mahs, mahp, lan, diem) select mahs, mahp, lan, diem " + finals,
              {unit});
    answers.give(false);
    courses.DoToolBar("savehp");
    QVERIFY2(answers.shown.last().contains(": " + marked + " người đang học đã có điểm"),
             qPrintable(answers.shown.last()));
    QVERIFY(courses.hasChanges());
    db().exec("delete from udediem10101 where mahp = ?", {unit});
    courses.DoToolBar("savehp");
    QCOMPARE(credits(), "4");
  }

  void courseUnitCodes() {
    Answers answers;
    udeListHocPhan courses({"ko", "101", {}});
    const int taken = addRow(courses.grid(), {{"MaHP", "1030001"}, {"TenHP", "Trùng"}});
    addRow(courses.grid(), {{"MaHP", "1010990"}, {"TenHP", "Mới"}});
    answers.expectError(QString("Mã dòng %1 Đã tồn tại").arg(taken));
    courses.DoToolBar("savehp");
    QCOMPARE(count("udeHocPhan where TenHP = N'Trùng'"), 0);
    QCOMPARE(count("udeHocPhan where mahp = '1010990'"), 1);

    // A unit that nothing uses may get another code, and is found under it at the next save.
    const int row = rowWith(courses.grid(), "MaHP", "1010990");
    courses.grid().editCell(row, "MaHP", "1010991");
    courses.DoToolBar("savehp");
    courses.grid().editCell(row, "TenHP", "Đổi tên");
    courses.DoToolBar("savehp");
    QCOMPARE(db().value("select TenHP from udeHocPhan where mahp = '1010991'").text(), "Đổi tên");

    answers.expectError("khung chương trình");
    courses.grid().editCell(1, "MaHP", "1010992");
    courses.DoToolBar("savehp");
    QCOMPARE(count("udeHocPhan where mahp = '1010992'"), 0);
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteCourseUnits({"1010991", "1010001"}));
    QCOMPARE(count("udeHocPhan where mahp = '1010991'"), 1);
  }

  void manyCourseUnitsGoWithOneQuestion() {
    const auto statementsFor = [](const QStringList& units) {
      for (const QString& unit : units) db().exec("insert into udeHocPhan (mahp) values (?)", {unit});
      const qint64 before = db().statementCount();
      catalog::deleteCourseUnits(units);
      return db().statementCount() - before;
    };
    const qint64 forOne = statementsFor({"1010980"});
    QCOMPARE(statementsFor({"1010981", "1010982", "1010983", "1010984", "1010985"}), forOne);
  }

  void aMarksFormatIsAPattern() {
    const grades::FormulaEntries seen = grades::LoadCongThuc("KC01");
    grades::FormulaEntries formula = seen;
    for (const char* wrong : {"0,0", "một số lẻ"}) {
      formula.rows.last().pattern = wrong;
      QVERIFY_THROWS_EXCEPTION(Refusal, grades::SaveCongThuc("KC01", formula, seen));
    }
    formula.rows.last().pattern = "";
    grades::SaveCongThuc("KC01", formula, seen);
  }

  void whoMayOnlyReadStoresNothing() {
    sql::Recordset rooms = catalog::loadRooms(), sites = catalog::loadCategoryItems("VT");
    const grades::FormulaEntries formula = grades::LoadCongThuc("KC01");
    logInAs("HIEUTRUONG");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveRooms(catalog::loadRooms(), rooms, {0}));
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteRoom(rooms.first()["ID"].integer()));
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveCategoryItems(sites, {0}, "VT"));
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::replaceCategoryCode("VT01", "VT99"));
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteCategoryItem("VT01"));
    grades::FormulaEntries changed = formula;
    QVERIFY_THROWS_EXCEPTION(Refusal, grades::SaveCongThuc("KC01", changed, formula));
    QVERIFY_THROWS_EXCEPTION(Refusal, grades::XoaDongCongThuc(formula.rows.first().id));
  }

  /// All rights on the lists reach no further than the scope.
  void clerksKeepTheirOwnCatalogues() {
    db().exec("update udeRights set quyen = 15");
    const auto change = [](const QString& unit, const char* column, const QString& text) {
      const sql::Recordset seen = catalog::loadUnits();
      sql::Recordset units = seen;
      units.set(units.find("madv", unit), column, text);
      Lines lines(units.rowCount());
      std::iota(lines.begin(), lines.end(), 0);
      catalog::saveUnits(seen, units, lines);
    };
    logInAs("GIAOVU1");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteUnit("111"));
    QVERIFY_THROWS_EXCEPTION(Refusal, change("102", "QuyDinhmoi", "1"));
    db().exec("update udeDonvi set stt = stt * 10");
    change("101", "email", "khoa@songxanh.example");
    QCOMPARE(count("udeDonvi where stt % 10 <> 0 and len(madv) = 3"), 0);
    sql::Recordset majors = catalog::loadMajors("102");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveMajors({}, majors, {0}, "102"));
    majors = catalog::loadMajors("101");
    majors.set(0, "sohk", 40000);
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveMajors({}, majors, {0}, "101"));

    logInAs("KHOA2025");
    QVERIFY_THROWS_EXCEPTION(Refusal, change("101", "email", "khoa2025@songxanh.example"));
    sql::Recordset classes = catalog::loadClasses("10101");
    const int added = classes.addRow();
    classes.set(added, "Malop", "1010124Z21");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveClasses(classes, classes, {added}, "10101"));
    const int plans = count("udeHocBong"), marks = catalog::marksOfUnit("10101", "1010001");
    for (const catalog::Marks what : {catalog::Marks::Keep, catalog::Marks::Delete}) {
      catalog::Curriculum major = catalog::loadCurriculum("10101");
      QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteFromCurriculum(major, "1010001", what));
      const qint64 component = major.components.first()["ID"].integer();
      QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteComponent(major, component, what));
    }
    QCOMPARE(count("udeHocBong"), plans);
    QCOMPARE(catalog::marksOfUnit("10101", "1010001"), marks);
    // The graduation marks of all cohorts follow a subject's weight.
    catalog::Curriculum major = catalog::loadCurriculum("10101");
    const sql::Row subject = major.components.first();
    QList<catalog::Component> reweighed{{.id = subject["ID"].integer(),
                                         .number = subject.text("MaDiem"),
                                         .name = subject.text("tendiem"),
                                         .credits = subject.number("heso") + 1}};
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveCurriculum(major, {}, reweighed));
  }

  /// Who sees every class still deletes only marks that he may type.
  void lockedMarksStayWithTheirUnit() {
    db().exec("update udeRights set quyen = 15");
    db().exec("delete from udeRights where menukey = 'nhapdiemDaKhoa'");
    logInAs("DAOTAO");
    catalog::Curriculum major = catalog::loadCurriculum("10101");
    const int marks = catalog::marksOfUnit("10101", "1010001");
    QVERIFY_THROWS_EXCEPTION(Refusal,
                             catalog::deleteFromCurriculum(major, "1010001", catalog::Marks::Delete));
    QCOMPARE(catalog::marksOfUnit("10101", "1010001"), marks);
    catalog::deleteFromCurriculum(major, "1010001", catalog::Marks::Keep);
    QCOMPARE(catalog::marksOfUnit("10101", "1010001"), marks);
  }

  void curriculumDeletionsKeepToTheirStudents() {
    db().exec("insert into udeNganh (manganh, tennganh, sohk) values ('1010101', 'CN', 6)");
    catalog::copyCurriculum("10101", "1010101");
    QCOMPARE(count("udeNganh_HocPhan where manganh = '1010101'"),
             count("udeNganh_HocPhan where manganh = '10101'"));
    const int marks = catalog::marksOfUnit("10101", "1010001");
    QVERIFY(marks > 0);
    catalog::Curriculum specialisation = catalog::loadCurriculum("1010101");
    catalog::deleteFromCurriculum(specialisation, "1010001", catalog::Marks::Delete);
    QCOMPARE(catalog::marksOfUnit("10101", "1010001"), marks);
    catalog::Curriculum major = catalog::loadCurriculum("10101");
    catalog::deleteFromCurriculum(major, "1010001", catalog::Marks::Delete);
    QCOMPARE(catalog::marksOfUnit("10101", "1010001"), 0);
    QCOMPARE(count("udeHocBong where mahp = '1010001' and Malop like '10101%'"), 0);
  }

  /// What a major drops for its next cohort stays with those who have studied it.
  void resultsKeepTheirUnit() {
    const QString ended = "1010123A21", marked = "1010124A21", fresh = "1010125A21";
    db().exec("update udeLop set ketthuc = 0");
    db().exec("update udeLop set ketthuc = 1 where Malop = ?", {ended});
    const auto leaveMarksTo = [](const QString& classCode, const QString& unit) {
      db().exec("delete from udediem10101 where mahp = ? and left(mahs, 10) <> ?", {unit, classCode});
    };
    const auto classesWith = [](const QString& unit) {
      return sql::textsIn(db().query(
          "select distinct Malop from udeHocBong where mahp = ? and left(Malop, 5) = '10101' order by Malop",
          {unit}));
    };
    catalog::Curriculum major = catalog::loadCurriculum("10101");
    const QString unit = major.units.row(0).text("mahp"), other = major.units.row(1).text("mahp"),
                  moved = major.units.row(2).text("mahp");
    for (const QString& one : {unit, other, moved}) leaveMarksTo(marked, one);
    QVERIFY(classesWith(unit).contains(fresh));

    // Whoever took another unit in its place has only the curriculum to tell so.
    db().exec("update udeNganh_HocPhan set tuChon = '1020002' where manganh = '10101' and mahp = ?", {unit});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, lan, diem) values (?, '1020002', 'KD10', 100, 8)",
        {ended + "01"});
    major = catalog::loadCurriculum("10101");
    QList<catalog::Component> none;
    const auto refusal = [&](const std::function<void()>& change) {
      try {
        change();
      } catch (const Refusal& refused) {
        return QString::fromUtf8(refused.what());
      }
      return QString();
    };
    const QString taken = "Không bỏ được học phần thay thế đã có điểm ở các lớp: " + GetLopHPInfo(ended);
    QCOMPARE(refusal([&] { catalog::saveCurriculum(major, {{unit, 1, 1, {}}}, none); }), taken);
    QCOMPARE(refusal([&] { catalog::deleteFromCurriculum(major, unit, catalog::Marks::Keep); }), taken);
    db().exec("delete from udediem10101 where mahp = '1020002'");
    catalog::deleteFromCurriculum(major, unit, catalog::Marks::Keep);
    QCOMPARE(classesWith(unit), (QStringList{ended, marked}));
    const ui::ComboItems offered = LoadHocPhanLop(marked);
    QVERIFY(
        std::ranges::any_of(offered, [&](const ui::ComboItem& one) { return unitInKey(one.key) == unit; }));

    Answers answers;
    udeNganh window({"ng", "10101", {}});
    const auto remove = [&](const QString& one, const char* tool, const QVariant& fromPlans) {
      window.grid().setCurrentCell(window.grid().findRow(one), 2);
      answers.shown.clear();
      answers.give(true);
      answers.give(fromPlans);
      window.DoToolBar(tool);
    };
    // It is chosen anew for another term; who studies it by now isn't asked to stop.
    remove(moved, "delK", false);
    const QString planning = answers.shown.last();
    QVERIFY2(planning.contains(GetLopHPInfo(fresh)) && !planning.contains(GetLopHPInfo(marked)),
             qPrintable(planning));
    QVERIFY(classesWith(moved).contains(fresh));
    remove(other, "del", {});
    QCOMPARE(count("udeNganh_HocPhan where manganh = '10101' and mahp = '" + other + '\''), 1);
    remove(other, "del", true);
    QVERIFY(answers.shown.first().contains(GetLopHPInfo(ended) + ", " + GetLopHPInfo(marked)));
    QCOMPARE(classesWith(other), QStringList());
  }

  /// Papers of earlier graduates would lack it, or call their marks otherwise.
  void whatGraduatesHaveMarksInIsAskedAbout() {
    Answers answers;
    udeNganh major({"ng", "10101", {}});
    for (const char* tool : {"delK", "del"}) {
      major.grid().setCurrentCell(rowWith(major.grid(), "TenHP", "Thực hành nghề"), "TenHP");
      answers.give(true);
      answers.give(false);
      major.DoToolBar(tool);
      QVERIFY2(answers.shown.last().contains("người đã tốt nghiệp"), qPrintable(answers.shown.last()));
      QCOMPARE(count("udeNganhdiem where manganh = '10101' and tendiem = N'Thực hành nghề'"), 1);
    }
    for (const auto& [column, text] : {std::pair("heso", "9"), std::pair("TenHP", "Khóa luận")}) {
      const int subject = rowWith(major.grid(), "TenHP", "Thực hành nghề");
      const QString before = major.grid().text(subject, column);
      major.grid().editCell(subject, column, text);
      answers.shown.clear();
      answers.give(false);
      major.DoToolBar("save");
      QVERIFY2(answers.shown.value(0).contains("người đã tốt nghiệp"), column);
      QVERIFY(major.hasChanges());
      if (column == QString("heso")) major.grid().editCell(subject, column, before);
    }
    QCOMPARE(count("udeNganhdiem where tendiem = N'Khóa luận'"), 0);
    db().exec("delete from udediem10101");  // so that no paper tells it
    major.DoToolBar("save");
    QCOMPARE(count("udeNganhdiem where tendiem = N'Khóa luận'"), 1);
  }

  /// Marks of the graduation exam hang on the number of their subject.
  void graduationSubjectsKeepTheirMarks() {
    catalog::Curriculum major = catalog::loadCurriculum("10101"), elsewhere = major;
    QList<catalog::Component> subjects{{.number = "7", .name = "A", .formula = "KC01"},
                                       {.number = "7", .name = "B", .isTopic = true}};
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::saveCurriculum(major, {}, subjects));
    QCOMPARE(count("udeNganhdiem where MaDiem = '7'"), 0);
    subjects[1].number = "8";
    catalog::saveCurriculum(major, {}, subjects);
    QList<catalog::Component> same{{.number = "7", .name = "C"}};
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::saveCurriculum(elsewhere, {}, same));

    catalog::copyCurriculum("10101", "10102");
    QCOMPARE(count("udeNganhdiem where manganh = '10102' and MaDiem = '7' and macongthuc = 'KC01'"), 1);
    QCOMPARE(count("udeNganhdiem where manganh = '10102' and MaDiem = '8' and chuyende = 1"), 1);

    for (const char* subject : {"TN7", "TN8"})
      db().exec("insert into udediem10101 (mahs, mahp, maheso) values ('1010123A2101', 'TN', ?)", {subject});
    catalog::deleteComponent(major, subjects[0].id, catalog::Marks::Delete);
    QCOMPARE(catalog::marksOfUnit("10101", "TN7"), 0);
    QCOMPARE(catalog::marksOfUnit("10101", "TN8"), 1);
  }

  /// One of the three subjects that a running class has marks in goes, with or without its marks.
  void aDeletedSubjectLeavesTheMean() {
    const QString student = "1010123A2101";
    db().exec("delete from udeVanBang");
    db().exec("delete from udediem10101 where mahp = 'TN'");
    db().exec("delete from udeNganhdiem where manganh = '10101'");
    db().execMany("insert into udeNganhdiem (manganh, MaDiem, tendiem, heso) values ('10101', ?, ?, 1)",
                  {{"1", "A"}, {"2", "B"}, {"3", "C"}});
    db().execMany("insert into udediem10101 (mahs, mahp, maheso, diem) values (?, 'TN', ?, ?)",
                  {{student, "TN1", 7}, {student, "TN2", 4}, {student, "T22", 5}, {student, "TN3", 3}});
    const auto mean = [&] {
      return one("select diem from udediem10101 where mahs = ? and mahp = 'TN' and lan = 100", {student});
    };
    Answers answers;
    udeNganh window({"ng", "10101", {}});
    grid::Grid& grid = window.grid();
    const auto remove = [&](const char* tool, const QString& name) {
      grid.setCurrentCell(rowWith(grid, "TenHP", name), "TenHP");
      answers.give(true);
      window.DoToolBar(tool);
    };
    remove("delK", "C");
    QCOMPARE(mean(), "6");
    remove("del", "B");
    QVERIFY2(answers.shown.last().contains("Số điểm đã nhập: 2"), qPrintable(answers.shown.last()));
    QCOMPARE(mean(), "7");
    QCOMPARE(catalog::marksOfUnit("10101", "TN2") + catalog::marksOfUnit("10101", "TN3"), 1);

    // The next subject isn't the one whose marks are still there.
    grid.setCurrentCell(grid.findRow("x"), "TenHP");
    window.DoToolBar("newthi");
    QCOMPARE(grid.text(grid.currentRow(), "MaHP"), "4");
    remove("del", "A");
    QCOMPARE(mean(), "");
  }

  void refusedCurriculumStaysUnsaved() {
    Answers answers;
    udeNganh window({"ng", "10101", {}});
    window.grid().setCurrentCell(window.grid().findRow("x"), 2);
    window.DoToolBar("newthi");
    answers.expectError("Chưa có Tên môn tốt nghiệp");
    window.DoToolBar("save");
    QVERIFY(window.hasChanges());
  }

  /// A list of the new ones is numbered from 1, as the stored ones are.
  void pastedSubjectsReplaceNone() {
    Answers answers;
    udeNganh window({"ng", "10101", {}});
    grid::Grid& grid = window.grid();
    const auto subjects = [&] {
      QStringList names;
      for (int row = grid.findRow("xx"); grid.rowKey(row) == "xx"; ++row) names += grid.text(row, "TenHP");
      return names;
    };
    const QStringList stored = subjects();
    QStringList lines, added;
    for (const char* name : {"Pháp luật", "Kinh tế", "An toàn"}) {
      grid.setCurrentCell(grid.findRow("x"), "TenHP");
      window.DoToolBar("newthi");
      added += name;
      lines += QString("%1\t%2\t3").arg(added.size()).arg(name);
    }
    grid.setCurrentCell(grid.currentRow() - 2, "MaHP");
    QGuiApplication::clipboard()->setText(lines.join('\n'));
    grid.paste();
    QCOMPARE(subjects(), stored + added);
    answers.expectError("Mã môn tốt nghiệp bị trùng: 1");
    window.DoToolBar("save");
    for (qsizetype i = 0, row = grid.currentRow(); i < added.size(); ++i)
      grid.editCell(int(row + i), "MaHP", QString::number(90 + i));
    window.DoToolBar("save");
    QCOMPARE(answers.shown.last(),
             "Đã lưu. Chưa có mã viết tắt của môn tốt nghiệp: Pháp luật, Kinh tế, An toàn");
  }

  void unitsMoveWithTheirAlternatives() {
    Answers answers;
    udeNganh window({"ng", "10101", {}});
    grid::Grid& grid = window.grid();
    const QStringList codes{grid.text(2, "MaHP"), grid.text(3, "MaHP"), "1020001"};
    grid.setCurrentCell(2, 2);
    window.addAlternative(codes[2]);
    const auto shown = [&] {
      return QStringList{grid.text(2, "MaHP"), grid.text(3, "MaHP"), grid.text(4, "MaHP")};
    };
    window.DoToolBar("down");
    QCOMPARE(shown(), (QStringList{codes[1], codes[0], codes[2]}));
    QCOMPARE(grid.currentRow(), 3);
    window.DoToolBar("up");
    QCOMPARE(shown(), (QStringList{codes[0], codes[2], codes[1]}));
    window.DoToolBar("up");  // not out of its term
    QCOMPARE(shown(), (QStringList{codes[0], codes[2], codes[1]}));
    window.DoToolBar("save");
    QCOMPARE(
        db().value("select tuChon from udeNganh_HocPhan where manganh = '10101' and mahp = ?", {codes[0]})
            .text(),
        codes[2]);
  }

  void sortedCurriculumKeepsItsTerms() {
    Answers answers;
    udeNganh window({"ng", "10101", {}});
    grid::Grid& grid = window.grid();
    const double credits = grid.number(grid.findRow("h"), "Heso");
    grid.sort({{"Heso", true}});
    window.addCourseUnit("1020001", 2);
    QCOMPARE(grid.number(grid.findRow("h"), "Heso"),
             credits + db().value("select heso from udeHocPhan where mahp = '1020001'").number());
    window.DoToolBar("save");
    QCOMPARE(count("udeNganh_HocPhan where manganh = '10101' and mahp = '1020001' and HocKy = 2"), 1);
  }

  void classDiagram() {
    const QString own = "1010123A21";
    udeKH_NganhLop picker(catalog::classesWithUnit("1030001", own));
    grid::Grid& diagram = picker.diagram();
    const int major = diagram.findRow("10101");
    QVERIFY(major > 0);
    QCOMPARE(diagram.findRow(own), 0);
    diagram.editCell(major, "chon", "1");
    const QStringList classes = picker.ChonLop().codes;
    QCOMPARE(classes.size(), count("udeLop where Malop like '10101%' and ketthuc = 0") - 1);
    diagram.editCell(diagram.findRow(classes.first()), "chon", "0");
    QVERIFY(!diagram.isChecked(major, "chon"));
    QCOMPARE(picker.ChonLop().codes, classes.mid(1));

    udeKH_NganhLop counting(catalog::classesOfUnit("10101", {"23"}), udeKH_NganhLop::Numbers::Shown);
    counting.diagram().editCell(counting.diagram().findRow("10101"), "chon", "1");
    QVERIFY(counting.ChonLop().codes.contains(own));
    QCOMPARE(counting.ChonLop().students,
             count("udeHoSoSV where mahs like '1010123%' and isnull(luu, 0) = 0"));
  }

  void pickerAsksForUnitAndTerm() {
    Answers answers;
    udeNganhSel picker(nullptr);
    picker.offerTerms(4);
    QSignalSpy chosen(&picker, &udeNganhSel::DataSelect);
    answers.expectError("Cần phải chọn học phần");
    picker.confirm();
    picker.faculties().selectKey("103");
    emit picker.faculties().chosen(picker.faculties().current());
    picker.grid().setCurrentCell(1, 2);
    answers.expectError("Cần phải chọn học kỳ");
    picker.confirm();
    picker.terms().selectNumber(3);
    picker.confirm();
    QCOMPARE(chosen.size(), 1);
    QCOMPARE(chosen[0], (QVariantList{picker.grid().text(1, "MaHP"), 3}));
    picker.leaveOut([&](const QString& unit) { return unit == picker.grid().rowKey(3); });
    picker.grid().select({2, 2, 4, 2});
    answers.expectError("Học phần này đã có: " + picker.grid().text(3, "TenHP"));
    picker.confirm();
    QCOMPARE(chosen.size(), 3);
  }

  void copiedCurriculumAndItsWindow() {
    Answers answers;
    udeNganh target({"ng", "10102", {}});
    answers.expectError("Chưa xác định mã ngành cần copy");
    target.DoToolBar("paste");
    {
      udeNganh source({"ng", "10101", {}});
      source.DoToolBar("copy");
      target.addCourseUnit("1010001", 1);
      answers.give(false);
      target.DoToolBar("paste");
      QVERIFY(target.hasChanges());
      answers.give(true);  // to copy
      answers.give(true);  // and to save first
      target.DoToolBar("paste");
      QVERIFY(rowWith(target.grid(), "MaHP", "1010013") > 0);
      source.setAttribute(Qt::WA_DeleteOnClose, false);
      source.close();
    }
    QCOMPARE(GetConfig("macopynganh", {}, Scope::User), "");
  }

  void newItemsGetTheFirstFreeCode() {
    sql::Recordset sites = catalog::loadCategoryItems("VT");
    Lines lines{sites.addRow()};  // above the others
    for (int site = 0; site < lines[0]; ++site) lines += site;
    sites.set(lines[0], "ten", "Cơ sở mới");
    catalog::saveCategoryItems(sites, lines, "VT");
    QCOMPARE(sites.row(lines[0]).text("ma"), QString("VT%1").arg(sites.rowCount(), 2, 10, QChar('0')));
  }

  void categories() {
    Answers answers;
    udeTieuThuc window;
    window.chooseGroup("DT");
    const int last = count("udeTieuthuc where ma like 'DT%' and len(ma) > 2");
    addRow(window.grid(), {{"ten", "Dân tộc mới"}});
    window.DoToolBar("save");
    QCOMPARE(window.grid().rowCount(), last + 1);
    const QString code = window.grid().text(last + 1, "ma");
    QCOMPARE(GetTieuThuc(code), "Dân tộc mới");

    addRow(window.grid(), {{"ma", "DT12345"}, {"ten", "Quá dài"}});
    addRow(window.grid(), {{"ma", "DT1234"}, {"ten", "Vừa"}});
    window.DoToolBar("save");
    QCOMPARE(answers.shown.last(), QString("Mã dòng %1 > 6 ký tự.").arg(last + 2));
    QCOMPARE(count("udeTieuthuc where ten = N'Quá dài'"), 0);
    QCOMPARE(GetTieuThuc("DT1234"), "Vừa");

    // Another code goes to the records, too; an item in use stays.
    const QString used = window.grid().text(1, "ma");
    const QStringList uses = catalog::usesOfCategory(used);
    QVERIFY(!uses.isEmpty());
    catalog::replaceCategoryCode(used, "dt9x");
    QCOMPARE(catalog::usesOfCategory("DT9X"), uses);
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteCategoryItem("DT9X"));
    catalog::deleteCategoryItem(code);
    QCOMPARE(GetTieuThuc(code), "");
    db().exec("insert into udediem10101 (mahs, mahp, maheso) values ('x', 'LAN2', 'DT1234 1010001')");
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteCategoryItem("DT1234"));  // of a second study

    // Rooms hold codes as well, and marks are found by theirs.
    const int rooms = count("udePhongHoc where ViTri = 'VT01'");
    catalog::replaceCategoryCode("VT01", "VT99");
    QCOMPARE(count("udePhongHoc where ViTri = 'VT99'"), rooms);
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteCategoryItem("VT99"));
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::replaceCategoryCode("KD98", "KD55"));

    window.chooseGroup("KD");
    addRow(window.grid(), {{"ma", "KC99"}, {"ten", "Sai nhóm"}});
    answers.expectError("mã nhóm phải bắt đầu bằng 'KD'");
    window.DoToolBar("save");
    answers.give(false);
    window.choose({"tt", "KS", {}});
    QVERIFY(window.grid().title().endsWith(": KS"));
    window.choose({"ko", "101", {}});
    window.chooseGroup("T8");
    QCOMPARE(window.grid().text(1, "trongso"), "Cao đẳng");
  }

  /// Before the first mark a kind of mark may get another code, and all that reckons with it follows.
  void aMarkColumnTakesItsFormulasAlong() {
    const auto weighs = [](const char* code) {
      return count(QString("udeCongThuc where CongThuc like '%%1%'").arg(code));
    };
    db().exec("insert into udeTieuthuc (ma, ten, trongso) values ('KD55', N'Thực hành', 93)");
    db().exec("update udeCongThuc set CongThuc = replace(CongThuc, '[KD98]', '([KD98]+[KD55])/2')");
    const int formulas = weighs("[[]KD55]");
    QVERIFY(formulas > 0);
    db().exec("insert into udeDiemLock (Malop, mahp, MaDiem) values ('1010123A21', '1010001', 'KD55')");
    db().exec("insert into udeKhoaThi (ma, mahp) values ('KD55', '1010001')");
    const qint64 share = db().insert("insert into udeTKB_GV (Cotdiem) values (N'KD01,KD55,Miệng 1KDZZ0')");
    catalog::replaceCategoryCode("KD55", "KD5X");
    QCOMPARE(weighs("KD55"), 0);
    QCOMPARE(weighs("[[]KD5X]"), formulas);
    QCOMPARE(count("udeDiemLock where MaDiem = 'KD5X'") + count("udeKhoaThi where ma = 'KD5X'"), 2);
    QCOMPARE(db().value("select Cotdiem from udeTKB_GV where ID = ?", {share}).text(),
             "KD01,KD5X,Miệng 1KDZZ0");
    QVERIFY_THROWS_EXCEPTION(std::exception, catalog::deleteCategoryItem("KD5X"));
  }

  /// A class's code has the digits of its level and study mode.
  void levelsOfClassesStay() {
    const auto codeOf = [](const char* group, int weight) {
      return db()
          .value("select ma from udeTieuthuc where left(ma, 2) = ? and trongso = ?", {group, weight})
          .text();
    };
    const QString level = codeOf("CD", 2), mode = codeOf("HT", 1), unused = codeOf("CD", 5);
    for (const QString& code : {level, mode})
      QVERIFY_THROWS_EXCEPTION(Refusal, catalog::deleteCategoryItem(code));
    sql::Recordset levels = catalog::loadCategoryItems("CD");
    levels.set(levels.find("ma", level), "trongso", 7);
    Lines lines;
    for (int i = 0; i < levels.rowCount(); ++i) lines += i;
    QVERIFY_THROWS_EXCEPTION(Refusal, catalog::saveCategoryItems(levels, lines, "CD"));
    db().exec("delete from udeLop where substring(Malop, 9, 1) = '5'");
    catalog::deleteCategoryItem(unused);
    QCOMPARE(codeOf("CD", 2), level);
  }

  void teachersSeeAndTickTheirClasses() {
    logInAs("GV10103");
    const QString taught = "udeTKB where Tuan is null and (hoanthanh = 0 or hoanthanh is null) and MaGV = ?";
    db().exec("update udeTKB set hoanthanh = 0 where MaGV = ?", {gMaHs});
    const int classes = count(taught, {gMaHs});
    QVERIFY(classes > 0);
    udeGV window;
    const grid::Grid& plan = window.plan();
    int shown = 0, students = 0, row = 0;
    for (int i = 1; i < plan.rowCount(); ++i)
      if (plan.rowId(i)) ++shown, students += int(plan.number(row = i, "slsv2"));
    QCOMPARE(shown, classes);
    QCOMPARE(int(plan.number(plan.rowCount(), "slsv2")), students);
    window.plan().editCell(row, "hoanthanh", "1");
    QCOMPARE(count(taught, {gMaHs}), classes - 1);
  }

  /// The same for a large list as for a small one.
  void statements() {
    const auto statements = [](const auto& action) {
      const qint64 before = db().statementCount();
      action();
      return db().statementCount() - before;
    };
    const auto open = [] { catalog::loadCurriculum("10101"); };
    const qint64 small = statements(open);
    catalog::copyCurriculum("10102", "10101");
    catalog::copyCurriculum("10201", "10101");
    QCOMPARE(statements(open), small);

    const auto save = [&](int changed) {
      const sql::Recordset read = catalog::loadCourseUnits("101");
      sql::Recordset units = read;
      Lines lines;
      for (int i = 0; i < units.rowCount(); ++i) lines += i;
      catalog::saveCourseUnits(read, units, lines, "101");
      for (int i = 0; i < changed; ++i) units.set(i, "VietTat", QString("x%1").arg(changed));
      return statements([&] { catalog::saveCourseUnits(read, units, lines, "101"); });
    };
    save(2);  // reads the dictionary
    QCOMPARE(save(30), save(1));
  }
};

QTEST_MAIN(Catalogues)
#include "tst_catalogues.moc"
