#include <QLineEdit>
#include <QPushButton>
#include <QtTest>

#include "reportlib/core/clsreport.h"
#include "rules/admissions/noticelayout.h"
#include "rules/admissions/selection.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/database.h"
#include "rules/common/mainwindow.h"
#include "rules/common/session.h"
#include "rules/exams/classexam.h"
#include "rules/exams/register/eligibility.h"
#include "rules/grades/results/results.h"
#include "rules/grades/results/storedresults.h"
#include "rules/graduation/recognition.h"
#include "rules/marksheet/restudies.h"
#include "rules/records/allocation.h"
#include "rules/records/reductions.h"
#include "tests/support/answers.h"
#include "tests/support/everystatus.h"
#include "tests/support/pages.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "widgets/style.h"
#include "windows/graduation/registerwindow.h"
#include "windows/records/groupmove.h"
#include "windows/shared/students/clipmoves.h"

using grades::Repetition;

namespace {

const QStringList kStudying{"đang học", "không đạt", "cấm thi", "hoãn thi"};
const QStringList kArchived{"buộc thôi học", "thôi học", "bảo lưu", "tốt nghiệp", "chuyển ngành"};
const QStringList kApplicants{"trúng tuyển", "trượt", "rút hồ sơ", "chưa xét"};

const QStringList kAdmitted{"trúng tuyển", "chưa xét"};
const QStringList kExamined = kStudying + QStringList{"tốt nghiệp", "trúng tuyển", "trượt", "chưa xét"};

const QString kOtherMajor = "10102";

/// The class studies it now.
QString unitOf(const QString& classCode) {
  return db()
      .value("select top 1 mahp from udeHocBong where Malop = ? order by lanhb desc, stt", {classCode})
      .text()
      .trimmed();
}

QString runningClass(const QString& major) {
  return db().value("select min(Malop) from udeLop where ketthuc = 0 and Malop like ?", {major + '%'}).text();
}

/// The class had it in its first year.
QString earlyUnitOf(const QString& classCode) {
  return db()
      .value("select top 1 mahp from udeHocBong where Malop = ? order by lanhb, stt", {classCode})
      .text()
      .trimmed();
}

/// Nothing of the course is open any more.
void endCourse() { db().exec("delete from udeHocBong where Malop = ?", {kMixedClass}); }

/// Lines that say nothing yet.
void enterInRegister(const QStringList& students) {
  QList<sql::Params> lines;
  for (const QString& student : students) lines += {student, student};
  db().execMany(
      "insert into udeVanBang (mahs, xeploai) select ?, '' where not exists (select 1 from udeVanBang where "
      "mahs = ?)",
      lines);
}

QList<graduation::Recognised> allAs(const QString& rank, const QStringList& students) {
  QList<graduation::Recognised> graduates;
  for (const QString& student : students) graduates.append({student, 7.5, rank});
  return graduates;
}

void registerAll(const QStringList& students, Repetition repetition) {
  QList<grades::Repeater> repeaters;
  for (const QString& student : students) repeaters.append({student, unitOf(kMixedClass)});
  exams::registerRepeaters(repeaters, repetition);
}

void moveToGroup(const QStringList& students, const char* group) {
  ChuyenNhom dialog({.students = students});
  dialog.findChild<ui::ComboList*>()->selectKey(group);
  dialog.accept();
}

/// What a tool is given, and whom of them it is for. Those it must reach, by rows stored under their codes or
/// by a printed page; the others stay as they are and are named, in a box or beside the pages, unless they
/// are `there` already.
struct Tool {
  const char* name;
  QStringList given, meant;
  std::function<Printout(const QStringList& people, Answers& answers)> use;
  QStringList there = {};
};

/// For those that print nothing.
auto storing(std::function<void(const QStringList& people, Answers& answers)> use) {
  return [use](const QStringList& people, Answers& answers) {
    use(people, answers);
    return Printout();
  };
}

auto printing(std::function<Printout(const QString& codes)> print) {
  return [print](const QStringList& people, Answers&) { return print(people.join(',')); };
}

const QList<Tool> kTools{
    {"clipboard into a class", kStudying + kArchived + kApplicants,
     kStudying + QStringList{"trúng tuyển", "chưa xét"},
     storing([](const QStringList& people, Answers& answers) {
       gClipSV = people;
       for (const bool answer : {true, true, false}) answers.give(answer);  // the last is what Return says
       AddToClipboardList(runningClass(kOtherMajor), "ql_sv");
     })},
    {"allocation to classes",
     kApplicants,
     {"trúng tuyển", "chưa xét"},
     storing([](const QStringList& people, Answers& answers) {
       answers.expectError("Đã chuyển 2 hồ sơ");
       tellOfMove(records::TuDongXepLop(people, {{.code = runningClass(kOtherMajor), .seats = 9}}), {});
     })},
    {"archive, for another reason", kStudying + kArchived, kStudying,
     storing([](const QStringList& people, Answers& answers) {
       for (const bool answer : {true, false}) answers.give(answer);
       moveToGroup(people, "LD04");
     })},
    {"back from the archive",
     kArchived,
     {"buộc thôi học", "thôi học", "bảo lưu", "tốt nghiệp"},
     storing([](const QStringList& people, Answers& answers) {
       answers.give(true);
       moveToGroup(people, "DTH");
     })},
    {"recognition", kStudying + kArchived, kStudying + QStringList{"tốt nghiệp"},
     storing([](const QStringList& people, Answers&) {
       endCourse();
       graduation::ChuyenVanBang(allAs("Khá", people));
     })},
    {"recognition, into the archive",
     kStudying + kArchived,
     {"đang học"},
     storing([](const QStringList& people, Answers&) {
       endCourse();
       graduation::ChuyenVanBang(allAs("Khá", people.first(1)), people,
                                 {.reason = "LD01", .day = kSmallSchoolDay});
     }),
     {"tốt nghiệp"}},
    {"numbers of diplomas",
     kStudying + kArchived,
     {"đang học", "cấm thi", "hoãn thi", "tốt nghiệp"},
     storing([](const QStringList&, Answers&) {
       TN_udeVanBang window({"lo", kMixedClass});
       window.grid().setCurrentCell(1, "SoHieu");
       window.DoToolBar("tang");
       window.findChild<QLineEdit*>("bmSText2")->setText("1");
       window.findChild<QPushButton*>("bmButton1")->click();
       window.DoToolBar("luu");
     })},
    {"retakes", kStudying + kArchived, kStudying,
     storing([](const QStringList& people, Answers&) { registerAll(people, Repetition::Retake); })},
    {"restudies", kStudying + kArchived, kStudying,
     storing([](const QStringList& people, Answers&) { registerAll(people, Repetition::Restudy); })},
    {"clipboard into another class's unit", kStudying + kArchived, kStudying,
     storing([](const QStringList& people, Answers&) {
       const QString host = runningClass(kOtherMajor);
       marksheet::DangKyHocLai({.command = "ql_ndiem", .unit = unitOf(host), .owner = host}, people);
     })},
    {"clipboard into a study group", kStudying + kArchived, kStudying,
     storing([](const QStringList& people, Answers&) {
       const QString group = unitOf(kMixedClass) + "2599";
       db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, 'N')", {group});
       catalog::Nhom_DangKy(group, people);
     })},
    {"exam list",
     kStudying + kArchived,
     {"đang học", "không đạt", "hoãn thi", "tốt nghiệp"},
     storing([](const QStringList& people, Answers&) {
       exams::ListChanges changes;
       for (const QString& student : people) changes.written += {{}, {.student = student, .room = "A"}};
       exams::saveClassExam({kMixedClass, unitOf(kMixedClass), "KD01"}, changes, exams::ListDuty::All);
     })},
    {"results of a term", kStudying + kArchived, kStudying + QStringList{"tốt nghiệp"},
     storing([](const QStringList& people, Answers&) {
       QList<grades::TranscriptResult> results;
       for (const QString& student : people) results.append({.student = student, .xepLoai = "Khá"});
       grades::FillXepLoaiColumns(results, grades::ResultKind::Term, 9, grades::StoredResults(people));
     })},
    {"fee reductions", kStudying + kArchived, kStudying + QStringList{"tốt nghiệp"},
     storing([](const QStringList& people, Answers&) {
       QList<Edited<records::Reduction>> reductions;
       for (const QString& student : people)
         reductions += Edited<records::Reduction>{{student, 9}, {student, 9, "DO02"}};
       records::saveReductions("ql_sv", reductions);
     })},
    {"numbers of notices", kApplicants, kAdmitted, storing([](const QStringList& people, Answers&) {
       admissions::GenerateNoticeNumbers(admissions::idsOfCodes(people));
     })},
    {"letters of admission", kApplicants, kAdmitted,
     printing([](const QString& codes) { return gReport().InTrungTuyen(codes, 300); })},
    {"letters on a group's template", kApplicants, kAdmitted, printing([](const QString& codes) {
       return gReport().InThongbao(
           codes, admissions::noticeKey(admissions::noticeTemplateOf(codes.left(kClassCode))));
     })},
    {"student cards", kStudying + kArchived + kApplicants, kStudying,
     printing([](const QString& codes) { return gReport().InTheSV(codes, 1, false); })},
    {"certificates of studies", kStudying + kArchived + kApplicants, kStudying,
     printing([](const QString& codes) { return gReport().InCNQS(codes, 300); })},
    {"certificates in two languages", kStudying + kArchived + kApplicants, kStudying,
     printing([](const QString& codes) { return gReport().InCNDangHoc(codes, 300); })},
    {"sign list", kStudying + kArchived + kApplicants, kExamined, printing([](const QString& codes) {
       return gReport().GetDanhSach(codes, false, unitOf(kMixedClass), false, 1, {});
     })},
    {"sign list of practical work", kStudying + kArchived + kApplicants, kExamined,
     printing([](const QString& codes) {
       return gReport().GetThucHanh(codes, {}, {}, false, unitOf(kMixedClass), {});
     })},
    {"sign list of a past term", kStudying + kArchived,
     kStudying + QStringList{"buộc thôi học", "thôi học", "bảo lưu", "tốt nghiệp"},
     printing([](const QString& codes) {
       return gReport().GetDanhSachTH(codes, false, earlyUnitOf(kMixedClass), {});
     })},
};

