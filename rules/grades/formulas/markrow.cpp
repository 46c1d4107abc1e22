#include "rules/grades/formulas/markrow.h"

#include <algorithm>

#include "rules/grades/book/marks.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// The two parts of an exam: weights at the first and at the second sitting.
constexpr struct { double first, second; } kParts[] = {{0.1, 1.1}, {0.2, 1.2}};

bool isSitting(double weight) {
  return weight == Lan::First || weight == Lan::Second || weight == Lan::Third;
}

bool isPart(double weight) { return weight < Lan::Third && !isSitting(weight); }

double rounded(double mark, const FormulaRow& row) { return sys::formatNumber(mark, row.pattern).toDouble(); }

/// "[KD98]+[KD01]*3": the exam counts three times.
int examCoefficient(const QString& formula) {
  static const QRegularExpression factor(R"(^[^*]*\*\s*(\d*))");
  const QRegularExpressionMatch match = factor.match(formula);
  return match.hasMatch() ? match.captured(1).toInt() : 1;
}

}  // namespace

std::optional<double> markOf(const Marks& marks, const QString& key) {
  const auto mark = marks.constFind(key);
  return mark == marks.cend() ? std::nullopt : std::optional(*mark);
}

Marks marksIn(const UnitMarks& rows) {
  Marks marks;
  for (const MarkRow& row : rows)
    if (const QString key = columnKey(row.component); row.value && !marks.contains(key))
      marks.insert(key, *row.value);
  return marks;
}

int testCoefficient(const QString& column) {
  const QStringView key = QStringView(column).trimmed().right(kTestKey);
  return key.startsWith(u"KDZZ", Qt::CaseInsensitive)   ? 1
         : key.startsWith(u"KD~~", Qt::CaseInsensitive) ? 2
                                                        : 0;
}

QString columnKey(const QString& stored) {
  const QString key = stored.trimmed().toUpper();
  return testCoefficient(key) > 0 ? key.right(kTestKey) : key;
}

RowFormulas::RowFormulas(FormulaSet set) : set_(std::move(set)) {
  QSet<QString> ofExams;
  for (const FormulaRow& row : std::as_const(set_.rows))
    if (isSitting(row.weight)) ofExams += set_.neededBy(row.component) + QSet{row.component};
  QStringList placed;
  const std::function<void(const FormulaRow&)> place = [&](const FormulaRow& row) {
    if (!row.isComputed() || placed.contains(row.component)) return;
    placed += row.component;
    for (const QString& operand : operandsOf(row.text))
      if (const FormulaRow* needed = set_.find(operand)) place(*needed);
    if (set_.needsItself(row.component)) throw FormulaError(row.text);

    Step step{row, {}, {}};
    for (size_t i = 0; i < step.formulas.size(); ++i) {
      const FormulaRow* sitting = row.weight == Lan::Final ? set_.ofWeight(Lan::First + int(i)) : nullptr;
      if (!sitting && i > 0) continue;
      const QString text = sitting ? set_.finalWithBestSitting(row, sitting->component) : row.text;
      try {
        step.formulas[i] = Formula(text);
      } catch (const FormulaError&) {
        throw FormulaError(row.text);
      }
      step.examCoefficients[i] = examCoefficient(text);
    }
    step.ofExam = row.weight <= Lan::Third && ofExams.contains(row.component);
    if (step.ofExam) step.parts = partsIn(row);
    steps_.push_back(std::move(step));
  };
  // The final mark comes last in any case: it looks at all sittings, whatever it names.
  for (const bool final : {false, true})
    for (const FormulaRow& row : std::as_const(set_.rows))
      if ((row.weight == Lan::Final) == final) place(row);

  for (const FormulaRow& row : std::as_const(set_.rows))
    if (row.isComputed() && (row.weight == Lan::FirstAverage || row.weight == Lan::Final)) averages_ += row;
  if (const FormulaRow* mean = set_.ofWeight(Lan::Assessment))
    mean_ = *mean;
  else if (!set_.rows.isEmpty() && set_.rows.first().weight > Lan::Third && !set_.rows.first().isComputed())
    mean_ = set_.rows.first();
}

