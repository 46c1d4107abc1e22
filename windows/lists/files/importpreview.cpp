#include "windows/lists/files/importpreview.h"

#include <QCheckBox>
#include <QClipboard>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "grid/listing.h"
#include "grid/sheettext.h"
#include "rules/common/audit.h"
#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/encodings.h"
#include "widgets/combolist.h"
#include "widgets/commandbar.h"
#include "widgets/dialogs.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/menu/gridactions.h"

using namespace lists;

namespace {

const QString kNoColumn = "<<Chọn cột>>";
constexpr QRgb kWarning = 0xfff09e9f, kChoiceBack = 0xfffff3c4;
constexpr const char* kSection = "Options";
constexpr int kNamesShown = 25, kUnknownNamed = 5;

struct ImportTool {
  const char* key;
  const char* caption;
  const char* icon;
  bool separatorBefore = false;
};

// clang-format off
const ImportTool kTools[] = {
    {"read",    "Đọc Clipboard",                    "paste"},
    {"file",    "Đọc tệp...",                       "folder"},
    {"recall",  "Lấy thông tin cột lần trước",      "refresh"},
    {"update",  "Cập nhật",                         "save",    true},
    {"unicode", "TCVN3 -> UNICODE",                 "edit",    true},
    {"remove",  "Loại bỏ",                          "delete"},
    {"clear",   "Xóa",                              "clear"},
    {"close",   "Xong",                             "close",   true},
};
// clang-format on

/// As people know it: by its name, its code, or its place.
QString rowName(const grid::Grid& list, int row) {
  for (const auto which : {&isNameOfPerson, &isCode})
    for (int column = 1; column <= list.columnCount(); ++column)
      if (const QString text = list.text(row, column); which(list.columnAt(column)) && !text.isEmpty())
        return text;
  return QString("Dòng %1").arg(row);
}

}  // namespace

void openClipImport(grid::Grid& destination) {
  auto* window = new tmClipImport(destination);
  window->show();
  window->readClipboard();
}

tmClipImport::tmClipImport(grid::Grid& destination)
    : QDialog(destination.window()),
      destination_(&destination),
      bar_(new ui::CommandBar(this)),
      grid_(new grid::Grid),
      fromTop_(new QCheckBox("Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.")),
      byCode_(new QCheckBox("Copy có kiểm tra mã tại cột đầu tiên.")),
      find_(new QLineEdit),
      with_(new QLineEdit),
      answer_(new QLabel("Copy các ô từ bảng tính rồi bấm \"Đọc Clipboard\", hoặc bấm \"Đọc tệp...\".")) {
  setWindowTitle("Dữ liệu Clipboard windows");
  setAttribute(Qt::WA_DeleteOnClose);
  connect(&destination, &QObject::destroyed, this, &QWidget::close);

  QList<ui::Tool> tools;
  for (const ImportTool& tool : kTools) {
    if (tool.separatorBefore) tools.append({.kind = ui::Tool::Kind::Separator});
    tools.append({.key = tool.key, .caption = tool.caption, .icon = tool.icon});
  }
  bar_->setTools(tools);
  connect(bar_, &ui::CommandBar::triggered, this, [this](const ui::Tool& tool) { runTool(tool); });

  const auto bind = [](QCheckBox* box, const char* key, const char* preset) {
    box->setChecked(iniFile().read(kSection, key, preset) == "1");
    connect(box, &QCheckBox::clicked, box,
            [key](bool on) { iniFile().write(kSection, key, on ? "1" : "0"); });
  };
  bind(fromTop_, "copyboan", "1");
  // People who exist are written over only where the user says so for this very import.
  if (takesPersons(destination)) fromTop_->setChecked(true);
  bind(byCode_, "copyktrama", "0");

  connect(grid_, &grid::Grid::editing, this, [this](int row, int column, bool& allow) {
    if (row != 1) return;
    allow = false;
    openChooser(column);
  });
  grid_->viewport()->installEventFilter(this);
  connect(grid_, &grid::Grid::currentChanged, this,
          [this](int row, int column) { find_->setText(row > 1 ? grid_->text(row, column) : QString()); });

  auto* replacing = new QHBoxLayout;
  replacing->addWidget(new QLabel("Thay thế trong cột, giá trị:"));
  replacing->addWidget(find_);
  replacing->addWidget(new QLabel("bằng:"));
  replacing->addWidget(with_);
  auto* button = new ui::CommandBar;
  button->setTools({{.key = "replace", .caption = "Thay thế", .icon = "swap"}});
  connect(button, &ui::CommandBar::triggered, this, [this](const ui::Tool& tool) { runTool(tool); });
  replacing->addWidget(button);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(bar_);
  layout->addWidget(grid_, 1);
  layout->addLayout(replacing);
  layout->addWidget(fromTop_);
  layout->addWidget(byCode_);
  layout->addWidget(answer_);
  resize(fontMetrics().averageCharWidth() * 165, fontMetrics().height() * 34);
}

