#include <QRandomGenerator>
#include <QtTest>

#include "rules/attendance/roll.h"
#include "rules/catalog/studygroups.h"
#include "rules/exams/register/eligibility.h"
#include "rules/grades/register/bans.h"
#include "rules/records/archive.h"
#include "rules/records/exemptions.h"
#include "rules/records/students.h"
#include "tests/app/finishedunit.h"
#include "tests/support/smallschool.h"
#include "widgets/style.h"

// Studying a unit again through one door after another, at random: a small model tells what becomes of marks,
// absences and registrations.

namespace {

/// The marks of a study.
struct Study {
  QString test, exam, retake;
  bool deferred = false;  ///< so the retake was his first exam; of the last study before this one
  bool hasSat() const { return !exam.isEmpty() || !retake.isEmpty(); }
  bool isEmpty() const { return test.isEmpty() && !hasSat(); }
};

bool isClass(const QString& place) { return place.size() == 10; }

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
    if (next.isEmpty() || now.hasSat() || state == grades::Process::Deferred) return false;
    const bool begun = !now.isEmpty() || state == grades::Process::Banned;
    int last = 0;
    for (const QString& place : registered ? places : groups + places)
      if (place != next && (begun || (missed > 0 && isClass(place))))
        last = std::max(last, years.value(place));
    if (last == 0 && !registered) return begun || missed > 0;  // his class has sat the exam
    return last > 0 && last < years.value(next);
  }
  void study(const QString& place, bool again = true) {
    const bool awaitsExam = !place.isEmpty() && state == grades::Process::Deferred;
    const bool ends = now.hasSat() || (!registered && !now.isEmpty() && !awaitsExam);
    const bool anew = again && (ends || isLate(place));
    came = anew ? !place.isEmpty() : came && (place.isEmpty() || !places.isEmpty());
    if (anew) {
      for (Study& study : before) study.deferred = false;
      now.deferred = state == grades::Process::Deferred;
      if (!now.isEmpty()) before += now;
      now = {};
      places.clear();
    }
    if (anew || (place.isEmpty() && !registered)) missedBefore += std::exchange(missed, 0);
    registered |= anew || place.isEmpty();
  }
  void joinGroup(const QString& group, bool again) {
    study(group, again);
    groups += group;
    places.removeIf(isClass);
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
       model.now.test = "5";
       model.now.exam = QString::number(mark);
     }},
    {"sits it with the retakes",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (isExempt(taught)) return;
       const double mark = random.bounded(1, 100) / 10.0;
       grades::storeMarks(taught.sheetOf(taught.classCode), {{taught.student, "KD02", mark}});
       model.now.retake = QString::number(mark);
     }},
    {"has his exam deferred",
     [](const Finished& taught, Model&, QRandomGenerator&) {
       grades::saveRegister({{taught.student, taught.unit, [](grades::RegisterEntry& entry) {
                                if (entry.state == grades::Process::Normal)
                                  entry.state = grades::Process::Deferred;
                              }}});
     }},
    {"takes a test",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (isExempt(taught)) return;
       const double mark = random.bounded(1, 100) / 10.0;
       grades::storeMarks(taught.sheetOf(taught.classCode), {{taught.student, "KD98", mark}});
       model.now.test = QString::number(mark);
     }},
    {"is in the next cohort for a while",
     [](const Finished& taught, Model& model, QRandomGenerator& random) {
       if (model.archived) return;
       const QString next = taught.nextCohort();
       if (random.bounded(2)) db().exec("delete from udeHoSoSV where mahs like ?", {next + '%'});  // yet
       const auto move = [](const QString& student, const QString& to) {
         return records::moveStudents({student}, to, records::kStudentList).newCodes.value(student);
       };
       const QString there = move(taught.student, next);
       const grades::RegisterEntry entry =
           grades::StudyRegister({there}, taught.unit).entry(there, taught.unit);
       QVERIFY(entry.state != grades::Process::Deferred || model.now.hasSat());
       QVERIFY(entry.absences.total() == 0 || model.knowsNextCohort);
       attendance::storeRoll(
           {next, taught.unit},
           {{.student = there, .sitting = {.day = kSmallSchoolDay}, .missed = attendance::Missed{2, true}}});
       QCOMPARE(attendance::loadAbsences({next, taught.unit}).size(), 1);
       if (!model.knowsNextCohort && (model.places.isEmpty() || model.places.contains(taught.classCode)))
         QCOMPARE(grades::StudyRegister({there}, taught.unit).missed(there, taught.unit).total(), 2);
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
       if (model.state == grades::Process::Deferred && model.now.exam.isEmpty())
         model.now.exam = std::exchange(model.now.retake, {});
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
  return place + '=' + study.test + '/' + study.exam + '/' + study.retake;
}
/// The marks of test and exam, study by study, and whether he is registered.
QString found(const Finished& taught) {
  QMap<QString, Study> marks;
  for (const sql::Row row :
       db().query("select rtrim(mahp), left(maheso, 4), diem from udediem10101 where mahs = ? and diem is "
                  "not null and (mahp = ? or mahp like 'LAN_' and right(maheso, 7) = ?)",
                  {taught.student, taught.unit, taught.unit})) {
    Study& study = marks[row.text(0)];
    if (row.text(1) == "KD98") study.test = row.text(2);
    if (row.text(1) == "KD01") study.exam = row.text(2);
    if (row.text(1) == "KD02") study.retake = row.text(2);
  }
  QStringList studies;
  for (const auto& [place, study] : marks.asKeyValueRange()) studies += textOf(place, study);
  const grades::RegisterEntry entry = taught.entry();
  if (entry.restudy) studies += "registered";
  studies += QString("missed=%1+%2").arg(entry.missedBefore.total()).arg(entry.missed().total());
  return studies.join(' ');
}

QString expected(const Finished& taught, const Model& model) {
  QStringList studies;
  if (!model.now.isEmpty()) studies += textOf(taught.unit, model.now);
  for (qsizetype study = 0; study < model.before.size(); ++study)
    studies += textOf(QString("LAN%1").arg(study + 1), model.before[study]);
  if (model.registered) studies += "registered";
  studies += QString("missed=%1+%2").arg(model.missedBefore).arg(model.missed);
  return studies.join(' ');
}

/// The first and the second sitting, as averages and papers have them: of the last study with an exam.
QString sittings(const Finished& taught) {
  const grades::MarkBook book = grades::loadMarks({taught.student});
  const auto mark = [&](grades::MarkKind kind) {
    return GetDiemMon(book.students()[0], taught.unit, kind).text();
  };
  return mark(grades::MarkKind::FirstSitting) + '/' + mark(grades::MarkKind::SecondSitting);
}

QString expectedSittings(const Model& model, grades::Process state) {
  Study study = model.now;
  study.deferred = state == grades::Process::Deferred;
  for (qsizetype last = model.before.size(); model.registered && !study.hasSat() && last > 0; --last)
    study = model.before[last - 1];
  if (study.deferred && study.exam.isEmpty()) std::swap(study.exam, study.retake);
  const auto text = [](const QString& mark) {
    return mark.isEmpty() ? QString() : QString::number(mark.toDouble(), 'f', 1);
  };
  return text(study.exam) + '/' + text(study.retake);
}

}  // namespace

class StudyModel : public QObject {
  Q_OBJECT

 private slots:
  void initTestCase() { ui::applyStyle(); }

  /// No mark is doubled, none hidden without a registration, and none deleted.
  void whateverHappensEachStudyStaysWhole() {
    constexpr int kSequences = 40, kSteps = 15;
    for (int seed = 0; seed < kSequences; ++seed) {
      useSmallSchool();
      const Finished taught;
      Answers answers;
      Model model{.now = {"4", "2", "8"}, .years = taught.years()};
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
        const QString sat = sittings(taught), expectedly = expectedSittings(model, taught.entry().state);
        QVERIFY2(sat == expectedly,
                 qPrintable(QString("%1: sat %2, not %3").arg(way.join(", "), sat, expectedly)));
        const bool awaitsExam = model.registered && !model.now.hasSat();
        if (awaitsExam && !model.groups.isEmpty() && model.places == model.groups &&
            taught.entry().state == grades::Process::Banned)
          QVERIFY2(grades::bannedFrom(taught.unit, {taught.student}).contains(taught.student),
                   qPrintable("not barred: " + way.join(", ")));
      }
    }
  }
};

QTEST_MAIN(StudyModel)
#include "tst_studymodel.moc"