QStringList RowFormulas::partsIn(const FormulaRow& exam) const {
  QStringList all, weighed;
  for (const QString& operand : operandsOf(exam.text))
    if (const FormulaRow* part = set_.find(operand); part && isPart(part->weight))
      (part->weight > 0 ? weighed : all) += part->component;
  return weighed.isEmpty() ? all : weighed;
}

RowFormulas usableFormulas(const FormulaSet& set) {
  try {
    return RowFormulas(set);
  } catch (const FormulaError&) {
    return {};
  }
}

bool RowFormulas::hasUnknownOperands() const {
  return std::ranges::any_of(set_.rows, [&](const FormulaRow& row) {
    return std::ranges::any_of(operandsOf(row.text), [&](const QString& operand) {
      return !set_.find(operand) && testCoefficient(operand) == 0;
    });
  });
}

bool RowFormulas::enter(Marks& marks, const QString& key, std::optional<double> mark, double passMark) const {
  const Marks given = this->given(marks, passMark);
  const FormulaRow* row = set_.find(key);
  const QStringList whole = wholeMarks(marks);
  if (mark)
    marks[key] = row ? rounded(*mark, *row) : sys::roundHalfUp(*mark, 1);
  else
    marks.remove(key);
  if (row && row->isComputed() && !whole.contains(key) && !isWhole(key, marks)) {
    if (!mark && !awaitsExam(marks))
      if (const auto own = markOf(computed(marks, passMark), key)) marks[key] = *own;
    if (!marks.contains(keyOf(Lan::Second))) marks.remove(keyOf(Lan::AfterRetake));
    return true;
  }
  // Parts take the place of a whole exam. One that is emptied takes along only the sitting that it made.
  QStringList entered{key};
  const auto isEntered = [&](const QString& part) { return entered.contains(part); };
  for (const Step& step : steps_) {
    const QString& made = step.row.component;
    if (std::ranges::none_of(step.parts, isEntered) || (!mark && whole.contains(made))) continue;
    marks.remove(made);
    entered += made;
  }
  const Tests tests = TinhDiemTBKiemTra(marks, key);
  const bool hasValues = TinhDiemDong(marks, tests, passMark);
  leaveUntilExam(marks, given);
  return hasValues;
}

bool RowFormulas::recompute(Marks& marks, double passMark, QHash<QString, QString>* failures) const {
  if (needsNoExam(marks)) {
    TinhDiemTBKiemTra(marks, {});
    return true;
  }
  const bool typed = hasTypedMark(marks);
  const Marks given = !typed || awaitsExam(marks) ? this->given(marks, passMark) : Marks();
  bool computed = true;
  if (typed || !wholeMarks(marks).isEmpty()) {
    const Tests tests = TinhDiemTBKiemTra(marks, {});
    computed = TinhDiemDong(marks, tests, passMark, failures);
  }
  if (!typed) marks.insert(given);
  leaveUntilExam(marks, given);
  return computed;
}

bool RowFormulas::recomputeStored(Marks& marks, double passMark, QHash<QString, QString>* failures,
                                  bool fromWeb) const {
  const Marks before = marks;
  const bool isRenewed = fromWeb && hasTests(marks), hadMean = marks.contains(mean_.component);
  if (isRenewed && hadMean) {
    marks.remove(mean_.component);
    TinhDiemTBKiemTra(marks, {});
  }
  const bool computed = recompute(marks, passMark, failures);
  if ((isRenewed || !hadMean) && awaitsExam(marks)) marks.remove(mean_.component);
  if (const QString final = keyOf(Lan::Final); keepsFinal(before, marks, fromWeb))
    marks[final] = before[final];
  return computed;
}

