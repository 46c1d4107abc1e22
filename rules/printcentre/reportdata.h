#pragma once
#include "rules/printcentre/userreport.h"

// What a user's report may show, and its rows.

namespace printcentre {

/// The record itself, or one of its pages, which may have several rows for a person.
struct FieldGroup {
  QString table, caption;
  QList<RecordField> fields;
};
/// The record first. Neither passwords nor long texts are among the fields, nor code and name, which every
/// report shows.
QList<FieldGroup> reportFields(bool ofStudents);
/// Refuses a column that names anything else.
RecordField fieldOf(const ReportColumn& column, const QList<FieldGroup>& groups);

struct ReportRow {
  QString code, name;
  QString group;  ///< class or unit
  /// The person has the row before it too; only what comes from the pages is filled in then.
  bool further = false;
  QStringList cells;  ///< one for each of the report's columns, as people read them
};

/// Of the persons whose codes begin with `node`, within the user's scope: by group, where it has groups, then
/// by its sorts and by code. The statement is put together anew from checked names.
QList<ReportRow> RunReport(const UserReport& report, const QString& node = {});

}  // namespace printcentre
