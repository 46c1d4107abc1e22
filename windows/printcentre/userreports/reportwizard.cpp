#include "windows/printcentre/userreports/reportwizard.h"

#include <QCheckBox>
#include <QCloseEvent>
#include <QDir>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QStackedWidget>
#include <QToolButton>

#include "rules/common/lookups/plainitems.h"
#include "rules/common/messages.h"
#include "widgets/dialogs.h"
#include "widgets/icons.h"
#include "windows/base/guarded.h"
#include "windows/lists/headingrows.h"
#include "windows/printcentre/userreports/conditiondialog.h"
#include "windows/printing/reportoptions.h"

using namespace printcentre;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kFields[] = {{"tengoi", "Tên thông tin", 250, Cell::Text, grid::Locked}};

const grid::Column kColumns[] = {
    {"cot",     "Cột báo cáo", 170},
    {"dk",      "Điều kiện",   150, Cell::Button},
    {"sapxep",  "Sắp xếp",      85, Cell::List},
    {"font",    "Font chữ",    110, Cell::Button},
    {"hienthi", "Hiển thị",     60, Cell::Check},
    {"canle",   "Căn lề",       75, Cell::List},
};
// clang-format on

// In the order of their enums.
const QStringList kSorts{"Không", "Tăng dần", "Giảm dần"}, kAlignments{"Lề trái", "Lề phải", "Giữa"};

}  // namespace

ReportWizard::ReportWizard(const UserReport& report, const QString& ReportFile, QWidget* owner)
    : QWidget(owner, Qt::Dialog),
      report_(report),
      stored_(report),
      path_(ReportFile),
      offered_(reportFields(report.ofStudents)),
      steps_(new QStackedWidget),
      fields_(new grid::Grid),
      columns_(new grid::Grid) {
  setWindowTitle("Hỗ trợ lập báo cáo");
  setAttribute(Qt::WA_DeleteOnClose);
  steps_->addWidget(makeColumnStep());
  steps_->addWidget(makeTextStep());
  auto* column = new QVBoxLayout(this);
  column->addWidget(steps_);
  column->addLayout(makeButtons());
  resize(1020, 520);
  listFields();
  showColumns(1);
  goTo(0);
}

QWidget* ReportWizard::makeColumnStep() {
  fields_->setColumns(kFields);
  columns_->setColumns(kColumns);
  columns_->setEditable(true);
  columns_->setListItems("sapxep", textItems(kSorts));
  columns_->setListItems("canle", textItems(kAlignments));
  connect(fields_, &grid::Grid::activated, this, &ReportWizard::add);
  connect(columns_, &grid::Grid::changed, this, &ReportWizard::takeEdit);
  connect(columns_, &grid::Grid::buttonClicked, this,
          [this](int row, int column) { run([&] { pick(row, column); }); });

  auto* arrows = new QVBoxLayout;
  const auto addArrow = [&](const char* icon, const char* tip, auto action) {
    auto* button = new QToolButton;
    button->setObjectName(icon);
    button->setIcon(ui::icon(icon));
    button->setToolTip(tip);
    connect(button, &QToolButton::clicked, this, action);
    arrows->addWidget(button);
  };
  arrows->addStretch();
  addArrow("right", "Thêm cột", [this] { add(); });
  addArrow("left", "Loại bỏ cột", [this] { remove(); });
  addArrow("clear", "Loại bỏ tất cả", [this] {
    report_.columns.clear();
    showColumns(0);
  });
  addArrow("up", "Chuyển lên", [this] { move(-1); });
  addArrow("down", "Chuyển xuống", [this] { move(1); });
  arrows->addStretch();

  auto* step = new QWidget;
  auto* line = new QHBoxLayout(step);
  line->setContentsMargins({});
  line->addWidget(fields_, 3);
  line->addLayout(arrows);
  line->addWidget(columns_, 7);
  return step;
}

