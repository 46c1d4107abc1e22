#include <QRandomGenerator>
#include <QtTest>

#include "rules/attendance/roll.h"
#include "rules/catalog/studygroups.h"
#include "rules/common/mainwindow.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/session.h"
#include "rules/exams/register/eligibility.h"
#include "rules/exams/register/retakelist.h"
#include "rules/grades/entry/markstore.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyregister.h"
#include "rules/marksheet/restudies.h"
#include "rules/marksheet/sheetactions.h"
#include "rules/marksheet/takingback.h"
#include "rules/records/access.h"
#include "rules/records/archive.h"
#include "rules/records/exemptions.h"
#include "rules/records/students.h"
#include "rules/transcripts/repeatedterms.h"
#include "tests/marksheet/taught.h"
#include "tests/support/answers.h"
#include "tests/support/asking.h"
#include "tests/support/choosing.h"
#include "tests/support/pressing.h"
#include "tests/support/smallschool.h"
#include "widgets/combolist.h"
#include "widgets/style.h"
#include "windows/base/guarded.h"
#include "windows/catalog/commands.h"
#include "windows/catalog/groupmembers.h"
#include "windows/exams/register/registereditor.h"
#include "windows/exams/register/retakewindow.h"
#include "windows/marksheet/restudypanel.h"

// Studying a unit again, and taking that back, through every window that offers it: whoever goes through has
// the same marks.

namespace {

const QString kFirstStudy = "KD01=2 KD02=8 KD10=6.4 KD97=6.4 KD98=4 KD99=2.8";
const QString kNewStudy = "KD01=3 KD10=3.8 KD98=5 KD99=3.8";

/// A unit whose exam the class has sat. The first student has passed in the second sitting.
struct Finished : Taught {
  QString student = students[0], host;  ///< another class
  QString lastYears = unit + "2499", group = unit + "2599";

  Finished() {
    QList<grades::MarkEdit> marks{{student, "KD02", 8}};
    for (const QString& one : students) marks += {{one, "KD98", 4}, {one, "KD01", 2}};
    grades::storeMarks(sheetOf(classCode), marks);
    host =
        one("select max(Malop) from udeLop where left(Malop, 5) = '10101' and Malop <> ? and "
            "isnull(ketthuc, 0) = 0",
            {classCode});
    for (const QString& one : {lastYears, group})
      db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, ?)", {one, one});
  }

  /// In which classes and groups take the unit.
  QHash<QString, int> years() const {
    QHash<QString, int> found{{lastYears, 2024}, {group, 2025}};
    for (const QString& code : {classCode, host}) {
      const int term =
          one("select max(lanhb) from udeHocBong where Malop = ? and mahp = ?", {code, unit}).toInt();
      found[code] = 2000 + code.mid(5, 2).toInt() + (term - 1) / 2;
    }
    return found;
  }
  /// The class of the next cohort, which has all exams before it.
  QString nextCohort() const {
    const QString next =
        classCode.left(5) + QString::number(classCode.mid(5, 2).toInt() + 1) + classCode.mid(7);
    if (count("udeLop where Malop = ?", {next}) > 0) return next;
    db().exec("insert into udeLop (Malop, tenlop, ketthuc) values (?, 'N', 0)", {next});
    db().exec(
        "insert into udeHocBong (Malop, mahp, lanhb) select ?, mahp, lanhb from udeHocBong where Malop = ?",
        {next, classCode});
    for (const char* number : {"01", "02", "03"})
      db().exec("insert into udeHoSoSV (mahs, Hoten, stt) values (?, 'N', 1)", {next + number});
    return next;
  }
  grades::RegisterEntry entry() const { return grades::StudyRegister({student}, unit).entry(student, unit); }

  grades::MarkEntry sheetOf(const QString& owner) const { return {grades::kMarkSheetCommand, unit, owner}; }
  void enterNewMarks(const QString& owner) const {
    grades::storeMarks(sheetOf(owner), {{student, "KD98", 5}, {student, "KD01", 3}});
  }
  /// Where he is on the sheet beside his own class.
  QStringList places() const {
    QStringList owners;
    if (codesOf(marksheet::LoadDanhSachHocLai(host, unit)).contains(student)) owners += host;
    for (const QString& one : {lastYears, group})
      if (codesOf(listStudents(one)).contains(student)) owners += one;
    return owners;
  }
};

void useOnGroup(const QString& command, const QString& group) {
  CommandRegistry commands;
  catalog::addCommands(commands);
  commands.find(command)->action({.kind = "nh", .code = group, .name = "N"});
}

/// `again` answers the questions whether he studies it again.
void addToGroup(const Finished& taught, const QString& group, Answers& answers, const QVariantList& again) {
  gClipSV = {taught.student};
  for (const QVariant& answer : QVariantList{true} + again) answers.give(answer);
  useOnGroup("nh_add", group);
}

void cancelInGroup(const Finished& taught, const QString& group, bool cancelled) {
  Nhom_QuaTrinh window({.kind = "nh", .code = group});
  window.grid().editCell(window.grid().findRow(taught.student), "huy", cancelled ? "1" : "0");
}

void moveToGroup(const Finished& taught, const QString& from, const QString& to, Answers& answers,
                 const QVariantList& again) {
  Nhom_QuaTrinh window({.kind = "nh", .code = from});
  window.grid().setCurrentCell(window.grid().findRow(taught.student), "quatrinh");
  answers.giveDialog([&](QDialog& dialog) { return dialog.findChild<ui::ComboList*>()->selectKey(to); });
  for (const QVariant& answer : QVariantList{true} + again) answers.give(answer);
  window.DoToolBar("chuyen");
}

