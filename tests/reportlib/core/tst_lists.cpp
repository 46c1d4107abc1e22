#include <QTest>

#include "report/page.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/listtemplate.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/settings.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/retakes.h"
#include "system/clock.h"
#include "tests/support/smallschool.h"

namespace {

constexpr int kTemplate = 77;

ListTemplate examList() {
  ListTemplate list;
  list.Tieude = "DANH SÁCH DỰ THI|Lần 1";
  list.signatures[0] = {{{"Giám thị 1", "Lê An"}, {}, {"Trưởng phòng"}}};
  const auto column = [&](int place, const char* code, const char* caption, int width) {
    list.columns[place - 1] = {code, QString::fromUtf8(caption), width, true};
  };
  column(1, "STT", "STT", 40);
  column(3, "sbd", "SBD", 50);
  column(6, "lop", "Tên lớp", 90);
  column(7, "hoten", "Họ và tên", 170);
  column(14, "dtk", "ĐIỂM TK", 50);
  column(15, "D1", "Điểm số", 50);
  column(16, "D2", "Điểm chữ", 50);
  column(22, "ghichu1", "Ghi chú", 70);
  return list;
}

/// The first students of two classes that study the same course unit, the second one a term later; and that
/// unit.
struct TwoClasses {
  QStringList students;
  QString unit;
};
TwoClasses twoClasses() {
  const sql::Recordset found = db().query(
      "select top 1 a.mahp, a.Malop, b.Malop as other from udeHocBong a, udeHocBong b where a.mahp = b.mahp "
      "and len(a.mahp) = 7 and a.Malop < b.Malop "
      "and exists (select 1 from udeHoSoSV where left(MaHS, 10) = a.Malop) "
      "and exists (select 1 from udeHoSoSV where left(MaHS, 10) = b.Malop)");
  TwoClasses result;
  if (found.isEmpty()) return result;
  result.unit = found.first().text("mahp");
  db().exec("update udeHocBong set lanhb = lanhb + 1 where mahp = ? and Malop = ?",
            {result.unit, found.first().text("other")});
  for (const char* column : {"malop", "other"})
    result.students << db().value("select min(MaHS) from udeHoSoSV where MaHS like ?",
                                  {found.first().text(column).trimmed() + '%'})
                           .text()
                           .trimmed();
  return result;
}

void keep(const ListTemplate& list) {
  Edited<ListTemplate> edit{{}, list};
  try {
    edit.seen = LoadMauDS(kTemplate);
  } catch (const Refusal&) {  // the first time
  }
  SaveMauDS(kTemplate, edit);
}

QStringList lines(const Printout& printout) {
  return printout.document.pageText(0).split(u'\n', Qt::SkipEmptyParts);
}

}  // namespace

class TestLists : public QObject {
  Q_OBJECT

 private slots:
  void init() {
    useSmallSchool();
    LoadOptions();
  }

  void templateComesBackAsItWasKept() {
    ListTemplate kept = examList();
    kept.DongTrong = 3;
    kept.AnCotDiem = true;
    keep(examList());
    keep(kept);
    const ListTemplate read = LoadMauDS(kTemplate);
    QCOMPARE(read.Tieude, kept.Tieude);
    QCOMPARE(read.DongTrong, 3);
    QVERIFY(read.AnCotDiem);
    QCOMPARE(read.signatures[0][0].name, "Lê An");
    QCOMPARE(read.columns[6].caption, "Họ và tên");
    QVERIFY(read.columns[6].printed && !read.columns[7].printed);
    QVERIFY_THROWS_EXCEPTION(std::runtime_error, LoadMauDS(kTemplate + 1));
  }

