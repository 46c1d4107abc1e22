#pragma once
#include <QMap>

#include "rules/grades/entry/markstore.h"

// What is done to a mark sheet beside typing marks. Each function is one transaction.

namespace marksheet {

/// What one action of the user typed or pasted: marks, as `storeMarks` takes them, and the notes beside them.
QList<grades::MarkLine> storeEntries(const grades::MarkEntry& entry, const QList<grades::MarkEdit>& marks,
                                     const QMap<QString, QString>& notesByStudent,
                                     const grades::StoreOptions& options,
                                     const QMap<QString, QString>& seenNotes);

/// Columns that the web portal shows for the students who take the unit there.
QSet<QString> columnsOnWeb(const grades::MarkEntry& entry, const QStringList& students);
struct WebChange {
  QString column, caption;
  bool shown = false;
};
/// For the members of a study group or the students of a class; for all of its major and cohort if that is
/// meant. `heading` names owner and unit for the audit trail.
void LuuViewWeb(const grades::MarkEntry& entry, QStringList students, bool wholeCohort,
                const QList<WebChange>& changes, const QString& heading);

/// Copies the students' marks, the tests and the register's entries from another unit. Refuses when a column
/// is closed. Gives the students who were left out because they are in the archive, or the user may not enter
/// their marks.
QStringList PasteDiem(const grades::MarkEntry& entry, const QString& source, const QStringList& students);

/// For a sheet that somebody opens who may enter marks. Zeros of old formulas go, once. Who missed too much
/// gets 0 in the sittings that he lost, where no mark stands. True when marks may have changed.
bool tidySheet(const grades::MarkEntry& entry, const grades::UnitSheet& sheet, const grades::EntryGate& gate);

/// The school has a layout for the sheet of component marks.
bool hasComponentLayout();

}  // namespace marksheet