void tmClipImport::runTool(const ui::Tool& tool) {
  const QString& key = tool.key;
  WriteAudit(windowTitle() + " -> " + tool.caption);
  if (key == "close") {
    close();
    return;
  }
  try {
    if (key == "read") readClipboard();
    if (key == "file") readFile();
    if (key == "recall") recallChoices();
    if (key == "update") update();
    if (key == "unicode") toUnicode();
    if (key == "replace") replace();
    if (key == "remove") removeRow();
    if (key == "clear") clearCells();
  } catch (const std::exception& failure) {
    ShowError(failure, "tmClipImport-" + key);
  }
}

// --- The imported cells ----------------------------------------------------------------------------------

void tmClipImport::readClipboard() {
  const QString text = QGuiApplication::clipboard()->text().remove(QChar::Null);
  if (text.isEmpty()) return ShowErrorMsg("Không có dữ liệu trong Clipboard ");
  load(grid::readSheetText(text));
}

void tmClipImport::readFile() {
  const QString path = ui::dialogs().openFile("Chọn tệp", tableFileFilter(), {});
  if (path.isEmpty()) return;
  QString part;
  load(readTableFile(path, &part));
  if (!part.isEmpty()) answer_->setText(part + ' ' + answer_->text());
}

void tmClipImport::load(QList<QStringList> rows) {
  for (QStringList& row : rows)
    for (QString& cell : row) cell = cell.normalized(QString::NormalizationForm_C);
  // Rows that are only ruled, or had a text once.
  const auto isEmpty = [](const QString& cell) { return cell.trimmed().isEmpty(); };
  while (!rows.isEmpty() && std::ranges::all_of(rows.last(), isEmpty)) rows.removeLast();
  QStringList headings;
  ColumnChoice choices;
  if (destination_) choices = takeCaptions(rows, *destination_, &headings);
  if (destination_) choices = withOwners(rows, choices, *destination_);
  const qsizetype columns = choices.size();
  const grid::Grid::Loading loading(*grid_);
  QList<grid::Column> shown;
  for (qsizetype i = 1; i <= columns; ++i)
    shown.append(
        {QString("c%1").arg(i), QString("Cột %1\n%2").arg(i).arg(headings.value(i - 1)).trimmed(), 120});
  grid_->setColumns(shown);
  grid_->addRow();
  grid_->setRowColours(1, QColor::fromRgb(kChoiceBack));
  grid_->setFrozen(1, 0);
  for (int column = 1; column <= columns; ++column) choose(column, choices[column - 1]);
  for (const QStringList& cells : rows) {
    const int row = grid_->addRow();
    for (qsizetype i = 0; i < cells.size(); ++i) grid_->setText(row, int(i) + 1, cells[i]);
  }
  answer_->setText(QString("%1 dòng, %2 cột. Bấm vào dòng 1 để chọn cột nhận dữ liệu.")
                       .arg(grid_->rowCount() - 1)
                       .arg(columns));
}

QList<QStringList> tmClipImport::rows() const {
  QList<QStringList> rows;
  for (int row = 2; row <= grid_->rowCount(); ++row) {
    rows.emplaceBack();
    for (int column = 1; column <= grid_->columnCount(); ++column) rows.back() << grid_->text(row, column);
  }
  return rows;
}

