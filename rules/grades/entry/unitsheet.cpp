#include "rules/grades/entry/unitsheet.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/fees.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
#include "rules/grades/book/setaside.h"
#include "rules/grades/formulas/deferredexam.h"
#include "rules/grades/register/bans.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// Formulas name columns by their place for the verdict.
SheetLayout layoutOf(const QList<MarkColumn>& columns) {
  QList<SheetLayout::Column> places;
  for (const MarkColumn& column : columns) {
    QString formula = column.formula;
    for (qsizetype i = 0; i < columns.size(); ++i)
      formula.replace('[' + columns[i].key + ']', QString("[C%1]").arg(i), Qt::CaseInsensitive);
    places.append({column.weight, formula});
  }
  return SheetLayout(places, 0);
}

double examPassMark(const QString& student) {
  const Regulation regulation = regulationOf(student);
  return passMarks(regulation, regulation.isNew).exam;
}

const MarkColumn* columnIn(const QList<MarkColumn>& columns, double weight) {
  const auto found = std::ranges::find(columns, weight, &MarkColumn::weight);
  return found == columns.end() ? nullptr : &*found;
}

/// `row` has what else is known of the student.
SheetVerdict verdictOn(const Marks& marks, SheetRow row, const QList<MarkColumn>& columns,
                       const SheetLayout& layout, const RowFormulas& formulas, const SheetRules& rules) {
  for (const MarkColumn& column : columns) row.cells += column.text(markOf(marks, column.key));
  const MarkColumn* exam = columnIn(columns, Lan::Second);
  if (!exam || !exam->isComputed() || !marks.contains(exam->key)) exam = columnIn(columns, Lan::First);
  row.whole = exam && formulas.isWhole(exam->key, marks);
  return GetKetQuaRow(layout, row, rules);
}

SittingMarks sittingsIn(const UnitMarks& rows) {
  StudentMarks student;
  student.units.insert({}, rows);
  return LayDiemMon22(student, {});
}

/// Stands with a sitting's 0 that the program entered for absences.
const QString kBarred = "Cấm thi";

}  // namespace

const QStringList kConditionNames{"Tất cả", "Đủ điều kiện dự thi", "Không đủ điều kiện dự thi",
                                  "Cấm thi lần 1", "Buộc Học lại"};
const QStringList kOutcomeNames{"Thi lại", "Học lại", "Đạt (Tích luỹ)"};

QString MarkColumn::text(std::optional<double> mark) const { return numberText(mark, pattern); }

bool isFollowing(const MarkColumn& column, const QList<MarkColumn>& columns) {
  return column.isComputed() ||
         (column.weight == Lan::Assessment && std::ranges::any_of(columns, &MarkColumn::isTest));
}

QString resultOfMarks(const UnitMarks& rows, const RowFormulas& formulas, SheetRules rules) {
  QList<MarkColumn> columns;
  for (const FormulaRow& row : formulas.set().rows)
    columns += MarkColumn{row.component, {}, row.weight, row.pattern, row.text};
  rules.countAbsences = false;
  rules.examined = formulas.set().isExamined();
  return outcomeText(
      verdictOn(marksIn(rows), {.stored = sittingsIn(rows)}, columns, layoutOf(columns), formulas, rules),
      kOutcomeNames);
}

QString MarkLine::conditionText() const {
  return verdict.condition == ExamCondition::None ? verdict.conditionText
                                                  : grades::conditionText(verdict, kConditionNames);
}

QString MarkLine::outcomeText() const { return grades::outcomeText(verdict, kOutcomeNames); }

SheetData::SheetData(const QStringList& units, const QString& owner, const QStringList& students)
    : register_(students) {
  if (units.isEmpty()) return;
  const QString sheetOwner = isGroup(owner) ? QString() : owner;
  tests_ =
      AddedTests::awaitedFor(sheetOwner.isEmpty() ? students : students + QStringList(sheetOwner), units);
  bool anyAgain = false;
  for (const QString& student : students)
    for (const QString& unit : units) anyAgain |= register_.entry(student, unit).restudy.has_value();
  rows_ = std::make_shared<MarkRows>(students, anyAgain ? units + placesAside() : units, &tests_);
  readFormulas(units, (sheetOwner.isEmpty() ? students.value(0) : sheetOwner).left(kMajorCode));
}

