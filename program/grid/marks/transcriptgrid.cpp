#include "program/grid/marks/transcriptgrid.h"

namespace grades {
namespace {

// clang-format off
const grid::Column kSummaryColumns[] = {
    {"DTB1",      "TBCHT1",             60, grid::Cell::Text,   grid::Right, grid::Back(255, 224, 192)},
    {"xeploaiL1", "Xếp loại (Lần 1)",   60, grid::Cell::Text,   grid::Centred},
    {"DTB",       "TBCHT",              60, grid::Cell::Text,   grid::Right, grid::Back(255, 224, 192)},
    {"xeploai",   "Xếp loại học tập",   60, grid::Cell::Text,   grid::Centred},
    {"DTBTL",     "ĐTBCTL",             60, grid::Cell::Number, grid::Centred, grid::Format("0.0")},
    {"no_TL",     "ĐVHT chưa TL",       50, grid::Cell::Text,   grid::Centred},
    {"tbhs",      "HP TBHS<3",          60, grid::Cell::Text,   grid::Right},
    {"sono1",     "ĐVHT TK1<5",         60, grid::Cell::Text,   grid::Right},
    {"sono",      "ĐVHT TK<5",          60, grid::Cell::Text,   grid::Right},
    {"sonothi",   "ĐVHT Thi<5",         60, grid::Cell::Text,   grid::Right},
    {"thilai",    "ĐVHT Thi lại",       60, grid::Cell::Text,   grid::Right},
    {"hoclai",    "HP Học lại",         60, grid::Cell::Text,   grid::Right},
    {"diemrl",    "Điểm rèn luyện",     60, grid::Cell::Text,   grid::Right},
    {"xeploairl", "Xếp loại rèn luyện", 60, grid::Cell::Text,   grid::Centred},
    {"kyluat",    "Kỷ luật",            60, grid::Cell::Text,   grid::Left},
};
// clang-format on

}  // namespace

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

void ThemCotTongHop22(grid::Grid& transcript) {
  transcript.setHeaderHeight(100);
  for (const grid::Column& column : kSummaryColumns) transcript.addColumn(column);
}

void FillXepLoaiColumns(const grid::Grid& transcript, ResultKind kind, int number) {
  const bool course = kind == ResultKind::Course;
  const auto text = [&](int row, const char* key) -> std::optional<QString> {
    const int column = transcript.column(key);
    return column > 0 ? std::optional(transcript.text(row, column)) : std::nullopt;
  };
  const char* const classification = course ? "XLOAITK" : "XEPLOAI";
  QList<TranscriptResult> results;
  for (int row = 3; row <= transcript.rowCount(); ++row) {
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
  FillXepLoaiColumns(results, kind, number);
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
