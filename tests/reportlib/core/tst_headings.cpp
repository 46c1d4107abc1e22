#include <QTest>

#include "reportlib/core/clsreport.h"
#include "reportlib/core/gridreport.h"
#include "reportlib/core/listtemplate.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/settings.h"
#include "tests/support/pages.h"
#include "tests/support/transcriptclass.h"

namespace {

const QString kUnit = "9990001", kGroup = "99900012501";
constexpr int kTemplate = 77;

void keepTemplate(const ListTemplate& list) {
  Edited<ListTemplate> edit{{}, list};
  try {
    edit.seen = LoadMauDS(kTemplate);
  } catch (const Refusal&) {  // the first time
  }
  SaveMauDS(kTemplate, edit);
}

ListTemplate nameList() {
  ListTemplate list;
  list.Tieude = "DANH SÁCH";
  list.columns[0] = {"STT", "STT", 40, true};
  list.columns[6] = {"hoten", "Họ và tên", 170, true};
  return list;
}

/// What stands above the table, without blanks.
QString headOf(const report::Document& paper) {
  QString head;
  for (const QString& text : pages::texts(paper, 0)) {
    if (QStringList{"STT", "TT", "Phách"}.contains(text)) break;
    head += text + '\n';
  }
  return head.remove(' ');
}

}  // namespace

/// A heading tells what the database has of everybody on the sheet, and nothing that is true of some.
class Headings : public QObject {
  Q_OBJECT

  enum Fact { ClassName, Major, Level, Mode, Year, kFacts };
  using Facts = std::array<QString, kFacts>;

  static Facts factsOf(const QString& student) {
    const sql::Recordset found = db().query(
        "select c.tenLop, m.tennganh, l.ten, h.ten, 2000 + cast(substring(c.Malop, 6, 2) as int) + "
        "(p.lanhb - 1) / 2 from udeLop c inner join udeNganh m on m.manganh = left(c.Malop, 5) "
        "inner join udeTieuthuc l on left(l.ma, 2) = 'CD' and l.trongso = cast(substring(c.Malop, 9, 1) as "
        "int) "
        "inner join udeTieuthuc h on left(h.ma, 2) = 'HT' and h.trongso = cast(substring(c.Malop, 10, 1) as "
        "int) "
        "left join udeHocBong p on p.Malop = c.Malop and p.mahp = ? where c.Malop = ?",
        {kUnit, student.left(10)});
    const sql::Row row = found.first();
    Facts facts{row.text(0), row.text(1), row.text(2), row.text(3)};
    if (!row.isNull(4)) facts[Year] = QString("%1-%2").arg(row.integer(4)).arg(row.integer(4) + 1);
    return facts;
  }

  static report::Document gridOf(const QStringList& students, const QString& owner,
                                 const QString& layout = {}) {
    QStringList classes;
    for (const QString& student : students) classes += student.left(10);
    const grid::Column columns[] = {{"~stt", "STT", 40}, {"hoten", "Họ và tên", 200}};
    grid::Grid grid;
    grid.setColumns(columns);
    grid.addRow();
    grid.setPrintInfo(classes.join(',') + "||" + (owner.isEmpty() ? kUnit : owner) + "|| || ||");
    return gReport().GetTemplateReport(layout, grid, {}).document;
  }

  /// Seats them in a room of an exam.
  static int seat(const QStringList& students) {
    const int exam = int(db().insert("insert into udeKhoaThi (TotNghiep, ngaythi) values (0, '2025-12-01')"));
    for (const QString& student : students)
      db().exec(
          "insert into udeKhoaThiCT (maKT, mahp, mahs, SBD, phong, Phach) values (?, ?, ?, 'B1', 'P1', 1)",
          {exam, kUnit, student});
    return exam;
  }