void usePanel(const Finished& taught, const char* button) {
  gClipSV = {taught.student};
  RestudyPanel panel;
  panel.load(taught.sheetOf(taught.host));
  if (auto* list = panel.findChild<grid::Grid*>("gridHL"); list->rowCount() > 0) list->setCurrentCell(1, 1);
  press(panel, button);
}

void tickInRegister(const Finished& taught, bool again) {
  udeCamThi window({.kind = "lo", .code = taught.classCode});
  chooseIn(window, "cboHocPhan", taught.unit);
  window.grid().editCell(window.grid().findRow(taught.student), "hl", again ? "1" : "0");
  window.DoToolBar("save");
}

void takeOffList(const Finished& taught, Answers& answers) {
  udeDiem_ThiLai window({.kind = "lo", .code = taught.classCode});
  window.DoToolBar("refresh1");
  chooseIn(window, "cboHocPhan", taught.unit);
  window.grid().setCurrentCell(window.grid().findRow(taught.student), "hoten");
  answers.give(true);
  window.DoToolBar("xoa");
}

/// Brings the student to study the unit again, and gives whose sheet he is on then.
struct WayIn {
  const char* name;
  std::function<QString(const Finished& taught, Answers& answers)> go;
};
const WayIn kWaysIn[] = {
    {"with another class",
     [](const Finished& taught, Answers&) {
       usePanel(taught, "Đăng ký Clip");
       return taught.host;
     }},
    {"into a group, from the clipboard",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.group, answers, {true});
       return taught.group;
     }},
    {"into a group, with the class",
     [](const Finished& taught, Answers& answers) {
       currentChoice = [code = taught.classCode] { return TreeChoice{.kind = "lo", .code = code}; };
       for (int question = 0; question < 2; ++question) answers.give(true);
       useOnGroup("nh_lop", taught.group);
       return taught.group;
     }},
    {"back into a group that he had cancelled",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.group, answers, {false});
       cancelInGroup(taught, taught.group, true);
       answers.give(true);
       cancelInGroup(taught, taught.group, false);
       return taught.group;
     }},
    {"into the next year's group",
     [](const Finished& taught, Answers& answers) {
       addToGroup(taught, taught.lastYears, answers, {false});
       moveToGroup(taught, taught.lastYears, taught.group, answers, {true});
       return taught.group;
     }},
    {"ticked in the register",
     [](const Finished& taught, Answers&) {
       tickInRegister(taught, true);
       return taught.classCode;
     }},
    {"by the results",
     [](const Finished& taught, Answers&) {
       exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
       return taught.classCode;
     }},
};

/// Takes it back, wherever he studies.
struct WayOut {
  const char* name;
  std::function<void(const Finished& taught, Answers& answers)> go;
  bool fromClass, fromGroup;
};
const WayOut kWaysOut[] = {
    {"off the other class's list", [](const Finished& taught, Answers&) { usePanel(taught, "Xoá"); }, true,
     false},
    {"out of the group",
     [](const Finished& taught, Answers&) { catalog::Nhom_XoaDangKy(taught.group, {taught.student}); }, false,
     true},
    {"cancelled in the group",
     [](const Finished& taught, Answers&) { cancelInGroup(taught, taught.group, true); }, false, true},
    {"with the group", [](const Finished& taught, Answers&) { catalog::deleteGroup(taught.group); }, false,
     true},
    {"off the list of re-studies", takeOffList, true, true},
    {"unticked in the register", [](const Finished& taught, Answers&) { tickInRegister(taught, false); },
     true, true},
};

/// The marks of a study.
struct Study {
  QString test, exam;
  bool isEmpty() const { return test.isEmpty() && exam.isEmpty(); }
};

/// What becomes of one student's studies of a unit.
struct Model {
  QList<Study> before;  ///< set aside, the first study first
  Study now;
  QHash<QString, int> years;  ///< in which classes and groups take the unit
  grades::Process state = grades::Process::Normal;
  bool registered = false;
  bool came = false;  ///< began to study it again by coming to a place
  bool paid = false, archived = false, knowsNextCohort = false;
  int missed = 0, missedBefore = 0;  ///< with his class
  QSet<QString> places, groups;

  /// He has missed the exam where he was, and comes to a place of a later year.
  bool isLate(const QString& next) const {
    int last = 0;
    for (const QString& place : registered ? places : groups + places)
      if (place != next) last = std::max(last, years.value(place));
    return now.exam.isEmpty() && last > 0 && last < years.value(next) && state != grades::Process::Deferred &&
           (!now.isEmpty() || state == grades::Process::Banned);
  }
  void study(const QString& place, bool again = true) {
    const bool ends = registered ? !now.exam.isEmpty() : !now.isEmpty();
    const bool anew = again && (ends || isLate(place));
    came = anew ? !place.isEmpty() : came && (place.isEmpty() || !places.isEmpty());
    if (anew) {
      if (!now.isEmpty()) before += std::exchange(now, {});
      places.clear();
    }
    if (anew || (place.isEmpty() && !registered)) missedBefore += std::exchange(missed, 0);
    registered |= anew || place.isEmpty();
  }
  void joinGroup(const QString& group, bool again) {
    const bool awaitsExam = !registered && now.exam.isEmpty() && state == grades::Process::Deferred;
    study(group, again && !awaitsExam);
    groups += group;
    places.removeIf([](const QString& place) { return place.size() == 10; });  // a class
    if (registered) places += group;
  }
  /// In the study before, if he is registered for another. What the one hasn't the other loses.
  void miss(int periods, bool before) {
    (registered && before ? missedBefore : missed) += periods;
    if (missed < 0) missedBefore += std::exchange(missed, 0);
    if (missedBefore < 0) missed = std::max(missed + std::exchange(missedBefore, 0), 0);
  }
  bool goesOn() const { return paid || !now.isEmpty() || !places.isEmpty(); }
  bool hasBegun() const { return goesOn() || missed > 0; }
  void takeBack() {
    if (now.isEmpty()) {
      if (!before.isEmpty()) now = before.takeLast();
      groups -= std::exchange(places, {});
      came = false;
      missed = 0;
    }
    registered = !before.isEmpty();
    if (!registered) missed += std::exchange(missedBefore, 0);
  }
  void leave(const QString& place) {
    groups -= place;
    if (places.remove(place) && registered && came && !goesOn()) takeBack();
  }
};

