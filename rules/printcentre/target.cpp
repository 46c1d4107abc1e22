#include "rules/printcentre/target.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/requireright.h"
#include "rules/common/visibility.h"
#include "sql/connection.h"

namespace printcentre {

Target Target::ofClass(const QString& code) {
  requireScope(code);
  return {OneClass, {code.trimmed()}};
}

Target Target::ofStudents(QStringList students) {
  students.removeIf([](const QString& code) { return !maySee(code); });
  if (students.isEmpty()) throw Refusal("Không có sinh viên nào để in.");
  return {students.size() == 1 ? OneStudent : StudentList, students};
}

Target Target::ofStaff(const QStringList& staff) {
  return {staff.size() == 1 ? OneOfStaff : StaffList, staff};
}

QString Target::classCode() const {
  return kind & (OneClass | OneStudent | StudentList) ? codes.first().left(kClassCode) : QString();
}

QStringList Target::students() const { return kind == OneClass ? codesOf(listStudents(classCode())) : codes; }

Condition Target::inItsClasses(const QString& column) const {
  QStringList classes;
  for (const QString& code : codes) classes += code.left(kClassCode);
  classes.removeDuplicates();
  if (classes.isEmpty()) return anyOf({});
  return {QString("left(%1, %2) in (%3)").arg(column).arg(kClassCode).arg(sql::placeholders(classes.size())),
          sql::Params(classes.begin(), classes.end())};
}

QString Target::title() const {
  switch (kind) {
    case OneClass:
      return "In theo lớp: " + GetThongTinLop(classCode()).name;
    case OneStudent:
      return "In theo hồ sơ sinh viên";
    case StudentList:
      return "In theo danh sách sinh viên";
    case OneOfStaff:
      return "In hồ sơ cán bộ";
    case StaffList:
      return "In danh sách cán bộ";
    default:
      return "Danh sách mẫu biểu";
  }
}

}  // namespace printcentre
