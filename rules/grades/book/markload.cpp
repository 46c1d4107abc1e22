#include <algorithm>
#include <map>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/inclass.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/settings.h"
#include "rules/common/visibility.h"
#include "rules/grades/book/graduates.h"
#include "rules/grades/book/latecomers.h"
#include "rules/grades/book/openunits.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/entry/graduationsheet.h"
#include "rules/grades/entry/unitsheet.h"
#include "rules/grades/formulas/deferredexam.h"
#include "rules/grades/results/storedresults.h"
#include "sql/columntexts.h"
#include "system/numberformat.h"
#include "widgets/progress.h"

namespace grades {
namespace {

sql::Params valuesOf(const QStringList& texts) { return sql::Params(texts.begin(), texts.end()); }

Course courseOf(const sql::Row& row) {
  return {.code = row.text("mahp").trimmed(),
          .name = row.text("TenHP"),
          .shortName = row.text("VietTat"),
          .formulaSet = row.text("macongthuc").trimmed(),
          .credits = row.number("heso"),
          .generalCulture = row.flag("btvh"),
          .generalCultureGraduation = row.flag("TNbtvh"),
          .conditional = row.flag("hpdieukien"),
          .testOnly = row.flag("monkt")};
}

std::shared_ptr<MajorRules> readRules(const QString& major, std::optional<GradeOptions> options) {
  auto rules = std::make_shared<MajorRules>();
  rules->major = major;
  rules->options = options ? *options : loadGradeOptions();
  rules->academic = loadScale("HA");
  rules->conduct = loadScale("RL");
  rules->conductNew = loadScale("R3");
  rules->disciplineForms = loadScale("KL");
  const auto termWeight = [](const QString& item) {
    const Category* category = findCategory(item);
    return category && category->weight != 0 ? category->weight : 1;
  };
  rules->firstTermWeight = termWeight("R401");
  rules->secondTermWeight = termWeight("R402");
  for (const Category& year : categories("HS"))
    rules->yearWeights.insert(int(year.weight), sys::parseNumber(year.name).value_or(0));
  return rules;
}

void readComponents(MajorRules& rules) {
  for (const sql::Row row :
       db().query("select * from udeNganhdiem where manganh = ? order by MaDiem", {rules.major}))
    rules.components.append({row.text("MaDiem").trimmed(), row.text("tendiem"), row.number("heso"),
                             row.flag("chuyende"), row.text("VietTat"), row.text("macongthuc").trimmed()});
}

void readCourses(MajorRules& rules, const QStringList& classes, QStringList wanted) {
  rules.substitutes = LoadHocPhanTuChon(rules.major);
  for (const QStringList& group : std::as_const(rules.substitutes)) wanted += group;
  wanted.removeDuplicates();
  const QString further = wanted.isEmpty() ? "" : " or mahp in (" + sql::placeholders(wanted.size()) + ')';
  for (const sql::Row row :
       db().query("select * from udeHocPhan where mahp in (select mahp from udeHocBong where Malop in (" +
                      sql::placeholders(classes.size()) + "))" + further,
                  valuesOf(classes) + valuesOf(wanted))) {
    const Course course = courseOf(row);
    rules.courses.insert(course.code, course);
  }
}

/// Old databases may hold a mark twice. The oldest row with a value counts, in whatever order they come.
void addOnce(UnitMarks& marks, MarkRow mark) {
  const auto twin = std::ranges::find_if(
      marks, [&](const MarkRow& row) { return row.lan == mark.lan && row.component == mark.component; });
  if (twin == marks.end())
    marks.push_back(std::move(mark));
  else if (std::pair(!mark.value, mark.id) < std::pair(!twin->value, twin->id))
    *twin = std::move(mark);
}

void readMarks(QHash<QString, StudentMarks*>& students, const MajorRules& rules, const Condition& around,
               const QString& markTable, const QStringList& units) {
  QString wanted = around.sql;
  sql::Params values = around.values;
  if (!units.isEmpty()) {
    QStringList codes = units;
    if (units.contains("TN"))
      for (const GraduationComponent& subject : rules.components)
        for (int attempt = 1; !subject.formulaSet.isEmpty() && attempt <= kGraduationAttempts; ++attempt)
          codes += ownSheet(attempt, subject.code);
    wanted += " and (mahp like 'LAN_' or mahp in (" + sql::placeholders(codes.size()) + "))";
    values += valuesOf(codes);
  }
  const sql::Recordset rows = db().query(
      "select ID, mahs, mahp, maheso, lan, diem, ketqua from " + markTable + " where " + wanted, values);
  StudentMarks* student = nullptr;
  UnitMarks* marks = nullptr;
  QString code, stored, unit;
  QSet<QString> components;  // a few texts, which all rows share
  size_t unitSize = 0;       // units mostly hold as many rows as the one before
  for (const sql::Row row : rows) {
    if (const QString rowCode = row.text(1); rowCode != code) {
      code = rowCode;
      student = students.value(code.trimmed());
      marks = nullptr;
      ui::stillWorking();
    }
    if (!student) continue;
    MarkRow mark{.id = row[0].integer(),
                 .component = *components.insert(row.text(3)),
                 .lan = row.isNull(4) ? Lan::None : row.integer(4)};
    if (!row.isNull(5)) mark.value = row.number(5);
    mark.result = row.text(6);

    const QString rowUnit = row.text(2);
    if (isSetAside(rowUnit)) {
      unit = takeUnit(mark.component);
      marks = rowUnit == kSetAside ? &student->setAside[unit] : &student->studiesBetween[unit][rowUnit];
      stored.clear();
    } else if (!marks || rowUnit != stored) {
      stored = rowUnit;
      unit = rowUnit.trimmed();
      if (marks) unitSize = marks->size();
      marks = &student->units[unit];
      marks->reserve(unitSize);
    }
    if (mark.lan == Lan::First || mark.lan == Lan::Second) {
      const FormulaSet* set = rules.formulasOf(unit);
      mark.computed = set && set->computes(mark.component);
    }
    addOnce(*marks, std::move(mark));
  }
}

/// Marks as their sheets read them: without what earlier ones stored before the exam
/// (`RowFormulas::leaveOutAwaited`) and the graduation marks that follow from it, and with what the formula
/// makes of marks from the web.
class AsOnSheets {
 public:
  explicit AsOnSheets(const MajorRules& rules) : rules_(rules) {}
  void read(StudentMarks& student) {
    const Regulation& regulation = student.regulation();
    const double passMark = passMarks(regulation, regulation.isNew).exam;
    QStringList subjects;  // whose marks in the graduation exam follow from their own sheets
    for (auto* study : {&student.units, &student.setAside})
      for (const auto& [unit, rows] : study->asKeyValueRange())
        if (const FormulaSet* set = rules_.formulasOf(unit)) {
          const RowFormulas& ofUnit = formulas(set);
          if (ofUnit.leaveOutAwaited(rows) && isGraduationUnit(unit)) subjects += attemptOf(unit);
          if (ofUnit.complete(rows, passMark)) judge(rows, ofUnit, regulation);
        }
    if (!subjects.isEmpty())
      std::erase_if(student.units["TN"],
                    [&](const MarkRow& row) { return subjects.contains(columnKey(row.component)); });
  }