void SheetData::readFormulas(const QStringList& units, const QString& major) {
  const auto take = [&](const QString& unit, const sql::Recordset& rows) {
    for (const sql::Row row : rows) {
      UnitFormula& formula = formulas_[unit.isEmpty() ? row.text(6).trimmed() : unit];
      formula.code = row.text(0).trimmed();
      formula.theoryPeriods = row.number(4);
      formula.practicePeriods = row.number(5);
      formula.rows.append(
          {columnKey(row.text(1)), row.text(2).remove('\t').trimmed(), row.text(3).trimmed()});
    }
  };
  for (const QString& unit : units)
    if (isGraduationUnit(unit))
      take(unit, db().query("select f.mact, f.MaDiem, f.CongThuc, f.fMat, 0, 0 from udeNganhdiem s join "
                            "udeCongThuc f on f.mact = s.macongthuc where s.manganh = ? and s.MaDiem = ? "
                            "order by f.stt, f.ID",
                            {major, unit.mid(2)}));
  for (const sql::InList& some : sql::inLists(units))
    take({}, db().query("select f.mact, f.MaDiem, f.CongThuc, f.fMat, u.lythuyet, u.thuchanh, u.mahp from "
                        "udeHocPhan u join udeCongThuc f on f.mact = u.macongthuc where u.mahp in " +
                            some.sql + " order by f.stt, f.ID",
                        some.values));
}

UnitSheet::UnitSheet(const QString& unit, const QString& owner, const QStringList& students,
                     std::optional<bool> countAbsences)
    : UnitSheet(SheetData({unit}, owner, students), unit, owner, students, countAbsences) {}

UnitSheet::UnitSheet(const SheetData& data, const QString& unit, const QString& owner,
                     const QStringList& students, std::optional<bool> countAbsences)
    : unit_(unit), owner_(owner), countAbsences_(countAbsences), rows_(data.rows_) {
  for (const QString& student : students) {
    if (index_.contains(student)) continue;
    index_.insert(student, lines_.size());
    lines_.append({.student = student});
  }
  takeRegister(data.register_);
  prepare(data.formulas_.value(unit));
  if (columns_.isEmpty()) return;

  addTests(data.tests_);
  if (!shared_.examined) findTestsOfMost();
  layout_ = layoutOf(columns_);
  for (MarkLine& line : lines_) {
    if (line.studiesAgain)
      formulas_.leaveOutAwaited(line.firstStudy = rows_->marks(line.student, unit, kSetAside));
    if (UnitMarks rows = rows_->rows(line.student, unit); formulas_.leaveOutAwaited(rows))
      rows_->replace(line.student, unit, std::move(rows));
    line.marks = marksOf(line.student);
    judge(line);
    compareWithStored(line);
  }
}

QString UnitSheet::faultText() const {
  switch (fault_) {
    case Fault::NoFormula:
      return "Chưa xác định cấu trúc điểm của học phần này";
    case Fault::BadFormula:
      return "Công thức điểm có lỗi: " + badFormula_;
    case Fault::UnknownOperand:
      return "Kiểm tra lại công thức tính điểm của môn học này";
    case Fault::None:
      break;
  }
  return {};
}

void UnitSheet::prepare(const SheetData::UnitFormula& formula) {
  if (formula.rows.isEmpty()) {
    fault_ = Fault::NoFormula;
    return;
  }
  formulaCode_ = formula.code;
  shared_.theoryPeriods = formula.theoryPeriods;
  shared_.practicePeriods = formula.practicePeriods;
  QList<FormulaRow> rows = formula.rows;
  for (FormulaRow& row : rows) {
    const Category* component = findCategory(row.component);
    row.weight = component ? sys::roundHalfUp(component->weight, 1) : 0;
    columns_ += MarkColumn{row.component, component ? component->name : row.component, row.weight,
                           row.pattern, row.text};
  }
  try {
    formulas_ = RowFormulas({rows, isElementary(formulaCode_)});
    shared_.examined = formulas_.set().isExamined();
    if (formulas_.hasUnknownOperands()) fault_ = Fault::UnknownOperand;
  } catch (const FormulaError& error) {
    fault_ = Fault::BadFormula;
    badFormula_ = error.message();
    columns_.clear();
  }
}

