#include "rules/grades/standing/rankstatistics.h"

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
      {&RankedStudent::conduct, &sections.conduct, 7, 15, 32},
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

}  // namespace grades
