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
  const Section written[] = {
      {&RankedStudent::academic, &sections.academic, 0, 15, 25},
      {&RankedStudent::conduct, &sections.conduct, 7, 15, 32},
      {&RankedStudent::graduation, &sections.graduation, 7, 15, 25},
  };
  const auto counts = [](const Section& section, const RankedStudent& student) {
    return *section.names && !student.excluded && !(student.*section.shown).isEmpty();
  };
  const qsizetype counted = std::ranges::count_if(students, [&](const RankedStudent& student) {
    return std::ranges::any_of(written, [&](const Section& section) { return counts(section, student); });
  });
  QString text = QString("\nTổng số danh sách: %1; Tổng số xét: %2\n").arg(students.size()).arg(counted);
  if (sections.academic) text += "Kết quả học tập: SL|Tỷ lệ";
  if (sections.conduct)
    text +=
        sections.academic ? "    Kết quả rèn luyện : SL|Tỷ lệ    " : "Kết quả rèn luyện     : SL|Tỷ lệ    ";
  if (sections.graduation) text += "Kết quả tốt nghiệp:SL |Tỷ lệ";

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
      qsizetype ranked = 0, count = 0;
      for (const RankedStudent& student : students) {
        if (!counts(section, student)) continue;
        ++ranked;
        count += student.*section.shown == name;
      }
      const QString share = ranked > 0 ? sys::formatNumber(count * 100.0 / ranked, "00.0") : QString();
      text += QString(section.indent, u' ') + name.leftJustified(section.nameWidth, u' ', true) + u':' +
              QString::number(count).rightJustified(3) + u'|' + share.rightJustified(5);
    }
  }
  return text;
}

}  // namespace grades
