#include "rules/grades/entry/unitsheet.h"

#include <set>

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"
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

}  // namespace

const QStringList kConditionNames{"Tất cả", "Đủ điều kiện dự thi", "Không đủ điều kiện dự thi",
                                  "Cấm thi lần 1", "Buộc Học lại"};
const QStringList kOutcomeNames{"Thi lại", "Học lại", "Đạt (Tích luỹ)"};

QString MarkColumn::text(std::optional<double> mark) const { return numberText(mark, pattern); }

QString MarkLine::conditionText() const {
  return verdict.condition == ExamCondition::None ? verdict.conditionText
                                                  : grades::conditionText(verdict, kConditionNames);
}

QString MarkLine::outcomeText() const { return grades::outcomeText(verdict, kOutcomeNames); }

QString absenceSetting(const QString& owner) {
  return "xetsotietvang" + (owner.size() == kClassCode ? owner.right(2) : QString());
}

UnitSheet::UnitSheet(const QString& unit, const QString& owner, const QStringList& students,
                     std::optional<bool> countAbsences)
    : unit_(unit), owner_(owner), countAbsences_(countAbsences) {
  for (const QString& student : students) {
    if (index_.contains(student)) continue;
    index_.insert(student, lines_.size());
    lines_.append({.student = student});
  }
  readRegister(students);
  const bool anyAgain =
      std::ranges::any_of(lines_, [](auto& line) { return line.state == Process::Restudied; });
  rows_.emplace(students, anyAgain ? QStringList{unit, "LAN1"} : QStringList{unit});
  readFormula((owner.isEmpty() || isGroup(owner) ? students.value(0) : owner).left(kMajorCode));
  if (columns_.isEmpty()) return;

  readTests(students);
  layout_ = layoutOf(columns_);
  if (isGroup(owner))
    shared_.groupAllowance =
        int(db().value("select Vang from udeLopHocPhan where malopHP = ?", {owner}).integer());
  for (MarkLine& line : lines_) {
    if (line.state == Process::Restudied) line.firstStudy = rows_->marks(line.student, unit, true);
    line.marks = formulas_.shown(rows_->marks(line.student, unit));
    judge(line);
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

void UnitSheet::readFormula(const QString& major) {
  const sql::Recordset rows =
      isGraduationUnit(unit_)
          ? db().query(
                "select f.mact, f.MaDiem, f.CongThuc, f.fMat, 0 as lythuyet, 0 as thuchanh from udeNganhdiem "
                "s "
                "join udeCongThuc f on f.mact = s.macongthuc where s.manganh = ? and s.MaDiem = ? order by "
                "f.stt",
                {major, unit_.mid(2)})
          : db().query(
                "select f.mact, f.MaDiem, f.CongThuc, f.fMat, u.lythuyet, u.thuchanh from udeHocPhan u "
                "join udeCongThuc f on f.mact = u.macongthuc where u.mahp = ? order by f.stt",
                {unit_});
  if (rows.isEmpty()) {
    fault_ = Fault::NoFormula;
    return;
  }
  formulaCode_ = rows.first().text(0).trimmed();
  shared_.theoryPeriods = rows.first().number(4);
  shared_.practicePeriods = rows.first().number(5);
  const Category* kind = findCategory(formulaCode_);
  FormulaSet set{.elementary = kind && kind->weight == 1};
  for (const sql::Row row : rows) {
    const QString key = columnKey(row.text(1));
    const Category* component = findCategory(key);
    const MarkColumn column{key, component ? component->name : key,
                            component ? sys::roundHalfUp(component->weight, 1) : 0, row.text(3).trimmed(),
                            row.text(2).remove('\t').trimmed()};
    columns_ += column;
    set.rows.append({key, column.formula, column.pattern, column.weight});
  }
  try {
    formulas_ = RowFormulas(set);
    if (formulas_.hasUnknownOperands()) fault_ = Fault::UnknownOperand;
  } catch (const FormulaError& error) {
    fault_ = Fault::BadFormula;
    badFormula_ = error.message();
    columns_.clear();
  }
}

void UnitSheet::readTests(const QStringList& students) {
  // Definitions by the major whose table holds them. Those of study groups once stood under the major's code.
  std::map<QString, std::set<QString>> holders;
  if (!owner_.isEmpty() && !isGroup(owner_)) holders[owner_.left(kMajorCode)].insert(owner_);
  for (const QString& student : students) {
    const QString major = student.left(kMajorCode);
    holders[major].insert(student.left(kClassCode));
    if (isGroup(owner_)) holders[major].insert({owner_, major});
  }

  struct Test {
    QString caption;
    int place = std::numeric_limits<int>::max();
    bool own = false, marked = false;
  };
  std::map<QString, Test> tests;
  for (const auto& [major, codes] : holders)
    for (const sql::InList& some : sql::inLists(QStringList(codes.begin(), codes.end())))
      for (const sql::Row row :
           db().query("select mahs, maheso, lan from " + requireMarkTable(major) + " where mahs in " +
                          some.sql + " and mahp = ? and lan is not null and len(maheso) > 5",
                      some.values + sql::Params{unit_})) {
        const QString holder = row.text(0).trimmed(), name = row.text(1).trimmed();
        if (testCoefficient(name) == 0) continue;
        const bool own = owner_.isEmpty() || holder == owner_.trimmed() || holder == major;
        if (Test& test = tests[columnKey(name)]; !test.own)
          test = {name.chopped(kTestKey), row.integer(2), own};
      }
  // A test that holds marks counts in the mean, so it shows, whoever added it.
  for (const QString& student : students)
    for (const MarkRow& row : rows_->rows(student, unit_))
      if (row.value && testCoefficient(row.component) > 0) tests[columnKey(row.component)].marked = true;

  QList<MarkColumn> added;
  for (const auto& [key, test] : tests)
    if (test.own || test.marked)
      added.append(
          {.key = key,
           .caption = test.caption.isEmpty() ? QString("HS%1").arg(testCoefficient(key)) : test.caption});
  std::ranges::stable_sort(added, {}, [&](const MarkColumn& column) {
    return std::pair(testCoefficient(column.key), tests[column.key].place);
  });
  columns_ = added + columns_;
}

void UnitSheet::readRegister(const QStringList& students) {
  const StudyRegister entries(students);
  for (MarkLine& line : lines_) {
    const RegisterEntry entry = entries.entry(line.student, unit_);
    const RegisterEntry inGroup = isGroup(owner_)
                                      ? entries.entry(line.student, owner_)
                                      : RegisterEntry{.absences = entries.missedInGroup(line.student, unit_)};
    line.state = entry.state;
    line.retakes = entry.retake || inGroup.retake;
    line.note = entry.note;
    (entry.state == Process::Restudied ? line.missedAtFirst : line.missed) = entry.absences;
    if (inGroup.absences.total() > 0) line.missed = inGroup.absences;
  }
}

const SheetRules& UnitSheet::rulesOf(const QString& student) {
  const QString kind = student.left(kUnitCode) + student.mid(8, 2);
  if (const auto known = rules_.constFind(kind); known != rules_.cend()) return *known;
  const SheetRules own = sheetRules(regulationOf(student));
  SheetRules rules = shared_;
  rules.absences = own.absences;
  rules.pass = own.pass;
  rules.countAbsences = countAbsences_.value_or(
      GetConfig(absenceSetting(owner_.isEmpty() ? student.left(kClassCode) : owner_), "1") == "1");
  return *rules_.insert(kind, rules);
}

void UnitSheet::judge(MarkLine& line) {
  if (isGraduationUnit(unit_)) return;
  StudentMarks stored;
  stored.units.insert(unit_, rows_->rows(line.student, unit_));
  SheetRow row{.stored = LayDiemMon22(stored, unit_),
               .exempt = line.state == Process::Exempt,
               .theoryMissed = double(line.missed.theory()),
               .practiceMissed = double(line.missed.practice())};
  for (const MarkColumn& column : std::as_const(columns_))
    row.cells += column.text(markOf(line.marks, column.key));
  line.verdict = GetKetQuaRow(*layout_, row, rulesOf(line.student));
  for (const int place : std::as_const(line.verdict.clear)) line.marks.remove(columns_[place].key);
}

const MarkColumn* UnitSheet::column(const QString& key) const {
  const auto found = std::ranges::find(columns_, columnKey(key), &MarkColumn::key);
  return found == columns_.end() ? nullptr : &*found;
}

const MarkColumn* UnitSheet::columnOfWeight(double weight) const {
  const auto found = std::ranges::find(columns_, weight, &MarkColumn::weight);
  return found == columns_.end() ? nullptr : &*found;
}

std::optional<double> UnitSheet::stored(const QString& student, const QString& key) const {
  return markOf(rows_->marks(student, unit_), key);
}

void UnitSheet::enter(const QString& student, const MarkColumn& column, std::optional<double> mark) {
  change(student,
         [&](Marks& marks, double passMark) { return formulas_.enter(marks, column.key, mark, passMark); });
}

void UnitSheet::recompute(const QString& student) {
  change(student, [&](Marks& marks, double passMark) { return formulas_.recompute(marks, passMark); });
}

void UnitSheet::save() const { rows_->save(isGroup(owner_) ? owner_ : QString()); }

void UnitSheet::change(const QString& student, const std::function<bool(Marks&, double)>& how) {
  MarkLine& line = lines_[index_.value(student)];
  const Regulation regulation = regulationOf(student);
  const Marks before = rows_->marks(student, unit_);
  line.marks = before;
  line.formulaFailed |= !how(line.marks, passMarks(regulation, regulation.isNew).exam);
  for (const MarkColumn& column : std::as_const(columns_))
    if (const auto mark = markOf(line.marks, column.key); mark || before.contains(column.key))
      rows_->put(student, unit_, column.key, column.lan(), mark);
  judge(line);

  const auto isFinal = [](const MarkRow& row) {
    return row.lan == Lan::Final && row.component.startsWith("KD");
  };
  const UnitMarks& rows = rows_->rows(student, unit_);
  if (const auto final = std::ranges::find_if(rows, isFinal); final != rows.end()) {
    MarkRow row = *final;
    row.result = line.result();
    rows_->put(
        student, unit_, [&](const MarkRow& other) { return other.component == row.component; }, row);
  }
}

}  // namespace grades
