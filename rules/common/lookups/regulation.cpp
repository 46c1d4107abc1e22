#include "rules/common/lookups/regulation.h"

#include "rules/common/cachedtable.h"

namespace {

enum class Switch : quint8 { Any, Old, New };

constexpr MarkFormats kTenths, kWhole{"0", "0", "0.00", "0.00"}, kWholeUnits{"0", "0.0", "0.0", "0.00"};

/// The lowest marks by the rules before the unit's change, and by the new ones.
struct Passes {
  PassMarks before, now;
};
constexpr Passes kAny{{0, 0}, {0, 5}}, kFrom5{{5, 5}, {0, 5}}, kFrom4{{4, 4}, {4, 4}};

struct Words {
  const char *credits, *major, *level, *unit;
};
constexpr Words kAcademic{"Số ĐVHT", "Ngành", "Trình độ", "Học phần"},
    kTrade{"Số ĐVHT", "Nghề", "Hệ", "Môn học/Mô đun"},
    kNew{"Số tín chỉ", "Ngành/Nghề", "Trình độ", "Môn học/Mô đun"};

/// What holds for a study mode, before and after the unit's change to the new regulation.
struct RegulationLine {
  const char* levels;
  StudyMode mode;  ///< `None`: every other one of these levels
  Switch unit;
  RegulationNumber number;
  const char *decision, *name;
  PeriodRule periods;
  std::optional<GraduationRule> graduation;
  const MarkFormats& formats;
  const Passes& passes;
  const Words& words;  ///< before the unit's change; since then all have the same
};

const RegulationLine* lineOf(Level level, StudyMode mode, bool isNew) {
  using enum RegulationNumber;
  using enum Switch;
  using StudyMode::FullTime, StudyMode::BesideWork, StudyMode::Trade, StudyMode::Upgrading,
      StudyMode::TradeUpgrading, StudyMode::FullTime22, StudyMode::BesideWork22;
  constexpr StudyMode Other = StudyMode::None;
  using P = PeriodRule;
  using G = GraduationRule;
  // clang-format off
  static constexpr RegulationLine kLines[] = {
      {"12", FullTime,       Any, Higher,                 "25 BGD-ĐT",           "DHCD(QĐ25)",      P::Average,       G::College,     kWhole,      kAny,   kAcademic},
      {"12", BesideWork,     Any, HigherBesideWork,       "36 BGD-ĐT",           "DHCD VHVL(QĐ36)", P::Average,       G::College,     kWholeUnits, kAny,   kAcademic},
      {"12", Trade,          Old, Vocational,             "14 BLĐ-TBXH",         "(QĐ14)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"12", Trade,          New, Vocational2017,         "09/2017 BLĐ-TBXH",    "(QĐ09)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"12", Upgrading,      Any, Higher,                 "25 BGD-ĐT",           "DHCD LT(QĐ25)",   P::Average,       G::College,     kWholeUnits, kAny,   kAcademic},
      {"12", TradeUpgrading, Old, Vocational,             "",                    "(QĐ09)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"12", TradeUpgrading, New, Vocational2017,         "31-09/2017 BLĐ-TBXH", "(QĐ09)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"12", Other,          Any, {},                     "",                    "",                P::Average,       G::College,     kWholeUnits, kFrom5, kTrade},
      {"3",  FullTime,       Any, Intermediate,           "40 BGD-ĐT",           "THCN(QĐ40)",      P::FirstAttempts, G::Secondary,   kTenths,     kAny,   kAcademic},
      {"3",  BesideWork,     Old, IntermediateBesideWork, "13 BGD-ĐT",           "TC VHVL(QĐ13)",   P::EachUnit,      G::WorkStudy,   kTenths,     kAny,   kTrade},
      {"3",  BesideWork,     New, Vocational2017,         "09/2017 BLĐ-TBXH",    "(QĐ09)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"3",  Trade,          Old, Vocational,             "14 BLĐ-TBXH",         "(QĐ14)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"3",  Trade,          New, Vocational2017,         "09/2017 BLĐ-TBXH",    "(QĐ09)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"3",  TradeUpgrading, Any, IntermediateUpgrading,  "46 BGD-ĐT",           "TC VHVL(QĐ46)",   P::FirstAttempts, G::Secondary,   kTenths,     kFrom5, kTrade},
      {"3",  FullTime22,     Any, Decision22,             "22 BGD-ĐT",           "(QĐ22)",          P::Decision22,    G::Secondary22, kTenths,     kFrom4, kAcademic},
      {"3",  BesideWork22,   Any, Decision22,             "22 BGD-ĐT",           "(QĐ22)",          P::Decision22,    G::Secondary22, kTenths,     kFrom4, kAcademic},
      {"4",  Trade,          Old, Elementary,             "42/2015 BLĐ-TBXH",    "(QĐ42)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"4",  Trade,          New, Elementary,             "34/2018 BLĐ-TBXH",    "(QĐ34)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"4",  Other,          Old, Vocational,             "",                    "(QĐ42)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"4",  Other,          New, Vocational,             "",                    "(QĐ34)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"5",  Trade,          Old, Vocational,             "43/2015 BLĐ-TBXH",    "(QĐ43)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"5",  Trade,          New, Vocational,             "34/2018 BLĐ-TBXH",    "(QĐ34)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"5",  Other,          Old, Vocational,             "",                    "(QĐ43)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
      {"5",  Other,          New, Vocational,             "",                    "(QĐ34)",          P::Average,       G::Vocational,  kTenths,     kFrom5, kTrade},
  };
  // clang-format on
  for (const StudyMode wanted : {mode, Other})
    for (const RegulationLine& line : kLines)
      if (line.mode == wanted && line.unit != (isNew ? Old : New) &&
          QLatin1StringView(line.levels).contains(QChar(u'0' + int(level))))
        return &line;
  return nullptr;
}

}  // namespace

Regulation regulationOf(const QString& code, bool isNew) {
  Regulation regulation{.level = levelOf(code), .mode = studyModeOf(code), .isNew = isNew};
  if (const RegulationLine* line = lineOf(regulation.level, regulation.mode, isNew)) {
    regulation.number = line->number;
    regulation.periods = line->periods;
    regulation.graduation = line->graduation;
    regulation.formats = line->formats;
  }
  return regulation;
}

Regulation regulationOf(const QString& code) { return regulationOf(code, IsQuyDinhMoi(code)); }

RegulationNumber GetQuyChe(const QString& code) { return regulationOf(code).number; }

bool IsQuyDinhMoi(const QString& code) {
  static CachedTable<bool> units("udeDonvi", "madv", "select madv, Quydinhmoi from udeDonvi",
                                 [](bool& isNew, const sql::Row& row) { isNew = row.flag("Quydinhmoi"); });
  return units[code.left(3)];
}

PassMarks passMarks(const Regulation& regulation, bool byNewRules) {
  // Decision 22 asks for the same at every level.
  const Level level = isModeOf22(regulation.mode) ? Level::Intermediate : regulation.level;
  const RegulationLine* line = lineOf(level, regulation.mode, regulation.isNew);
  const Passes& passes = line ? line->passes : kFrom5;
  return byNewRules ? passes.now : passes.before;
}

RegulationLabels GetNhanDonViHocTrinh(const Regulation& regulation) {
  const RegulationLine* line = lineOf(regulation.level, regulation.mode, regulation.isNew);
  const Words& words = regulation.isNew ? kNew : line ? line->words : kTrade;
  return {words.credits, words.major, words.level, words.unit};
}

QString GetQuyCheText(const Regulation& regulation) {
  const RegulationLine* line = lineOf(regulation.level, regulation.mode, regulation.isNew);
  return line && *line->decision ? "QĐ số: " + QString(line->decision) : "Chưa có";
}

QString regulationName(const Regulation& regulation) {
  const RegulationLine* line = lineOf(regulation.level, regulation.mode, regulation.isNew);
  return line ? line->name : QString();
}
