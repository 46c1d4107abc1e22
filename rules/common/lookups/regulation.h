#pragma once
#include <optional>

#include "rules/common/lookups/levels.h"

// The grading regulation that a class or student code falls under, by its level and study mode, and all that
// follows from it. The switch "new regulation" belongs to the training unit, the code's first three
// characters.

/// The program's own numbers of the regulations. Behind them stand the official decisions.
enum class RegulationNumber : int {
  None = 0,
  Higher = 1,                  ///< 25 BGD-ĐT: universities and colleges
  Intermediate = 2,            ///< 40 BGD-ĐT
  Vocational = 3,              ///< 14 BLĐ-TBXH; also whatever else the levels 4 and 5 have
  IntermediateBesideWork = 4,  ///< 13 BGD-ĐT
  HigherBesideWork = 5,        ///< 36 BGD-ĐT
  IntermediateUpgrading = 6,   ///< 46 BGD-ĐT
  Decision22 = 7,              ///< 22 BGD-ĐT, which computes by rules of its own
  Vocational2017 = 9,          ///< 09/2017 BLĐ-TBXH, the new regulation in place of the numbers 3 and 4
  Elementary = 42,             ///< 42/2015 BLĐ-TBXH
};
constexpr bool isVocational(RegulationNumber number) {
  return number == RegulationNumber::Vocational || number == RegulationNumber::Vocational2017;
}

/// How the average of a term, a school year or the course is ranked.
enum class PeriodRule : quint8 {
  None,           ///< not at all
  Average,        ///< by the average alone
  FirstAttempts,  ///< good ranks step down when too many units failed at first
  EachUnit,       ///< ranks also ask for a minimum in every unit
  Decision22,     ///< an average of its own; retakes and discipline step down
};

/// How the mark and the class of a graduate come about.
enum class GraduationRule : quint8 { College, Vocational, WorkStudy, Secondary, Secondary22 };

/// Lowest marks of a course unit's exam and of its continuous assessment; below them the unit fails whatever
/// its average. 0 asks for nothing.
struct PassMarks {
  double exam = 0;
  double process = 0;
};

/// How marks are shown: the places behind the point.
struct MarkFormats {
  const char* unit = "0.0";        ///< a course unit's mark in transcript windows; papers have their own
  const char* exam = "0.0";        ///< a subject's of the graduation exam
  const char* average = "0.0";     ///< that of a term, a school year or the course, which is rounded so, too
  const char* graduation = "0.0";  ///< what a student graduates with
};

struct Regulation {
  RegulationNumber number = RegulationNumber::None;
  Level level = Level::None;
  StudyMode mode = StudyMode::None;
  bool isNew = false;  ///< the training unit follows the new regulation
  PeriodRule periods = PeriodRule::None;
  std::optional<GraduationRule> graduation;  ///< nothing for study modes that no regulation covers
  MarkFormats formats;

  /// Level and mode as settings and tables write them: 36, 37 ...
  int pair() const { return int(level) * 10 + int(mode); }
  /// Not the same as `learnsTrade`: who upgrades in a trade belongs here, too, but elementary trades don't.
  bool isVocational() const { return ::isVocational(number); }
  /// Judged by the rules of decision 22, for which transcripts have columns and tools of their own.
  bool by22() const { return periods == PeriodRule::Decision22; }
};

Regulation regulationOf(const QString& code, bool isNew);
/// Looks up the unit's switch.
Regulation regulationOf(const QString& code);
RegulationNumber GetQuyChe(const QString& code);
bool IsQuyDinhMoi(const QString& code);

/// `byNewRules` is the unit's switch where a rule takes it into account, false where it doesn't.
PassMarks passMarks(const Regulation& regulation, bool byNewRules);

/// What a regulation calls credits, majors, levels and course units.
struct RegulationLabels {
  QString credits;
  QString major;
  QString level;
  QString unit;
};
RegulationLabels GetNhanDonViHocTrinh(const Regulation& regulation);
/// "Số tín chỉ" or "Số ĐVHT", for a class or a student.
inline QString creditsWord(const QString& code) { return GetNhanDonViHocTrinh(regulationOf(code)).credits; }

// Of these only level, mode and the switch count.

/// The regulation's official number, "QĐ số: 25 BGD-ĐT".
QString GetQuyCheText(const Regulation& regulation);
/// What the transcript windows call it, "THCN(QĐ40)"; empty for none.
QString regulationName(const Regulation& regulation);