void UnitSheet::addTests(const AddedTests& tests) {
  struct Shown {
    QString caption;
    int place = std::numeric_limits<int>::max();
    bool own = false, marked = false;
  };
  std::map<QString, Shown> shown;
  const auto take = [&](const AddedTest& test, bool own) {
    if (testCoefficient(test.key()) == 0) return;
    if (Shown& known = shown[test.key()]; !known.own) known = {test.caption(), test.place, own};
  };
  for (const AddedTest& test : tests.ofOwner(owner_, unit_)) take(test, true);
  QStringList classes;
  for (const MarkLine& line : std::as_const(lines_)) classes += line.student.left(kClassCode);
  classes.removeDuplicates();
  // The tests of study groups may stand under the major's code.
  for (const QString& classCode : std::as_const(classes))
    for (const AddedTest& test : tests.ofClass(classCode, unit_))
      take(test, owner_.isEmpty() || test.owner.size() == kMajorCode);
  // A test that holds marks counts in the mean, so it shows, whoever added it.
  for (const MarkLine& line : std::as_const(lines_))
    for (const MarkRow& row : rows_->rows(line.student, unit_))
      if (row.value && testCoefficient(row.component) > 0) shown[columnKey(row.component)].marked = true;

  QList<MarkColumn> added;
  for (const auto& [key, test] : shown)
    if (test.own || test.marked)
      added.append(
          {.key = key,
           .caption = test.caption.isEmpty() ? QString("HS%1").arg(testCoefficient(key)) : test.caption});
  std::ranges::stable_sort(added, {}, [&](const MarkColumn& column) {
    return std::pair(testCoefficient(column.key), shown[column.key].place);
  });
  columns_ = added + columns_;
}

void UnitSheet::takeRegister(const StudyRegister& entries) {
  for (MarkLine& line : lines_) {
    const RegisterEntry entry = entries.entry(line.student, unit_);
    line.state = entry.shown();
    line.studiesAgain = entry.restudy.has_value();
    const QStringList retakes = retakesOf(line.student, unit_, entries);
    line.retakes = !retakes.isEmpty();
    if (line.retakes) retakes_.insert(line.student, retakes);
    if (line.studiesAgain &&
        std::ranges::none_of(retakes, [&](const QString& code) { return entries.isIn(line.student, code); }))
      retakeBefore_ += line.student;
    line.note = entry.note;
    line.missed = entries.missed(line.student, unit_);
    const QString before = entries.groupWithAbsences(line.student, unit_, true);
    line.missedAtFirst = (before.isEmpty() ? entry : entries.entry(line.student, before)).missedBefore;
    const QString group = entries.groupWithAbsences(line.student, unit_);
    if (group.isEmpty()) continue;
    line.group = group;
    allowances_.insert(group, entries.entry(line.student, group).allowance);
  }
  banned_ = bannedFrom(unit_, index_.keys(), entries);
}

void UnitSheet::findTestsOfMost() {
  QStringList deferred;
  for (const MarkLine& line : std::as_const(lines_))
    if (line.state == Process::Deferred) deferred += line.student;
  for (const StudentMarks& student : loadMarks(deferred))
    if (!grades::studiesAgain(student, unit_))
      testsOfMost_.insert(student.code, student.process.value(unit_).testsOfMost);
}

const SheetRules& UnitSheet::rulesOf(const MarkLine& line) {
  const QString kind = line.student.left(kUnitCode) + levelAndMode(line.student) + line.group;
  if (const auto known = rules_.constFind(kind); known != rules_.cend()) return *known;
  const SheetRules own = sheetRules(regulationOf(line.student));
  SheetRules rules = shared_;
  rules.absences = own.absences;
  rules.pass = own.pass;
  rules.asStored = own.asStored;
  const QString owner = !line.group.isEmpty() ? line.group
                        : !owner_.isEmpty()   ? owner_
                                              : line.student.left(kClassCode);
  rules.countAbsences = countAbsences_.value_or(GetConfig(absenceSetting(owner), "1") == "1");
  if (!line.group.isEmpty()) rules.groupAllowance = allowances_.value(line.group);
  return *rules_.insert(kind, rules);
}