/// Somebody goes through any of them, and the model with him.
struct Door {
  const char* name;
  std::function<void(const Finished& taught, Model& model, QRandomGenerator& random)> go;
};
bool isExempt(const Finished& taught) { return taught.entry().state == grades::Process::Exempt; }
const Door kDoors[] = {
    {"joins a group",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       const QString group = random.bounded(2) ? taught.group : taught.lastYears;
       const bool again = random.bounded(4) > 0;
       if (model.archived || model.groups.contains(group)) return;
       catalog::Nhom_DangKy(group, {taught.student}, grades::StudiesAgain{{{taught.student, again}}});
       model.joinGroup(group, again);
     }},
    {"moves to another group",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       const bool again = random.bounded(2);
       if (model.archived || !model.groups.contains(taught.lastYears) ||
           count("udeLopHocPhanCT where malopHP = ? and mahs = ?", {taught.group, taught.student}) > 0)
         return;
       catalog::moveMembers(taught.lastYears, taught.group, {taught.student},
                            grades::StudiesAgain{{{taught.student, again}}});
       model.joinGroup(taught.group, again);
       model.groups -= taught.lastYears;
       model.places -= taught.lastYears;
     }},
    {"leaves a group",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       const QString group = random.bounded(2) ? taught.group : taught.lastYears;
       if (random.bounded(2) && model.groups.contains(group))
         cancelInGroup(taught, group, true);
       else
         catalog::Nhom_XoaDangKy(group, {taught.student});
       model.leave(group);
     }},
    {"joins a class",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       const QString host = random.bounded(3) ? taught.host : taught.classCode;
       if (model.archived || model.places.contains(host)) return;
       marksheet::DangKyHocLai(taught.sheetOf(host), {taught.student});
       model.study(host);
       model.places += host;
     }},
    {"leaves it",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       const QString host = random.bounded(3) ? taught.host : taught.classCode;
       marksheet::removeRestudy(taught.sheetOf(host), taught.student);
       model.leave(host);
     }},
    {"sits the exam",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (isExempt(taught)) return;
       const double mark = random.bounded(1, 100) / 10.0;
       grades::storeMarks(taught.sheetOf(taught.classCode),
                          {{taught.student, "KD98", 5}, {taught.student, "KD01", mark}});
       model.now = {"5", QString::number(mark)};
     }},
    {"takes a test",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (isExempt(taught)) return;
       const double mark = random.bounded(1, 100) / 10.0;
       grades::storeMarks(taught.sheetOf(taught.classCode), {{taught.student, "KD98", mark}});
       model.now.test = QString::number(mark);
     }},
    {"is in the next cohort for a while",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       if (model.archived) return;
       const QString next = taught.nextCohort();
       const auto move = [](const QString& student, const QString& to) {
         return records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
       };
       const QString there = move(taught.student, next);
       const grades::RegisterEntry entry =
           grades::StudyRegister({there}, taught.unit).entry(there, taught.unit);
       QVERIFY(entry.state != grades::Process::Deferred);
       QVERIFY(entry.absences.total() == 0 || model.knowsNextCohort);
       attendance::storeRoll(
           {next, taught.unit},
           {{.student = there, .sitting = {.day = kSmallSchoolDay}, .missed = attendance::Missed{2, true}}});
       QCOMPARE(attendance::loadAbsences({next, taught.unit}).size(), 1);
       model.knowsNextCohort = true;
       QCOMPARE(move(there, taught.classCode), taught.student);
       QCOMPARE(taught.entry().state, model.state);
     }},
    {"loses his marks",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       if (isExempt(taught)) return;
       QList<grades::MarkEdit> none;
       for (const char* column : {"KD02", "KD01", "KD98"}) none.append({taught.student, column, {}});
       grades::storeMarks(taught.sheetOf(taught.classCode), none);
       model.now = {};
     }},
    {"is registered",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       if (model.archived) return;
       exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
       model.study({});
     }},
    {"comes off the list",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       exams::removeRegistrations({taught.classCode, taught.unit, grades::Repetition::Restudy},
                                  {{.code = taught.student}});
       if (model.registered) model.takeBack();
     }},
    {"gets a tick or a missed period",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       udeCamThi window({.kind = "lo", .code = taught.classCode});
       chooseIn(window, "cboHocPhan", taught.unit);
       const int row = window.grid().findRow(taught.student);
       const QString column = QStringList{"ct", "kt", "hl", "VangLT"}[random.bounded(4)];
       const bool ticked = window.grid().number(row, column) > 0;
       if (column == "hl" && model.paid) return;  // asks first
       const int shown = int(window.grid().number(row, column));
       if (!window.grid().editCell(row, column, QString::number(column == "VangLT" ? shown + 1 : !ticked)))
         return;
       window.DoToolBar("save");
       if (column == "VangLT") model.miss(1, !model.hasBegun());
       if (column == "hl" && !ticked)
         model.study({});
       else if (model.registered && (column == "hl" || (column != "VangLT" && !ticked && !model.hasBegun())))
         model.takeBack();
     }},
    {"is absent from his class, or wasn't",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (model.archived) return;
       const QDate day = kSmallSchoolDay.addDays(random.bounded(3));
       const int periods = random.bounded(4);
       const sql::Value before =
           db().value("select SoTietVang from udeDiemdanh where mahs = ? and mahp = ? and ngay = ?",
                      {taught.student, taught.unit, day});
       attendance::storeRoll({taught.classCode, taught.unit},
                             {{.student = taught.student,
                               .sitting = {.day = day},
                               .missed = attendance::Missed{periods, true}}});
       const bool elsewhere =
           model.places.isEmpty() ? model.now.isEmpty() : !model.places.contains(taught.classCode);
       const int stored = model.missed + model.missedBefore, more = periods - int(before.integer());
       model.miss(std::max(more, -stored), elsewhere);
     }},
    {"pays",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (random.bounded(3) > 0) return;
       db().exec("insert into udeChiTietHP (mahs, Khoan, sotien) values (?, ?, 1000)",
                 {taught.student, taught.unit + '2'});
       model.paid = true;
     }},
    {"is exempted in his record, or no more",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       const bool begun = model.hasBegun();
       const grades::RegisterEntry entry =
           grades::StudyRegister({taught.student}, taught.unit).entry(taught.student, taught.unit);
       const bool was = entry.state == grades::Process::Exempt;
       if (!was && entry.state != grades::Process::Normal) return;
       records::saveExemptions(taught.student, {{taught.unit, !was, "x"}});
       if (model.registered && !was && !begun) model.takeBack();
     }},
    {"is registered for a retake",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       if (model.archived) return;
       exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Retake);
     }},
    {"leaves the school, or comes back",
     [](const Finished& taught, Model& model, QRandomGenerator&) {
       model.archived = !model.archived;
       if (model.archived)
         records::archiveStudents({taught.student}, {.reason = "LD02", .day = kSmallSchoolDay});
       else
         records::returnStudents({taught.student});
     }},
};

