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
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "system/oldfonts.h"
#include "system/search.h"
#include "widgets/combolist.h"
#include "widgets/commandbar.h"
#include "widgets/dialogs.h"
#include "windows/lists/files/gridfiles.h"
#include "windows/lists/files/importclues.h"
#include "windows/lists/menu/gridactions.h"

using namespace lists;

namespace {

const QString kNoColumn = "<<Chọn cột>>";
constexpr QRgb kWarning = 0xfff09e9f, kChoiceBack = 0xfffff3c4, kRemark = 0xff808080;
constexpr int kOwners = 1;  ///< the column that shows where each line goes; the file's follow it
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

QString shortened(const QStringList& lines) {
  return lines.mid(0, kNamesShown).join('\n') + (lines.size() > kNamesShown ? "\n..." : "");
}

/// Sheets for a whole term have short names over their narrow columns, or numbers before the long ones.
bool bearsName(const QString& caption, const CourseUnit& unit) {
  static const QRegularExpression signs("\\W+");
  const auto words = [](const QString& text) {
    return ' ' + sys::plainLetters(text).replace(signs, " ").trimmed() + ' ';
  };
  return (!unit.name.isEmpty() && words(caption).contains(words(unit.name))) ||
         (!unit.shortName.isEmpty() && words(caption) == words(unit.shortName));
}

/// Columns with the same caption are told apart by their groups.
QString choiceText(const grid::Column& about) { return (about.group + ' ' + about.caption).simplified(); }

}  // namespace

void openClipImport(grid::Grid& destination, const QString& listedClass,
                    const std::function<QString()>& openUnit) {
  auto* window = new tmClipImport(destination, listedClass, openUnit);
  window->show();
  window->readClipboard();
}

