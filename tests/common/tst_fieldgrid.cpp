#include <QTest>

#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/settings.h"
#include "tests/support/smallschool.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"

class TestRecordGrid : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
  }

  void recordsFillTheFieldsOfTheDictionary() {
    grid::Grid list;
    list.setColumns(std::vector<grid::Column>{{"mahs", "Mã", 90}, {"Hoten", "Họ và tên", 150}});
    FillHoSoFields(list, {"ViewList = ?", {1}});
    QCOMPARE(list.column("mahs"), 1);
    QVERIFY(list.columnCount() > 10 && list.column("facebook") == 0);
    QCOMPARE(list.columnAt("masv").caption, options().tenGoiMaSV);
    const struct {
      const char* field;
      grid::Cell kind;
    } kKinds[] = {{"GioiTinh", grid::Cell::Check},
                  {"sohs", grid::Cell::Number},
                  {"DanToc", grid::Cell::List},
                  {"ngaySinh", grid::Cell::Text}};
    for (const auto& [field, kind] : kKinds)
      if (list.column(field)) QCOMPARE(list.columnAt(field).kind, kind);

    const sql::Recordset students =
        db().query("select top 20 * from udeHoSoSV where mahs like '1%' order by mahs");
    list.setRowCount(students.rowCount() + 1);
    FillFieldGrid(list, students, 2);
    const sql::Row third = students.row(2);
    QCOMPARE(list.text(4, "Hoten"), third.text("Hoten"));
    QCOMPARE(list.text(4, "NoiSinh"), GetTenDiaPhuong(third.text("NoiSinh")));
    QCOMPARE(list.code(4, "NoiSinh"), third.text("NoiSinh"));
    QCOMPARE(list.text(4, "DanToc"), GetTieuThuc(third.text("DanToc")));
    QCOMPARE(list.isChecked(4, "GioiTinh"), third.flag("GioiTinh"));
  }

  void scholarshipsStandAlone() {
    grid::Grid list;
    list.setColumns(std::vector<grid::Column>{{"mahs", "Mã", 90}, {"muchb", "Mức học bổng", 60}});
    list.setRowCount(4);  // the first holds the credits of the units
    list.setText(3, "muchb", "Khá");
    const auto visible = [&] {
      QList<int> rows;
      for (int row = 1; row <= list.rowCount(); ++row)
        if (list.isRowVisible(row)) rows += row;
      return rows;
    };
    MarkHocBongRows(list, true, 2);
    QCOMPARE(visible(), (QList<int>{1, 3}));
    MarkHocBongRows(list, false, 2);
    QCOMPARE(visible(), (QList<int>{1, 2, 3, 4}));
  }

  void aFieldThatWasEmptiedIsClearedInTheList() {
    grid::Grid list;
    list.setColumns(
        std::vector<grid::Column>{{"heso", "Hệ số", 90, grid::Cell::Number, grid::Tag("4")},
                                  {"matkhau", "Mật khẩu", 90, grid::Cell::Text, grid::Tag("202")}});
    list.setRowCount(1);
    FillFieldGrid(list, db().query("select 2.5 as heso, 'abc' as matkhau"), 1);
    QCOMPARE(list.text(1, "heso"), "2.5");
    QCOMPARE(list.text(1, "matkhau"), "*****");
    FillFieldGrid(list, db().query("select 0 as heso, '' as matkhau"), 1);
    QVERIFY(list.text(1, "heso").isEmpty() && list.text(1, "matkhau").isEmpty());
  }

  void fontsAreKeptAsTexts() {
    const QFont font = FontFromText("Times New Roman,10.5,1,0");
    QCOMPARE(textOfFont(font), "Times New Roman,10.5,1,0");
    QCOMPARE(textOfFont(FontFromText("Arial,9", font)), "Arial,9,1,0");
    QCOMPARE(FontFromText("", font), font);
  }

  void marksRows() {
    grid::Grid list;
    list.setColumns(std::vector<grid::Column>{{"ten", "Tên", 90}, {"gv", "GV", 90}});
    AddGridGroupRow(list, grid::Group1, "nhom", "ten", "Nhóm 1");
    for (const char* key : {"a", "b", "a"})
      list.setCode(AddGridGroupRow(list, grid::Group2, key, "ten", key), 2, key);
    HighlightGridRows(list, "a");
    QCOMPARE(list.currentRow(), 4);
    QVERIFY(list.cellBack(2, 1) == list.cellBack(4, 1) && list.cellBack(2, 1) != list.cellBack(3, 1));
    HighlightGridRows(list, "b", list.column("gv"));
    QCOMPARE(list.currentRow(), 3);
  }
};

QTEST_MAIN(TestRecordGrid)
#include "tst_fieldgrid.moc"
