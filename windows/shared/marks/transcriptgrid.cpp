#include "windows/shared/marks/transcriptgrid.h"

#include "rules/grades/standing/conduct.h"

namespace grades {

void showTranscript(grid::Grid& list, int row, int firstColumn, const TranscriptRow& transcript) {
  for (qsizetype i = 0; i < transcript.cells.size(); ++i) {
    const TranscriptCell& cell = transcript.cells[i];
    if (!cell.written) continue;
    const int column = firstColumn + int(i);
    list.setCell(row, column, cell.text, cell.firstSitting);
    list.setNumber(row, column, int(cell.state));
    list.setCellColours(row, column, cell.back, cell.fore);
  }
  if (transcript.deferred) list.setCode(row, list.columnCount(), "C");
}

QList<TranscriptResult> shownResults(const grid::Grid& transcript, ResultKind kind) {
  const bool course = kind == ResultKind::Course;
  const auto text = [&](int row, const char* key) -> std::optional<QString> {
    const int column = transcript.column(key);
    return column > 0 ? std::optional(transcript.text(row, column)) : std::nullopt;
  };
  const char* const classification = course ? "XLOAITK" : "XEPLOAI";
  QList<TranscriptResult> results;
  for (int row = 1; row <= transcript.rowCount(); ++row) {
    if (transcript.rowKey(row).isEmpty()) continue;
    TranscriptResult result{.student = transcript.rowKey(row),
                            .xepLoai = text(row, classification),
                            .DiemTB = text(row, course ? "DIEMTK" : "DTB"),
                            .ketqua = text(row, "KETQUA"),
                            .khenthuong = text(row, "DANHHIEU"),
                            .khenthuongxet = text(row, "KHENTHUONGXET"),
                            .kyLuatxet = text(row, "KYLUATXET"),
                            .Ghichu = text(row, "GHICHU")};
    if (transcript.column("XEPLOAIL1") > 0) result.xeploai1 = transcript.code(row, "XEPLOAIL1");
    if (result.xepLoai) result.xepLoaiso = int(transcript.number(row, classification));
    results.append(std::move(result));
  }
  return results;
}

void showSettled(grid::Grid& transcript, const QList<TranscriptResult>& results) {
  for (const TranscriptResult& result : results) {
    const int row = transcript.findRow(result.student);
    for (const auto& [key, word] : {std::pair("ketqua", result.ketqua),
                                    {"danhhieu", result.khenthuong},
                                    {"khenthuongxet", result.khenthuongxet},
                                    {"kyLuatxet", result.kyLuatxet},
                                    {"Ghichu", result.Ghichu}}) {
      if (row == 0 || transcript.column(key) == 0) continue;
      const QString text = word.value_or(QString()), shown = transcript.text(row, key);
      // An emptied word gives way to the computed one when that is stored.
      const bool isTakenBack = shown.isEmpty() && transcript.textBefore(row, key);
      if (text != shown && !(isTakenBack && text == result.computed.value(key)))
        transcript.setText(row, key, text);
    }
  }
}

QString ThongKeXepLoai(const grid::Grid& list, int firstRow, const QString& academicColumn,
                       const QString& conductColumn, const QString& graduationColumn, bool studyingOnly) {
  // The vocational rules say "Không" of those who still owe something.
  const auto outcomeAt = [&](int row) {
    const QString shown = list.text(row, graduationColumn);
    return shown == "Không" ? QString("Không đạt") : shown;
  };
  QList<RankedStudent> students;
  for (int row = firstRow; row <= list.rowCount(); ++row)
    if (list.isRowVisible(row))
      students.append({list.text(row, academicColumn), list.text(row, conductColumn), outcomeAt(row),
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
  if (!conductColumn.isEmpty())
    sections.conduct = names(conductScale(list.rowCount() >= firstRow ? list.rowKey(firstRow) : QString()));
  if (!graduationColumn.isEmpty()) sections.graduation = names(academic, 5) << "Không đạt";
  return ThongKeXepLoai(students, sections);
}

}  // namespace grades
