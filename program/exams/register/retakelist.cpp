#include "program/exams/register/retakelist.h"

#include "program/common/audit.h"
#include "program/common/codes.h"
#include "program/common/database.h"
#include "program/common/lookups/catalogue.h"
#include "program/common/lookups/fees.h"
#include "program/common/messages.h"
#include "program/common/requireright.h"
#include "program/grades/graduation.h"
#include "system/numberformat.h"

using grades::Process;
using grades::RegisterEntry;
using grades::Repetition;

namespace exams {
namespace {

constexpr char kCommand[] = "ql_tl";

bool isGraduation(const RetakeList& list) { return grades::isGraduationComponent(list.unit); }
QString courseUnitOf(const RetakeList& list) { return list.unit.left(kCourseUnitCode); }
QString unitName(const RetakeList& list) {
  return isGraduation(list) ? GetTenDiem(list.node.left(kMajorCode), list.unit)
                            : GetHocPhanInfo(courseUnitOf(list)).name;
}

auto& registrationOf(auto& entry, Repetition repetition) {
  return repetition == Repetition::Restudy ? entry.restudy : *entry.retake;
}

}  // namespace

MarkColumns retakeColumns(const RetakeList& list) {
  const bool isOfOneMajor = list.node.size() >= kMajorCode && !isGroup(list.node);
  if (isOfOneMajor && !db().tableExists("udediem" + list.node.left(kMajorCode)))
    throw Refusal("Chưa có bảng điểm cho ngành học này");
  if (isGraduation(list)) return {{.component = "diem", .name = "Điểm thi"}};
  const QString unit = courseUnitOf(list);
  const MarkColumns columns = formulaColumns({unit}).value(unit);
  if (columns.isEmpty()) throw Refusal("Chưa xác định cấu trúc điểm của học phần này");
  return testColumns(list.node, unit) + columns;
}

QList<RegisteredStudent> loadRetakes(const RetakeList& list, const MarkColumns& columns) {
  const bool restudy = list.repetition == Repetition::Restudy;
  const QList<ListedStudent> students =
      listStudents(isGroup(list.node) ? QString() : list.node,
                   {"udeHoSoSV.mahs in (select mahs from udeMienThi where mahp = ? and Loai = ?)",
                    {list.unit, restudy ? 3 : 4}});
  const grades::StudyRegister entries(codesOf(students), list.unit);
  const QString marksUnder = isGraduation(list) ? "TN" : courseUnitOf(list);
  const grades::MarkBook book = grades::loadMarks(codesOf(students), {.units = {marksUnder}});

  QList<RegisteredStudent> registered;
  for (const ListedStudent& student : students) {
    const RegisterEntry entry = entries.entry(student.code, list.unit);
    if (!isRegistered(entry, list.repetition)) continue;
    RegisteredStudent one{.student = student,
                          .registration = registrationOf(entry, list.repetition),
                          .note = entry.note,
                          .deferred = entry.state == Process::Deferred,
                          .paid = hasPaid(student.code, list.unit, list.repetition)};
    if (const grades::StudentMarks* marks = book.find(student.code))
      for (const MarkColumn& column : columns)
        if (const auto mark = isGraduation(list) ? grades::GetDiemThiTN(*marks, list.unit).value
                                                 : markIn(marks->marks(marksUnder), column))
          one.marks.insert(column.component, *mark);
    registered += one;
  }
  return registered;
}

bool isRegistered(const RegisterEntry& entry, Repetition repetition) {
  return repetition == Repetition::Restudy ? entry.state == Process::Restudied : entry.retake.has_value();
}

bool hasPaid(const QString& student, const QString& unit, Repetition repetition) {
  return DaNopKhoan(student, unit, repetition == Repetition::Restudy ? 2 : 1);
}

void saveRegistrations(const RetakeList& list, const QList<RegistrationEdit>& edits) {
  requireRight(kCommand, Right::Edit);
  QList<grades::RegisterChange> changes;
  QStringList trail;
  const QString name = unitName(list);
  for (const RegistrationEdit& edit : edits) {
    if (edit.now.fee < 0 || edit.now.attempt < 1)
      throw Refusal("Lệ phí không được âm, số lần phải từ 1 trở lên.");
    changes.append({edit.student, list.unit, [&](RegisterEntry& entry) {
                      if (!isRegistered(entry, list.repetition))
                        throw Refusal("Học viên " + edit.student + " không còn trong danh sách này.");
                      grades::Registration& stored = registrationOf(entry, list.repetition);
                      if (edit.now.attempt != edit.seen.attempt) stored.attempt = edit.now.attempt;
                      if (edit.now.fee != edit.seen.fee) stored.fee = edit.now.fee;
                      if (edit.now.payFrom != edit.seen.payFrom) stored.payFrom = edit.now.payFrom;
                      if (edit.now.payTo != edit.seen.payTo) stored.payTo = edit.now.payTo;
                    }});
    trail += edit.student + "- HP: " + name + "; Le Phi: " + sys::formatNumber(edit.now.fee, "0") +
             "; NgayBD :" + edit.now.payFrom.toString("dd/MM/yyyy") +
             "; NgayKT :" + edit.now.payTo.toString("dd/MM/yyyy");
  }
  grades::saveRegister(changes);
  WriteAudit(trail);
}

QString removeRegistrations(const RetakeList& list, const QList<ListedStudent>& students) {
  requireRight(kCommand, Right::Delete);
  const bool restudy = list.repetition == Repetition::Restudy;
  const QString action = (restudy ? "Xoá HỌC LẠI Học phần: " : "Xoá THI LẠI Học phần: ") + unitName(list);
  QList<grades::RegisterChange> changes;
  QStringList trail;
  for (const ListedStudent& student : students) {
    changes.append({student.code, list.unit, [restudy](RegisterEntry& entry) {
                      if (!restudy) entry.retake.reset();
                      if (restudy && entry.state == Process::Restudied) entry.state = Process::Normal;
                    }});
    trail += action + "; sv: " + student.name;
  }
  const QString remark = grades::saveRegister(changes);
  WriteAudit(trail);
  return remark;
}

}  // namespace exams