QWidget* ReportWizard::makeTextStep() {
  auto* step = new QWidget;
  auto* form = new QFormLayout(step);
  const auto addLine = [&](const char* name, const char* caption, QString& value) {
    auto* box = new QLineEdit(value);
    box->setObjectName(name);
    connect(box, &QLineEdit::textChanged, this, [&value](const QString& text) { value = text; });
    form->addRow(caption, box);
  };
  const auto addText = [&](const char* name, const char* caption, QString& value) {
    auto* box = new QPlainTextEdit(value);
    box->setObjectName(name);
    box->setTabChangesFocus(true);
    connect(box, &QPlainTextEdit::textChanged, this, [box, &value] { value = box->toPlainText(); });
    form->addRow(caption, box);
  };
  const auto addTick = [&](const char* caption, bool& value) {
    auto* box = new QCheckBox(caption);
    box->setChecked(value);
    connect(box, &QCheckBox::toggled, this, [&value](bool on) { value = on; });
    form->addRow(QString(), box);
  };
  addLine("tenbc", "Tên báo cáo:", report_.title);
  addLine("description", "Mô tả:", report_.description);
  addText("header", "Nội dung đầu trang", report_.header);
  addText("footer", "Nội dung cuối báo cáo", report_.footer);
  addTick("Đánh số thứ tự", report_.numbered);
  addTick(report_.ofStudents ? "Nhóm dữ liệu theo lớp" : "Nhóm dữ liệu theo khoa", report_.grouped);
  addTick("Bổ sung cột ghi chú", report_.withNotes);
  return step;
}

QLayout* ReportWizard::makeButtons() {
  auto* line = new QHBoxLayout;
  line->addStretch();
  const auto addButton = [&](const char* caption, std::function<void()> action) {
    auto* button = new QPushButton(caption);
    connect(button, &QPushButton::clicked, this, [=, this] { run(action); });
    line->addWidget(button);
    return button;
  };
  back_ = addButton("Trở lại", [this] { goTo(0); });
  next_ = addButton("Tiếp theo", [this] { goTo(1); });
  addButton("Tùy chọn", [this] { setUpPrinting(); });
  addButton("Lưu", [this] { save(); });
  addButton("Xong", [this] { close(); });
  return line;
}

void ReportWizard::run(const std::function<void()>& action) { guarded("luubaocao", action); }

void ReportWizard::goTo(int step) {
  steps_->setCurrentIndex(step);
  back_->setEnabled(step == 1);
  next_->setEnabled(step == 0);
}

void ReportWizard::listFields() {
  for (const FieldGroup& group : offered_) {
    const int heading = addHeadingRow(*fields_, grid::Heading);
    fields_->setText(heading, 1, group.caption);
    for (const RecordField& field : group.fields) {
      const int row = fields_->addRow(group.table);
      fields_->setRowLevel(row, grid::Group1);
      fields_->setCell(row, 1, field.caption, field.name);
    }
    fields_->setFolded(heading, heading > 1);
  }
}

void ReportWizard::showColumns(int current) {
  {
    const grid::Grid::Loading loading(*columns_);
    columns_->clear();
    for (const ReportColumn& column : std::as_const(report_.columns)) {
      const int row = columns_->addRow(column.field);
      columns_->setText(row, "cot", column.caption);
      columns_->setText(row, "dk", column.conditionName);
      columns_->setCell(row, "sapxep", kSorts[int(column.sort)], kSorts[int(column.sort)]);
      columns_->setText(row, "font", column.font ? column.font->family() : QString());
      if (column.font) columns_->setCellFont(row, "font", *column.font);
      columns_->setChecked(row, "hienthi", column.shown);
      columns_->setCell(row, "canle", kAlignments[int(column.alignment)], kAlignments[int(column.alignment)]);
    }
  }
  if (columns_->rowCount() > 0) columns_->setCurrentCell(std::clamp(current, 1, columns_->rowCount()), "cot");
}