bool RowFormulas::keepsFinal(const Marks& before, const Marks& now, bool fromWeb) const {
  const auto final = markOf(before, keyOf(Lan::Final)), made = markOf(now, keyOf(Lan::Final));
  if (!final || !made || isMade(*final, before)) return false;
  const QString averages[] = {keyOf(Lan::FirstAverage), keyOf(Lan::AfterRetake)};
  const bool isSatSince = !before.contains(averages[bestSitting(now) > 0]);
  if (fromWeb && isSatSince && *final < *made) return false;
  const auto isAsBefore = [&](const QString& key) {
    return !before.contains(key) || markOf(now, key) == markOf(before, key);
  };
  return lacksTests(now) ||
         (fromWeb && isAsBefore(mean_.component) && std::ranges::all_of(averages, isAsBefore));
}

bool RowFormulas::leaveOutTakenBack(Marks& marks) const {
  const auto final = markOf(marks, keyOf(Lan::Final));
  // What stands without the mean of the tests was brought along.
  if (!final || lacksTests(marks) || !awaitsExam(marks) || !equalsAverage(*final, marks) ||
      !isMade(*final, marks))
    return false;
  for (const int lan : {Lan::FirstAverage, Lan::AfterRetake, Lan::Final}) marks.remove(keyOf(lan));
  return true;
}

bool RowFormulas::complete(UnitMarks& rows, double passMark) const {
  if (isComplete(rows) || std::ranges::find(rows, kExemptResult, &MarkRow::result) != rows.end())
    return false;
  const bool hasPassed = GetDiemMon(rows, MarkKind::Final).passes();
  const Marks stored = marksIn(rows);
  Marks made = stored;
  recompute(made, passMark);
  const auto final = markOf(stored, keyOf(Lan::Final));
  const bool isOld = final && isOfFirstSitting(*final, stored, made);
  // A retake only ever raises it, and only the better one, whatever weights the formula has by now.
  const bool isRaised = isOld && bestSitting(made) > 0 && markOf(made, keyOf(Lan::Final)) > final;
  // Without tests, or beside its first average, any other final mark tells of a row that was complete.
  const bool stands = final && !isOld && (lacksTests(made) || markOf(stored, keyOf(Lan::FirstAverage)));
  bool isJudgedAnew = false;
  for (const FormulaRow& column : set_.rows) {
    const auto before = markOf(stored, column.component), mark = markOf(made, column.component);
    const bool isFinal = column.weight == Lan::Final;
    if (!mark || before == mark || (before && !(isFinal && isRaised)) ||
        (stands && column.component != mean_.component))
      continue;
    isJudgedAnew |= isFinal || column.weight == Lan::AfterRetake;
    const auto row = std::ranges::find_if(
        rows, [&](const MarkRow& one) { return columnKey(one.component) == column.component; });
    if (row != rows.end())
      row->value = mark;
    else
      rows.push_back({.component = column.component,
                      .lan = lanOf(column.weight),
                      .value = mark,
                      .computed = column.isComputed()});
  }
  return isJudgedAnew && !hasPassed;
}

bool RowFormulas::isOfFirstSitting(double final, const Marks& stored, Marks made) const {
  const auto step =
      std::ranges::find(steps_, double(Lan::Final), [](const Step& one) { return one.row.weight; });
  if (step == steps_.end() || stored.contains(keyOf(Lan::AfterRetake)) || !made.remove(keyOf(Lan::Second)))
    return false;
  made.remove(keyOf(Lan::Third));
  // The first average beside it tells, too: the formula may have got other weights.
  if (equalsAverage(final, stored)) return true;
  const Tests tests = TinhDiemTBKiemTra(made, {});
  try {
    return rounded(final, step->row) == tinhdiemTKHP(*step, made, tests);
  } catch (const FormulaError&) {
    return false;
  }
}

