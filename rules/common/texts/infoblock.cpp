#include "rules/common/texts/infoblock.h"

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/classtexts.h"

namespace {

using Pairs = QList<InfoPair>;

/// Those that have a value, from a new line on.
void addLines(Pairs& block, const Pairs& pairs) {
  if (block.size() % 2 != 0) block << InfoPair();
  for (const InfoPair& pair : pairs)
    if (!pair.value.isEmpty()) block << pair;
}

Pairs ofStudent(const QString& code) {
  const Student student = GetHoSoSV(code);
  return {{"Họ và tên:", student.name},
          {"Ngày sinh:", student.birthDate + "      (MS: " + GetMaSV(code) + ")"},
          {"Ngành/Nghề:", GetTenNganh(code)},
          {"Lớp:", GetThongTinLop(code).name}};
}

Pairs unitPairs(const InfoSubject& about, const RegulationLabels& labels) {
  const CourseUnit unit = GetHocPhanInfo(about.unit.left(kCourseUnitCode));
  if (unit.name.isEmpty()) return {};
  return {{labels.unit + ":", unit.name}, {labels.credits + ":", QString::number(unit.credits)}};
}

InfoPair classPair(const InfoSubject& about) {
  const QString name = about.whom.className();
  if (!isGroup(about.unit)) return {"Lớp:", name};
  return {"Lớp phụ đạo (Nhóm):", name + "(" + about.unit.trimmed() + ")"};
}

}  // namespace

QList<InfoPair> InPhieuCaNhan(const InfoSubject& about) {
  Pairs block;
  const Everybody whom = about.student.isEmpty() ? about.whom : Everybody({about.student});
  const RegulationLabels labels = whom.labels();
  if (!about.student.isEmpty()) {
    addLines(block, ofStudent(about.student));
  } else {
    addLines(block, unitPairs(about, labels));
    addLines(block, {{labels.major + ":", whom.major()}, classPair(about), {"Môn thi:", about.subject}});
  }
  if (about.levelAndMode) addLines(block, {{labels.level + ":", whom.level()}, {"Hình thức:", whom.mode()}});
  addLines(block, {{about.subject.isEmpty() ? "Kỳ thi:" : "Đợt thi:", about.period},
                   {"Phòng thi:", about.room},
                   {"Ngày thi:", about.date},
                   {"Thời gian thi:", about.time}});
  return block;
}
