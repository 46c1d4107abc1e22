#include "program/grades/rankstatistics.h"

#include "grid/grid.h"
#include "system/numberformat.h"

namespace grades {
namespace {

/// How a section's cells stand in the block.
struct Section {
  QString RankedStudent::*shown;
  const std::optional<QStringList>* names;
  int indent;
  int nameWidth;
  int emptyWidth;  ///< where a further line has no name left
};

constexpr int kMostNames = 10;

}  // namespace

QString ThongKeXepLoai(const QList<RankedStudent>& students, const RankSections& sections) {
  const qsizetype excluded = std::ranges::count(students, true, &RankedStudent::excluded);
  const qsizetype counted = students.size() - excluded;
  QString text = QString("\nTổng số danh sách: %1; Tổng số xét: %2\n").arg(students.size()).arg(counted);
  if (sections.academic) text += "Kết quả học tập: SL|Tỷ lệ";
  if (sections.conduct)
    text +=
        sections.academic ? "    Kết quả rèn luyện : SL|Tỷ lệ    " : "Kết quả rèn luyện     : SL|Tỷ lệ    ";
  if (sections.graduation) text += "Kết quả tốt nghiệp:SL |Tỷ lệ";

  const Section written[] = {
      {&RankedStudent::academic, &sections.academic, 0, 15, 25},
      {&RankedStudent::conduct, &sections.conduct, 12, 10, 32},
      {&RankedStudent::graduation, &sections.graduation, 7, 15, 25},
  };
  qsizetype lines = 0;
  for (const Section& section : written)
    if (*section.names) lines = std::clamp((*section.names)->size(), lines, qsizetype(kMostNames));

  for (qsizetype line = 0; line < lines; ++line) {
    text += u'\n';
    for (const Section& section : written) {
      if (!*section.names) continue;
      const QString name = (*section.names)->value(line);
      if (name.isEmpty()) {
        text += QString(section.emptyWidth, u' ');
        continue;
      }
      const qsizetype count = std::ranges::count_if(students, [&](const RankedStudent& student) {
        return !student.excluded && student.*section.shown == name;
      });
      const QString share = counted > 0 ? sys::formatNumber(count * 100.0 / counted, "00.0") : QString();
      text += QString(section.indent, u' ') + name.leftJustified(section.nameWidth, u' ', true) + u':' +
              QString::number(count).rightJustified(3) + u'|' + share.rightJustified(5);
    }
  }
  return text;
}

QString ThongKeXepLoai(const grid::Grid& list, int firstRow, const QString& academicColumn,
                       const QString& conductColumn, const QString& graduationColumn, bool studyingOnly) {
  QList<RankedStudent> students;
  for (int row = firstRow; row <= list.rowCount(); ++row)
    if (list.isRowVisible(row))
      students.append({list.text(row, academicColumn), list.text(row, conductColumn),
                       list.text(row, graduationColumn),
                       studyingOnly && list.number(row, list.columnCount()) == 9999});

  RankSections sections;
  const Scale academic = loadScale("HA");
  const auto names = [](const Scale& scale, double from = 0) {
    QStringList names;
    for (const Category& item : scale)
      if (item.weight >= from) names.append(item.name);
    return names;
  };
  if (!academicColumn.isEmpty()) sections.academic = names(academic);
  if (!conductColumn.isEmpty()) {
    const bool rules2017 = list.rowCount() >= firstRow && GetQuyChe(list.rowKey(firstRow)) == 9;
    sections.conduct = names(loadScale(rules2017 ? "R3" : "RL"));
  }
  if (!graduationColumn.isEmpty()) sections.graduation = names(academic, 5) << "Không đạt";
  return ThongKeXepLoai(students, sections);
}

}  // namespace grades