bool RowFormulas::isComplete(const UnitMarks& rows) const {
  const auto has = [&](int lan) {
    return std::ranges::any_of(rows, [&](const MarkRow& row) { return row.value && row.lan == lan; });
  };
  const auto isTest = [](const MarkRow& row) { return row.value && testCoefficient(row.component) > 0; };
  const auto isOfRetake = [&](const MarkRow& row) {
    const FormulaRow* part = row.lan == kTestLan && !isTest(row) ? set_.find(row.component) : nullptr;
    return row.value && (row.lan == Lan::Second || (part && part->weight > Lan::First));
  };
  if (!has(Lan::AfterRetake) && std::ranges::any_of(rows, isOfRetake)) return false;
  const bool hasMean = mean_.component.isEmpty() || has(int(mean_.weight));
  if (!hasMean && std::ranges::any_of(rows, isTest)) return false;
  return has(Lan::Final) || std::ranges::none_of(rows, [&](const MarkRow& row) {
           const bool isOfTests = row.lan == int(mean_.weight) || isTest(row);
           return row.value && !(isOfTests && set_.isExamined());
         });
}

bool RowFormulas::isWhole(const Step& step, const Marks& marks) const {
  const double mark = marks.value(step.row.component);
  if (!step.ofExam || mark <= 0) return false;
  const QStringList& parts = step.formulas[0].operands();
  const auto isMarked = [&](const QString& part) {
    return marks.contains(columnKey(part)) || columnKey(part) == mean_.component;
  };
  if (std::ranges::none_of(parts, isMarked)) return true;
  // Beside half of them it may be what earlier versions made of that, or a second one with a part carried.
  const auto read = [&](const QString& part) { return marks.value(columnKey(part)); };
  return step.row.weight != Lan::Second && !std::ranges::all_of(step.parts, isMarked) &&
         mark != rounded(step.formulas[0].value(read), step.row);
}

bool RowFormulas::isWhole(const QString& key, const Marks& marks) const {
  return wholeMarks(marks).contains(key);
}

QStringList RowFormulas::wholeMarks(const Marks& marks) const {
  QStringList sittings;
  for (const Step& step : steps_)
    if (isWhole(step, marks)) sittings += step.row.component;
  return sittings;
}

bool RowFormulas::isSat(int sitting, const Marks& marks) const {
  const QString key = keyOf(sitting);
  if (key.isEmpty()) return false;
  const auto step = std::ranges::find(steps_, key, [](const Step& one) { return one.row.component; });
  if (step == steps_.end()) return marks.contains(key);
  return marks.value(key) > 0 || !staysEmpty(*step, marks);  // a 0 without parts says nothing
}

bool RowFormulas::awaitsExam(const Marks& marks) const {
  return set_.isExamined() && !isSat(Lan::First, marks) && !isSat(Lan::Second, marks) &&
         !isSat(Lan::Third, marks);
}

bool RowFormulas::needsNoExam(const Marks& marks) const {
  const double final = marks.value(keyOf(Lan::Final));
  if (final < kPass || !set_.isExamined() || awaitsExam(marks) || isMade(final, marks)) return false;
  const Marks made = computed(marks, 0);
  const auto isPassedOver = [&](int sitting) { return made.value(keyOf(sitting)) <= 0; };
  // A mark that somebody has typed over the formula's stands beside the average that it made.
  const auto average = markOf(marks, keyOf(Lan::FirstAverage));
  return std::ranges::all_of(std::array{Lan::First, Lan::Second, Lan::Third}, isPassedOver) &&
         (!average || average != markOf(made, keyOf(Lan::FirstAverage)));
}

bool RowFormulas::equalsAverage(double final, const Marks& marks) const {
  const FormulaRow* row = set_.ofWeight(Lan::Final);
  return std::ranges::any_of(std::array{Lan::FirstAverage, Lan::AfterRetake}, [&](int lan) {
    const auto average = markOf(marks, keyOf(lan));
    return average && rounded(*average, *row) == rounded(final, *row);
  });
}

double RowFormulas::highestFinal(Marks marks) const {
  const QString exam = keyOf(Lan::First);
  for (const QString& part : set_.neededBy(exam)) marks.remove(part);
  marks[exam] = 10;
  return computed(marks, 0).value(keyOf(Lan::Final));
}

bool RowFormulas::isMade(double final, const Marks& marks) const {
  if (final > highestFinal(marks)) return false;
  if (equalsAverage(final, marks)) return true;
  const Marks made = computed(marks, 0);
  const bool retakesTell = made.contains(keyOf(Lan::AfterRetake)) || !made.contains(keyOf(Lan::Second));
  const bool averagesTell =
      retakesTell && !made.contains(keyOf(Lan::Third)) && equalsAverage(made.value(keyOf(Lan::Final)), made);
  return !averagesTell && (marks.contains(mean_.component) || !hasTests(marks));
}

