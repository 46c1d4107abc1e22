#include "rules/upgrade/birthdates.h"

#include <QRegularExpression>

#include "rules/common/inclass.h"
#include "rules/common/texts/dates.h"
#include "system/clock.h"
#include "widgets/progress.h"

namespace upgrade {

std::optional<QString> mendedBirthDate(const QString& typed) {
  static const QRegularExpression form("^(?:(?:(\\d\\d)/)?(\\d\\d)/)?((?:19|20)\\d\\d)$");
  const QString written = NormalizeDateText(typed);
  const QRegularExpressionMatch parts = form.match(written);
  if (!parts.hasMatch()) return {};
  // An unknown day or month may stand as 00.
  const int day = parts.captured(1).toInt(), month = parts.captured(2).toInt(),
            year = parts.captured(3).toInt();
  const QDate date(year, std::max(month, 1), std::max(day, 1));
  if (!date.isValid() || date > sys::today()) return {};
  return written;
}

BirthDateRepair repairBirthDates(sql::Connection& connection, const QString& node,
                                 const QStringList& classes) {
  const Condition theirs =
      classes.isEmpty() ? Condition{"mahs like ?", {node + '%'}} : inClasses("mahs", classes);
  const sql::Recordset students = connection.query("select ID, mahs, hoten, ngaysinh from udeHoSoSV where " +
                                                       theirs.sql + " and len(ngaysinh) > 0 order by mahs",
                                                   theirs.values);
  ui::Progress progress(students.rowCount(), "Sửa ngày sinh");
  BirthDateRepair repair;
  QList<sql::Params> changed;
  for (const sql::Row student : students) {
    progress.step();
    const QString typed = student.text("ngaysinh");
    const std::optional<QString> mended = mendedBirthDate(typed);
    if (!mended)
      repair.unreadable += student.text("mahs") + " - " + student.text("hoten") + ": " + typed;
    else if (*mended != typed)
      changed += sql::Params{*mended, student["ID"], typed};
  }
  // A date that somebody has typed anew meanwhile stays.
  repair.changed =
      int(connection.execMany("update udeHoSoSV set ngaysinh = ? where ID = ? and ngaysinh = ?", changed));
  return repair;
}

}  // namespace upgrade
