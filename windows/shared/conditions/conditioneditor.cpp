#include "windows/shared/conditions/conditioneditor.h"

#include <QButtonGroup>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

#include "rules/common/messages.h"

using namespace statistics;
using grid::Cell;

namespace {

const grid::Column kColumns[] = {
    {"b0", "ĐK", 55, Cell::List, grid::Centred},
    {"b1", "(", 24, Cell::Text, grid::Right},
    {"a1", "Danh sách điều kiện", 215, Cell::Text, grid::Locked},
    {"b2", ")", 24, Cell::Text, grid::Left},
};

// In the order of `Joint`.
const QStringList kJointOptions{"AND", "OR", "NOT"};
const QStringList kJointTexts{"And", "or", "And Not"};

/// How many a cell holds: up to four, and nothing else.
int brackets(const QString& typed, QChar bracket) {
  const QString text = typed.trimmed();
  return text.size() <= 4 && text.count(bracket) == text.size() ? int(text.size()) : 0;
}

template <class Box>
Box* named(const char* name) {
  auto* box = new Box;
  box->setObjectName(name);
  box->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
  return box;
}

}  // namespace

ConditionEditor::ConditionEditor(QWidget* parent)
    : QWidget(parent),
      field_(named<ui::ComboList>("cboFind")),
      comparison_(named<ui::ComboList>("CboDK")),
      chosenValue_(named<ui::ComboList>("cboGiaTri")),
      typedValue_(named<QLineEdit>("txtGiaTri")),
      joint_(new QButtonGroup(this)),
      list_(new grid::Grid) {
  auto* value = new QHBoxLayout;
  value->addWidget(chosenValue_);
  value->addWidget(typedValue_);
  auto* joints = new QHBoxLayout;
  ui::ComboItems jointItems;
  for (int joint = 0; joint < kJointOptions.size(); ++joint) {
    auto* option = new QRadioButton(kJointOptions[joint]);
    joint_->addButton(option, joint);
    joints->addWidget(option);
    jointItems.append({.text = kJointTexts[joint], .key = kJointTexts[joint]});
  }
  joint_->button(int(Joint::And))->setChecked(true);
  auto* boxes = new QFormLayout;
  boxes->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  boxes->addRow("Dữ liệu:", field_);
  boxes->addRow("Điều kiện:", comparison_);
  boxes->addRow("Giá trị:", value);
  boxes->addRow("Điều kiện:", joints);

  auto* buttons = new QHBoxLayout;
  const auto addButton = [&](const char* caption, const char* tip, auto run) {
    auto* button = new QPushButton(caption);
    button->setToolTip(tip);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    buttons->addWidget(button);
  };
  addButton("Thêm điều kiện", "Chọn từ khóa vào danh mục tìm kiếm", [this] { add(); });
  addButton("Loại bỏ", "Loại bỏ một điều kiện (Trừ điều kiện đầu tiên)", [this] { remove(); });
  addButton("Xóa hết", "Loại bỏ tất cả", [this] {
    setRows({});
    emit cleared();
  });

  list_->setObjectName("bmListKey");
  list_->setColumns(kColumns);
  list_->setEditable(true);
  list_->setListItems("b0", jointItems);

  auto* column = new QVBoxLayout(this);
  column->setContentsMargins({});
  column->addLayout(boxes);
  column->addLayout(buttons);
  column->addWidget(list_, 1);

  connect(field_, &ui::ComboList::chosen, this, &ConditionEditor::offerForField);
  connect(typedValue_, &QLineEdit::returnPressed, this, &ConditionEditor::add);
  connect(list_, &grid::Grid::changed, this, &ConditionEditor::takeEdit);
  offerForField();
}

void ConditionEditor::setFields(const QString& table, QList<RecordField> fields) {
  if (std::exchange(table_, table) != table) setRows({});
  offered_ = std::move(fields);
  ui::ComboItems items;
  for (const RecordField& field : std::as_const(offered_)) {
    const DatePart last = fieldKind(field.kind) == FieldKind::Date ? DatePart::Year : DatePart::Whole;
    for (int part = 0; part <= int(last); ++part)
      items.append({.text = fieldCaption(field, DatePart(part)), .key = field.name, .number = part});
  }
  field_->setItems(items);
  if (offered_.size() == 1) field_->selectKey(offered_.first().name);
  offerForField();
}

