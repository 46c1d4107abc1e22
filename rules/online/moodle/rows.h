#pragma once
#include "sql/value.h"

// What the rules of this folder write single rows with. Names of tables and columns come from their own code.

namespace moodle {

struct Field {
  const char* column;
  sql::Value value;
};
using Fields = QList<Field>;

/// Id of the first row with these values; 0 when there is none.
qint64 findRow(const char* table, const Fields& fields);
qint64 insertRow(const char* table, const Fields& fields);
void updateRow(const char* table, qint64 id, const Fields& fields);
/// Id of the row that `key` finds, which is made with `rest` when it is missing.
qint64 ensureRow(const char* table, const Fields& key, const Fields& rest = {});

/// Moodle hangs the rights on everything into a tree of contexts.
enum ContextLevel : int { kCategoryLevel = 40, kCourseLevel = 50, kModuleLevel = 70, kBlockLevel = 80 };
struct Context {
  qint64 id = 0;
  QString path;  ///< the ids from the top down, "/1/7/12"
};
Context findContext(ContextLevel level, qint64 instance);
/// One that has its place in the tree keeps it.
Context ensureContext(ContextLevel level, qint64 instance, const QString& parentPath);

/// Characters that the code of a course may have in this installation.
int courseCodeRoom();
/// The user holds the rights, and the course is there and of a major within the scope.
void requireCourse(qint64 course, int rights);
[[noreturn]] void refuseHalfMadeCourse();
/// As Moodle counts time.
qint64 now();

}  // namespace moodle