bool UnitSheet::needsNoRetake(const MarkLine& line) const {
  const bool hasSat = std::ranges::any_of(columns_, [&](const MarkColumn& column) {
    return (column.isExam() || column.lan() == Lan::Final) && line.marks.contains(column.key);
  });
  if (retakeBefore_.contains(line.student) && !hasSat) return true;
  const MarkColumn* second = columnOfWeight(Lan::Second);
  const bool passes = line.state != Process::Banned && line.verdict.outcome == Outcome::Passed;
  const auto isPaid = [&](const QString& code) { return DaNopKhoan(line.student, code, 1); };
  return (passes || line.state == Process::Exempt) && !(second && line.marks.contains(second->key)) &&
         std::ranges::none_of(retakes_.value(line.student) + QStringList(unit_), isPaid);
}

/// Whether somebody has typed a final mark that passes over what the formula makes. Where the first average
/// isn't the formula's either, both come from another formula.
bool UnitSheet::isPassedByHand(const MarkLine& line) const {
  const MarkColumn *final = columnOfWeight(Lan::Final), *first = columnOfWeight(Lan::FirstAverage);
  if (!final || !first || !line.marks.contains(first->key) ||
      sys::roundHalfUp(line.marks.value(final->key), 1) < kPass)
    return false;
  const Marks given = formulas_.given(line.marks, examPassMark(line.student));
  return given.contains(final->key) && !given.contains(first->key);
}

void UnitSheet::judge(MarkLine& line) {
  if (isGraduationUnit(unit_)) return;
  UnitMarks rows = rows_->rows(line.student, unit_);
  formulas_.leaveOutAwaited(rows);  // tells a final mark that stands alone
  const bool wasDeferred = line.state == Process::Deferred && countAsFirstSitting(rows, formulas_.set());
  formulas_.complete(rows, examPassMark(line.student));
  const Marks judged = wasDeferred ? marksIn(rows) : line.marks;
  SheetRow row{.stored = sittingsIn(rows),
               .exempt = line.state == Process::Exempt,
               .deferred = wasDeferred,
               .theoryMissed = double(line.missed.theory()),
               .practiceMissed = double(line.missed.practice())};
  line.verdict = verdictOn(judged, row, columns_, *layout_, formulas_, rulesOf(line));
  const bool byMarks = line.verdict.outcomeText.isEmpty() && line.verdict.tag.isEmpty();
  if (line.verdict.outcome != Outcome::Passed && byMarks && isPassedByHand(line))
    line.verdict.outcome = Outcome::Passed;
  if (const auto tests = testsOfMost_.constFind(line.student);
      byMarks && tests != testsOfMost_.cend() && awaitsTests(rows, formulas_.set(), *tests))
    line.verdict.outcome = Outcome::None;
  line.retakes = retakes_.contains(line.student) && !needsNoRetake(line);
  if (banned_.contains(line.student) && line.verdict.condition == ExamCondition::Eligible)
    line.verdict.condition = ExamCondition::Banned;
  if (const MarkColumn* first = columnOfWeight(Lan::FirstAverage); wasDeferred && first)
    line.marks[first->key] = judged.value(first->key);
  if (line.verdict.clear.isEmpty()) return;
  const Marks given = formulas_.given(line.marks, examPassMark(line.student));
  for (const int place : std::as_const(line.verdict.clear))
    if (const QString& key = columns_[place].key; !given.contains(key)) line.marks.remove(key);
}

const MarkColumn* UnitSheet::column(const QString& key) const {
  const auto found = std::ranges::find(columns_, columnKey(key), &MarkColumn::key);
  return found == columns_.end() ? nullptr : &*found;
}

const MarkColumn* UnitSheet::columnOfWeight(double weight) const { return columnIn(columns_, weight); }

Mark UnitSheet::finalMark(const QString& student) const {
  return GetDiemMon(rows_->rows(student, unit_), MarkKind::Final);
}

bool UnitSheet::hasOtherResultStored(const MarkLine& line) const {
  const Mark final = finalMark(line.student);
  return final.value && final.result != line.result();
}

/// The sitting whose 0 the program has entered for absences that no longer ask for it.
const MarkColumn* UnitSheet::groundlessZero(const MarkLine& line, const MarkRow& row) const {
  const MarkColumn* sitting = row.result == kBarred ? column(row.component) : nullptr;
  const QString& tag = line.verdict.tag;
  return sitting && (sitting->weight == Lan::First ? tag.isEmpty() : tag != "HL") ? sitting : nullptr;
}

