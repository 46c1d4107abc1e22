#include "rules/grades/book/formulaset.h"

#include <QSet>
#include <algorithm>

#include "rules/grades/book/markbook.h"
#include "rules/grades/formulas/formula.h"

namespace grades {

namespace {
QString reference(const QString& component) { return u'[' + component + u']'; }
}  // namespace

const FormulaRow* FormulaSet::find(const QString& component) const {
  const auto row = std::ranges::find_if(
      rows, [&](const FormulaRow& r) { return r.component.compare(component, Qt::CaseInsensitive) == 0; });
  return row == rows.end() ? nullptr : &*row;
}

const FormulaRow* FormulaSet::ofWeight(int weight) const {
  const auto row = std::ranges::find(rows, double(weight), &FormulaRow::weight);
  return row == rows.end() ? nullptr : &*row;
}

bool FormulaSet::computes(const QString& component) const {
  const FormulaRow* row = find(component);
  return row && row->isComputed();
}

bool FormulaSet::needsItself(const QString& component) const {
  QSet<QString> seen;
  QStringList open{component};
  while (!open.isEmpty()) {
    const FormulaRow* row = find(open.takeLast());
    if (!row) continue;
    for (const QString& operand : operandsOf(row->text)) {
      if (operand == component) return true;
      if (!seen.contains(operand)) open.append(operand);
      seen.insert(operand);
    }
  }
  return false;
}

QString FormulaSet::finalWithBestSitting(const FormulaRow& final, const QString& best) const {
  const FormulaRow* first = ofWeight(Lan::First);
  QString text = final.text;
  if (!first) return text;
  const QString wanted = reference(first->component);
  QSet<QString> expanded{final.component};
  for (bool found = true; found && !text.contains(wanted);) {
    found = false;
    for (const QString& operand : operandsOf(text)) {
      if (expanded.contains(operand) || !computes(operand)) continue;
      expanded.insert(operand);
      text.replace(reference(operand), u'(' + find(operand)->text + u')');
      found = true;
      break;
    }
  }
  return text.replace(wanted, reference(best));
}

}  // namespace grades