QString textOf(const QString& place, const Study& study) {
  return place + '=' + study.test + '/' + study.exam;
}
/// The marks of test and exam, study by study, and whether he is registered.
QString found(const Finished& taught) {
  QMap<QString, Study> marks;
  for (const sql::Row row :
       db().query("select rtrim(mahp), left(maheso, 4), diem from udediem10101 where mahs = ? and diem is "
                  "not null and "
                  "(mahp = ? and maheso in ('KD98', 'KD01') or mahp like 'LAN_' and maheso in (?, ?))",
                  {taught.student, taught.unit, "KD98 " + taught.unit, "KD01 " + taught.unit}))
    (row.text(1) == "KD98" ? marks[row.text(0)].test : marks[row.text(0)].exam) = row.text(2);
  QStringList studies;
  for (const auto& [place, study] : marks.asKeyValueRange()) studies += textOf(place, study);
  const grades::RegisterEntry entry = taught.entry();
  if (entry.restudy) studies += "registered";
  studies += QString("missed=%1+%2").arg(entry.missedBefore.total()).arg(entry.missed().total());
  return studies.join(' ');
}
/// What his class's sheet shows for the study before and for this one.
QString missed(const Finished& taught, const QString& student) {
  const grades::UnitSheet sheet(taught.unit, {}, {student});
  const grades::MarkLine& line = sheet.line(student);
  const bool barred = line.verdict.outcomeText.startsWith("Học lại (");
  return QString("%1, %2%3")
      .arg(line.missedAtFirst.total())
      .arg(line.missed.total())
      .arg(barred ? " barred" : "");
}
QString missed(const Finished& taught) { return missed(taught, taught.student); }
QString expected(const Finished& taught, const Model& model) {
  QStringList studies;
  if (!model.now.isEmpty()) studies += textOf(taught.unit, model.now);
  for (qsizetype study = 0; study < model.before.size(); ++study)
    studies += textOf(QString("LAN%1").arg(study + 1), model.before[study]);
  if (model.registered) studies += "registered";
  studies += QString("missed=%1+%2").arg(model.missedBefore).arg(model.missed);
  return studies.join(' ');
}

}  // namespace

