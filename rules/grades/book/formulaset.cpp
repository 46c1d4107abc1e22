#include "rules/grades/book/formulaset.h"

#include <algorithm>

#include "rules/common/lookups/categories.h"
#include "rules/grades/book/markbook.h"
#include "rules/grades/formulas/formula.h"

namespace grades {

namespace {
QString reference(const QString& component) { return u'[' + component + u']'; }
}  // namespace

bool isElementary(const QString& formula) {
  const Category* kind = findCategory(formula);
  return kind && kind->weight == 1;
}

FormulaSet::FormulaSet(QList<FormulaRow> all, bool countsEachTest)
    : rows(std::move(all)), elementary(countsEachTest) {
  const FormulaRow* final = ofWeight(Lan::Final);
  if (!final || !final->isComputed()) return;
  const QSet<QString> needed = neededBy(final->component);
  byTests = std::ranges::none_of(rows, [&](const FormulaRow& row) {
    const bool isSitting = row.weight == Lan::First || row.weight == Lan::Second || row.weight == Lan::Third;
    return isSitting && (needed.contains(row.component) || needed.intersects(neededBy(row.component)));
  });
}

const FormulaRow* FormulaSet::find(const QString& component) const {
  const auto row = std::ranges::find_if(
      rows, [&](const FormulaRow& r) { return r.component.compare(component, Qt::CaseInsensitive) == 0; });
  return row == rows.end() ? nullptr : &*row;
}

const FormulaRow* FormulaSet::ofWeight(int weight) const {
  const auto row = std::ranges::find(rows, double(weight), &FormulaRow::weight);
  return row == rows.end() ? nullptr : &*row;
}

bool FormulaSet::isExamined() const { return !byTests && ofWeight(Lan::First); }

bool FormulaSet::computes(const QString& component) const {
  const FormulaRow* row = find(component);
  return row && row->isComputed();
}

QSet<QString> FormulaSet::neededBy(const QString& component) const {
  QSet<QString> needed;
  QStringList open{component};
  while (!open.isEmpty()) {
    const FormulaRow* row = find(open.takeLast());
    for (const QString& operand : operandsOf(row ? row->text : QString())) {
      const FormulaRow* named = find(operand);
      if (!named || needed.contains(named->component)) continue;
      needed.insert(named->component);
      open.append(named->component);
    }
  }
  return needed;
}

QString FormulaSet::finalWithBestSitting(const FormulaRow& final, const QString& best) const {
  const FormulaRow* first = ofWeight(Lan::First);
  QString text = final.text;
  if (!first) return text;
  const QString wanted = reference(first->component);
  QSet<QString> expanded{final.component};
  for (bool found = true; found && !text.contains(wanted, Qt::CaseInsensitive);) {
    found = false;
    for (const QString& operand : operandsOf(text)) {
      const FormulaRow* row = find(operand);
      if (!row || !row->isComputed() || expanded.contains(row->component)) continue;
      expanded.insert(row->component);
      text.replace(reference(operand), u'(' + row->text + u')', Qt::CaseInsensitive);
      found = true;
      break;
    }
  }
  return text.replace(wanted, reference(best), Qt::CaseInsensitive);
}

}  // namespace grades