  void printsStudentsOfSeveralClasses_data() {
    QTest::addColumn<QString>("inColumns");
    QTest::newRow("labels and values in columns") << "1";
    QTest::newRow("free lines") << "0";
  }
  void printsStudentsOfSeveralClasses() {
    QFETCH(QString, inColumns);
    SetConfig("inthongtincanhtrai", inColumns);
    ListTemplate list = examList();
    list.DongTrong = 2;
    keep(list);
    const auto [students, unit] = twoClasses();
    QCOMPARE(students.size(), 2);

    // The unknown code in the middle takes no row, and the others keep their own numbers.
    const QString codes = students[0] + ",999999999999," + students[1];
    const Printout printout = gReport().GetDanhSachTuTao(
        codes, kTemplate, unit, "7g30|05/03/2026|A101|90 phút|Đợt 1", "B01,B02,B03", "", true, "");
    const QStringList page = lines(printout);
    QVERIFY(page.contains("DANH SÁCH DỰ THI"));
    for (const char* text : {"B01", "B03", "1", "2", "3", "4", "Điểm", "Điểm chữ", "Giám thị 1", "Lê An"})
      QVERIFY2(page.contains(text), text);
    QVERIFY(!page.contains("B02") && !page.contains("5"));
    QVERIFY(page.filter("A101").size() == 1 && page.filter("Đợt 1").size() == 1);
    QCOMPARE(page.contains("ĐIỂM TK"), inColumns == "1");
    for (const QString& student : students) {
      const QString className =
          db().value("select tenlop from udeLop where malop = ?", {student.left(10)}).text();
      QVERIFY2(page.contains(className), qPrintable(className));
    }
    QCOMPARE(printout.remarks.size(), 1);
    QVERIFY(printout.remarks[0].contains("999999999999"));
    const QStringList withoutDay =
        lines(gReport().GetDanhSachTuTao(codes, kTemplate, unit, "7g30||A101||", "", "", true, ""));
    QVERIFY(!withoutDay.filter("7g30").isEmpty() && withoutDay.filter("7g30,").isEmpty());
  }

