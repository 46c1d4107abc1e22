#pragma once
#include <QHash>
#include <QSet>
#include <QString>

#include "rules/common/accountscope.h"
#include "rules/common/rights.h"
#include "widgets/comboitem.h"

namespace administration {

/// What a person may reach: the scope, the rights on each command, the kinds of marks and the papers.
struct StaffRights {
  QString scope;               ///< as it is stored (accountscope.h)
  QHash<QString, int> bits;    ///< `Right::Bits` by command key
  QSet<QString> enteredMarks;  ///< those of `EntryRight` that are allowed
  QSet<QString> printItems;    ///< keys of the papers that the print centre offers
  bool operator==(const StaffRights&) const = default;
};

StaffRights loadRights(const QString& staff);
/// Puts these in place of all that the person had, in one transaction. Refuses when that isn't `seen` any
/// more, because somebody else has saved other rights meanwhile.
void saveRights(const QString& staff, const StaffRights& rights, const StaffRights& seen);

/// Gives a person all rights and the scope of another.
void copyRights(const QString& from, const QString& to);

/// Staff who can log in and have a scope, by given name. Columns: unit, code.
ui::ComboItems staffWithScopes();

/// What a scope can be made of: none, the whole school, own teaching, cohorts, training units, and whatever
/// else somebody holds. The key is the code that is stored.
ui::ComboItems scopeChoices(const AccountScope& held);

}  // namespace administration