Marks RowFormulas::computed(Marks marks, double passMark) const {
  for (const FormulaRow& average : averages_) marks.remove(average.component);
  const Tests tests = TinhDiemTBKiemTra(marks, {});
  TinhDiemDong(marks, tests, passMark);
  return marks;
}

Marks RowFormulas::given(const Marks& marks, double passMark) const {
  const Marks computed = this->computed(marks, passMark);
  Marks given;
  for (const FormulaRow& average : averages_)
    if (const auto mark = markOf(marks, average.component);
        mark && rounded(*mark, average) != computed.value(average.component))
      given.insert(average.component, *mark);
  return given;
}

void RowFormulas::leaveUntilExam(Marks& marks, const Marks& given) const {
  if (!awaitsExam(marks)) return;
  for (const FormulaRow& average : averages_) marks.remove(average.component);
  marks.insert(given);
}

void RowFormulas::leaveOutAwaited(Marks& marks) const {
  if (awaitsExam(marks)) leaveUntilExam(marks, given(marks, 0));
}

bool RowFormulas::leaveOutAwaited(UnitMarks& rows) const {
  const auto isAverage = [](const MarkRow& row) {
    return row.value && (row.lan == Lan::FirstAverage || row.lan == Lan::Final);
  };
  const auto isSitting = [](const MarkRow& row) {
    return row.value > 0 && row.lan >= Lan::First && row.lan <= Lan::Third;
  };
  if (std::ranges::none_of(rows, isAverage) || std::ranges::any_of(rows, isSitting)) return false;
  Marks marks = marksIn(rows);
  if (!awaitsExam(marks) && !needsNoExam(marks)) return false;
  leaveOutAwaited(marks);
  const auto left = std::erase_if(rows, [&](const MarkRow& row) {
    return isAverage(row) && !marks.contains(columnKey(row.component)) && row.result != kExemptResult;
  });
  for (MarkRow& row : rows) row.alone = isAverage(row) && row.lan == Lan::Final;
  return left > 0;
}

QString RowFormulas::keyOf(double weight) const {
  const auto row = std::ranges::find(set_.rows, weight, &FormulaRow::weight);
  return row == set_.rows.end() ? QString() : row->component;
}

bool RowFormulas::hasTests(const Marks& marks) const {
  return std::any_of(marks.keyBegin(), marks.keyEnd(),
                     [](const QString& key) { return testCoefficient(key) > 0; });
}

bool RowFormulas::lacksTests(const Marks& marks) const {
  return !mean_.component.isEmpty() && !marks.contains(mean_.component);
}

bool RowFormulas::hasTypedMark(const Marks& marks) const {
  return std::any_of(marks.keyBegin(), marks.keyEnd(), [&](const QString& key) {
    const FormulaRow* row = set_.find(key);
    return row ? !row->isComputed() : testCoefficient(key) > 0;
  });
}

int RowFormulas::bestSitting(const Marks& marks) const {
  int best = 0;
  for (const int sitting : {1, 2})
    if (marks.value(keyOf(Lan::First + sitting)) > marks.value(keyOf(Lan::First + best))) best = sitting;
  return best;
}

RowFormulas::Tests RowFormulas::TinhDiemTBKiemTra(Marks& marks, const QString& edited) const {
  Tests tests;
  if (mean_.component.isEmpty()) return tests;
  for (const auto& [key, mark] : std::as_const(marks).asKeyValueRange()) {
    tests.sum += testCoefficient(key) * mark;
    tests.count += testCoefficient(key);
  }
  std::optional<double> computed;
  if (tests.count > 0) computed = rounded(tests.sum / tests.count, mean_);
  const std::optional<double> stored = markOf(marks, mean_.component);
  if (stored && stored != computed && testCoefficient(edited) == 0)
    return {2 * *stored, 2};  // a typed mean holds, and counts as one test of coefficient 2
  if (computed)
    marks[mean_.component] = *computed;
  else
    marks.remove(mean_.component);
  return tests;
}