void ReportWizard::add() {
  const int row = fields_->currentRow();
  ReportColumn column{fields_->rowKey(row), fields_->code(row, 1), fields_->text(row, 1)};
  const auto isThere = [&](const ReportColumn& other) {
    return (other.table + '.' + other.field)
               .compare(column.table + '.' + column.field, Qt::CaseInsensitive) == 0;
  };
  if (column.table.isEmpty() || std::ranges::any_of(report_.columns, isThere)) return;
  if (fieldKind(fieldOf(column, offered_).kind) == FieldKind::Number) column.alignment = Alignment::Right;
  report_.columns += column;
  showColumns(int(report_.columns.size()));
}

void ReportWizard::remove() {
  const int row = columns_->currentRow();
  if (row == 0) return;
  report_.columns.removeAt(row - 1);
  showColumns(row);
}

void ReportWizard::move(int by) {
  const int row = columns_->currentRow(), to = row + by;
  if (row == 0 || to < 1 || to > columns_->rowCount()) return;
  report_.columns.swapItemsAt(row - 1, to - 1);
  showColumns(to);
}

void ReportWizard::takeEdit(int row) {
  ReportColumn& column = report_.columns[row - 1];
  const auto placeIn = [&](const QStringList& texts, const char* key) {
    return std::max<qsizetype>(texts.indexOf(columns_->text(row, key)), 0);
  };
  column.caption = columns_->text(row, "cot");
  column.sort = Sort(placeIn(kSorts, "sapxep"));
  column.shown = columns_->isChecked(row, "hienthi");
  column.alignment = Alignment(placeIn(kAlignments, "canle"));
  // Emptying these cells takes condition and font away; they are only given by their buttons.
  if (columns_->text(row, "dk").isEmpty()) column.condition.clear();
  if (columns_->text(row, "font").isEmpty()) column.font.reset();
  column.conditionName = column.condition.isEmpty() ? QString() : columns_->text(row, "dk");
  columns_->setText(row, "dk", column.conditionName);
  columns_->setText(row, "font", column.font ? column.font->family() : QString());
}

void ReportWizard::pick(int row, int cell) {
  ReportColumn& column = report_.columns[row - 1];
  if (cell == columns_->column("dk")) {
    ConditionDialog dialog(column, fieldOf(column, offered_), this);
    ui::dialogs().run(dialog);
  } else if (const std::optional<QFont> font =
                 ui::dialogs().chooseFont(column.font.value_or(columns_->font()))) {
    column.font = font;
  }
  showColumns(row);
}

/// False when the user named no file.
bool ReportWizard::save() {
  columns_->closeEditor();
  if (!report_.columns.isEmpty() && report_.title.trimmed().isEmpty()) goTo(1);
  checkReport(report_);
  QString path = path_;
  if (path.isEmpty()) {
    QDir().mkpath(reportFolder());
    const QString name = QString(report_.title).remove(QRegularExpression(R"([\\/:*?"<>|])"));
    path =
        ui::dialogs().saveFile("Chon file de luu", "Velmoran Report (*.bcr)", reportFolder() + name + ".bcr");
    if (path.isEmpty()) return false;
  }
  // Widths belong to the columns that they were saved for.
  if (report_.columns != stored_.columns || report_.numbered != stored_.numbered) report_.widths.clear();
  SaveCustRep(path, report_);
  stored_ = report_;
  emit saved(path_ = path);
  return true;
}

/// Paper, fonts and signers lie beside the report's file.
void ReportWizard::setUpPrinting() {
  if (path_.isEmpty() && !save()) return;
  udeRptOption options(templateOf(path_) + ".brt", report_.title);
  ui::dialogs().run(options);
}

void ReportWizard::closeEvent(QCloseEvent* event) {
  event->ignore();
  run([&] { event->setAccepted(AskSaveChanges(report_ != stored_, [this] { return save(); })); });
}
