#pragma once
#include <QMultiHash>

#include "rules/common/editedlist.h"
#include "rules/common/replacing.h"

// Papers that are printed again have today's names and credits, also those of people who graduated long ago.

namespace catalog {

/// The lines of a list that get another text in one of the columns, by code, with the name that they had. The
/// columns begin with those of the code and the name.
QMap<QString, QString> renamed(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines,
                               const QList<const char*>& columns);
/// The lines of a list in which a switch is turned, in one of the columns behind code and name.
QMap<QString, QString> switched(const sql::Recordset& seen, const sql::Recordset& now, const Lines& lines,
                                const QList<const char*>& columns);
/// Throws `WouldReplace` where papers of graduates tell them, with the number of these. `toldBy` has them by
/// class or major, `averaged` by students who have not left and whose averages follow.
void requireReprints(const Replacing& decided, const QMap<QString, QString>& renamed,
                     const QMultiHash<QString, QString>& toldBy,
                     const QMultiHash<QString, QString>& averaged = {});

}  // namespace catalog