Marks RowFormulas::ChuyenDiemThanhPhan(Marks marks, double passMark) const {
  int passed = 0, satAgain = 0;
  for (const auto& part : kParts) {
    if (keyOf(part.first).isEmpty() || keyOf(part.second).isEmpty()) return marks;
    passed += marks.value(keyOf(part.first)) >= passMark;
    satAgain += marks.contains(keyOf(part.second));
  }
  if (satAgain != 1 || (passed == 2 && passMark > 0)) return marks;
  for (const auto& part : kParts)
    if (const auto first = markOf(marks, keyOf(part.first));
        first && *first >= passMark && !marks.contains(keyOf(part.second)))
      marks[keyOf(part.second)] = *first;
  return marks;
}

bool RowFormulas::staysEmpty(const Step& step, const Marks& marks) const {
  const QStringList& operands = step.formulas[0].operands();
  const auto given = [&](const QString& operand) { return marks.contains(columnKey(operand)); };
  const double weight = step.row.weight;
  if (weight == Lan::AfterRetake && !marks.contains(keyOf(Lan::Second))) return true;
  // A second sitting made of parts counts only when it is complete.
  if ((weight == Lan::Second || weight == Lan::AfterRetake) && set_.computes(keyOf(Lan::Second)))
    return !std::ranges::all_of(operands, given);
  // The first, too. One that was stored with half of them stands until one is typed.
  if (!marks.contains(step.row.component) && !std::ranges::all_of(step.parts, given)) return true;
  return step.ofExam && !operands.isEmpty() && std::ranges::none_of(operands, given);
}

bool RowFormulas::TinhDiemDong(Marks& marks, const Tests& tests, double passMark,
                               QHash<QString, QString>* failures) const {
  const QStringList whole = wholeMarks(marks);
  const bool typed = hasTypedMark(marks) || !whole.isEmpty();
  const auto readBy = [&](const Step& step) {
    if (isPart(step.row.weight)) return marks;
    Marks operands = ChuyenDiemThanhPhan(marks, passMark);
    if (step.ofExam) return operands;
    // Averages that name the parts of a whole exam find its mark in each.
    for (const QString& exam : whole)
      for (const QString& part : set_.neededBy(exam))
        if (isPart(set_.find(part)->weight)) operands[part] = operands.value(exam);
    return operands;
  };
  bool computed = true;
  for (const Step& step : steps_) {
    const QString& key = step.row.component;
    if (whole.contains(key)) continue;
    const Marks operands = readBy(step);
    if (!typed || staysEmpty(step, operands)) {
      marks.remove(key);
      continue;
    }
    try {
      marks[key] = tinhdiemTKHP(step, operands, tests);
    } catch (const FormulaError& error) {
      computed = false;
      if (failures) failures->insert(key, error.message());
    }
  }
  if (!marks.contains(keyOf(Lan::Second))) marks.remove(keyOf(Lan::AfterRetake));
  return computed;
}

double RowFormulas::tinhdiemTKHP(const Step& step, const Marks& marks, const Tests& tests) const {
  const double weight = step.row.weight;
  const size_t sitting = weight == Lan::Final ? size_t(bestSitting(marks)) : 0;
  bool countsTests = false;
  double mark = step.formulas[sitting].value([&](const QString& operand) {
    const QString key = columnKey(operand);
    if (!set_.find(key) && testCoefficient(key) == 0) throw FormulaError(step.row.text);
    if (!set_.elementary || key != mean_.component) return marks.value(key);
    countsTests = true;
    return tests.sum;
  });
  if (countsTests && (weight == Lan::AfterRetake || weight == Lan::FirstAverage || weight == Lan::Final)) {
    const int divisor = step.examCoefficients[sitting] + tests.count;
    if (divisor == 0) throw FormulaError(step.row.text);
    mark /= divisor;
  }
  return rounded(mark, step.row);
}

}  // namespace grades
