#pragma once
#include <functional>

#include "sql/recordset.h"

// The Moodle installation that holds the online tests. All SQL for its database stands in this folder. Every
// action is one transaction there, and tests the user's rights on the command "sys_tn" and the scope.

namespace moodle {

/// What differs from one installation to another, as its own tables say.
struct Installation {
  Installation();

  QString release;
  /// Release 2 and later want other rows than those before, and make their quizzes themselves.
  bool isModern = true;
  qint64 studentRole = 5, administrator = 2, quizModule = 16;
};

/// Adds the columns that tie accounts, categories and courses to the school, where they are missing, and ties
/// accounts anew to the students whose numbers they carry. For the administrator.
void UpdateMoodleSchema();

/// Deletes logs and the steps of attempts in portions, so that the site goes on working; what one run leaves
/// of very large tables goes with the next. `step` is called up to `kCleanUpSteps` times. For the
/// administrator.
void cleanUp(const std::function<void()>& step);
inline constexpr int kCleanUpSteps = 200;

}  // namespace moodle
