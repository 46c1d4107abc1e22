#include <malloc.h>
#include <QTableView>

#include <QStandardItemModel>

#include "bench/figure.h"
#include "grid/grid.h"

namespace {

constexpr int kRows = 20000;
constexpr int kColumns = 40;

/// What lists of students hold: names and places, codes, marks, ticks, and empty cells.
QStringList makeTexts() {
  static const char* const kNames[] = {"Nguyễn Thị Phương Thảo", "Trần Đức", "Lê Hoàng Việt", "Hà Nội"};
  QStringList texts;
  texts.reserve(kRows * kColumns);
  for (int i = 0; i < kRows * kColumns; ++i) {
    switch (i % 8) {
      case 0:
        texts.append(QString::fromUtf8(kNames[i / 8 % 4]));
        break;
      case 1:
        texts.append(QStringLiteral("CD%1").arg(i));
        break;
      case 2:
        texts.append(QStringLiteral("05/03/2003"));
        break;
      case 3:
        texts.append(QString::number(i % 2));
        break;
      case 4:
        texts.append(QString());
        break;
      default:
        texts.append(QString::number(i % 100 / 10.0));
        break;
    }
  }
  return texts;
}

std::unique_ptr<QStandardItemModel> fillModel(const QStringList& texts) {
  auto model = std::make_unique<QStandardItemModel>(0, kColumns);
  auto text = texts.begin();
  for (int row = 0; row < kRows; ++row) {
    QList<QStandardItem*> items;
    items.reserve(kColumns);
    for (int column = 0; column < kColumns; ++column) items.append(new QStandardItem(*text++));
    model->appendRow(items);
  }
  return model;
}

std::unique_ptr<grid::Grid> fillGrid(const QStringList& texts) {
  auto sheet = std::make_unique<grid::Grid>();
  for (int column = 1; column <= kColumns; ++column)
    sheet->addColumn({QStringLiteral("c%1").arg(column), QStringLiteral("Cột"), 60});
  const grid::Grid::Loading loading(*sheet);
  auto text = texts.begin();
  for (int row = 1; row <= kRows; ++row) {
    sheet->addRow();
    for (int column = 1; column <= kColumns; ++column) sheet->setText(row, column, *text++);
  }
  return sheet;
}

/// Bytes that a filled list keeps when what it was read from is gone.
template <class Fill>
double memoryOf(Fill fill) {
  const size_t before = mallinfo2().uordblks;
  const auto filled = fill(makeTexts());
  return double(mallinfo2().uordblks - before);
}

template <class Fill>
double secondsToFill(Fill fill, const QStringList& texts) {
  decltype(fill(texts)) filled;  // taking the last one down is not part of filling
  double best = 1e9;
  for (int run = 0; run < 3; ++run) {
    filled.reset();
    best = std::min(best, bench::seconds([&] { filled = fill(texts); }, 1));
  }
  return best;
}

/// Seconds for each row when all are fitted while the list is filled.
double secondsToFitRow(int rows) {
  return bench::seconds([rows] {
           grid::Grid sheet;
           sheet.addColumn({"ten", "Tên", 60});
           for (int row = 1; row <= rows; ++row) {
             sheet.setText(sheet.addRow(), "ten", "Nguyễn Thị Phương Thảo");
             sheet.fitRow(row);
           }
         }) /
         rows;
}

/// Time to fill a sorted list anew in its user's order, against filling it plainly.
double costOfKeepingPlaces() {
  grid::Grid sheet;
  for (const char* key : {"ma", "ten", "diem"}) sheet.addColumn({key, key, 60});
  const auto fill = [&] {
    const grid::Grid::Loading loading(sheet);
    sheet.clear();
    for (int i = 1; i <= kRows; ++i) {
      const QString code = QString("1010123A21%1").arg(i, 5, 10, QChar('0'));
      const int row = sheet.addRow(code, i);
      for (const char* column : {"ma", "ten", "diem"}) sheet.setText(row, column, code);
    }
  };
  fill();
  sheet.sort({{"ten", true}});
  const auto times = bench::sideBySide([&] { grid::Grid::keepPlaces(fill); }, fill, 5);
  return times.work / times.plain;
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  const double memory = memoryOf(fillGrid) / memoryOf(fillModel);
  const QStringList texts = makeTexts();
  const double speed = secondsToFill(fillModel, texts) / secondsToFill(fillGrid, texts);
  bench::atLeast("grid: filling 20,000 rows, times faster than QStandardItemModel", speed, 5);
  bench::atMost("grid: memory against QStandardItemModel", memory, 1 / 3.0);

  const auto sheet = fillGrid(texts);
  const auto model = fillModel(texts);
  QTableView table;
  table.setModel(model.get());
  for (QWidget* view : {static_cast<QWidget*>(sheet.get()), static_cast<QWidget*>(&table)}) {
    view->resize(1600, 900);
    view->show();
  }
  const auto painting = bench::sideBySide([&] { sheet->grab(); }, [&] { table.grab(); }, 20);
  bench::atMost("grid: painting a full window against QTableView", painting.work / painting.plain, 1);
  bench::atMost("grid: time to fit a row, among 20,000 / among 2,000",
                secondsToFitRow(20000) / secondsToFitRow(2000), 2);
  bench::atMost("grid: filling 20,000 sorted rows anew in place / plainly", costOfKeepingPlaces(), 3);
  return bench::result();
}