/// Only results that absences give tell a share. Others differ in older databases, too, where earlier
/// versions have left many as they were before the exam.
void UnitSheet::compareWithStored(MarkLine& line) const {
  const auto isGroundless = [&](const MarkRow& row) { return groundlessZero(line, row) != nullptr; };
  const auto byAbsences = [&] { return (finalMark(line.student).result + line.result()).contains('%'); };
  line.isOutdated =
      line.isRecomputed() && ((hasOtherResultStored(line) && byAbsences()) ||
                              std::ranges::any_of(rows_->rows(line.student, unit_), isGroundless));
}

Marks UnitSheet::marksOf(const QString& student) const {
  UnitMarks rows = rows_->rows(student, unit_);
  formulas_.complete(rows, examPassMark(student));
  return marksIn(rows);
}

bool UnitSheet::isFromWeb(const QString& student) const {
  return marksOf(student) != rows_->marks(student, unit_);
}

std::optional<double> UnitSheet::stored(const QString& student, const QString& key) const {
  return markOf(rows_->marks(student, unit_), key);
}

bool UnitSheet::hasAlready(const QString& student, const MarkColumn& column,
                           std::optional<double> mark) const {
  return mark && column.text(mark) == column.text(markOf(marksOf(student), column.key));
}

void UnitSheet::enter(const QString& student, const MarkColumn& column, std::optional<double> mark) {
  if (!hasAlready(student, column, mark))
    change(student, [&](Marks& marks, double passMark) {
      // With an average that is typed the others are stored, too.
      if (column.isComputed() && isFromWeb(student))
        formulas_.recomputeStored(marks, passMark, nullptr, false);
      return formulas_.enter(marks, column.key, mark, passMark);
    });
  markEntered(student, column, {});
}

bool UnitSheet::isMade(const QString& student, const MarkColumn& column) const {
  Marks marks = marksOf(student);
  formulas_.enter(marks, column.key, {}, examPassMark(student));
  return hasAlready(student, column, markOf(marks, column.key));
}

bool UnitSheet::countDeferredExam(const QString& student) {
  UnitMarks rows = rows_->rows(student, unit_);
  if (line(student).state != Process::Deferred || !countAsFirstSitting(rows, formulas_.set())) return false;
  rows_->replace(student, unit_, std::move(rows));
  return true;
}

/// Beside marks from the web it stands alone: what followed from their first tests would stay when more come.
void UnitSheet::putZero(const QString& student, const MarkColumn& column, std::optional<double> mark) {
  if (!isFromWeb(student)) return enter(student, column, mark);
  change(student, [&](Marks& marks, double) {
    marks.remove(column.key);
    if (mark) marks.insert(column.key, *mark);
    return true;
  });
}

void UnitSheet::enterBarred(const QString& student, const MarkColumn& column) {
  putZero(student, column, 0);
  markEntered(student, column, kBarred);
}

QStringList UnitSheet::takeBackZeros(const QString& student,
                                     const std::function<bool(const MarkColumn&)>& isOpen) {
  const MarkLine line = this->line(student);  // as it was before the first of them went
  if (line.verdict.carriedOver) return {};    // or the final mark that stands alone would go with them
  const UnitMarks before = rows_->rows(student, unit_);
  QStringList audit;
  for (const MarkRow& row : before) {
    const MarkColumn* sitting = groundlessZero(line, row);
    if (!sitting || (isOpen && !isOpen(*sitting))) continue;
    putZero(student, *sitting, {});
    audit += "Bỏ D=0 do vắng: " + student + " - HP: " + unit_ + " - Cột: " + sitting->caption;
  }
  return audit;
}

/// What the program entered goes with its reason, so it carries that; what somebody types does not.
void UnitSheet::markEntered(const QString& student, const MarkColumn& column, const QString& reason) {
  if (!column.isExam()) return;
  const auto is = [&](const MarkRow& row) { return columnKey(row.component) == column.key; };
  const UnitMarks& rows = rows_->rows(student, unit_);
  const auto stored = std::ranges::find_if(rows, is);
  if (stored == rows.end() || stored->result == reason) return;
  MarkRow row = *stored;
  row.result = reason;
  rows_->put(student, unit_, is, row);
  compareWithStored(lines_[index_.value(student)]);
}

