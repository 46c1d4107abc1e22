#include "rules/online/moodle/rows.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/texts/dates.h"
#include "rules/online/sites.h"
#include "system/clock.h"

namespace moodle {
namespace {

QString joined(const Fields& fields, const QString& form, const QString& between) {
  QStringList parts;
  for (const Field& field : fields) parts += form.arg(field.column);
  return parts.join(between);
}

sql::Params valuesOf(const Fields& fields) {
  sql::Params values;
  for (const Field& field : fields) values += field.value;
  return values;
}

}  // namespace

qint64 findRow(const char* table, const Fields& fields) {
  return dbTracNghiem()
      .value(QString("select min(id) from %1 where %2").arg(table, joined(fields, "[%1] = ?", " and ")),
             valuesOf(fields))
      .integer();
}

qint64 insertRow(const char* table, const Fields& fields) {
  return dbTracNghiem().insert(
      QString("insert into %1 (%2) values (%3)")
          .arg(table, joined(fields, "[%1]", ", "), sql::placeholders(fields.size())),
      valuesOf(fields));
}

void updateRow(const char* table, qint64 id, const Fields& fields) {
  if (fields.isEmpty()) return;
  dbTracNghiem().exec(QString("update %1 set %2 where id = ?").arg(table, joined(fields, "[%1] = ?", ", ")),
                      valuesOf(fields) << id);
}

qint64 ensureRow(const char* table, const Fields& key, const Fields& rest) {
  const qint64 id = findRow(table, key);
  return id > 0 ? id : insertRow(table, key + rest);
}

Context findContext(ContextLevel level, qint64 instance) {
  const sql::Recordset found = dbTracNghiem().query(
      "select id, path from mdl_context where contextlevel = ? and instanceid = ?", {int(level), instance});
  return found.isEmpty() ? Context() : Context{found.first()[0].integer(), found.first().text(1).trimmed()};
}

Context ensureContext(ContextLevel level, qint64 instance, const QString& parentPath) {
  Context context = findContext(level, instance);
  if (!context.path.isEmpty()) return context;
  if (context.id == 0)
    context.id = insertRow("mdl_context", {{"contextlevel", int(level)}, {"instanceid", instance}});
  context.path = parentPath + '/' + QString::number(context.id);
  updateRow("mdl_context", context.id, {{"path", context.path}, {"depth", context.path.count('/')}});
  return context;
}

int courseCodeRoom() {
  for (const sql::ColumnInfo& column : dbTracNghiem().columns("mdl_course"))
    if (column.name.compare("MaHP", Qt::CaseInsensitive) == 0)
      return column.length < 0 ? INT_MAX : column.length;
  return 0;
}

void requireCourse(qint64 course, int rights) {
  requireRight(online::kTestsCommand, rights);
  const sql::Recordset found = dbTracNghiem().query(
      "select isnull(c.MaNganh, g.MaNganh) from mdl_course c left join mdl_course_categories g on g.id = "
      "c.category where c.id = ?",
      {course});
  if (found.isEmpty()) throw Refusal("Không xác định được học phần Hoặc học phần chưa đăng ký thi.");
  requireScope(found.first().text(0).trimmed());
}

void refuseHalfMadeCourse() {
  throw Refusal("Học phần này trên Moodle chưa đầy đủ. Hãy \"Đăng ký thi TN\" lại cho học phần.");
}

qint64 now() { return DateToSeconds(sys::now()); }

}  // namespace moodle
