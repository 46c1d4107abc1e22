#include "rules/common/lookups/regulation.h"

#include "rules/common/cachedtable.h"

namespace {

/// Which regulation holds for a level and a study mode, before and after the unit's change to the new one.
struct Assignment {
  const char* levels;
  const char* modes;  ///< empty: every mode
  RegulationNumber before;
  RegulationNumber after;
};

RegulationNumber regulationNumber(QChar level, QChar mode, bool isNew) {
  using enum RegulationNumber;
  // clang-format off
  static constexpr Assignment kAssignments[] = {
      {"12", "15",  Higher,                 Higher},
      {"12", "2",   HigherBesideWork,       HigherBesideWork},
      {"12", "36",  Vocational,             Vocational2017},
      {"3",  "1",   Intermediate,           Intermediate},
      {"3",  "2",   IntermediateBesideWork, Vocational2017},
      {"3",  "3",   Vocational,             Vocational2017},
      {"3",  "6",   IntermediateUpgrading,  IntermediateUpgrading},
      {"3",  "78",  Decision22,             Decision22},
      {"4",  "3",   Elementary,             Elementary},
      {"4",  "",    Vocational,             Vocational},
      {"5",  "",    Vocational,             Vocational},
  };
  // clang-format on
  for (const Assignment& line : kAssignments)
    if (QLatin1StringView(line.levels).contains(level) &&
        (!*line.modes || QLatin1StringView(line.modes).contains(mode)))
      return isNew ? line.after : line.before;
  return None;
}

}  // namespace

Regulation regulationOf(const QString& code, bool isNew) {
  const RegulationNumber number =
      code.size() < 10 ? RegulationNumber::None : regulationNumber(code[8], code[9], isNew);
  return {number, levelOf(code), studyModeOf(code), isNew};
}

Regulation regulationOf(const QString& code) { return regulationOf(code, IsQuyDinhMoi(code)); }

RegulationNumber GetQuyChe(const QString& code) { return regulationOf(code).number; }

bool IsQuyDinhMoi(const QString& code) {
  static CachedTable<bool> units("udeDonvi", "madv", "select madv, Quydinhmoi from udeDonvi",
                                 [](bool& isNew, const sql::Row& row) { isNew = row.flag("Quydinhmoi"); });
  return units[code.left(3)];
}

PassMarks passMarks(const Regulation& regulation, bool byNewRules) {
  if (isModeOf22(regulation.mode)) return {4, 4};
  if (byNewRules) return {0, 5};
  using enum RegulationNumber;
  switch (regulation.number) {
    case Higher:
    case HigherBesideWork:
    case Intermediate:
    case IntermediateBesideWork:
    case Decision22:
      return {0, 0};
    default:
      return {5, 5};
  }
}

RegulationLabels GetNhanDonViHocTrinh(const Regulation& regulation) {
  if (regulation.isNew) return {"Số tín chỉ", "Ngành/Nghề", "Trình độ", "Môn học/Mô đun"};
  using enum RegulationNumber;
  switch (regulation.number) {
    case Higher:
    case HigherBesideWork:
    case Intermediate:
    case Decision22:
      return {"Số ĐVHT", "Ngành", "Trình độ", "Học phần"};
    default:
      return {"Số ĐVHT", "Nghề", "Hệ", "Môn học/Mô đun"};
  }
}

QString GetQuyCheText(const Regulation& regulation) {
  struct Decision {
    const char *pairs, *before, *after;
  };
  constexpr auto kNone = "Chưa có";
  static constexpr Decision kDecisions[] = {
      {"11 15 21 25", "QĐ số: 25 BGD-ĐT", "QĐ số: 25 BGD-ĐT"},
      {"12 22", "QĐ số: 36 BGD-ĐT", "QĐ số: 36 BGD-ĐT"},
      {"13 23 33", "QĐ số: 14 BLĐ-TBXH", "QĐ số: 09/2017 BLĐ-TBXH"},
      {"16 26", kNone, "QĐ số: 31-09/2017 BLĐ-TBXH"},
      {"31", "QĐ số: 40 BGD-ĐT", "QĐ số: 40 BGD-ĐT"},
      {"32", "QĐ số: 13 BGD-ĐT", "QĐ số: 09/2017 BLĐ-TBXH"},
      {"36", "QĐ số: 46 BGD-ĐT", "QĐ số: 46 BGD-ĐT"},
      {"37 38", "QĐ số: 22 BGD-ĐT", "QĐ số: 22 BGD-ĐT"},
      {"43", "QĐ số: 42/2015 BLĐ-TBXH", "QĐ số: 34/2018 BLĐ-TBXH"},
      {"53", "QĐ số: 43/2015 BLĐ-TBXH", "QĐ số: 34/2018 BLĐ-TBXH"},
  };
  const QString pair = QString::number(regulation.pair());
  for (const Decision& decision : kDecisions)
    if (QString(decision.pairs).split(' ').contains(pair))
      return regulation.isNew ? decision.after : decision.before;
  return kNone;
}
