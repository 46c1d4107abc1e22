#include "rules/grades/entry/entrygate.h"

#include "rules/common/accountscope.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/holdstudents.h"
#include "rules/common/persons/studentrows.h"
#include "rules/common/rights.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/teaching.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/teachercolumns.h"
#include "rules/grades/register/studyplaces.h"
#include "sql/columntexts.h"

namespace grades {
namespace {

const QString kNoRight = "Không có quyền cập nhật", kLeftGroup = "không còn học trong nhóm này";

/// With these scopes, teaching a unit is right enough.
bool teachingSuffices() {
  const AccountScope scope = userScope();
  return scope.isWholeSchool() || scope.isNone() || !scope.onlyUnit().isEmpty();
}

}  // namespace

QStringList classesLed() {
  if (!userScope().isOwnTeaching() || GetConfig("GVCN", "0") == "1") return {};
  return sql::codesIn(
      db().query("select Malop from udeLop where MaGV = ? and isnull(ketthuc, 0) = 0", {gMaHs}));
}

EntryGate::EntryGate(MarkEntry entry, const QStringList& students) : entry_(std::move(entry)) {
  entry_.owner = entry_.owner.trimmed();
  for (const char* right : {EntryRight::kOwnClasses, EntryRight::kGraduation, EntryRight::kComponents,
                            EntryRight::kExams, EntryRight::kFaculty})
    if (GetRight(right) == 1) rights_ += right;
  edits_ = allows(GetRight(entry_.command), Right::Edit);
  passesLocks_ = passesLocks();
  readStudents(students);

  QStringList owners = groups_.values();
  if (!entry_.owner.isEmpty()) owners += entry_.owner;
  for (const QString& student : students) owners += student.left(kClassCode);
  owners.removeDuplicates();
  if (entry_.unit.size() < kCourseUnitCode) readGraduationLocks(owners);
  readTeaching(owners);
  if (entry_.command == kMarkSheetCommand && entry_.unit.size() == kCourseUnitCode) led_ = classesLed();
  closed_.emplace(owners, entry_.unit);
}

EntryGate EntryGate::unasked() const {
  EntryGate gate(*this);
  gate.passesLocks_ = false;
  gate.rights_ -= EntryRight::kFaculty;
  return gate;
}

void EntryGate::readStudents(const QStringList& students) {
  for (const sql::Row row : StudentRows(
           students,
           "select s.mahs, s.luu, s.lydoluu, h.Malop, s.Hoten, m.ID from udeHosoSV s left join udeHocLai h "
           "on h.mahs = s.mahs and isnull(?, '') in ('', h.Malop) and h.mahp = ? left join udeLopHocPhanCT m "
           "on m.mahs = s.mahs and m.malopHP = ? and isnull(m.Huy, 0) = 0 where s.mahs %1",
           {entry_.owner, entry_.unit, entry_.owner})) {
    const QString student = row.text(0).trimmed();
    names_.insert(student, row.text(4));
    if (isClosedRecord(row.flag(1), row.text(2))) archived_ += student;
    if (!row.isNull(3) && maySee(row.text(3))) guests_ += student;
    if (entry_.command != kMarkSheetCommand) continue;  // rooms have students of many classes
    if (isGroup(entry_.owner) && row.isNull(5)) gone_.insert(student, kLeftGroup);
    if (entry_.owner.size() == kClassCode && row.isNull(3) && !student.startsWith(entry_.owner))
      gone_.insert(student, "không còn học với lớp này");
  }
  for (const QString& student : students)
    if (!names_.contains(student)) gone_.insert(student, kCodeGivenUp);
  // Whoever has begun anew elsewhere stays a member, but his marks are those of the new study.
  if (entry_.command == kMarkSheetCommand && isGroup(entry_.owner))
    for (const QString& student : studyElsewhere(entry_.unit, students, entry_.owner))
      gone_.insert(student, kLeftGroup);
  if (!entry_.owner.isEmpty() || entry_.unit.size() != kCourseUnitCode) return;
  for (const sql::Row row : StudentRows(
           students,
           "select m.mahs, m.malopHP from udeLopHocPhanCT m join udeLopHocPhan g on g.malopHP = m.malopHP "
           "where m.malopHP like ? and isnull(m.Huy, 0) = 0 and isnull(g.ketthuc, 0) = 0 and m.mahs %1 order "
           "by m.malopHP",
           {entry_.unit + '%'}))
    groups_.insert(row.text(0).trimmed(), row.text(1).trimmed());
}

void EntryGate::readTeaching(const QStringList& owners) {
  QSet<QString> unlimited;
  for (const sql::InList& some : sql::inLists(owners))
    for (const sql::Row row : db().query(
             "select p.Malop, p.hoanthanh, t.ID, t.Them, t.Cotdiem from udeTKB p left join udeTKB_GV t "
             "on t.makh = p.ID and t.MaGV = ? where p.mahp = ? and p.Malop in " +
                 some.sql,
             sql::Params{gMaHs, entry_.unit} + some.values)) {
      const QString owner = row.text(0).trimmed();
      Teaching& teaching = teaching_[owner];
      teaching.finished |= row.flag(1);
      if (row.isNull(2)) continue;
      teaching.assigned = teaching.hasShare = true;
      teaching.addsTests |= row.flag(3);
      if (row.isNull(4)) unlimited += owner;
      if (!teaching.columns) teaching.columns.emplace();
      *teaching.columns += TeacherColumns(row.text(4)).keys();
    }
  for (const QString& owner : std::as_const(unlimited)) teaching_[owner].columns.reset();

  QStringList groups = owners;
  groups.removeIf([](const QString& owner) { return !isGroup(owner); });
  for (const sql::InList& some : sql::inLists(groups))
    for (const sql::Row row :
         db().query(QString("select distinct taught.Malop from ") + kTaught +
                        " where taught.MaGV = ? and taught.mahp = ? and taught.Malop in " + some.sql,
                    sql::Params{gMaHs, entry_.unit} + some.values))
      if (Teaching& teaching = teaching_[row.text(0).trimmed()]; !teaching.hasShare)
        teaching.assigned = teaching.addsTests = true;  // manages the group
}

void EntryGate::readGraduationLocks(const QStringList& classes) {
  for (const sql::InList& some : sql::inLists(classes))
    for (const sql::Row row :
         db().query("select c.Malop, c.KhoaTN, k.ListHK from udeLop c left join udeLockRL k "
                    "on k.Malop = c.Malop where c.Malop in " +
                        some.sql,
                    some.values)) {
      if (row.flag(1)) graduationClosed_ += row.text(0).trimmed();
      if (row.text(2).contains("TN", Qt::CaseInsensitive)) graduationLocked_ += row.text(0).trimmed();
    }
}

bool EntryGate::teaches() const {
  return rights_.contains(EntryRight::kOwnClasses) && teaching_.value(entry_.owner).assigned;
}

bool EntryGate::addsTests() const {
  return !userScope().isOwnTeaching() || teaching_.value(entry_.owner).addsTests;
}

QString EntryGate::ownerOf(const QString& student) const {
  const bool ofClass = entry_.owner.isEmpty() || entry_.owner.size() == kMajorCode;
  return ofClass ? groups_.value(student, student.left(kClassCode)) : entry_.owner;
}

QString EntryGate::refusalOf(const QString& owner, bool mindFinished) const {
  const bool onSheet = entry_.command == kMarkSheetCommand;
  if (passesLocks_ && (edits_ || onSheet)) return {};
  const Teaching teaching = teaching_.value(owner);
  const bool asTeacher =
      onSheet && teaching.assigned && rights_.contains(EntryRight::kOwnClasses) && teachingSuffices();
  if (entry_.owner.size() == kMajorCode) return "Chọn một lớp trên cây tổ chức";
  if (!edits_ && !asTeacher) return kNoRight;
  if (userScope().isOwnTeaching() && !teaching.assigned && !entry_.examiner && !led_.contains(owner))
    return "Chỉ nhập được điểm của học phần mình dạy.";
  if (teaching.finished && mindFinished) return "Học phần đã hoàn thành, không thể sửa điểm.";
  return {};
}

Remarks EntryGate::whoIsGone(const NameOf& nameOf) const {
  Remarks all = gone_;
  all.insert(whoHasLeft(archived_.values(), nameOf));
  return all;
}

QString EntryGate::scopeRefusal(const QString& student) const {
  if (!names_.contains(student)) return codeGivenUp(student);
  if (!entry_.examiner && !maySee(student) && !guests_.contains(student)) return kNoRight;
  if (archived_.contains(student) && !passesLocks_) return "Hồ sơ đã lưu, không thể nhập điểm.";
  if (gone_.contains(student)) return "Học viên " + gone_.value(student) + ", không thể nhập điểm.";
  return {};
}

bool EntryGate::isLocked(const QString& owner, const MarkColumn& column, Study study) const {
  const MarkLock lock{owner, entry_.unit, column.key, gMaHs, study};
  // Who leads a class or manages a group has no locks of his own in what others teach.
  const Teaching teaching = teaching_.value(owner);
  const bool leads = !teaching.hasShare && (teaching.assigned || led_.contains(owner));
  return leads ? closed_->isClosedForAnybody(lock) : closed_->isClosed(lock);
}

QString EntryGate::refusalOf(const QStringList& owners, const MarkColumn& column, Study study) const {
  if (passesLocks_) return {};
  if (!rights_.contains(EntryRight::kFaculty))
    for (const QString& owner : owners)
      if (isLocked(owner, column, study)) return "Cột điểm đã khóa: " + column.caption;
  const bool forbidden = column.isExam()
                             ? rights_.contains(EntryRight::kExams) && entry_.command != kExamRoomCommand
                             : rights_.contains(EntryRight::kComponents);
  if (forbidden) return "Không có quyền nhập cột điểm: " + column.caption;
  if (const auto own = teaching_.value(owners.first()).columns; own && !own->contains(column.key))
    return "Không được phân công nhập cột điểm: " + column.caption;
  return {};
}

QString EntryGate::refusal() const {
  if (!isGroup(entry_.owner) && !maySee(entry_.owner)) return kNoRight;
  return refusalOf(entry_.owner, true);
}

QString EntryGate::refusal(const MarkLine& line) const {
  const QString owner = ownerOf(line.student);
  // Whoever studies a unit again does so after his own class has finished it.
  const bool leftBehind = entry_.owner.isEmpty() && line.studiesAgain && !isGroup(owner);
  if (const QString reason = refusalOf(owner, !leftBehind); !reason.isEmpty()) return reason;
  return isGraduationUnit(entry_.unit) ? graduationRefusal(line.student) : scopeRefusal(line.student);
}

QString EntryGate::refusal(const MarkLine& line, const MarkColumn& column) const {
  if (const QString reason = refusal(line); !reason.isEmpty()) return reason;
  if (isExempt(line, column)) return "Học viên được miễn học phần, chỉ nhập được điểm tổng kết.";
  return lockRefusal(line, column);
}

bool EntryGate::isClosed(const MarkColumn& column) const {
  return !passesLocks_ && !rights_.contains(EntryRight::kFaculty) &&
         isLocked(entry_.owner, column, Study::First);
}

QString EntryGate::lockRefusal(const MarkLine& line, const MarkColumn& column) const {
  return refusalOf({ownerOf(line.student), line.student.left(kClassCode)}, column,
                   line.studiesAgain ? Study::Again : Study::First);
}

QString EntryGate::refusal(const MarkColumn& column) const {
  const QString reason = refusal();
  return reason.isEmpty() ? refusalOf({entry_.owner}, column, Study::First) : reason;
}

QString EntryGate::graduationRefusal(const QString& student) const {
  const QString classCode = student.left(kClassCode);
  if (const QString reason = refusalOf(classCode, false); !reason.isEmpty()) return reason;
  if (const QString reason = scopeRefusal(student); !reason.isEmpty()) return reason;
  if (graduationClosed_.contains(classCode) && !gIsAdmin && !rights_.contains(EntryRight::kGraduation))
    return kNoRight;
  if (graduationLocked_.contains(classCode) && !(passesLocks_ && entry_.command == kMarkSheetCommand))
    return "Điểm thi tốt nghiệp đã khóa, không thể sửa, cập nhật được";
  return {};
}

}  // namespace grades
