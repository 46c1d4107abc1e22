#pragma once
#include <QColor>
#include <QList>
#include <QStringList>

#include "widgets/comboitem.h"

namespace administration {

/// A student or applicant as the clipboard list shows him.
struct ClipRecord {
  QString code, className, name, birthDate;
  QString number;  ///< student number; of an applicant the number of his file
  bool archived = false;
};
constexpr QColor kArchivedColour(0xe0, 0xe0, 0xe0);

struct ClipRecords {
  QList<ClipRecord> records;  ///< in the order of the codes
  QStringList missing;        ///< codes without a record
};
/// One statement for every thousand codes.
ClipRecords readClipRecords(const QStringList& codes);

/// The fields that the quick search looks in; the key is the column.
ui::ComboItems searchFields();
/// Codes of the records whose field holds the text (a file number: is the text), by name. The main window's
/// filters and the user's scope hold here, too.
QStringList findRecords(const QString& field, const QString& text);
/// For who found nothing; names the filters where they may be the reason.
QString nothingFound();

/// By name, as class lists are ordered.
void sortClipboard();

}  // namespace administration
