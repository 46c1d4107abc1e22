#include "reportlib/cards/commonparts.h"

#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"

namespace cards {

Content schoolTexts() {
  const QString parent = JoinLines(gDonViCapTren).toUpper(), school = JoinLines(gDonVi).toUpper();
  const bool hasParent = !parent.isEmpty();
  const QString place = gCuoiBC.left(gCuoiBC.indexOf(u',') + 1);
  return {.texts = {{"parent", parent},
                    {"school", school},
                    {"commonName", schoolName().toUpper()},
                    {"upper", hasParent ? parent : school},
                    {"lower", hasParent ? school : gDiaChi.toUpper()},
                    {"website", gWebSite},
                    {"today", place + sys::today().toString("' Ngày 'dd' tháng 'M' năm 'yyyy")}}};
}

QStringList emptyCards(const StudentRecords& students, QStringList codes) {
  codes.removeIf([](const QString& code) { return code.trimmed().isEmpty(); });
  return students.missing(codes);
}

report::PageSetup adjustablePage(int left) {
  constexpr int kUsualTop = 300, kLowestTop = 12000;  // leaves room for one row
  const int top = GetSettingDbIni("IN", "thesv", QString::number(kUsualTop), Scope::User).toInt();
  return {.left = left, .top = std::clamp(top, 0, kLowestTop), .right = 400, .bottom = 0};
}

Design twoSided(std::vector<Box> boxes, int variant) {
  boxes.insert(boxes.begin(), {Rectangle, "", {}, {{45, 45, 4905, 2880}}});
  return {.page = adjustablePage(650),
          .rowHeight = 3264,
          .step = 5715,
          .variant = variant,
          .boxes = std::move(boxes)};
}

}  // namespace cards