class StudyAgain : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { ui::applyStyle(); }
  void init() { useSmallSchool(); }

  void everyWayInSetsTheFirstMarksAside_data() {
    QTest::addColumn<int>("way");
    for (int way = 0; way < int(std::size(kWaysIn)); ++way) QTest::newRow(kWaysIn[way].name) << way;
  }
  void everyWayInSetsTheFirstMarksAside() {
    QFETCH(const int, way);
    const Finished taught;
    QCOMPARE(taught.stored(0), kFirstStudy);
    Answers answers;
    taught.enterNewMarks(kWaysIn[way].go(taught, answers));
    QCOMPARE(taught.stored(0), kNewStudy);
    QVERIFY(taught.stored(0, "LAN1").contains("KD02 " + taught.unit + "=8"));
  }

  void everyWayOutBringsThemBack_data() {
    QTest::addColumn<int>("in");
    QTest::addColumn<int>("out");
    for (const int in : {0, 1})
      for (int out = 0; out < int(std::size(kWaysOut)); ++out)
        if (in == 0 ? kWaysOut[out].fromClass : kWaysOut[out].fromGroup)
          QTest::addRow("%s, %s", kWaysIn[in].name, kWaysOut[out].name) << in << out;
  }
  void everyWayOutBringsThemBack() {
    QFETCH(const int, in);
    QFETCH(const int, out);
    const Finished taught;
    Answers answers;
    const QString owner = kWaysIn[in].go(taught, answers);
    QCOMPARE(taught.places(), QStringList{owner});
    kWaysOut[out].go(taught, answers);
    QCOMPARE(taught.stored(0), kFirstStudy);
    QCOMPARE(taught.stored(0, "LAN1"), "");
    QCOMPARE(taught.places(), QStringList());
    // The sheet where he studied may still stand open.
    answers.expectError("không còn học");
    guarded("sheet", [&] {
      grades::storeMarks(taught.sheetOf(owner), {{taught.student, "KD98", 5}},
                         {.seen = [](const grades::MarkEdit&) { return std::optional<double>(); }});
    });
  }

  /// No mark is doubled, none hidden without a registration, and none deleted.
  void whateverHappensEachStudyStaysWhole() {
    constexpr int kSequences = 40, kSteps = 15;
    for (int seed = 0; seed < kSequences; ++seed) {
      useSmallSchool();
      const Finished taught;
      Answers answers;
      Model model{.now = {"4", "2"}, .years = taught.years()};
      // Others in his groups only sit the exam again.
      const QStringList others = taught.students.mid(1, 2);
      for (const QString& group : {taught.lastYears, taught.group})
        catalog::Nhom_DangKy(group, others, grades::StudiesAgain{{{others[0], false}, {others[1], false}}});
      QRandomGenerator random(seed);
      QStringList way;
      for (int step = 0; step < kSteps; ++step) {
        const Door& door = kDoors[random.bounded(int(std::size(kDoors)))];
        way += door.name;
        model.state = taught.entry().state;
        door.go(taught, model, random);
        QVERIFY2(found(taught) == expected(taught, model),
                 qPrintable(
                     QString("%1: %2, not %3").arg(way.join(", "), found(taught), expected(taught, model))));
        const bool awaitsExam = model.registered && model.now.exam.isEmpty();
        if (awaitsExam && !model.groups.isEmpty() && model.places == model.groups &&
            taught.entry().state == grades::Process::Banned)
          QVERIFY2(grades::bannedFrom(taught.unit, {taught.student}).contains(taught.student),
                   qPrintable("not barred: " + way.join(", ")));
      }
    }
  }

  void newMarksStay() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    taught.enterNewMarks(taught.group);
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);
    tickInRegister(taught, false);
    QVERIFY(answers.shown.last().contains("Không chuyển được điểm lần 1"));
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  void theClerkDecides() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {QVariant()});
    QCOMPARE(taught.places(), QStringList());
    QVERIFY(answers.shown.last().startsWith("Đã học xong học phần"));
    addToGroup(taught, taught.group, answers, {false});  // for a retake
    QCOMPARE(taught.stored(0), kFirstStudy);
    cancelInGroup(taught, taught.group, true);
    answers.give(QVariant());
    cancelInGroup(taught, taught.group, false);
    QCOMPARE(taught.places(), QStringList());
  }

  /// Whose exam is still to come hasn't finished, neither the first study nor another.
  void aMoveWithinOneStudyKeepsItsMarks() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {true});
    grades::storeMarks(taught.sheetOf(taught.lastYears), {{taught.student, "KD98", 7}});
    moveToGroup(taught, taught.lastYears, taught.group, answers, {false});
    QCOMPARE(taught.stored(0), "KD98=7");
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD98", {}}});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);

    db().exec("delete from udediem10101 where mahp = ? and lan <> 98", {taught.unit});
    addToGroup(taught, taught.group, answers, {});
    QCOMPARE(taught.stored(0), "KD98=4");
  }

  void aThirdStudyLeavesTheSecondBehind() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {true});
    taught.enterNewMarks(taught.lastYears);
    moveToGroup(taught, taught.lastYears, taught.group, answers, {true});
    QCOMPARE(taught.stored(0), "");
    QVERIFY(taught.stored(0, "LAN1").contains("KD02"));
    const grades::MarkBook book = grades::loadMarks({taught.student});
    QCOMPARE(grades::GetDiemMon(book.students()[0], taught.unit, grades::MarkKind::Final).text(), "3.8");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);

    // The old group keeps him as a member, and nothing else.
    addToGroup(taught, taught.lastYears, answers, {false});
    addToGroup(taught, taught.group, answers, {true});
    QVERIFY_THROWS_EXCEPTION(Refusal, taught.enterNewMarks(taught.lastYears));
    QCOMPARE(taught.stored(0), "");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  void whoHasLeftTheGroupStopsNobodyElse() {
    const Finished taught;
    const QStringList members = taught.students.first(2);
    Answers answers;
    catalog::Nhom_DangKy(taught.group, members,
                         grades::StudiesAgain{{{members[0], true}, {members[1], true}}});
    marksheet::StoredEntry entered{.entry = taught.sheetOf(taught.group),
                                   .edits = {{members[0], "KD98", 5}, {members[1], "KD98", 5}}};
    marksheet::storeAsEntry(entered, [&] { grades::storeMarks(entered.entry, entered.edits); });
    catalog::Nhom_XoaDangKy(taught.group, {members[0]});
    marksheet::takeBack(entered);
    QCOMPARE(taught.stored(0), "KD98=5");
    QCOMPARE(taught.stored(1), "");
    marksheet::storeEntries(entered.entry, {}, {{members[0], "a"}, {members[1], "b"}}, {}, {});
    const grades::StudyRegister notes(members, taught.unit);
    QCOMPARE(notes.entry(members[0], taught.unit).note, "");
    QCOMPARE(notes.entry(members[1], taught.unit).note, "b");
  }

  void whoseFirstMarksCameBackMayBeginAnew() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    tickInRegister(taught, false);
    QCOMPARE(taught.places(), QStringList());
    addToGroup(taught, taught.group, answers, {true});
    QCOMPARE(taught.places(), QStringList{taught.group});
    taught.enterNewMarks(taught.group);
    QCOMPARE(taught.stored(0), kNewStudy);
  }

  /// By the clerk of the faculty that teaches the unit.
  void aGroupGoesWithStudentsOfOtherFaculties() {
    const Finished taught;
    const Taught other("KC01", "10201");
    db().exec("insert into udediem10201 (mahs, mahp, maheso, diem, lan) values (?, ?, 'KD01', 2, 1)",
              {other.students[0], taught.unit});
    catalog::Nhom_DangKy(taught.group, {other.students[0]},
                         grades::StudiesAgain{{{other.students[0], true}}});
    QCOMPARE(other.stored(0, taught.unit), "");
    logInAs("GIAOVU1");
    catalog::deleteGroup(taught.group);
    QCOMPARE(other.stored(0, taught.unit), "KD01=2");
  }

  /// His teacher goes on with him, and the clerk sees what else holds.
  void examConditionsStandBesideAStudyThatHasBegun() {
    const Finished taught;
    Answers answers;
    const auto tick = [&](const char* column, const char* value = "1") {
      udeCamThi window({.kind = "lo", .code = taught.classCode});
      chooseIn(window, "cboHocPhan", taught.unit);
      window.grid().editCell(window.grid().findRow(taught.student), column, value);
      window.DoToolBar("save");
    };
    const auto entry = [&] {
      return grades::StudyRegister({taught.student}, taught.unit).entry(taught.student, taught.unit);
    };
    tick("kt");
    addToGroup(taught, taught.group, answers, {true});
    QCOMPARE(entry().state, grades::Process::Normal);  // the ban was for the first exam
    for (const char* column : {"ct", "kt"}) tick(column);
    QVERIFY(entry().restudy && entry().state == grades::Process::Banned);
    QCOMPARE(taught.places(), QStringList{taught.group});
    QCOMPARE(taught.stored(0), "");
    tick("kt", "0");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);
    QCOMPARE(entry().state, grades::Process::Banned);  // as before

    // Until it has begun it is a tick like any other.
    tick("hl");
    QCOMPARE(taught.stored(0), "");
    tick("ct");
    QCOMPARE(taught.stored(0), kFirstStudy);
    QVERIFY(!entry().restudy && entry().state == grades::Process::Deferred);

    addToGroup(taught, taught.group, answers, {true});
    tick("kt");
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(entry().state, grades::Process::Deferred);
    QVERIFY(answers.shown.last().startsWith("Không còn bị cấm thi"));
  }

  void missedPeriodsBarFromTheExamOfTheirStudy() {
    const Finished taught;
    Answers answers;
    const auto miss = [&](const char* shown, const char* typed) {
      udeCamThi window({.kind = "lo", .code = taught.classCode});
      chooseIn(window, "cboHocPhan", taught.unit);
      const int row = window.grid().findRow(taught.student);
      QCOMPARE(window.grid().text(row, "VangLTK"), shown);
      window.grid().editCell(row, "VangLTK", typed);
      window.DoToolBar("save");
    };
    miss("", "90");
    QCOMPARE(missed(taught), "0, 90 barred");
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    miss("90", "80");  // corrected while he is merely registered
    QCOMPARE(missed(taught), "80, 0");
    udeCamThi openBefore({.kind = "lo", .code = taught.classCode});
    chooseIn(openBefore, "cboHocPhan", taught.unit);
    usePanel(taught, "Đăng ký Clip");
    miss("", "70");
    QCOMPARE(missed(taught), "80, 70 barred");
    openBefore.grid().editCell(openBefore.grid().findRow(taught.student), "VangTHK", "1");
    openBefore.DoToolBar("save");
    QCOMPARE(missed(taught), "81, 70 barred");
    tickInRegister(taught, false);
    QCOMPARE(missed(taught), "0, 81 barred");
  }

  void whatWasMissedInAGroupStaysWithItsStudy() {
    const Finished taught;
    Answers answers;
    const auto miss = [&](const QString& group, int periods) {
      attendance::storeRoll(
          {group, taught.unit},
          {{taught.student, {.day = kSmallSchoolDay}, attendance::Missed{periods, false}, {}}});
    };
    addToGroup(taught, taught.lastYears, answers, {false});
    miss(taught.lastYears, 90);
    QCOMPARE(missed(taught), "0, 90 barred");
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    QCOMPARE(missed(taught), "90, 0");
    udeCamThi window({.kind = "lo", .code = taught.classCode});
    chooseIn(window, "cboHocPhan", taught.unit);
    QCOMPARE(window.grid().text(window.grid().findRow(taught.student), "VangLTK"), "90");
    addToGroup(taught, taught.group, answers, {});
    miss(taught.group, 70);
    QCOMPARE(missed(taught), "90, 70 barred");
    tickInRegister(taught, false);
    QCOMPARE(missed(taught), "0, 90 barred");

    const QString another = taught.unit + "2498";
    db().exec("insert into udeLopHocPhan (malopHP, tenLop) values (?, ?)", {another, another});
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    moveToGroup(taught, taught.lastYears, another, answers, {});
    QCOMPARE(missed(taught), "0, 0");
  }

  void lastYearsAbsencesBarNobodyInTheNextCohort() {
    const Finished taught;
    QString student = taught.students[1];  // has failed
    const auto miss = [&](int periods) {
      attendance::storeRoll({student.left(10), taught.unit},
                            {{student, {.day = kSmallSchoolDay}, attendance::Missed{periods, false}, {}}});
    };
    const auto move = [&](const QString& to) {
      student = records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
    };
    miss(90);
    QCOMPARE(missed(taught, student), "0, 90 barred");
    move(taught.nextCohort());
    QCOMPARE(missed(taught, student), "0, 0");
    transcripts::repeatOpenTerms({student}, records::kStudentList);
    QCOMPARE(missed(taught, student), "90, 0");
    miss(70);
    QCOMPARE(missed(taught, student), "90, 70 barred");
    move(taught.classCode);
    QCOMPARE(missed(taught, student), "90, 0");
  }

  void norDoThoseOfLastYearsGroup() {
    const Finished taught;
    Answers answers;
    const auto move = [](const QString& student, const QString& to) {
      return records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
    };
    addToGroup(taught, taught.lastYears, answers, {false});
    attendance::storeRoll({taught.lastYears, taught.unit},
                          {{taught.student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    QCOMPARE(missed(taught), "0, 90 barred");
    const QString there = move(taught.student, taught.nextCohort());
    QCOMPARE(missed(taught, there), "0, 0");
    QCOMPARE(move(there, taught.classCode), taught.student);
    QCOMPARE(missed(taught), "0, 90 barred");
  }

  /// Nobody studies a unit twice in one term.
  void whoIsBarredStaysSoWhenGroupsAreMerged() {
    const Taught taught;
    const QString student = taught.students[0], from = taught.unit + "2501", to = taught.unit + "2502";
    for (const QString& group : {from, to})
      db().exec("insert into udeLopHocPhan (malopHP, tenLop, idcode) values (?, ?, '2025111')",
                {group, group});
    catalog::Nhom_DangKy(from, {student});
    attendance::storeRoll({from, taught.unit},
                          {{student, {.day = kSmallSchoolDay}, attendance::Missed{90, false}, {}}});
    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    catalog::moveMembers(from, to, {student}, grades::StudiesAgain(std::in_place));
    QCOMPARE(grades::UnitSheet(taught.unit, to, {student}).line(student).missed.total(), 90);
  }

  void whoHasYetToStudyAgainIsNamedOnHisClassesExamList() {
    const Taught taught;  // the class has its exam before it
    const QString student = taught.students[0];
    const grades::MarkEntry entry{grades::kMarkSheetCommand, taught.unit, taught.classCode};
    QList<grades::MarkEdit> tests;
    for (const QString& one : taught.students) tests += {one, "KD98", 6};
    grades::storeMarks(entry, tests);
    const auto isNamed = [&] { return exams::notEligible(taught.unit, taught.students).contains(student); };
    grades::saveRegister({{student, taught.unit,
                           [](grades::RegisterEntry& stored) { stored.absences.theoryUnexcused = 90; }}});
    QVERIFY(isNamed());
    exams::registerRepeaters({{student, taught.unit}}, grades::Repetition::Restudy);
    QVERIFY(isNamed());
    grades::storeMarks(entry, {{student, "KD98", 7}});  // studies again with his class
    QVERIFY(!isNamed());
  }

  void whoChangesHisMajorRetakesOnce() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.group, answers, {true});
    grades::DangKyThiLai({taught.student}, taught.group, grades::Repetition::Retake);
    const QString target = one("select max(Malop) from udeLop where Malop like '10102%'");
    const MoveResult move = records::moveStudents({taught.student}, target, records::kStudentList);
    QStringList listed;
    const QScopedValueRollback cohort(gListChoice.classes, {taught.classCode});  // chosen beside the groups
    for (const exams::RegisteredStudent& one : exams::loadRetakes({taught.group, taught.group}).students)
      listed += one.student.code;
    QCOMPARE(listed, move.newCodes.values());
  }

  void nobodyRetakesTheNewExamBeforeIt() {
    const Finished taught;
    Answers answers;
    addToGroup(taught, taught.lastYears, answers, {false});  // to sit the first study's exam again
    addToGroup(taught, taught.group, answers, {true});
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD98", 6}});
    for (const QString& owner : {taught.classCode, taught.group}) {
      marksheet::ChuyenThiLaiHocLai(taught.sheetOf(owner), {taught.student}, grades::Repetition::Retake);
      QCOMPARE(grades::retakesOf(taught.student, taught.unit, grades::StudyRegister({taught.student})),
               QStringList());
    }
    grades::storeMarks(taught.sheetOf(taught.group), {{taught.student, "KD01", 1}});
    QCOMPARE(marksheet::ChuyenThiLaiHocLai(taught.sheetOf(taught.group), {taught.student},
                                           grades::Repetition::Retake),
             1);
  }

  /// Whoever studies a unit again was mostly registered for a retake before.
  void aBanHoldsUntilTheOthersHaveSatTheNewExam() {
    const Finished taught;
    const auto isBanned = [&](const QString& student) {
      grades::saveRegister({{student, taught.unit,
                             [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
      return grades::bannedFrom(taught.unit, {student}).contains(student);
    };
    const QStringList members = taught.students.first(3);
    const QString guest = taught.students[3], alone = taught.students[4], host = taught.host + '%';
    const QStringList registered{members[0], guest, alone};
    grades::DangKyThiLai(registered, taught.unit, grades::Repetition::Retake);
    for (const QString& student : registered) QVERIFY(!isBanned(student));

    grades::StudiesAgain again{std::in_place};
    for (const QString& member : members) again->insert(member, false);
    catalog::Nhom_DangKy(taught.lastYears, members, again);  // for the retake, which they failed
    for (const QString& member : members) again->insert(member, true);
    catalog::Nhom_DangKy(taught.group, members, again);
    db().exec("delete from udediem10101 where mahp = ? and mahs like ?", {taught.unit, host});
    marksheet::DangKyHocLai(taught.sheetOf(taught.host), {guest});
    exams::registerRepeaters({{alone, taught.unit}}, grades::Repetition::Restudy);
    for (const QString& student : registered) QVERIFY(isBanned(student));

    for (const QString& member : members.mid(1))
      grades::storeMarks(taught.sheetOf(taught.group), {{member, "KD98", 8}, {member, "KD01", 8}});
    db().exec(
        "insert into udediem10101 (mahs, mahp, maheso, diem, lan) select mahs, ?, 'KD01', 8, 1 from "
        "udeHoSoSV "
        "where mahs like ?",
        {taught.unit, host});
    QVERIFY(!isBanned(members[0]) && !isBanned(guest) && isBanned(alone));
  }

  /// The others' old marks say nothing of the exam that he has before him.
  void aBanHoldsAmongThoseWhoOnlySitTheExamAgain() {
    const Finished taught;
    const QStringList others = taught.students.mid(1, 2);
    catalog::Nhom_DangKy(taught.lastYears, {others[1]}, grades::StudiesAgain{{{others[1], true}}});
    grades::storeMarks(taught.sheetOf(taught.lastYears), {{others[1], "KD98", 5}, {others[1], "KD01", 2}});
    catalog::Nhom_DangKy(
        taught.group, taught.students.first(3),
        grades::StudiesAgain{{{taught.student, true}, {others[0], false}, {others[1], false}}});
    grades::DangKyThiLai({taught.student}, taught.unit, grades::Repetition::Retake);
    grades::saveRegister({{taught.student, taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Banned; }}});
    const auto isBanned = [&] { return !grades::bannedFrom(taught.unit, {taught.student}).isEmpty(); };
    QVERIFY(isBanned());
    for (const QString& other : others)
      grades::storeMarks(taught.sheetOf(taught.group), {{other, "KD02", 6}});
    QVERIFY(!isBanned());
  }

  /// Barred in last year's group, he comes to this year's, or to a class.
  void whoMissedTheExamBeginsAnew() {
    for (const bool inGroup : {true, false}) {
      useSmallSchool();
      const Finished taught;
      Answers answers;
      addToGroup(taught, taught.lastYears, answers, {true});
      grades::storeMarks(taught.sheetOf(taught.lastYears), {{taught.student, "KD98", 7}});
      const auto setState = [&](grades::Process state) {
        grades::saveRegister(
            {{taught.student, taught.unit, [&](grades::RegisterEntry& entry) { entry.state = state; }}});
      };
      setState(grades::Process::Deferred);  // he goes on
      addToGroup(taught, taught.group, answers, {});
      catalog::Nhom_XoaDangKy(taught.group, {taught.student});
      setState(grades::Process::Banned);
      if (inGroup)
        addToGroup(taught, taught.group, answers, {true});
      else
        marksheet::DangKyHocLai(taught.sheetOf(taught.classCode), {taught.student});
      QCOMPARE(taught.stored(0), "");
      QCOMPARE(taught.entry().state, grades::Process::Normal);
      QCOMPARE(taught.stored(0, "LAN2"), "KD98 " + taught.unit + "=7");
      inGroup ? void(catalog::Nhom_XoaDangKy(taught.group, {taught.student}))
              : marksheet::removeRestudy(taught.sheetOf(taught.classCode), taught.student);
      QCOMPARE(taught.stored(0), "KD98=7");
      QCOMPARE(taught.entry().state, grades::Process::Banned);
    }
  }

  void whoseExamWasDeferredSitsItInTheNextGroup() {
    const Finished taught;
    const QString student = taught.students[1];
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD01", {}}});
    grades::saveRegister({{student, taught.unit,
                           [](grades::RegisterEntry& entry) { entry.state = grades::Process::Deferred; }}});
    catalog::Nhom_DangKy(taught.group, {student}, grades::StudiesAgain(std::in_place));  // asks nothing
    QVERIFY(!grades::StudyRegister({student}).entry(student, taught.unit).restudy);
  }

  void whoStudiesAgainAfterAFailedRetakeIsOffItsList() {
    const Finished taught;
    const QString student = taught.students[1];
    const auto retakes = [&] {
      return exams::loadRetakes({.node = taught.classCode, .unit = taught.unit}).students.size();
    };
    grades::DangKyThiLai({student}, taught.unit, grades::Repetition::Retake);
    grades::storeMarks(taught.sheetOf(taught.classCode), {{student, "KD02", 1}});
    QCOMPARE(retakes(), 1);
    catalog::Nhom_DangKy(taught.group, {student}, grades::StudiesAgain{{{student, true}}});
    QCOMPARE(retakes(), 0);
    QCOMPARE(exams::needNoRetake(taught.unit, {student}, true).value(student), "đang học lại");
    QVERIFY(exams::needNoRetake(taught.unit, {student}, false).isEmpty());  // the new exam is his
    grades::storeMarks(taught.sheetOf(taught.group), {{student, "KD98", 5}, {student, "KD01", 1}});
    QCOMPARE(retakes(), 1);
  }

  void whoPassesTheNewStudyRetakesNothing() {
    const Finished taught;
    Answers answers;
    const auto retakes = [&] {
      QStringList codes;
      for (const exams::RegisteredStudent& one :
           exams::loadRetakes({.node = taught.classCode, .unit = taught.unit}).students)
        codes += one.student.code;
      return codes;
    };
    for (const QString& student : {taught.students[1], taught.students[2]})
      grades::DangKyThiLai({student}, taught.unit, grades::Repetition::Retake);
    QCOMPARE(retakes(), taught.students.mid(1, 2));
    catalog::Nhom_DangKy(taught.group, {taught.students[1]},
                         grades::StudiesAgain{{{taught.students[1], true}}});
    grades::storeMarks(taught.sheetOf(taught.group),
                       {{taught.students[1], "KD98", 8}, {taught.students[1], "KD01", 8}});
    QCOMPARE(retakes(), taught.students.mid(2, 1));
  }

  void whoMustStudyItAgainStillDoesSoWithoutAPlace() {
    const Finished taught;
    Answers answers;
    exams::registerRepeaters({{taught.student, taught.unit}}, grades::Repetition::Restudy);
    addToGroup(taught, taught.group, answers, {});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), "");
    // From the one place to the other and away.
    tickInRegister(taught, false);
    usePanel(taught, "Đăng ký Clip");
    addToGroup(taught, taught.group, answers, {});
    QCOMPARE(taught.places(), QStringList{taught.group});
    catalog::Nhom_XoaDangKy(taught.group, {taught.student});
    QCOMPARE(taught.stored(0), kFirstStudy);
  }
};

QTEST_MAIN(StudyAgain)
#include "tst_studyagain.moc"
