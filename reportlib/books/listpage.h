#pragma once
#include "report/report.h"
#include "reportlib/core/kit/blocks.h"
#include "reportlib/core/kit/tables.h"
#include "reportlib/core/member.h"
#include "rules/common/condition.h"
#include "rules/grades/book/markbook.h"
#include "sql/recordset.h"

// The pages of a class's record book and of a teacher's handbook are all one paper: a title, a few lines, and
// a ruled table over as many pages as it needs.

namespace books {

using Cells = QList<kit::Cell>;
using Columns = QList<kit::Column>;

/// Who teaches what, under a title.
struct Teaching {
  /// With the teacher whom the plan gives the class for the course unit. Refuses a class outside the
  /// user's scope.
  static Teaching of(const QString& classCode, const QString& unit);

  QString teacher;  ///< printed in capitals
  QString unit;
  QString hours = {};  ///< left out when empty
  QString teacherCaption = "Họ và tên giáo viên:", unitCaption = "Tên môn học/Mô đun:";
};

/// Places are twips. A table that the user's margin leaves no room for is made narrower.
struct ListPage {
  using Writer = std::function<void(kit::Block&, int width)>;

  report::PageSetup page;
  QString title;
  QStringList subtitles = {};
  std::optional<Teaching> teaching = {};
  Writer head = {};  ///< in place of those three
  bool headOnEveryPage = false;

  Columns columns;
  int headingHeight = 720;
  int rowHeight = 315;  ///< at least a line of text
  bool rowsGrow = true;
  report::Line between = report::Line::Dotted;
  kit::Rows rows = {};

  Writer closing = {};  ///< stays with the last row
  /// The line at the foot of each page is the page's number between these.
  std::optional<std::pair<QString, QString>> foot = {};
  report::Align footAlign = report::Align::Centre;

  Printout print() const;
};

/// The record book's own format: lying, with a wide margin for the binding and the user's top margin.
report::PageSetup bookFormat(const QString& key, int top = 900, int bottom = 500);

/// The students of a class who pass a condition on `udeHoSoSV` and whom the user may see, in the class's
/// order; for a course unit those who take it.
class ClassRoll {
 public:
  ClassRoll(const QString& classCode, const Condition& DieuKienCodeSV, const QString& unit = {});

  /// Number and name of each, the rest left for handwriting.
  kit::Rows names() const;
  /// The number, then these cells. A record has mahs, masv, Hoten, ngaySinh, luu and lydoluu.
  kit::Rows rows(const std::function<Cells(const sql::Row& record)>& cellsOf) const;
  using MarkCells = std::function<Cells(const sql::Row&, const grades::StudentMarks&)>;
  /// The same from the marks: those of the course units named, else all.
  kit::Rows markRows(const MarkCells& cellsOf, const QStringList& units = {}) const;
  QStringList codes() const;

 private:
  sql::Recordset students_;
};

inline QString nameOf(const sql::Row& student) { return student.text("Hoten").trimmed(); }

/// Columns under one heading, which share a width; each is headed by hand.
Columns blankColumns(const QString& heading, int count, int width);

}  // namespace books