/// Everything that is stored under somebody's code.
QHash<QString, QString> rowsOf(const QStringList& people) {
  QHash<QString, QString> rows;
  for (const QString& table : db().tables()) {
    const QList<sql::ColumnInfo> columns = db().columns(table);
    if (std::ranges::none_of(columns, [](const sql::ColumnInfo& column) {
          return column.name.compare("mahs", Qt::CaseInsensitive) == 0;
        }))
      continue;
    const sql::InList theirs = sql::inLists(people).constFirst();
    for (const sql::Row row :
         db().query("select * from " + db().table(table) + " where mahs in " + theirs.sql, theirs.values)) {
      QString& all = rows[row.text("mahs").trimmed()];
      for (int column = 0; column < int(columns.size()); ++column) all += row.text(column) + '|';
      all += table + '\n';
    }
  }
  return rows;
}

}  // namespace

class Reached : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { ui::applyStyle(); }

  void nobodyIsReachedInSilence_data() {
    QTest::addColumn<int>("tool");
    for (int tool = 0; tool < kTools.size(); ++tool) QTest::newRow(kTools[tool].name) << tool;
  }
  void nobodyIsReachedInSilence() {
    QFETCH(int, tool);
    const auto& [name, given, meant, use, there] = kTools[tool];
    useSmallSchool();
    const QMap<QString, QString> people = oneOfEachStatus(unitOf(kMixedClass));
    QStringList codes;
    for (const QString& status : given) codes += people[status];
    enterInRegister(codes);

    Answers answers;
    const QHash<QString, QString> before = rowsOf(codes);
    const Printout paper = use(codes, answers);
    const QHash<QString, QString> after = rowsOf(codes);
    if (paper.document.pageCount() > 0) pages::grab(paper.document, QString(name).replace(' ', '-'));
    const QString printed = pages::texts(paper.document).join(' ');
    const QString told = (answers.shown + paper.remarks).join('\n');
    QStringList reached, unnamed;
    for (const QString& status : given)
      if (before[people[status]] != after[people[status]] ||
          printed.contains("SV " + status, Qt::CaseInsensitive))
        reached += status;
      else if (!told.contains("SV " + status))
        unnamed += status;
    QCOMPARE(reached, meant);
    QCOMPARE(unnamed, there);
  }
};

QTEST_MAIN(Reached)
#include "tst_reached.moc"
