#include "windows/shared/exams/examlist.h"

#include "grid/listing.h"
#include "rules/catalog/planchoices.h"
#include "rules/common/messages.h"
#include "rules/common/texts/names.h"
#include "rules/grades/formulas/markrow.h"
#include "windows/shared/exams/examparts.h"
#include "windows/shared/exams/listbuilder.h"

namespace {

/// Tests that a teacher added have no exam.
bool isExamColumn(const QString& key) { return key.startsWith("KD") && grades::testCoefficient(key) == 0; }

}  // namespace

void openExamList(const ExamListRequest& request, QWidget& caller) {
  exams::requireSeating(request.students.size(), LoadCboPhongXepLich().size());
  QWidget* owner = caller.window();
  for (TaoKhoathi* open : owner->findChildren<TaoKhoathi*>())
    if (open->isVisible() && !open->close()) return open->activateWindow();
  auto* builder = new TaoKhoathi(request);
  builder->setParent(owner, Qt::Dialog);
  builder->show();
}

void LapDanhSachThi(grid::Grid& grid, const QString& unit, const QString& classCode, const QString& common,
                    const QString& rightsKey, const QSet<QString>& leftOut) {
  QStringList students;
  for (const int row : shownRows(grid))
    if (const QString code = grid.code(row, 2).isEmpty() ? grid.rowKey(row) : grid.code(row, 2);
        code.size() == kStudentCode && !leftOut.contains(code))
      students += code;
  students.removeDuplicates();
  const int column = grid.currentColumn();
  if (column == 0 || !isExamColumn(grid.columnAt(column).key) || !grid.columnAt(column).formula.isEmpty())
    throw Refusal("Chọn cột để xếp phòng thi");
  openExamList({students, classCode, unit, grid.columnAt(column).key, common, rightsKey}, grid);
}

void SapXepHoTen(grid::Grid& grid) {
  grid.sort({{"hoten"}}, NameSortKey);
  grid.numberRows();
}