tmClipImport::tmClipImport(grid::Grid& destination, const QString& listedClass,
                           const std::function<QString()>& openUnit)
    : QDialog(destination.window()),
      destination_(&destination),
      listedClass_(listedClass),
      openUnit_(openUnit),
      bar_(new ui::CommandBar(this)),
      grid_(new grid::Grid),
      fromTop_(new QCheckBox("Copy bỏ qua dòng ẩn, bắt đầu từ dòng 1.")),
      byCode_(new QCheckBox("Copy có kiểm tra mã tại cột đầu tiên.")),
      find_(new QLineEdit),
      with_(new QLineEdit),
      shares_(new QLabel),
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

  // Rows that exist are written over from another one on only where the user says so for this very import.
  fromTop_->setChecked(true);
  for (const QCheckBox* box : {fromTop_, byCode_})
    connect(box, &QCheckBox::toggled, this, [this] { showOwners(); });

  connect(grid_, &grid::Grid::editing, this, [this](int row, int column, bool& allow) {
    if (row != 1) return;
    allow = false;
    openChooser(column - kOwners);
  });
  connect(grid_, &grid::Grid::changesFinished, this, [this] { showOwners(); });
  grid_->viewport()->installEventFilter(this);
  connect(grid_, &grid::Grid::currentChanged, this, [this](int row, int column) {
    find_->setText(row > 1 && column > kOwners ? grid_->text(row, column) : QString());
  });

  shares_->setWordWrap(true);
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
  layout->addWidget(shares_);
  layout->addLayout(replacing);
  layout->addWidget(fromTop_);
  layout->addWidget(byCode_);
  layout->addWidget(answer_);
  resize(fontMetrics().averageCharWidth() * 165, fontMetrics().height() * 42);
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
  // In the old ABC fonts the soft hyphen is "ư". A note in Unicode has these letters of theirs, if any,
  // beside Vietnamese ones.
  static const QRegularExpression ofOldFonts(R"(^[\x00-\xff]*[§¨ª¬µ¸¹][\x00-\xff]*$)");
  const bool isOld =
      std::ranges::any_of(rows, [](const QStringList& row) { return !row.filter(ofOldFonts).isEmpty(); });
  for (QStringList& row : rows)
    for (QString& cell : row)
      cell = cell.normalized(QString::NormalizationForm_C).removeIf([isOld](QChar sign) {
        return sign.category() == QChar::Other_Format && !(isOld && sign == QChar::SoftHyphen);  // unseen
      });
  // Rows may be ruled to the edge of the sheet, or had a text once.
  const auto isEmpty = [](const QString& cell) { return cell.trimmed().isEmpty(); };
  for (QStringList& row : rows)
    while (!row.isEmpty() && isEmpty(row.last())) row.removeLast();
  joinDates(rows);
  turnDates(rows);
  const QString otherNumbers = destination_ ? leaveOtherNumbers(rows, *destination_) : QString();
  while (!rows.isEmpty() && std::ranges::all_of(rows.last(), isEmpty)) rows.removeLast();
  const Headings headings = destination_ ? findHeadings(rows, *destination_) : Headings();
  const ColumnChoice choices =
      destination_ ? withOwners(rows, headings.columns, *destination_) : headings.columns;
  if (!otherNumbers.isEmpty() && Clues(rows, choices, *destination_).nameNobody())
    throw Refusal(otherNumbers);
  const int columns = int(choices.size());
  women_ = headings.women;
  unit_.clear();
  hasUnits_ = false;
  captions_.clear();
  for (const qsizetype line : headings.lines)
    for (qsizetype column = 0; column < rows[line].size(); ++column)
      if (choices[column].isEmpty()) captions_ += rows[line][column];
  {
    const grid::Grid::Loading loading(*grid_);
    QList<grid::Column> shown{{"~owner", "Ghi cho", 235, grid::Cell::Text, grid::Locked}};
    for (int i = 1; i <= columns; ++i)
      shown.append({QString("c%1").arg(i),
                    QString("Cột %1\n%2").arg(i).arg(headings.words.value(i - 1)).trimmed(), 120});
    grid_->setColumns(shown);
    grid_->addRow();
    grid_->setRowColours(1, QColor::fromRgb(kChoiceBack));
    grid_->setFrozen(1, kOwners);
    for (int column = 1; column <= columns; ++column) setChoice(column, choices[column - 1]);
    for (const QStringList& cells : rows) {
      const int row = grid_->addRow();
      for (int i = 0; i < cells.size(); ++i) grid_->setText(row, i + 1 + kOwners, cells[i]);
    }
  }
  answer_->setText(QString("%1 dòng, %2 cột. Bấm vào dòng 1 để chọn cột nhận dữ liệu.")
                       .arg(grid_->rowCount() - 1)
                       .arg(columns));
  showOwners();
}

int tmClipImport::columnCount() const { return std::max(0, grid_->columnCount() - kOwners); }

QList<QStringList> tmClipImport::rows() const {
  QList<QStringList> rows;
  for (int row = 2; row <= grid_->rowCount(); ++row) {
    rows.emplaceBack();
    for (int column = 1; column <= columnCount(); ++column) rows.back() << grid_->text(row, column + kOwners);
  }
  return rows;
}

void tmClipImport::toUnicode() {
  const int column = grid_->currentColumn();
  if (column <= kOwners ||
      !AskYesNo(QString("Chắc chắn chuyển mã dữ liệu cột %1 sang unicode?").arg(column - kOwners)))
    return;
  for (int row = 2; row <= grid_->rowCount(); ++row)
    grid_->setText(row, column, sys::Tcvn3ToUnicode(grid_->text(row, column)));
  showOwners();
}

void tmClipImport::replace() {
  const int column = grid_->currentColumn();
  if (column <= kOwners) return ShowInfoMsg("Phải xác định cột dữ liệu cần Tìm và Thay thế dữ liệu");
  const QString wanted = find_->text();
  for (int row = 2; row <= grid_->rowCount(); ++row)
    if (grid_->text(row, column) == wanted) grid_->setText(row, column, with_->text());
  showOwners();
}

