#pragma once
#include <QDate>

#include "rules/common/joining.h"
#include "rules/records/fieldedits.h"

// One student's or staff member's record: its sheet of fields, and its pages, each with rows of a table of
// its own. The code's length tells whose it is.

namespace records {

QString tableOf(const QString& code);
/// Refuses a person outside the user's scope.
void requireSight(const QString& code);

/// Empty when nobody has the code.
sql::Recordset loadRecord(const QString& code);
/// Stores values by their fields into the record as it is now, so that what others changed in other fields
/// stays. Refuses where they changed the same since it was `seen`. A student's can be stored by the rights of
/// another `command` than the list of students.
void saveRecord(const sql::Row& seen, const QHash<QString, sql::Value>& values, const QString& command = {},
                const Replacing& decided = {});

struct Page {
  QString table, caption;
};
/// The pages of the dictionary whose tables the database has.
QList<Page> pagesOf(const QString& recordTable);
sql::Recordset loadPage(const QString& table, const QString& code);
/// All or nothing, in the order of the lines, and without the deleted rows. Students' rewards and discipline
/// belong to their conduct (`attendance::saveRecordLists`).
void savePage(const QString& code, const Edits& edits, const QList<qint64>& deleted = {});

/// A lesson that a student missed.
struct MissedLesson {
  QString unit, unitName, title;
  double lessonPeriods = 0;
  QString kind;
  int periods = 0;
  QDate day;
  QString reason;
};
/// By the names of the course units, then by lesson.
QList<MissedLesson> missedLessons(const QString& student);

struct Receipt {
  QString number;
  QDate day;
  int term = 0;
  QString collector, note;
  struct Line {
    QString item;  ///< in words
    double amount = 0, reduction = 0;
  };
  QList<Line> lines;
};
/// Money that was received, the latest first.
QList<Receipt> receiptsOf(const QString& student);

}  // namespace records