ConditionRows ConditionEditor::rows() const { return rows_; }

void ConditionEditor::setRows(const ConditionRows& rows) {
  rows_ = rows;
  showRows();
}

const RecordField* ConditionEditor::chosenField() const {
  const auto field = std::ranges::find(offered_, field_->currentKey(), &RecordField::name);
  return field == offered_.end() ? nullptr : &*field;
}

void ConditionEditor::offerForField() try {
  const RecordField* field = chosenField();
  comparison_->setItems(field ? comparisonItems(*field) : ui::ComboItems());
  comparison_->selectNumber(int(Comparison::Equal));
  const ui::ComboItems values = field ? valueItems(*field) : ui::ComboItems();
  chosenValue_->setItems(values);
  if (!values.isEmpty() && isCoded(fieldKind(field->kind))) chosenValue_->selectKey(values.first().key);
  chosenValue_->setVisible(!values.isEmpty());
  typedValue_->clear();
  typedValue_->setVisible(values.isEmpty());
} catch (const std::exception& failure) {
  ShowError(failure, "cboFind");
}

void ConditionEditor::add() try {
  const RecordField* field = chosenField();
  if (!field) throw Refusal("Cần phải chọn loại dữ liệu tìm kiếm");
  const bool typed = chosenValue_->items().isEmpty();
  if (!typed && chosenValue_->currentIndex() < 0) throw Refusal("Cần chọn giá trị tìm kiếm");
  if (comparison_->currentIndex() < 0) throw Refusal("Cần phải chọn điều kiện tìm kiếm");
  const ConditionRow row{.joint = Joint(joint_->checkedId()),
                         .field = field->name,
                         .part = DatePart(field_->currentNumber()),
                         .comparison = Comparison(comparison_->currentNumber()),
                         .value = typed ? typedValue_->text().trimmed() : chosenValue_->currentKey()};
  testOf(table_, *field, row);  // a wrong date is told of now, while it stands in its box
  setRows(rows_ + ConditionRows{row});
  list_->setCurrentCell(list_->rowCount(), "a1");
} catch (const std::exception& failure) {
  ShowError(failure, "AddCondition");
}

void ConditionEditor::remove() {
  if (const int row = list_->currentRow(); row > 1) {
    rows_.removeAt(row - 1);
    list_->removeRow(row);
  }
}

void ConditionEditor::takeEdit(int row, int column) {
  ConditionRow& edited = rows_[row - 1];
  const QString key = list_->columnAt(column).key, text = list_->text(row, column);
  if (key == "b0") {
    if (kJointTexts.contains(text)) edited.joint = Joint(kJointTexts.indexOf(text));
    list_->setText(row, column, kJointTexts[int(edited.joint)]);
    return;
  }
  const QChar bracket = key == "b1" ? '(' : ')';
  int& count = key == "b1" ? edited.opens : edited.closes;
  count = brackets(text, bracket);
  list_->setText(row, column, QString(count, bracket));
}

void ConditionEditor::showRows() {
  const QList<RecordField> fields = rows_.isEmpty() ? QList<RecordField>() : searchableFields(table_);
  list_->clear();
  for (const ConditionRow& condition : std::as_const(rows_)) {
    const auto field = std::ranges::find_if(fields, [&](const RecordField& one) {
      return one.name.compare(condition.field, Qt::CaseInsensitive) == 0;
    });
    const int row = list_->addRow();
    list_->setCellLocked(row, "b0", row == 1);
    if (row > 1) list_->setText(row, "b0", kJointTexts[int(condition.joint)]);
    list_->setText(row, "b1", QString(condition.opens, '('));
    list_->setText(row, "a1", field == fields.end() ? condition.field : rowCaption(*field, condition));
    list_->setText(row, "b2", QString(condition.closes, ')'));
    list_->fitRow(row);
  }
}
