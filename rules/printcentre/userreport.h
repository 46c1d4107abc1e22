#pragma once
#include <QFont>

#include "rules/statistics/conditions.h"

// Reports that users put together from the fields of the records. Each is a file in the folder "baocao" of
// `sys::appFolder`. A file only names fields and holds rows of conditions, never a piece of SQL.

namespace printcentre {

inline constexpr char kUserReports[] = "rep_user";

enum class Sort : quint8 { None, Ascending, Descending };
enum class Alignment : quint8 { Left, Right, Centre };

struct ReportColumn {
  QString table, field;
  QString caption;
  QString conditionName;
  statistics::ConditionRows condition;
  Sort sort = Sort::None;
  std::optional<QFont> font;
  bool shown = true;  ///< a hidden one still narrows and sorts
  Alignment alignment = Alignment::Left;

  bool operator==(const ReportColumn&) const = default;
};

struct UserReport {
  QString title, description;
  bool ofStudents = true;  ///< else of staff
  bool grouped = true;     ///< by class or unit
  bool numbered = true;
  bool withNotes = true;  ///< an empty column at the end
  QString header, footer;
  QList<int> widths;  ///< of the list's columns from the first on, as far as they were saved
  QList<ReportColumn> columns;

  bool operator==(const UserReport&) const = default;
};

/// Ends with "/".
QString reportFolder();
/// The paths of its reports, by name.
QStringList reportFiles();

/// Refuses a file that is missing or that no report was saved in.
UserReport LoadCustRep(const QString& path);
/// Refuses a report without a title or a column.
void checkReport(const UserReport& report);
/// A file that is there stays as it is until the new one is whole.
void SaveCustRep(const QString& path, const UserReport& report);
/// What such a file holds.
QByteArray storedForm(const UserReport& report);
void deleteReport(const QString& path);
/// Where the options for printing it lie, without their extension.
QString templateOf(const QString& path);

}  // namespace printcentre
