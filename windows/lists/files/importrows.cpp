#include <QScopedValueRollback>

#include "rules/common/messages.h"
#include "widgets/progress.h"
#include "windows/lists/files/clipimport.h"

bool gClipImportActive = false;

namespace lists {

namespace {

class Import {
 public:
  Import(const ColumnChoice& columns, grid::Grid& destination, qsizetype rows)
      : destination_(destination), progress_(rows, "Cập nhật dữ liệu") {
    for (qsizetype i = 0; i < columns.size(); ++i)
      if (const int column = destination.column(columns[i])) columns_.emplaceBack(i, column);
  }

  /// One imported row, which goes into `row` of the destination.
  void addRow(const QList<QStringList>& rows, qsizetype imported, int row) {
    for (const auto& [from, to] : std::as_const(columns_)) {
      edits_.append({row, to, rows[imported].value(from).trimmed()});
      cells_.append({int(imported), int(from)});
    }
    progress_.step();
  }

  /// Whether the row takes none of the cells that others take.
  bool isLineOfSums(int row) const {
    return !columns_.isEmpty() && std::ranges::all_of(columns_, [&](const auto& column) {
      return destination_.isCellLocked(row, column.second) && !destination_.columnAt(column.second).locked;
    });
  }

  void write(ImportResult& result) {
    const QScopedValueRollback active(gClipImportActive, true);
    QList<qsizetype> refused;
    result.cells = destination_.editCells(edits_, &refused);
    for (const qsizetype edit : refused) result.refused << cells_[edit];
  }

 private:
  grid::Grid& destination_;
  QList<std::pair<qsizetype, int>> columns_;
  QList<grid::Grid::Edit> edits_;
  QList<ImportedCell> cells_;  ///< where each of them comes from
  ui::Progress progress_;
};

}  // namespace

ImportResult importByCode(const QList<QStringList>& rows, const ColumnChoice& columns,
                          grid::Grid& destination) {
  const int codes = destination.column(columns.value(0));
  if (codes == 0) throw Refusal("Phải chọn cột mã cho cột đầu tiên.");
  QHash<QString, int> rowsByCode;
  for (int row = destination.rowCount(); row >= 1; --row)
    rowsByCode[destination.text(row, codes).trimmed()] = row;
  rowsByCode.remove({});

  ImportResult result;
  ColumnChoice values = columns;
  values[0].clear();  // the codes are there already
  Import import(values, destination, rows.size());
  for (qsizetype i = 0; i < rows.size(); ++i)
    if (const int row = rowsByCode.value(rows[i].value(0).trimmed()))
      import.addRow(rows, i, row);
    else
      result.unknownRows << int(i);
  import.write(result);
  return result;
}

ImportResult importInOrder(const QList<QStringList>& rows, const ColumnChoice& columns,
                           grid::Grid& destination, int from) {
  ImportResult result;
  Import import(columns, destination, rows.size());
  int row = std::max(1, from);
  for (qsizetype i = 0; i < rows.size(); ++i) {
    while (row <= destination.rowCount() && (!destination.isRowVisible(row) || import.isLineOfSums(row)))
      ++row;
    if (row > destination.rowCount()) destination.addRow();
    import.addRow(rows, i, row++);
  }
  destination.numberRows();
  import.write(result);
  return result;
}

}  // namespace lists
