#include "program/common/regulation.h"

#include "program/common/database.h"

namespace {

/// Which regulation holds for a level and a study mode, before and after the unit's change to the new one.
struct Assignment {
  const char* levels;
  const char* modes;  ///< empty: every mode
  int before;
  int after;
};
// clang-format off
constexpr Assignment kAssignments[] = {
    // level, mode, before, after
    {"12", "15",  1,  1},
    {"12", "2",   5,  5},
    {"12", "36",  3,  9},
    {"3",  "1",   2,  2},
    {"3",  "2",   4,  9},
    {"3",  "3",   3,  9},
    {"3",  "6",   6,  6},
    {"3",  "78",  7,  7},
    {"4",  "3",  42, 42},
    {"4",  "",    3,  3},
    {"5",  "",    3,  3},
};
// clang-format on

int regulationNumber(QChar level, QChar mode, bool isNew) {
  for (const Assignment& line : kAssignments)
    if (QLatin1StringView(line.levels).contains(level) &&
        (!*line.modes || QLatin1StringView(line.modes).contains(mode)))
      return isNew ? line.after : line.before;
  return 0;
}

int digitAt(const QString& code, int index) {
  return code.size() > index ? std::max(0, code[index].digitValue()) : 0;
}

}  // namespace

int LevelDigit(const QString& code) { return digitAt(code, 8); }
int ModeDigit(const QString& code) { return digitAt(code, 9); }

Regulation regulationOf(const QString& code, bool isNew) {
  const int number = code.size() < 10 ? 0 : regulationNumber(code[8], code[9], isNew);
  return {number, LevelDigit(code), ModeDigit(code), isNew};
}

Regulation regulationOf(const QString& code) { return regulationOf(code, IsQuyDinhMoi(code)); }

int GetQuyChe(const QString& code) { return regulationOf(code).number; }

bool IsQuyDinhMoi(const QString& code) {
  return db().value("select Quydinhmoi from udedonvi where madv = ?", {code.left(3)}).flag();
}

PassMarks passMarks(const Regulation& regulation, bool byNewRules) {
  if (regulation.mode == 7 || regulation.mode == 8) return {4, 4};
  if (byNewRules) return {0, 5};
  switch (regulation.number) {
    case 1:
    case 2:
    case 4:
    case 5:
    case 7:
      return {0, 0};
    default:
      return {5, 5};
  }
}

RegulationLabels GetNhanDonViHocTrinh(const Regulation& regulation) {
  if (regulation.isNew) return {"Số tín chỉ", "Ngành/Nghề", "Trình độ", "Môn học/Mô đun"};
  switch (regulation.number) {
    case 1:
    case 2:
    case 5:
    case 7:
      return {"Số ĐVHT", "Ngành", "Trình độ", "Học phần"};
    default:
      return {"Số ĐVHT", "Nghề", "Hệ", "Môn học/Mô đun"};
  }
}