void tmClipImport::removeRow() {
  if (grid_->currentRow() <= 1) return;
  grid_->removeRow(grid_->currentRow());
  showOwners();
}

void tmClipImport::clearCells() { load({}); }

// --- What they feed --------------------------------------------------------------------------------------

/// One click into the row of choices is enough to open a list.
bool tmClipImport::eventFilter(QObject* object, QEvent* event) {
  const int column = grid_->currentColumn();
  if (event->type() == QEvent::MouseButtonRelease && grid_->currentRow() == 1 &&
      grid_->cellRect(1, column).contains(static_cast<QMouseEvent*>(event)->position().toPoint()))
    QMetaObject::invokeMethod(
        this, [this, column] { openChooser(column - kOwners); }, Qt::QueuedConnection);
  return QDialog::eventFilter(object, event);
}

/// The list that it writes to may have changed meanwhile.
void tmClipImport::changeEvent(QEvent* event) {
  if (event->type() == QEvent::ActivationChange && isActiveWindow()) showOwners();
  QDialog::changeEvent(event);
}

void tmClipImport::openChooser(int column) {
  if (!destination_ || column < 1) return;
  ui::ComboItems items{{.text = kNoColumn}};
  for (const int shown : shownColumns(*destination_)) {
    const grid::Column& about = destination_->columnAt(shown);
    items.append({.text = choiceText(about), .key = about.key});
  }
  auto* chooser = new ui::ComboList;
  chooser->setItems(items);
  chooser->selectKey(grid_->code(1, column + kOwners));
  connect(chooser, &ui::ComboList::chosen, this, [this, column](const ui::ComboItem& item) {
    choose(column, item.key);
    grid_->closeEditor();
  });
  grid_->placeEditor(1, column + kOwners, chooser);
  chooser->showPopup();
}

void tmClipImport::setChoice(int column, const QString& destinationKey) {
  const int destination = destination_ ? destination_->column(destinationKey) : 0;
  if (destination == 0) return grid_->setCell(1, column + kOwners, kNoColumn, {});
  const grid::Column& about = destination_->columnAt(destination);
  const bool tellsSexes = column == women_ + 1 && !about.words.isEmpty();
  grid_->setCell(1, column + kOwners, tellsSexes ? about.words : choiceText(about), about.key);
}

void tmClipImport::choose(int column, const QString& destinationKey) {
  setChoice(column, destinationKey);
  showOwners();
}

/// A sheet for a whole term has a column for each unit, and the term's average stands under the caption of a
/// unit's final mark. What the open unit gets, the user says anew for each.
void tmClipImport::followUnit() {
  const QString unit = destination_ && openUnit_ ? openUnit_() : QString();
  if (unit == unit_) return;
  unit_ = unit;
  const auto isItsColumn = [about = GetHocPhanInfo(unit)](const QString& caption) {
    return bearsName(caption, about);
  };
  hasUnits_ = hasUnits_ || std::ranges::any_of(captions_, isItsColumn);
  for (int column = 1; hasUnits_ && column <= columnCount(); ++column)
    if (const int to = destination_->column(grid_->code(1, column + kOwners)); to > 0)
      if (!destination_->columnAt(to).locked) setChoice(column, {});
}

ColumnChoice tmClipImport::choices() const {
  ColumnChoice columns;
  for (int column = 1; column <= columnCount(); ++column) columns << grid_->code(1, column + kOwners);
  return columns;
}

QString tmClipImport::choiceKey(int column) const {
  return QString("clip%1%2%3").arg(gMaHs, destination_->layoutName()).arg(column);
}

void tmClipImport::recallChoices() {
  if (!destination_) return;
  for (int column = 1; column <= columnCount(); ++column)
    if (const QString key = GetConfig(choiceKey(column)); !key.isEmpty()) setChoice(column, key);
  unit_.clear();  // it may be the last unit's column
  showOwners();
}

void tmClipImport::keepChoices() const {
  sql::Transaction transaction(db());
  const ColumnChoice columns = choices();
  for (int column = 1; column <= columns.size(); ++column) SetConfig(choiceKey(column), columns[column - 1]);
  transaction.commit();
}