 private slots:
  void init() {
    useTranscriptSchool();
    for (const auto set : {&clsReport::DonViCapTren, &clsReport::DonVi}) (gReport().*set)({});
    db().execMany("insert into udeLop (malop, tenLop) values (?, ?)", {{"1010124X21", "Lớp Sáng"},
                                                                       {"1010124Y21", "Lớp Chiều"},
                                                                       {"1010123X23", "Lớp Nghề"},
                                                                       {"1020124X31", "Lớp Kế toán"}});
    db().execMany("insert into udeHocBong (malop, mahp, lanhb) values (?, ?, ?)",
                  {{"1010124X21", kUnit, 3}, {"1010124Y21", kUnit, 3}, {"1010123X23", kUnit, 2}});
    db().execMany("insert into udeHoSoSV (mahs, Hoten) values (?, 'An')",
                  {{"1010124X2101"}, {"1010124X2102"}, {"1010124Y2101"}, {"1010123X2301"}, {"1020124X3101"}});
    db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, N'Nhóm Tối', '2026111')",
              {kGroup});
    keepTemplate(nameList());
  }

  void tellWhatIsTrueOfEverybody_data() {
    QTest::addColumn<QStringList>("students");
    QTest::addColumn<QString>("owner");
    const QString one = "1010124X2101";
    QTest::newRow("one class") << QStringList{one, "1010124X2102"} << "";
    QTest::newRow("classes of a cohort") << QStringList{one, "1010124Y2101"} << "";
    QTest::newRow("cohorts and modes") << QStringList{one, "1010123X2301"} << "";
    QTest::newRow("majors and levels") << QStringList{one, "1020124X3101"} << "";
    QTest::newRow("study group") << QStringList{one, "1010123X2301"} << kGroup;
  }
  void tellWhatIsTrueOfEverybody() {
    QFETCH(QStringList, students);
    QFETCH(QString, owner);
    const QString codes = students.join(',');
    const int exam = seat(students);
    const auto designed = [&](const char* inColumns) {
      SetConfig("inthongtincanhtrai", inColumns);
      return gReport().GetDanhSachTuTao(codes, kTemplate, kUnit, "7g30|01/12/2025|P1|90|", {}, {}, true,
                                        owner);
    };
    clsReport& library = gReport();
    const QString subject = kUnit + " Toán";
    enum Kind : quint8 { Plain, HasNotes, KnowsItsGroup };
    struct Paper {
      const char* name;
      Kind kind;
      QList<Fact> tells;
      Printout printout;
    };
    const QList<Fact> all{ClassName, Major, Level, Mode, Year}, forRooms{Level, Mode},
        forCodes{ClassName, Major, Level};
    const Paper papers[] = {{"list", HasNotes, all, library.GetDanhSach(codes, false, kUnit, false, 1, "T")},
                            {"list2", HasNotes, all, library.GetDanhSach(codes, false, kUnit, false, 2, "T")},
                            {"practical",
                             HasNotes,
                             {ClassName, Level, Mode, Year},
                             library.GetDanhSachTH(codes, false, kUnit, "T")},
                            {"marks", HasNotes, all, library.GetThucHanh(codes, "T", {}, false, kUnit, "2")},
                            {"roll",
                             Plain,
                             {ClassName, Major},
                             library.InDiemDanh(codes, {}, {}, false, 0, 300, kUnit, {}, "Môn:")},
                            {"room", HasNotes, forRooms, library.InDSThiTN(exam, "P1", subject)},
                            {"signing", HasNotes, forRooms, library.InDSThiTN_kyten(exam, "P1", subject)},
                            {"room marks", HasNotes, forRooms, library.InDSThiTN_diem(exam, "P1", subject)},
                            {"door", HasNotes, forRooms, library.InDanPhong(exam, kUnit, "P1")},
                            {"codes", Plain, forCodes, library.InPhach(exam, kUnit, "P1", 0, {})},
                            {"markers", Plain, forCodes, library.InPhachDiem(exam, kUnit, "P1", 0, {})},
                            {"in lines", KnowsItsGroup, forCodes, designed("0")},
                            {"in columns", KnowsItsGroup, all, designed("1")},
                            {"grid", KnowsItsGroup, all, {gridOf(students, owner)}}};

    QList<Facts> facts;
    for (const QString& student : students) facts += factsOf(student);
    QStringList wrong;
    for (const Paper& paper : papers) {
      bool isMixed = false;
      pages::grab(paper.printout.document, QString("%1-%2").arg(QTest::currentDataTag(), paper.name), 1);
      const QString head = headOf(paper.printout.document);
      for (int fact = 0; fact < kFacts; ++fact) {
        QStringList told;
        for (const Facts& one : std::as_const(facts)) told += one[fact];
        told.removeDuplicates();
        isMixed = isMixed || (told.size() > 1 && fact != Year && paper.tells.contains(Fact(fact)));
        if (paper.kind == KnowsItsGroup && !owner.isEmpty() && fact == ClassName) told = {"Nhóm Tối"};
        if (paper.kind == KnowsItsGroup && !owner.isEmpty() && fact == Year) told = {"2026-2027"};
        for (QString text : told) {
          const bool stands = head.contains(text.remove(' ')) && !text.isEmpty();
          if (stands != (told.size() == 1 && paper.tells.contains(Fact(fact))))
            wrong += QString("%1 %2 %3").arg(paper.name, stands ? "tells" : "lacks", text);
        }
      }
      if (const QString page = paper.printout.document.pageText(0); isMixed && paper.kind == HasNotes)
        for (const Facts& one : std::as_const(facts))
          if (!page.contains(one[ClassName]))
            wrong += QString("%1 notes no %2").arg(paper.name, one[ClassName]);
    }
    QCOMPARE(wrong.join('\n'), QString());
  }

  void theFacultyStandsUnderTheSchool() {
    const QString student = "1010124X2101", faculty = GetTieuThuc(majorOf(student).faculty).toUpper();
    QVERIFY(!faculty.isEmpty());
    const QTemporaryDir folder;
    const QString layout = folder.filePath("list.brt");
    SaveReportLayout({.layRep_InTenKhoa = true}, layout, "list");
    ListTemplate list = nameList();
    list.InTenKhoa = true;
    keepTemplate(list);
    SetConfig("inthongtincanhtrai", "1");
    for (const char* parent : {"Ủy ban", ""}) {
      nameSchool(parent, "Cao đẳng A", "215 Bờ Sông");
      const report::Document papers[] = {
          gridOf({student}, {}, layout),
          gReport().GetDanhSachTuTao(student, kTemplate, kUnit, {}, {}, {}, true, {}).document};
      for (const report::Document& paper : papers) {
        pages::grab(paper, QString("faculty-%1-%2").arg(&paper - papers).arg(*parent ? "parent" : "none"));
        QCOMPARE(pages::texts(paper).mid(0, 2), (QStringList{"CAO ĐẲNG A", faculty}));
      }
    }
  }

  /// For whom a designed list is made, and how its exam's subject is called there.
  void aDesignedListNamesTheExam_data() {
    QTest::addColumn<QStringList>("students");
    QTest::addColumn<QString>("subject");
    QTest::addColumn<QString>("named");
    const QStringList classes{"1010124X2101", "1010124Y2101"};
    QTest::newRow("course unit") << classes << kUnit << "Học phần: Toán";
    QTest::newRow("also of a trade") << QStringList{"1010124X2101", "1010123X2301"} << kUnit
                                     << "Học phần: Toán";
    QTest::newRow("graduation") << classes << "2"
                                << "Môn thi: Lý thuyết tổng hợp";
    QTest::newRow("entrance") << QStringList{"2010125X2101"} << "Diem1"
                              << "Môn thi: Điểm 1";
  }
  void aDesignedListNamesTheExam() {
    QFETCH(QStringList, students);
    QFETCH(QString, subject);
    QFETCH(QString, named);
    db().exec("insert into udeHoSoSV (mahs, Hoten) values ('2010125X2101', 'An')");
    ListTemplate list = nameList();
    list.TotNghiep = subject == "2";
    for (const char* inColumns : {"0", "1"})
      for (const bool withoutLevel : {false, true}) {
        SetConfig("inthongtincanhtrai", inColumns);
        list.KhongInCapdaotao = withoutLevel;
        keepTemplate(list);
        const QString head = headOf(gReport()
                                        .GetDanhSachTuTao(students.join(','), kTemplate, subject,
                                                          "7g30|01/12/2025|P1|90|", {}, {}, true, {})
                                        .document)
                                 .remove('\n');
        QVERIFY2(head.contains(QString(named).remove(' ')) && head.contains("P1"), qPrintable(head));
        QCOMPARE(head.contains("Trìnhđộ:"), inColumns[0] == '0' || !withoutLevel);
      }
  }
};

QTEST_MAIN(Headings)
#include "tst_headings.moc"
