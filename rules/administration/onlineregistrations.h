#pragma once
#include <QDate>

#include "sql/recordset.h"
#include "widgets/comboitem.h"

// Applications that came in through the outside admissions site, in its own database.

namespace administration {

inline constexpr char kOnlineCommand[] = "xt_online";

struct RegistrationFilter {
  /// Not yet taken over, taken over; neither or both give all.
  bool waiting = false, taken = false;
  QString major;    ///< code as the site has it; empty: all
  QString text;     ///< part of name, e-mail and telephone
  QString opening;  ///< round of admissions
  QDate from, to;   ///< days of application, both included
};
sql::Recordset readRegistrations(const RegistrationFilter& filter);

/// Majors that anybody applied for, below "Tất cả".
ui::ComboItems registeredMajors();
/// Rounds of admissions that anybody applied in, below "Tất cả".
ui::ComboItems registeredOpenings();

/// Characters of what is noted after a call.
inline constexpr int kLongestNote = 1000;

/// One field of an application.
struct RegistrationEdit {
  qint64 id = 0;
  QString field;
  QString caption;    ///< whose it is, and what it is called
  QString seen, now;  ///< as it was read, and as the user left it
};
/// Where a colleague was faster (`Overtaken`), the others are stored, and notes below his.
void saveRegistrations(QList<RegistrationEdit>& edits);
void deleteRegistrations(const QList<qint64>& ids);

}  // namespace administration