  void whoLeftOrWasBannedSinceHeWasSeatedIsSaidNotToSit() {
    keep(examList());
    const auto [students, unit] = twoClasses();
    db().exec("delete from udeVanBang where mahs = ?", {students[0]});
    const auto saidOn = [&, &students = students, &unit = unit](QDate day) {
      const QString exam = "7g30|" + day.toString("dd/MM/yyyy") + "|A101||";
      const Printout printout =
          gReport().GetDanhSachTuTao(students.join(u','), kTemplate, unit, exam, "B01,B02", "", true, "");
      return QList{lines(printout).count("Không dự thi"), printout.remarks.size()};
    };
    QCOMPARE(saidOn(sys::today()), (QList<qsizetype>{0, 0}));
    db().exec("update udeHoSoSV set luu = 1, lydoluu = 'LD05' where mahs = ?", {students[0]});
    grades::saveRegister(
        {{students[1], unit, [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    QCOMPARE(saidOn(sys::today()), (QList<qsizetype>{2, 2}));
    QCOMPARE(saidOn(sys::today().addDays(-1)), (QList<qsizetype>{0, 0}));
    QCOMPARE(saidOn({}), (QList<qsizetype>{0, 0}));  // both have sat it
    for (const auto& [student, mark] : {std::pair(students[0], sql::Value()), {students[1], 0}})
      db().exec("update udediem" + student.left(5) + " set diem = ? where mahs = ? and mahp = ?",
                {mark, student, unit});
    QCOMPARE(saidOn({}), (QList<qsizetype>{2, 2}));  // a zero stands for the ban
  }

  void whoPassesAfterAnAppealDoesNotSitTheRetake() {
    keep(examList());
    const auto [students, unit] = twoClasses();
    db().exec("delete from udeMienThi");
    db().exec("update udeHoSoSV set luu = 0");
    for (const QString& student : students) {
      db().exec("delete from udediem" + student.left(5) + " where mahs = ? and mahp = ?", {student, unit});
      grades::storeMarks({.command = grades::kMarkSheetCommand, .unit = unit, .owner = student.left(10)},
                         {{student, "KD98", 6}, {student, "KD01", student == students[0] ? 8 : 2}});
    }
    grades::DangKyThiLai(students, unit, grades::Repetition::Retake);
    const auto absentFrom = [&, &students = students, &unit = unit](QDate day, const char* column) {
      const QString exam = "7g30|" + day.toString("dd/MM/yyyy") + "|A101||" + GetTieuThuc(column);
      return lines(gReport().GetDanhSachTuTao(students.join(u','), kTemplate, unit, exam, "B01,B02", "", true,
                                              ""))
          .count("Không dự thi");
    };
    QCOMPARE(absentFrom({}, "KD02"), 1);
    QCOMPARE(absentFrom({}, "KD01"), 0);  // which she has sat
    QCOMPARE(absentFrom(sys::today().addDays(1), ""), 1);
  }

  void eachModelHasItsOwnMarkColumns() {
    for (const auto& [inColumns, place, isMark] :
         {std::tuple("0", 13, true), {"0", 19, false}, {"1", 13, false}, {"1", 19, true}}) {
      SetConfig("inthongtincanhtrai", inColumns);
      ListTemplate list;
      list.columns[place - 1] = {"D1", "Cột", 50, true};
      keep(list);
      const auto [students, unit] = twoClasses();
      QCOMPARE(lines(gReport().GetDanhSachTuTao(students[0], kTemplate, unit, "", "", "", true, ""))
                   .contains("Điểm"),
               isMark);
    }
  }

  /// The designer keeps its columns at the same places for both models.
  void theCaptionSpansAllSixMarks() {
    ListTemplate list;
    const char* codes[] = {"STT",      "SoHS",     "sbd",     "phach", "MaSV", "lop",   "hoten",
                           "gioitinh", "ngaysinh", "noisinh", "made",  "soto", "dtbkt", "dtk",
                           "D1",       "D2",       "D3",      "D4",    "D5",   "D6",    "kyten"};
    for (int i = 0; const char* code : codes) list.columns[i++] = {code, code, 45, i >= 12};
    keep(list);
    const auto [students, unit] = twoClasses();
    for (const char* inColumns : {"0", "1"}) {
      SetConfig("inthongtincanhtrai", inColumns);
      const Printout printout =
          gReport().GetDanhSachTuTao(students[0], kTemplate, unit, "", "", "", true, "");
      const report::Document::Page& page = printout.document.page(0);
      const auto rectOf = [&](const QString& text) {
        for (const report::Box* box : page.texts())
          if (page.textOf(*box) == text) return box->rect();
        return QRect();
      };
      const QRect caption = rectOf("Điểm");
      QCOMPARE(caption.left(), rectOf("D1").left());
      QCOMPARE(caption.right(), rectOf("D6").right());
      QVERIFY(rectOf("kyten").top() == caption.top());
    }
  }

  /// Both classes are asked for tuition in the first one's term only, in which the other doesn't study the
  /// unit.
  void leavesOutWhoOwesForTheTermOfTheirClass() {
    keep(examList());
    SetConfig("KTHP", "1");
    const auto [students, unit] = twoClasses();
    const int term =
        db().value("select lanhb from udeHocBong where mahp = ? and Malop = ?", {unit, students[0].left(10)})
            .integer();
    db().exec("delete from udeMucHP");
    db().exec("delete from udeChiTietHP");
    for (const QString& student : students)
      db().exec(
          "insert into udeMucHP (manganh, mahedt, Nam, mahocky, Loai, sotien) values (?, ?, ?, ?, '0', "
          "1000000)",
          {student.left(10), student.mid(9, 1), 2000 + student.mid(5, 2).toInt(), term});
    const auto print = [&] {
      return gReport().GetDanhSachTuTao(students.join(u','), kTemplate, unit, "", "B01,B02", "", true, "");
    };
    const Printout printout = print();
    QVERIFY(lines(printout).contains("B02") && !lines(printout).contains("B01"));
    QCOMPARE(printout.remarks.size(), 1);
    QVERIFY(printout.remarks[0].contains(students[0]));

    // The other class has no plan of its own any more, but its major has one.
    db().exec("update udeHocBong set Malop = left(Malop, 5) where mahp = ? and Malop = ?",
              {unit, students[1].left(10)});
    QVERIFY(lines(print()).contains("B02"));

    // For a graduation exam the chosen term must be paid, and what is owed of the others is remarked.
    ListTemplate graduation = examList();
    graduation.TotNghiep = true;
    keep(graduation);
    const auto choose = [student = students[0]](int termOfClass) {
      const SchoolTerm chosen = GetNamHocTuHocKy(termOfClass, student);
      chooseThisTerm("OptionsInnam", chosen.year);
      chooseThisTerm("OptionsInhocky", QString::number(chosen.term));
    };
    choose(term);
    QVERIFY_THROWS_EXCEPTION(
        std::runtime_error, gReport().GetDanhSachTuTao(students[0], kTemplate, "1", "", "B01", "", true, ""));
    choose(term + 2);  // the same term of the next school year
    QVERIFY(lines(gReport().GetDanhSachTuTao(students[0], kTemplate, "1", "", "B01", "", true, ""))
                .contains("1 000 000"));
  }
};

QTEST_MAIN(TestLists)
#include "tst_lists.moc"