 private:
  const RowFormulas& formulas(const FormulaSet* set) {
    if (const auto known = formulas_.constFind(set); known != formulas_.cend()) return *known;
    return *formulas_.insert(set, usableFormulas(*set));
  }

  /// Who has missed too much studies the unit again, whatever he gets.
  void judge(UnitMarks& rows, const RowFormulas& formulas, const Regulation& regulation) {
    const auto final = std::ranges::find(rows, int(Lan::Final), &MarkRow::lan);
    if (final == rows.end() || final->result.startsWith("Học lại (")) return;
    final->result = resultOfMarks(rows, formulas, rulesOf(regulation));
  }

  const SheetRules& rulesOf(const Regulation& regulation) {
    if (const auto known = sheetRules_.constFind(regulation.pair()); known != sheetRules_.cend())
      return *known;
    return *sheetRules_.insert(regulation.pair(), sheetRules(regulation));
  }

  const MajorRules& rules_;
  QHash<const FormulaSet*, RowFormulas> formulas_;
  QHash<int, SheetRules> sheetRules_;  ///< by level and mode
};

/// In the study that the student is in, or in the one before it.
void readDeferredExam(StudentMarks& student, const QString& unit, bool before) {
  const FormulaSet* set = student.major().formulasOf(unit);
  if (!set) return;
  QHash<QString, UnitMarks>& studies = before ? student.setAside : student.units;
  if (const auto between = student.studiesBetween.find(unit);
      before && between != student.studiesBetween.end())
    countAsFirstSitting(between->last(), *set);
  else if (const auto study = studies.find(unit); study != studies.end())
    countAsFirstSitting(*study, *set);
}

void readProcess(QHash<QString, StudentMarks*>& students, const Condition& around) {
  const QString deferred = QString::number(int(Process::Deferred));
  for (const sql::Row row : db().query(
           "select mahs, mahp, Loai, Ghichu, lydo from udeMienThi where " + around.sql + " order by ID",
           around.values)) {
    StudentMarks* student = students.value(row.text(0).trimmed());
    if (!student) continue;
    const QString unit = row.text(1).trimmed();
    const bool again = row.integer(2) == int(Process::Restudied);
    if (row.text(again ? 4 : 2) == deferred) readDeferredExam(*student, unit, again);
    ProcessEntry& entry = student->process[unit];
    if (row.isNull(2)) {
      entry.withoutKind = true;
    } else if (const int kind = row.integer(2); kind == int(Process::Restudied)) {
      entry.restudied = true;
      if (entry.note.isEmpty()) entry.note = row.text(3);
    } else if (kind < int(Process::Restudied) && entry.state == Process::Normal) {
      entry.state = Process(kind);
      entry.note = row.text(3);
      // Both ways of writing an exemption from a graduation component mean the same to every rule.
      if (entry.state == Process::Exempt && row.text(1).startsWith(QLatin1String("TN")))
        entry.withoutKind = true;
    }
  }
}

/// Of a unit without an exam: how many tests most others of his class have, as far as that was read.
int testsOfMost(const StudentMarks& student, const QString& unit, const std::vector<StudentMarks>& students) {
  const FormulaSet* set = student.major().formulasOf(unit);
  if (!set || set->isExamined()) return 0;
  std::vector<int> tests;
  for (const StudentMarks& one : students)
    if (one.rules == student.rules && &one != &student && !one.marks(unit).empty())
      tests.push_back(testsIn(one.marks(unit), *set));
  std::ranges::sort(tests);
  return tests.empty() ? 0 : tests[(tests.size() - 1) / 2];
}

/// Who has sat a deferred exam in the end is a candidate like the others, whatever the register still says.
/// Where there is none, he is once he has as many tests as most of his class.
void endDeferrals(std::vector<StudentMarks>& students) {
  for (StudentMarks& student : students)
    for (const auto& [unit, entry] : student.process.asKeyValueRange()) {
      if (entry.state != Process::Deferred || entry.studiesAgain) continue;
      entry.testsOfMost = testsOfMost(student, unit, students);
      const bool awaits =
          entry.testsOfMost > 0 &&
          awaitsTests(student.marks(unit), *student.major().formulasOf(unit), entry.testsOfMost);
      if (hasSat(student, unit, false) && !awaits) entry.state = Process::Normal;
    }
}

/// Whoever studies a unit again has what he had until he has a new mark, and not 0: the last final mark,
/// since he may have missed the exam of the study before.
void postponeRestudies(StudentMarks& student) {
  for (const auto& [unit, entry] : student.process.asKeyValueRange()) {
    if (!entry.restudied || GetDiemMon(student, unit, MarkKind::Final).value) continue;
    entry.restudied = false;
    entry.studiesAgain = true;
    UnitMarks* counted = nullptr;
    const auto take = [&](UnitMarks& study) {
      if (!counted || GetDiemMon(study, MarkKind::Final, true).value) counted = &study;
    };
    if (const auto first = student.setAside.find(unit); first != student.setAside.end()) take(*first);
    if (const auto between = student.studiesBetween.find(unit); between != student.studiesBetween.end())
      std::ranges::for_each(*between, take);
    if (counted) student.setAside[unit] = std::exchange(student.units[unit], std::exchange(*counted, {}));
  }
}

void readDiscipline(QHash<QString, StudentMarks*>& students, const Condition& around) {
  for (const sql::Row row : db().query("select mahs, HocKy, MaHinhThuc, xet, buocth from udeKyLuat where " +
                                           around.sql + " order by HocKy, ID",
                                       around.values))
    if (StudentMarks* student = students.value(row.text(0).trimmed()))
      student->discipline.append({row.integer(1), row.text(2).trimmed(), row.flag(3), row.flag(4)});
}

Condition around(const QStringList& codes) {
  const sql::InList test = aroundStudents(codes);
  return {"mahs " + test.sql, test.values};
}

using Classes = QHash<QString, std::shared_ptr<ClassRules>>;  // by `classKey`

/// Without their marks. `typedIn` gets the days on which their records were begun.
std::vector<StudentMarks> readRoll(const Condition& listed, const Classes& classes,
                                   QHash<QString, QDate>& typedIn) {
  std::vector<StudentMarks> students;
  for (const sql::Row row :
       db().query("select mahs, btvh, luu, lydoluu, Ngaytao, ngayluu from udeHosoSV where " + listed.sql,
                  listed.values)) {
    StudentMarks student;
    student.code = row.text(0).trimmed();
    student.takesGeneralCulture = row.flag(1);
    student.archived = row.flag(2);
    student.archivedOn = row.date(5);
    student.unfinished = student.archived && !isGraduation(row.text(3));
    student.rules = classes.value(classKey(student.code));
    if (!student.rules) continue;
    typedIn.insert(student.code, row.date(4));
    students.push_back(std::move(student));
  }
  return students;
}

/// What no later change of marks and catalogues touches.
void readGraduations(const Classes& classes, std::vector<StudentMarks>& students, bool anew) {
  QSet<QString> refused;
  const QHash<QString, Settled> settled = settledOf(classes.keys(), &refused);
  for (const auto& [code, subjects] : examinedSubjects(classes.keys(), settled).asKeyValueRange())
    if (const auto its = classes.constFind(code); its != classes.cend()) (*its)->examined = subjects;
  for (StudentMarks& student : students) {
    const auto line = settled.constFind(student.code);
    const bool isRefused = refused.contains(student.code);
    if (line != settled.cend() && !isRefused) student.unfinished = false;  // whatever the archive calls it
    if (anew) continue;
    if (line != settled.cend() && !student.unfinished) student.settled = *line;
    if (!student.archived) student.unfinished = isRefused;
  }
}

void markOpenUnits(const Classes& classes, const std::vector<StudentMarks>& students) {
  QHash<QString, std::vector<const StudentMarks*>> rolls;
  for (const StudentMarks& student : students) {
    rolls[student.rules->code].push_back(&student);
    if (student.archived && !student.unfinished) ++classes[student.rules->code]->graduates;
  }
  for (const auto& [code, roll] : rolls.asKeyValueRange())
    classes[code]->open = findOpenUnits(*classes[code], roll);
}

/// Students of one major. Those beside them in their classes are read to tell which units are open.
std::vector<StudentMarks> readMajor(const QStringList& codes, const LoadChoices& choices,
                                    const QHash<QString, FormulaSet>& formulas) {
  QStringList classCodes;
  for (const QString& code : codes) classCodes += classKey(code);
  classCodes.removeDuplicates();
  const QString major = codes.first().left(kMajorCode);
  const bool wholeClasses = choices.units.isEmpty();
  const bool ofCourseUnits = !wholeClasses && std::ranges::all_of(choices.units, [](const QString& unit) {
    return unit.size() >= kCourseUnitCode;
  });
  const QString markTable = ::markTable(major);
  const std::shared_ptr<MajorRules> rules = readRules(major, choices.options);
  if (!ofCourseUnits) readComponents(*rules);
  readCourses(*rules, classCodes, choices.units);
  rules->formulas = formulas;

  Classes classes;
  const bool isNew = IsQuyDinhMoi(major);
  for (const QString& code : classCodes)
    classes[code] = std::make_shared<ClassRules>(ClassRules{code, regulationOf(code, isNew), {}, rules});
  for (const sql::Row row :
       db().query("select Malop, mahp, lanhb from udeHocBong where lanhb > 0 and Malop in (" +
                      sql::placeholders(classes.size()) + ") order by lanhb, stt, ID",
                  valuesOf(classCodes))) {
    const auto course = rules->courses.constFind(row.text(1).trimmed());
    if (course != rules->courses.constEnd())
      classes[classKey(row.text(0))]->plan.append({row.integer(2), *course});
  }

  const auto isOther = [&](const StudentMarks& student) {
    return !std::ranges::binary_search(codes, student.code);
  };
  const Condition listed = wholeClasses ? inClasses("mahs", classCodes) : around(codes);
  QHash<QString, QDate> typedIn;
  std::vector<StudentMarks> students = readRoll(listed, classes, typedIn);
  if (!wholeClasses) std::erase_if(students, isOther);
  QHash<QString, StudentMarks*> byCode;
  for (StudentMarks& student : students) byCode.insert(student.code, &student);
  const Condition theirs = around(byCode.keys());
  if (!markTable.isEmpty()) {
    QStringList units = choices.units;
    for (const QStringList& group : std::as_const(rules->substitutes))
      if (std::ranges::any_of(group, [&](const QString& unit) { return choices.units.contains(unit); }))
        units += group;
    readMarks(byCode, *rules, theirs, markTable, units);
    AsOnSheets sheets(*rules);
    for (StudentMarks& student : students) sheets.read(student);
  }
  readProcess(byCode, theirs);
  if (wholeClasses) judgeNewcomers(students, typedIn);
  for (StudentMarks& student : students) postponeRestudies(student);
  endDeferrals(students);
  if (!ofCourseUnits) readDiscipline(byCode, theirs);
  if (wholeClasses || choices.units.contains("TN")) readGraduations(classes, students, choices.anew);
  if (wholeClasses) {
    markOpenUnits(classes, students);
    std::erase_if(students, isOther);
    const auto results = std::make_shared<const StoredResults>(codes);
    for (StudentMarks& student : students) student.results = results;
  }
  return students;
}

}  // namespace

QHash<QString, FormulaSet> loadFormulas() {
  QHash<QString, QList<FormulaRow>> rows;
  for (const sql::Row row :
       db().query("select mact, MaDiem, CongThuc, fMat from udeCongThuc order by mact, stt, ID")) {
    const Category* component = findCategory(row.text(1));
    if (!component) continue;
    rows[row.text(0).trimmed()].append({component->code, row.text(2).remove('\t').trimmed(), row.text(3),
                                        sys::roundHalfUp(component->weight, 1)});
  }
  QHash<QString, FormulaSet> formulas;
  for (auto [code, ofCode] : rows.asKeyValueRange()) {
    std::ranges::stable_sort(ofCode, {}, &FormulaRow::weight);
    formulas.insert(code, {ofCode, isElementary(code)});
  }
  return formulas;
}

GradeOptions loadGradeOptions() {
  const StoredSettings stored(
      {"btvh", "dvhthoclai", "habacrenluyen", "cTBHS3", "xetduthi5", "isThaythehoctiep", "Thaythehoctiep"});
  const auto isOn = [&](const char* key, const char* preset = "0") {
    return stored.value(key, preset).trimmed() == "1";
  };
  GradeOptions options;
  options.btvh = isOn("btvh");
  options.dvhthoclai = isOn("dvhthoclai");
  options.habacrenluyen = isOn("habacrenluyen", "1");
  options.cTBHS3 = isOn("cTBHS3");
  options.xetduthi5 = isOn("xetduthi5");
  const QString wording = stored.value("Thaythehoctiep").trimmed();
  if (isOn("isThaythehoctiep") && !wording.isEmpty()) options.hocTiep = wording;
  return options;
}

QHash<QString, QStringList> LoadHocPhanTuChon(const QString& major) {
  static const QRegularExpression separators("\\W+");
  QHash<QString, QStringList> groups;
  for (const sql::Row row :
       db().query("select mahp, tuChon from udeNganh_hocPhan where manganh = ? and len(tuChon) > 0",
                  {major.left(kMajorCode)})) {
    const QString unit = row.text(0).trimmed();
    groups.insert(unit, QStringList(unit) + row.text(1).split(separators, Qt::SkipEmptyParts));
  }
  return groups;
}

std::shared_ptr<const MajorRules> loadMajorRules(const QString& code) {
  const std::shared_ptr<MajorRules> rules = readRules(code.left(kMajorCode), {});
  readComponents(*rules);
  return rules;
}

MarkBook loadMarks(const QStringList& students, const LoadChoices& choices) {
  if (students.isEmpty()) return {};
  const QHash<QString, FormulaSet> formulas = loadFormulas();
  QHash<QString, StudentMarks> read;
  for (auto& [major, codes] : byMajor(students)) {
    codes.sort();
    for (StudentMarks& student : readMajor(codes, choices, formulas))
      read.insert(student.code, std::move(student));
  }
  std::vector<StudentMarks> ordered;
  for (const QString& code : students)
    if (const auto student = read.find(code); student != read.end()) {
      ordered.push_back(std::move(*student));
      read.erase(student);
    }
  return MarkBook(std::move(ordered));
}

QStringList studentsOf(const QString& prefix, const Condition& narrowed) {
  const Condition where =
      Condition{"mahs between ? and ?", {prefix, prefix + "zz"}} && narrowed && visibleCodes("mahs");
  return sql::codesIn(
      db().query("select mahs from udeHosoSV where " + where.sql + " order by mahs", where.values));
}

}  // namespace grades
