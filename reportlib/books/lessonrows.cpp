#include "reportlib/books/lessonrows.h"

#include "reportlib/core/kit/marktexts.h"
#include "rules/common/lookups/people.h"

using timetable::BaiGiangRec;

namespace books {

QList<kit::Column> hourColumns(const QString& heading, int width) {
  QList<kit::Column> columns;
  for (const char* kind : {"Thực hành", "Lý thuyết", "Kiểm tra"})
    columns.append({kind, width, report::Align::Centre, heading});
  return columns;
}

QString firstTeacher(const timetable::LessonLog& log) {
  for (const BaiGiangRec& lesson : log)
    if (const QString name = GetHoTenGV(lesson.MaGV); !name.isEmpty()) return name;
  return {};
}

kit::Rows lessonRows(const timetable::LessonLog& log, const LessonText& afterDate,
                     const LessonText& afterContent) {
  const auto text = [](double hours) { return kit::markText(hours, {}); };
  std::array<double, 3> totals{};
  kit::Rows rows;
  for (const BaiGiangRec& lesson : log) {
    kit::Row row{{lesson.NgayHoc.toString("dd/MM/yyyy")}};
    const auto add = [&](const LessonText& column) {
      if (column) row.cells << (lesson.NgayHoc.isValid() ? column(lesson) : QString());
    };
    add(afterDate);
    auto total = totals.begin();
    for (const double hours : {lesson.SotietTH, lesson.SotietLT, lesson.SotietKT}) {
      row.cells << (hours > 0 ? text(hours) : QString());
      *total++ += hours;
    }
    row.cells << QString(lesson.TieuDe + u'\n' + lesson.NoiDung).trimmed();
    add(afterContent);
    rows << row;
  }
  kit::Row sums{{{"Tổng cộng", afterDate ? 2 : 1}}, kit::Row::Total, Qt::yellow};
  for (const double total : totals) sums.cells << text(total);
  sums.cells << QString("(LT + TH +KT) = " + text(totals[0] + totals[1] + totals[2]));
  return rows << sums;
}

}  // namespace books
