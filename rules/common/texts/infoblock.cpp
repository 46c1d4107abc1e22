#include "rules/common/texts/infoblock.h"

#include <array>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/texts/classtexts.h"

namespace {

/// The ten places of the block before it is put together; which of them are filled depends on what is known.
using Pairs = std::array<InfoPair, 10>;

void addLevelAndMode(Pairs& p, const QString& code, const QString& levelLabel = "Trình độ:") {
  p[4] = {levelLabel, GetTenCapDT(code)};
  p[5] = {"Hình thức: ", GetTenHeDT(code)};
}

void addExam(Pairs& p, const InfoSubject& about, const QString& periodLabel) {
  p[6] = {periodLabel, about.period};
  p[7] = {"Phòng thi: ", about.room};
  p[8] = {"Ngày thi:", about.date};
  p[9] = {"Thời gian thi:", about.time};
}

Pairs examOfMajor(const InfoSubject& about) {
  Pairs p;
  p[0] = {"Ngành/Nghề:  ", about.major.isEmpty() ? GetTenNganh(about.code) : about.major};
  p[1] = {"Môn thi:", GetTenDiem(about.code, about.unit)};
  if (about.student.size() == kStudentCode) addLevelAndMode(p, about.student);
  addExam(p, about, "Đợt thi:");
  if (about.period.isEmpty() && !about.room.isEmpty()) p[9].value += "      Phòng thi: " + about.room;
  return p;
}

Pairs ofStudent(const InfoSubject& about) {
  Pairs p;
  const Student student = GetHoSoSV(about.code);
  p[0] = {"Họ và tên:", student.name};
  p[1] = {"Ngày sinh: ", student.birthDate + "      (MS: " + GetMaSV(about.code) + ")"};
  p[2] = {"Ngành/Nghề: ", GetTenNganh(about.code)};
  p[3] = {"Lớp: ", GetThongTinLop(about.code).name};
  if (about.levelAndMode) addLevelAndMode(p, about.code);
  return p;
}

Pairs examList(const InfoSubject& about) {
  Pairs p;
  p[0] = {"Ngành/Nghề:  ", GetTenNganh(about.code)};
  p[1] = {"Ngày thi:", about.date};
  p[6] = {"Kỳ thi:", about.period};
  p[7] = {"Thời gian thi:", about.time};
  return p;
}

Pairs studyGroup(const InfoSubject& about) {
  Pairs p;
  const RegulationLabels labels = GetNhanDonViHocTrinh(regulationOf(about.code));
  if (about.code.size() == kClassCode) {
    const CourseUnit unit = GetHocPhanInfo(about.unit.left(kCourseUnitCode));
    p[0] = {labels.major + ":", GetTenNganh(about.code)};
    p[1] = {"Lớp phụ đạo (Nhóm): ", GetTenLopHP(about.unit) + "(" + about.unit + ")"};
    p[2] = {labels.unit + ":", unit.name};
    p[3] = {labels.credits + ":", QString::number(unit.credits)};
    addLevelAndMode(p, about.code);
  } else if (about.code.size() == kMajorCode) {
    p[0] = {labels.unit + ":", {}};
    p[1] = {labels.credits + ":", {}};
    p[4] = {labels.major + ":", GetTenNganh(about.code)};
  } else if (about.code.isEmpty()) {
    p[0] = {"Môn học/Mô Đun: ", {}};
    p[1] = {"Số tín chỉ: ", {}};
    p[4] = {"Ngành/Nghề:  ", "..............."};
    p[5] = {".................", "..............."};
  }
  return p;
}

Pairs classAndUnit(const InfoSubject& about) {
  Pairs p;
  // A major alone follows no regulation; its students do.
  const QString& ruled = about.code.size() < kClassCode ? about.student : about.code;
  const RegulationLabels labels = GetNhanDonViHocTrinh(regulationOf(ruled));
  const CourseUnit unit = GetHocPhanInfo(about.unit);
  if (about.code.isEmpty()) {
    p[0] = {"Ngành/Nghề:  ", "_ _ _ _ _ _ _ _ _ _ _ _ _ _"};
    p[1] = {"Lớp: ", "_ _ _ _ _ _ _ _ _ _ _ _"};
  } else {
    p[0] = {labels.major + ":", GetTenNganh(about.code)};
    p[1] = {"Lớp: ", GetThongTinLop(about.code).name};
  }
  p[2] = {labels.unit + ":", unit.name};
  p[3] = {labels.credits + ":", QString::number(unit.credits)};
  if (about.levelAndMode) addLevelAndMode(p, about.code, labels.level + ":");
  addExam(p, about, "Kỳ thi:");
  return p;
}

Pairs placesOf(const InfoSubject& about) {
  const bool isComponent = about.unit.size() < 2;
  if (about.code.size() == kMajorCode && isComponent && about.unit.toInt() > 0) return examOfMajor(about);
  if (about.code.size() == kStudentCode && about.unit.isEmpty()) return ofStudent(about);
  if (about.code.size() < kClassCode && isComponent) return examList(about);
  if (about.unit.size() > kClassCode) return studyGroup(about);
  return classAndUnit(about);
}

}  // namespace

QList<InfoPair> InPhieuCaNhan(const InfoSubject& about) {
  if (about.code.isEmpty() && about.unit.size() == kCourseUnitCode) return {};
  const Pairs p = placesOf(about);
  QList<InfoPair> block;
  if (!p[2].value.isEmpty()) block << p[2] << p[3];
  if (!p[0].value.isEmpty()) block << p[0];
  if (!p[1].value.isEmpty())
    block << p[1];
  else if (about.code.size() == kMajorCode && !about.student.isEmpty())
    block << InfoPair{
        {}, "Trình độ: " + GetTenCapDT(about.student) + "      Hình thức: " + GetTenHeDT(about.student)};
  else
    block << InfoPair{".........", ".................."};
  if (!p[4].value.isEmpty()) block << p[4] << p[5];
  if (!p[6].value.isEmpty()) block << p[6] << p[7];
  if (p[8].value.size() >= 3) block << p[8] << p[9];
  return block;
}