void tmClipImport::toUnicode() {
  const int column = grid_->currentColumn();
  if (column == 0 || !AskYesNo(QString("Chắc chắn chuyển mã dữ liệu cột %1 sang unicode?").arg(column)))
    return;
  for (int row = 2; row <= grid_->rowCount(); ++row)
    grid_->setText(row, column, Tcvn3ToUnicode(grid_->text(row, column)));
}

void tmClipImport::replace() {
  const int column = grid_->currentColumn();
  if (column == 0) return ShowInfoMsg("Phải xác định cột dữ liệu cần Tìm và Thay thế dữ liệu");
  const QString wanted = find_->text();
  for (int row = 2; row <= grid_->rowCount(); ++row)
    if (grid_->text(row, column) == wanted) grid_->setText(row, column, with_->text());
}

void tmClipImport::removeRow() {
  if (grid_->currentRow() > 1) grid_->removeRow(grid_->currentRow());
}

void tmClipImport::clearCells() { load({}); }

// --- What they feed --------------------------------------------------------------------------------------

/// One click into the row of choices is enough to open a list.
bool tmClipImport::eventFilter(QObject* object, QEvent* event) {
  const int column = grid_->currentColumn();
  if (event->type() == QEvent::MouseButtonRelease && grid_->currentRow() == 1 &&
      grid_->cellRect(1, column).contains(static_cast<QMouseEvent*>(event)->position().toPoint()))
    QMetaObject::invokeMethod(
        this, [this, column] { openChooser(column); }, Qt::QueuedConnection);
  return QDialog::eventFilter(object, event);
}

void tmClipImport::openChooser(int column) {
  if (!destination_) return;
  ui::ComboItems items{{.text = kNoColumn}};
  for (const int shown : shownColumns(*destination_)) {
    const grid::Column& about = destination_->columnAt(shown);
    items.append({.text = QString(about.caption).replace('\n', ' '), .key = about.key});
  }
  auto* chooser = new ui::ComboList;
  chooser->setItems(items);
  chooser->selectKey(grid_->code(1, column));
  connect(chooser, &ui::ComboList::chosen, this, [this, column](const ui::ComboItem& item) {
    choose(column, item.key);
    grid_->closeEditor();
  });
  grid_->placeEditor(1, column, chooser);
  chooser->showPopup();
}

void tmClipImport::choose(int column, const QString& destinationKey) {
  const int destination = destination_ ? destination_->column(destinationKey) : 0;
  if (destination == 0) return grid_->setCell(1, column, kNoColumn, {});
  const grid::Column& about = destination_->columnAt(destination);
  grid_->setCell(1, column, QString(about.caption).replace('\n', ' '), about.key);
}

ColumnChoice tmClipImport::choices() const {
  ColumnChoice columns;
  for (int column = 1; column <= grid_->columnCount(); ++column) columns << grid_->code(1, column);
  return columns;
}

QString tmClipImport::choiceKey(int column) const {
  return QString("clip%1%2%3").arg(gMaHs, destination_->layoutName()).arg(column);
}

void tmClipImport::recallChoices() {
  if (!destination_) return;
  for (int column = 1; column <= grid_->columnCount(); ++column)
    if (const QString key = GetConfig(choiceKey(column)); !key.isEmpty()) choose(column, key);
}

void tmClipImport::keepChoices() const {
  sql::Transaction transaction(db());
  for (int column = 1; column <= grid_->columnCount(); ++column)
    SetConfig(choiceKey(column), grid_->code(1, column));
  transaction.commit();
}