// --- Where the lines go ----------------------------------------------------------------------------------

void tmClipImport::decide() {
  targets_ = {};
  const ColumnChoice columns = choices();
  if (!destination_ || columns.join("").isEmpty()) return;
  targets_ = findTargets(rows(), columns, *destination_, byCode_->isChecked(), firstRow(), listedClass_);
}

/// 0 where the whole list is meant.
int tmClipImport::firstRow() const {
  return fromTop_->isChecked() ? 0 : std::max(1, destination_->currentRow());
}

void tmClipImport::showOwners() {
  followUnit();
  QString shares;
  try {
    decide();
    const std::pair<Target::Kind, const char*> kinds[] = {{Target::Row, "%1 dòng ghi vào dòng có sẵn"},
                                                          {Target::New, "%1 dòng mới"},
                                                          {Target::Remark, "%1 dòng không phải dữ liệu"},
                                                          {Target::LeftOut, "%1 dòng bỏ lại (màu đỏ): "}};
    QStringList parts;
    for (const auto& [kind, words] : kinds)
      if (const int count = targets_.count(kind)) parts += QString(words).arg(count);
    shares = parts.join(", ") + namesOf(linesThat(Target::LeftOut));
  } catch (const Refusal& why) {
    shares = why.what();
  }
  shares_->setText(shares);
  const grid::Grid::Loading loading(*grid_);
  for (int row = 2; row <= grid_->rowCount(); ++row) {
    const Target target = targets_.lines.value(row - 2);
    const bool isRow = target.kind == Target::Row, isLeft = target.kind == Target::LeftOut;
    grid_->setText(row, kOwners,
                   isRow ? "→ " + rowName(*destination_, target.row)
                   : target.kind == Target::New && target.why.isEmpty() ? QString("mới")
                                                                        : target.why);
    const bool isRemark = target.kind == Target::Remark;
    grid_->setRowColours(row, isLeft ? QColor::fromRgb(kWarning) : QColor(),
                         isRemark ? QColor::fromRgb(kRemark) : QColor());
  }
}

QList<int> tmClipImport::linesThat(Target::Kind kind) const {
  QList<int> lines;
  for (int line = 0; line < targets_.lines.size(); ++line)
    if (targets_.lines[line].kind == kind) lines += line;
  return lines;
}

/// The codes of imported lines, or the names of those without, or else their first words.
QString tmClipImport::namesOf(const QList<int>& lines) const {
  static const QRegularExpression word("\\p{L}");
  const QList<QStringList> imported = rows();
  const QList<Feed> feeds = destination_ ? feedsOf(imported, choices(), *destination_) : QList<Feed>();
  QStringList names;
  for (const int line : lines.mid(0, kUnknownNamed)) {
    QString name;
    for (const Feed& feed : feeds)
      if (name.isEmpty() && destination_->columnAt(feed.to).names != grid::RowName::None)
        name = fedText(imported[line], feed);
    const auto words = std::ranges::find_if(imported[line], [](auto& text) { return text.contains(word); });
    names += !name.isEmpty()                 ? name
             : words != imported[line].end() ? words->trimmed()
                                             : imported[line].value(0).trimmed();
  }
  return names.join(", ") + (lines.size() > kUnknownNamed ? ", ..." : "");
}

