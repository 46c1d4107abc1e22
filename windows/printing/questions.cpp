#include "windows/printing/questions.h"

#include "system/clock.h"
#include "widgets/dialogs.h"

bool askForRows(QStringList& students) {
  const QString range =
      ui::dialogs()
          .input("Thông báo", "Số lượng in danh sách (1-25) ", QString("1-%1").arg(students.size()))
          .value_or(QString());
  if (range.trimmed().isEmpty()) return false;
  const int first = range.contains('-') ? std::max(range.section('-', 0, 0).toInt(), 1) : 1;
  students = students.mid(0, std::max(range.section('-', -1).toInt(), 0)).mid(first - 1);
  return true;
}

QString askForWorkbook() {
  return ui::dialogs().saveFile("Chọn file", "Excel Workbook (*.xlsx)",
                                "Book_" + sys::now().toString("dd.MM.yyhh.mm.ss") + ".xlsx");
}