/// The codes of imported rows, or the names of those without, or else their first words.
QString tmClipImport::namesOf(const QList<int>& rows) const {
  QStringList names;
  for (const int row : rows.mid(0, kUnknownNamed)) {
    QStringList parts;  // a name may stand in two columns
    QString into;
    for (int column = 1; column <= grid_->columnCount(); ++column) {
      const QString code = grid_->code(1, column), text = grid_->text(row + 2, column).trimmed();
      if (text.isEmpty() || destination_->columnAt(code).names == grid::RowName::None) continue;
      if (into.isEmpty()) into = code;
      if (code == into) parts += text;
    }
    QString name = parts.join(' ');
    static const QRegularExpression word("\\p{L}");
    for (int column = 1; name.isEmpty() && column <= grid_->columnCount(); ++column)
      if (const QString text = grid_->text(row + 2, column); text.contains(word)) name = text.trimmed();
    names += name.isEmpty() ? grid_->text(row + 2, 1).trimmed() : name;
  }
  return names.join(", ") + (rows.size() > kUnknownNamed ? ", ..." : "");
}

/// Where only the places tell whose the rows are, it says who gets what.
QString tmClipImport::question(const QList<QStringList>& imported, const ColumnChoice& columns,
                               const Targets& targets, int from) const {
  QString question = "Chắc chắn cập nhật dữ liệu ở đây vào bảng dữ liệu đã chọn";
  question += targets.byPlace && from > 0 ? " từ vị trí dòng hiện thời trong bảng đó?" : "?";
  if (const int emptied = countEmptied(imported, columns, *destination_, targets))
    question += QString("\n\n%1 ô đang có dữ liệu sẽ thành ô trống.").arg(emptied);
  QList<int> added;
  for (int row = 0; row < targets.rows.size(); ++row)
    if (targets.rows[row] == kNewRow) added += row;
  if (!added.isEmpty()) question += QString("\n\nThêm %1 dòng mới: ").arg(added.size()) + namesOf(added);
  if (!targets.byPlace) return question;
  QStringList shares;
  for (qsizetype i = 0; i < imported.size(); ++i) {
    if (targets.rows[i] <= 0) continue;
    QStringList values;
    for (const Feed& feed : feedsOf(columns, *destination_)) values += imported[i].value(feed.from).trimmed();
    shares += rowName(*destination_, targets.rows[i]) + ": " + values.join(", ");
  }
  return question + "\n\nKhông có mã hay họ tên, nên ghi theo thứ tự dòng:\n" +
         shares.mid(0, kNamesShown).join('\n') + (shares.size() > kNamesShown ? "\n..." : "");
}

void tmClipImport::update() {
  QList<QStringList> imported = rows();
  if (imported.isEmpty() || !destination_) return ShowInfoMsg("Không có dữ liệu để cập nhật");
  ColumnChoice columns = choices();
  if (columns.join("").isEmpty()) return ShowInfoMsg("Chưa xác định các cột để cập nhật dữ liệu - (Dòng 1)");
  keepChoices();
  joinNames(imported, columns, *destination_);
  const int from = fromTop_->isChecked() ? 0 : std::max(1, destination_->currentRow());
  const Targets targets = findTargets(imported, columns, *destination_, byCode_->isChecked(), from);
  if (!AskYesNo(question(imported, columns, targets, from))) return;
  const ImportResult result = importRows(imported, columns, *destination_, targets);
  for (int row = 2; row <= grid_->rowCount(); ++row) {
    grid_->setRowColours(row, {});
    for (int column = 1; column <= grid_->columnCount(); ++column) grid_->setCellColours(row, column, {});
  }
  const QColor warning = QColor::fromRgb(kWarning);
  for (const int row : result.unknownRows) grid_->setRowColours(row + 2, warning);
  for (const auto& [row, column] : result.refused) grid_->setCellColours(row + 2, column + 1, warning);
  QString answer = QString("Đã cập nhật %1 ô").arg(result.cells);
  if (result.emptied > 0) answer += QString(", trong đó %1 ô thành ô trống").arg(result.emptied);
  if (!result.refused.isEmpty()) answer += QString(", %1 ô không nhận được").arg(result.refused.size());
  if (!result.unknownRows.isEmpty())
    answer +=
        QString(", %1 dòng không rõ của ai: ").arg(result.unknownRows.size()) + namesOf(result.unknownRows);
  if (!result.refused.isEmpty() || !result.unknownRows.isEmpty()) answer += " (tô màu)";
  answer_->setText(answer + '.');
}
