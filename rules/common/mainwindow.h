#pragma once
#include <QStringList>
#include <functional>

#include "widgets/comboitem.h"

class QPixmap;

// What windows and rules may ask of the main window. The shell sets it; without a main window, as in tests,
// nothing is narrowed and the functions do nothing.

/// What the user narrowed all lists of records to, beside the main window's tree.
struct ListChoice {
  QStringList recordKinds;  ///< "TC" all, "HT" studying, "LT" archived, else a reason: category "LD"
  ui::ComboItems cohorts;   ///< as `FillKhoaTree` gives them
  QStringList classes;      ///< of the cohort that is chosen in the tree; empty for any other node
};
extern ListChoice gListChoice;

/// Shows the program clipboard anew, after codes were added to `gClipSV`.
extern std::function<void()> LoadClip;
/// Shows the class of a student or applicant, or the unit of a staff member or course unit, in its tree.
/// Throws when the class isn't there.
extern std::function<void(const QString& code)> FindTreeNode;
/// Reads the list of study groups anew, after groups changed.
extern std::function<void()> updateStudyGroups;
/// Shows somebody's photo beside the school's name; an empty picture hides it.
extern std::function<void(const QPixmap& photo, const QString& code)> showPhoto;
/// Counts new web requests and marks as often as the settings now say.
extern std::function<void()> restartCounters;