/// Where only the places tell whose the lines are, it says who gets what.
QString tmClipImport::question(const QList<QStringList>& imported, const ColumnChoice& columns,
                               const Losses& losses, const QString& sexes) const {
  QString question = "Chắc chắn cập nhật dữ liệu ở đây vào bảng dữ liệu đã chọn";
  question += targets_.byPlace && firstRow() > 0 ? " từ vị trí dòng hiện thời trong bảng đó?" : "?";
  if (!losses.emptied.isEmpty())
    question += QString("\n\n%1 ô đang có dữ liệu sẽ thành ô trống:\n").arg(losses.emptied.size()) +
                shortened(losses.emptied);
  if (!losses.turnedDates.isEmpty())
    question += "\n\nNgày và tháng sinh đổi chỗ cho nhau:\n" + shortened(losses.turnedDates);
  if (!losses.numbers.isEmpty())
    question += QString("\n\n%1 và tài khoản web đổi thành số khác:\n").arg(options().tenGoiMaSV) +
                shortened(losses.numbers);
  question += sexes;
  if (const QList<int> added = linesThat(Target::New); !added.isEmpty())
    question += QString("\n\nThêm %1 dòng mới: ").arg(added.size()) + namesOf(added);
  QStringList unused;
  for (qsizetype column = 0; column < columns.size(); ++column)
    if (targets_.unused.contains(column) || losses.locked.contains(column))
      unused += '"' + grid_->columnAt(int(column) + 1 + kOwners).caption.section('\n', -1) + '"';
  if (!unused.isEmpty()) question += "\n\nKhông lấy dữ liệu của cột: " + unused.join(", ");
  if (!targets_.doubts.isEmpty()) question += "\n\n" + shortened(targets_.doubts);
  if (!targets_.byPlace) return question;
  QStringList shares;
  const QList<Feed> feeds = feedsOf(imported, columns, *destination_);
  for (qsizetype i = 0; i < imported.size(); ++i) {
    if (targets_.lines[i].kind != Target::Row) continue;
    QStringList values;
    for (const Feed& feed : feeds) values += fedText(imported[i], feed).simplified();
    shares += rowName(*destination_, targets_.lines[i].row) + ": " + values.join(", ");
  }
  return question + "\n\nKhông có mã hay họ tên, nên ghi theo thứ tự dòng:\n" + shortened(shares);
}

void tmClipImport::update() {
  QList<QStringList> imported = rows();
  if (imported.isEmpty() || !destination_) return ShowInfoMsg("Không có dữ liệu để cập nhật");
  followUnit();
  const ColumnChoice columns = choices();
  const auto isLocked = [&](const Feed& feed) { return destination_->columnAt(feed.to).locked; };
  if (std::ranges::all_of(feedsOf(imported, columns, *destination_), isLocked))
    return ShowInfoMsg("Chưa xác định các cột để cập nhật dữ liệu - (Dòng 1)");
  keepChoices();
  decide();
  const Targets targets = targets_;
  const QString sexes = tellSexes(imported, columns, *destination_, women_, targets);
  const Losses losses = lossesOf(imported, columns, *destination_, targets);
  const QString asked = question(imported, columns, losses, sexes);
  const bool isDoubtful = !targets.doubts.isEmpty() || !losses.turnedDates.isEmpty() ||
                          !losses.numbers.isEmpty() || !losses.emptied.isEmpty();
  if (!(isDoubtful ? AskLoss(asked) : AskYesNo(asked))) return;
  const ImportResult result = importRows(imported, columns, *destination_, targets);
  QString answer = QString("Đã cập nhật %1 ô").arg(result.cells);
  if (result.emptied > 0) answer += QString(", trong đó %1 ô thành ô trống").arg(result.emptied);
  if (!result.refused.isEmpty()) answer += QString(", %1 ô không nhận được").arg(result.refused.size());
  if (!result.unknownRows.isEmpty())
    answer += QString(", %1 dòng không ghi: ").arg(result.unknownRows.size()) + namesOf(result.unknownRows);
  if (!result.refused.isEmpty() || !result.unknownRows.isEmpty()) answer += " (tô màu)";
  answer_->setText(answer + '.');
  showOwners();
  for (int row = 2; row <= grid_->rowCount(); ++row)
    for (int column = 1; column <= grid_->columnCount(); ++column) grid_->setCellColours(row, column, {});
  for (const auto& [row, column] : result.refused)
    grid_->setCellColours(row + 2, column + 1 + kOwners, QColor::fromRgb(kWarning));
}
