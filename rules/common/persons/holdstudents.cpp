#include "rules/common/persons/holdstudents.h"

#include "rules/common/cachedtable.h"
#include "rules/common/messages.h"
#include "rules/common/persons/markcopies.h"
#include "rules/common/persons/studentrows.h"

namespace {

struct Shown {
  QHash<QString, qint64> records;   ///< by code
  const QObject* before = nullptr;  ///< who acted when it was built
};

// Windows are known by their addresses and never touched.
QHash<const QObject*, Shown> shownBy;
const QObject* acting = nullptr;

}  // namespace

void holdStudents(const QStringList& students) {
  if (students.isEmpty()) return;
  lockMarks(students);  // which moves and deletions take, too
  QSet<QString> same;
  for (const sql::Row row : StudentRows(students, "select mahs, ID from udeHoSoSV where mahs %1"))
    if (isWhomWindowShows(row.text(0), row[1].integer())) same += lookupKey(row.text(0));
  for (const QString& student : students)
    if (!same.contains(lookupKey(student))) throw Refusal(codePassedOn(student));
}

bool isWhomWindowShows(const QString& code, qint64 record) {
  const auto window = shownBy.constFind(acting);
  return window == shownBy.cend() || window->records.value(lookupKey(code), record) == record;
}

QString codePassedOn(const QString& code) {
  return "Học viên có mã " + code +
         " vừa được chuyển lớp hoặc bị xóa ở máy khác. Hãy đọc lại danh sách rồi làm tiếp.";
}

void noteStudent(const QString& code, qint64 record) {
  if (acting && !db().inTransaction()) shownBy[acting].records[lookupKey(code)] = record;
}

const QObject* programClipboard() {
  static const QObject clipboard;
  return &clipboard;
}

void noteClipped(const QStringList& students) {
  const QHash<QString, qint64> shown = shownBy.value(acting).records;
  QHash<QString, qint64>& clipped = shownBy[programClipboard()].records;
  QStringList unseen;
  for (const QString& student : students)
    if (const auto record = shown.constFind(lookupKey(student)); record != shown.cend())
      clipped[record.key()] = *record;
    else
      unseen += student;
  for (const sql::Row row : StudentRows(unseen, "select mahs, ID from udeHoSoSV where mahs %1"))
    clipped[lookupKey(row.text(0))] = row[1].integer();
}

ActingWindow::ActingWindow(const QObject* part) {
  while (part && !shownBy.contains(part)) part = part->parent();
  before_ = std::exchange(acting, part);
}

ActingWindow::~ActingWindow() { acting = before_; }

void ActingWindow::begin(const QObject* window) {
  shownBy[window].before = std::exchange(acting, window);
  QObject::connect(window, &QObject::destroyed, [window] {
    end(window);
    shownBy.remove(window);
  });
}

void ActingWindow::end(const QObject* window) {
  if (acting == window) acting = shownBy[window].before;
}
