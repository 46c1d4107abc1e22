#pragma once
#include <QString>

// What a class trains for, and how. Both stand in its code and in those of its students, as the characters 9
// and 10, and the school names them in the categories "CD" and "HT", whose weights are the same numbers.
// Lists and filters carry them as plain numbers, where 0 means all.

/// "Cấp đào tạo".
enum class Level : int {
  None = 0,  ///< of a code without one, such as a major's
  University = 1,
  College = 2,
  Intermediate = 3,
  Elementary = 4,
  Continuing = 5,
};

/// "Hình thức đào tạo".
enum class StudyMode : int {
  None = 0,
  FullTime = 1,
  BesideWork = 2,
  Trade = 3,      ///< full-time in a trade
  Upgrading = 5,  ///< from a lower level
  TradeUpgrading = 6,
  FullTime22 = 7,  ///< 1 and 2 under decision 22
  BesideWork22 = 8,
};

Level levelOf(const QString& code);
StudyMode studyModeOf(const QString& code);
/// Level and study mode as the code has them, "36", for the names of layouts; less where it ends before them.
QString levelAndMode(const QString& code);

/// At a university or college, whose students are "sinh viên"; the others are "học sinh". What has no level
/// counts here, too.
constexpr bool isHigher(Level level) { return level < Level::Intermediate; }
inline bool isHigherEducation(const QString& code) { return isHigher(levelOf(code)); }

/// Full-time: papers then speak of a "nghề" and its "module". Whether the vocational regulations hold is
/// another question (`Regulation::isVocational`).
inline bool learnsTrade(const QString& code) { return studyModeOf(code) == StudyMode::Trade; }

constexpr bool isModeOf22(StudyMode mode) {
  return mode == StudyMode::FullTime22 || mode == StudyMode::BesideWork22;
}