Marks UnitSheet::typed(const QString& student) const {
  const Marks marks = marksOf(student);
  Marks typed = formulas_.given(marks, examPassMark(student));
  for (const MarkColumn& column : columns_)
    if (const auto mark = markOf(marks, column.key);
        mark && (!column.isComputed() || formulas_.isWhole(column.key, marks)))
      typed.insert(column.key, *mark);
  return typed;
}

void UnitSheet::replace(const QString& student, const Marks& typed) {
  change(student, [&](Marks& marks, double passMark) {
    marks = typed;
    const bool computed = formulas_.recompute(marks, passMark);
    marks.insert(typed);  // an average that was typed stands
    return computed;
  });
}

QString UnitSheet::replacedBy(const QString& student, const MarkColumn& column,
                              std::optional<double> mark) const {
  if (column.weight == Lan::Final || hasAlready(student, column, mark)) return {};
  const Marks typed = this->typed(student);
  Marks marks = marksOf(student);
  formulas_.enter(marks, column.key, mark, examPassMark(student));
  const auto goes = [&](const MarkColumn& one) {
    return one.isComputed() && one.key != column.key && typed.contains(one.key) &&
           markOf(marks, one.key) != markOf(typed, one.key);
  };
  if (const MarkColumn* final = columnOfWeight(Lan::Final); final && goes(*final))
    return final->text(markOf(typed, final->key));
  for (const MarkColumn& whole : columns_)
    if (whole.weight <= Lan::Third && goes(whole))
      return whole.caption + ' ' + whole.text(markOf(typed, whole.key));
  return {};
}

QStringList UnitSheet::takeBackAverages(const QString& student) {
  Marks left = rows_->marks(student, unit_);
  if (line(student).state == Process::Exempt || !formulas_.leaveOutTakenBack(left)) return {};
  const QString final = finalMark(student).text();
  change(student, [&](Marks& marks, double) {
    marks = left;
    return true;
  });
  return {"Bỏ tổng kết " + final + " do không còn điểm thi: " + student + " - HP: " + unit_};
}

void UnitSheet::recompute(const QString& student, QHash<QString, QString>* failures, bool fromWeb) {
  change(student, [&](Marks& marks, double passMark) {
    return formulas_.recomputeStored(marks, passMark, failures, fromWeb);
  });
}

void UnitSheet::recomputeFirstStudy(const QString& student, QHash<QString, QString>* failures) {
  MarkLine& line = lines_[index_.value(student)];
  if (!line.studiesAgain) return;
  const Marks before = rows_->marks(student, unit_, kSetAside);
  line.firstStudy = before;
  formulas_.recomputeStored(line.firstStudy, examPassMark(student), failures, false);
  for (const MarkColumn& column : std::as_const(columns_))
    if (const auto mark = markOf(line.firstStudy, column.key); mark != markOf(before, column.key))
      rows_->put(student, kSetAside, column.key + ' ' + unit_, column.lan(), mark);
}

QList<Marks> UnitSheet::earlierStudies(const QString& student) const {
  QList<Marks> studies;
  if (line(student).studiesAgain)
    for (const QString& place : placesAside()) studies += rows_->marks(student, unit_, place);
  return studies;
}

void UnitSheet::save() const { rows_->save(owner_); }

void UnitSheet::change(const QString& student, const std::function<bool(Marks&, double)>& how) {
  MarkLine& line = lines_[index_.value(student)];
  const Marks before = rows_->marks(student, unit_);
  Marks marks = before;
  line.formulaFailed |= !how(marks, examPassMark(student));
  for (const MarkColumn& column : std::as_const(columns_))
    if (const auto mark = markOf(marks, column.key); mark || before.contains(column.key))
      rows_->put(student, unit_, column.key, column.lan(), mark);
  line.marks = marksOf(student);
  judge(line);
  storeResult(student);
  compareWithStored(line);
}

void UnitSheet::storeResult(const QString& student) {
  const UnitMarks& rows = rows_->rows(student, unit_);
  const auto final = std::ranges::find_if(
      rows, [](const MarkRow& row) { return row.lan == Lan::Final && row.component.startsWith("KD"); });
  if (final == rows.end()) return;
  MarkRow row = *final;
  row.result = line(student).result();
  rows_->put(
      student, unit_, [&](const MarkRow& other) { return other.component == row.component; }, row);
}

}  // namespace grades
