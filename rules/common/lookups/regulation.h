#pragma once
#include <QString>

// The grading regulation that a class or student code falls under. Character 9 of a code is its level,
// character 10 its study mode; the switch "new regulation" belongs to the training unit, the code's first
// three characters.

/// Lowest marks of a course unit's exam and of its continuous assessment; below them the unit fails whatever
/// its average. 0 asks for nothing.
struct PassMarks {
  double exam = 0;
  double process = 0;
};

struct Regulation {
  int number = 0;  ///< as the school's settings and windows number them: 0 none, 1 to 7, 9, 42
  int level = 0;
  int mode = 0;
  bool isNew = false;  ///< the training unit follows the new regulation

  /// Level and mode together: 36, 37 ...
  int pair() const { return level * 10 + mode; }
  /// Those of trade training, whose papers are worded and laid out apart.
  bool isTrade() const { return number == 3 || number == 9; }
};

/// Regulation number 7 ("QĐ số: 22 BGD-ĐT") computes by rules of its own.
inline constexpr int kRegulation22 = 7;

int LevelDigit(const QString& code);
int ModeDigit(const QString& code);

Regulation regulationOf(const QString& code, bool isNew);
/// Looks up the unit's switch.
Regulation regulationOf(const QString& code);
int GetQuyChe(const QString& code);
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

/// The regulation's official number, "QĐ số: 25 BGD-ĐT". Only level, mode and the switch count.
QString GetQuyCheText(const Regulation& regulation);
