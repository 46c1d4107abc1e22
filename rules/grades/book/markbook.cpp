#include "rules/grades/book/markbook.h"

#include <algorithm>

#include "rules/grades/entry/unitsheet.h"

namespace grades {

const Category* itemAt(const Scale& scale, double point) {
  const auto item =
      std::ranges::find_if(scale, [&](const Category& candidate) { return candidate.weight <= point; });
  return item == scale.end() ? nullptr : &*item;
}

Scale loadScale(const QString& group) {
  Scale scale = categories(group);
  std::ranges::stable_sort(scale, std::greater(), &Category::weight);
  return scale;
}

const FormulaSet* MajorRules::formulasOf(const QString& unit) const {
  const auto ofCode = [&](const QString& code) {
    const auto set = formulas.constFind(code);
    return set == formulas.constEnd() ? nullptr : &*set;
  };
  if (const auto course = courses.constFind(unit); course != courses.constEnd())
    return ofCode(course->formulaSet);
  if (isGraduationUnit(unit))
    for (const GraduationComponent& subject : components)
      if (subject.code.compare(unit.mid(2), Qt::CaseInsensitive) == 0) return ofCode(subject.formulaSet);
  return nullptr;
}

const UnitMarks& StudentMarks::marks(const QString& unit, bool aside) const {
  static const UnitMarks none;
  const QHash<QString, UnitMarks>& all = aside ? setAside : units;
  const auto found = all.constFind(unit);
  return found == all.constEnd() ? none : *found;
}

bool StudentMarks::takes(const Course& course) const {
  return takesGeneralCulture || !course.generalCulture || !options().btvh;
}

MarkBook::MarkBook(std::vector<StudentMarks> students) : students_(std::move(students)) {
  for (size_t i = 0; i < students_.size(); ++i) index_.insert(students_[i].code, int(i));
}

const StudentMarks* MarkBook::find(const QString& student) const {
  const auto index = index_.constFind(student);
  return index == index_.constEnd() ? nullptr : &students_[size_t(*index)];
}

}  // namespace grades
