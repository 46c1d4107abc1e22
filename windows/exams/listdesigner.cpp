#include "windows/exams/listdesigner.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QSpinBox>

#include "reportlib/core/clsreport.h"
#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/exams/guards.h"
#include "rules/exams/listtemplates.h"
#include "widgets/combolist.h"
#include "widgets/dialogs.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/examparts.h"

namespace {

// clang-format off
/// What a list can show, in the order in which it does.
constexpr struct {
  const char *code, *caption;
} kFields[] = {
    {"STT",   "STT"},     {"SoHS",    "Số HS"},   {"sbd",      "SBD"},       {"phach",    "Phách"},     {"MaSV",    "Mã SV"},
    {"lop",   "Tên lớp"}, {"hoten",   "Họ và tên"}, {"gioitinh", "Giới tính"}, {"ngaysinh", "Ngày sinh"}, {"noisinh", "Nơi sinh"},
    {"made",  "Mã đề"},   {"soto",    "Số tờ"},   {"dtbkt",    "ĐTB KT"},    {"dtk",      "ĐIỂM TK"},
    {"D1",    "Điểm số"}, {"D2",      "Điểm chữ"}, {"D3",      "Nghe"},      {"D4",       "Nói"},       {"D5",      "Đọc"},
    {"D6",    "Viết"},
    {"kyten", "Ký tên"},  {"ghichu1", "Ghi chú"}, {"ghichu2",  "Ghi chú"},
};

constexpr struct {
  const char* caption;
  bool ListTemplate::*on;
  bool onlyInColumns;
} kSwitches[] = {
    {"Ẩn ô ĐIỂM",                         &ListTemplate::AnCotDiem,        false},
    {"Ghi chú tên lớp ",                  &ListTemplate::inTenlop,         false},
    {"Dành cho thi tốt nghiệp",           &ListTemplate::TotNghiep,        false},
    {"Không in Cấp và hình thức đào tạo", &ListTemplate::KhongInCapdaotao, true},
    {"In TÊN KHOA thay cho TÊN TRƯỜNG",   &ListTemplate::InTenKhoa,        true},
};

constexpr struct {
  const char* caption;
  int ListTemplate::*value;
} kMeasures[] = {
    {"Độ cao dòng",   &ListTemplate::CaoDong},
    {"Độ cao trên",   &ListTemplate::CaoTren},
    {"Số dòng trống", &ListTemplate::DongTrong},
};
// clang-format on

constexpr int kCaptionRow = 1, kPrintedRow = 2, kFirstField = 2;
constexpr int kUsualWidth = 45, kLeastWidth = 40, kLongestName = 50, kLongestText = 250;

QLineEdit* textBox() {
  auto* box = new QLineEdit;
  box->setMaxLength(kLongestText);
  return box;
}

}  // namespace

// clang-format off
const ToolOf<QL_udeTaoDanhSach> QL_udeTaoDanhSach::kTools[] = {
    {"xem",  "Xem mẫu", "print",  Right::Print,  &QL_udeTaoDanhSach::preview},
    {"them", "Thêm",    "add",    Right::Edit,   &QL_udeTaoDanhSach::addTemplate, true},
    {"save", "Lưu",     "save",   Right::Edit,   &QL_udeTaoDanhSach::saveTemplate},
    {"del",  "Xóa",     "delete", Right::Delete, &QL_udeTaoDanhSach::deleteTemplate},
    {"xong", "Xong",    "close",  Right::None,   &QL_udeTaoDanhSach::leave,       true},
};
// clang-format on

QL_udeTaoDanhSach::QL_udeTaoDanhSach()
    : ChildWindow("Tạo danh sách thi", GetRight(exams::kTemplatesCommand)),
      inColumns_(options().inthongtincanhtrai),
      grid_(new grid::Grid),
      templates_(new ui::ComboList),
      name_(exams::shortBox(36, kLongestName)) {
  setTools(kTools);
  templates_->setObjectName("cboMau");
  templates_->setMinimumWidth(name_->width());
  addChoices({{"Danh sách mẫu in", templates_}, {"Tên mẫu:", name_}});
  SetupGridMau();
  setContent(makeForm());
  resize(fontMetrics().horizontalAdvance('0') * 150, fontMetrics().height() * 36);

  const auto edited = [this] { setChanged(id_ != 0 && may(Right::Edit)); };
  for (QLineEdit* box : findChildren<QLineEdit*>()) connect(box, &QLineEdit::textEdited, this, edited);
  for (QCheckBox* box : std::as_const(switches_)) connect(box, &QCheckBox::clicked, this, edited);
  for (QSpinBox* box : std::as_const(measures_)) connect(box, &QSpinBox::valueChanged, this, edited);
  for (QComboBox* box : {title_, static_cast<QComboBox*>(paper_)})
    connect(box, &QComboBox::currentIndexChanged, this, edited);
  connect(grid_, &grid::Grid::changed, this, edited);
  connect(grid_, &grid::Grid::columnResized, this, edited);
  connect(templates_, &ui::ComboList::chosen, this, [this](const ui::ComboItem& item) {
    templates_->selectNumber(id_);  // what is saved first is still the one before
    safely([this, id = item.number] {
      if (mayLeaveRows()) templateChosen(id);
    });
  });
  ListTemplate fresh;
  fresh.CaoDong = fresh.CaoTren = 350;
  loadIn(fresh);
  listTemplates(0);
  templateChosen(templates_->items().value(0).number);
}

QWidget* QL_udeTaoDanhSach::makeForm() {
  title_ = new QComboBox;
  title_->setEditable(true);
  title_->setCompleter(nullptr);
  title_->lineEdit()->setMaxLength(kLongestText);
  for (const ui::ComboItem& title : categoryItems("TD")) title_->addItem(title.text);
  term_ = textBox();
  before_ = textBox();
  after_ = textBox();
  markCaption_ = exams::shortBox(14);
  markCaption_->setToolTip("Nội dung thay cho ô ĐIỂM");
  markCaption_->setPlaceholderText("Điểm");
  paper_ = new ui::ComboList;
  paper_->setItems({{.text = "A4 đứng", .key = "90"}, {.text = "A4 ngang", .key = "91"}});

  auto* measures = new QHBoxLayout;
  measures->addWidget(paper_);
  for (const auto& [caption, value] : kMeasures) {
    measures_ += new QSpinBox;
    measures_.last()->setMaximum(20000);
    measures->addSpacing(10);
    measures->addWidget(new QLabel(caption));
    measures->addWidget(measures_.last());
  }
  measures->addStretch();
  auto* switches = new QHBoxLayout;
  for (const auto& [caption, on, onlyInColumns] : kSwitches) {
    switches_ += new QCheckBox(caption);
    switches->addWidget(switches_.last());
    if (onlyInColumns && !inColumns_) switches_.last()->hide();
  }
  switches->insertWidget(1, markCaption_);
  switches->addStretch();
  if (!inColumns_) markCaption_->hide();
  connect(switches_.first(), &QCheckBox::toggled, markCaption_, &QWidget::setDisabled);

  auto* page = new QWidget;
  auto* form = new QFormLayout(page);
  form->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
  form->addRow("Tiêu đề:", title_);
  form->addRow(inColumns_ ? "Ghi chú:" : "Học kỳ:", term_);
  form->addRow("Thông tin trước:", before_);
  form->addRow(grid_);
  form->addRow("Thông tin sau:", after_);
  form->addRow(makeSignatures());
  form->addRow("Loại giấy", measures);
  form->addRow(switches);
  return page;
}

/// Two rows of three signatures, each a title with a name under it.
QWidget* QL_udeTaoDanhSach::makeSignatures() {
  auto* frame = new QGroupBox("Thông tin cuối danh sách");
  auto* places = new QGridLayout(frame);
  places->setVerticalSpacing(2);
  for (int line = 0; line < 4; ++line)
    for (int column = 0; column < 3; ++column) {
      signatures_ += textBox();
      signatures_.last()->setPlaceholderText(
          QString("Cột %1: %2").arg(column + 1).arg(line % 2 ? "họ tên" : "chức danh"));
      places->addWidget(signatures_.last(), line, column);
    }
  return frame;
}

/// The grid's columns are the list's, so that their widths are set by dragging them.
void QL_udeTaoDanhSach::SetupGridMau() {
  grid_->addColumn({"~", {}, 130, grid::Cell::Text, grid::Locked, grid::Names(grid::RowName::Title)});
  for (int i = 0; const auto& [code, caption] : kFields) {
    grid::Column column(code, caption, kUsualWidth, grid::Cell::Text, grid::Centred,
                        grid::MaxLength(kLongestName));
    if (i >= ListTemplate::kFirstMark && i <= ListTemplate::kLastMark) column.group = "Điểm";
    grid_->addColumn(column);
    ++i;
  }
  grid_->setRowCount(2);
  grid_->setText(kCaptionRow, 1, "Chỉnh sửa Tên cột");
  grid_->setText(kPrintedRow, 1, "Chọn in lên mẫu");
  for (int column = kFirstField; column <= grid_->columnCount(); ++column)
    grid_->setCellLocked(kPrintedRow, column, true);
  grid_->setFrozen(0, 1);
  grid_->setEditable(may(Right::Edit));
  grid_->setFixedHeight(fontMetrics().height() * 10);
  grid_->viewport()->installEventFilter(this);
  connect(grid_, &grid::Grid::activated, this, &QL_udeTaoDanhSach::togglePrinted);
}

bool QL_udeTaoDanhSach::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::MouseButtonPress) return ChildWindow::eventFilter(watched, event);
  if (const auto* click = static_cast<QMouseEvent*>(event); click->button() == Qt::LeftButton)
    for (int column = 1; column <= grid_->columnCount(); ++column)
      if (grid_->cellRect(kPrintedRow, column).contains(click->pos())) {
        togglePrinted(kPrintedRow, column);
        break;  // others may be scrolled under the first
      }
  return ChildWindow::eventFilter(watched, event);
}

void QL_udeTaoDanhSach::togglePrinted(int row, int column) {
  if (row != kPrintedRow || column < kFirstField || !may(Right::Edit)) return;
  grid_->setText(row, column, grid_->text(row, column).isEmpty() ? "x" : "");
  setChanged(id_ != 0);
}

void QL_udeTaoDanhSach::listTemplates(int chosen) {
  templates_->setItems(LoadCboMauIn("10"));
  id_ = templates_->selectNumber(chosen) ? chosen : 0;
  name_->setText(templates_->current().text);
  name_->setEnabled(id_ != 0);
  for (const char* tool : {"xem", "save", "del"}) toolBar().setEnabled(tool, id_ != 0);
  setChanged(false);
}

void QL_udeTaoDanhSach::templateChosen(int id) {
  if (id == id_) return;
  loadIn(LoadMauDS(id));
  listTemplates(id);
}

void QL_udeTaoDanhSach::loadIn(const ListTemplate& list) {
  title_->setEditText(list.Tieude);
  term_->setText(list.HocKy);
  before_->setText(list.ThongtinTruoc);
  after_->setText(list.ThongtinSau);
  markCaption_->setText(list.txtDiem);
  if (!paper_->selectKey(list.LoaiGiay)) paper_->setCurrentIndex(0);
  for (qsizetype i = 0; i < switches_.size(); ++i) switches_[i]->setChecked(list.*kSwitches[i].on);
  for (qsizetype i = 0; i < measures_.size(); ++i) measures_[i]->setValue(list.*kMeasures[i].value);
  for (int i = 0; i < 6; ++i) {
    const ListTemplate::Signature& signature = list.signatures[i / 3][i % 3];
    signatures_[i / 3 * 6 + i % 3]->setText(signature.title);
    signatures_[i / 3 * 6 + i % 3 + 3]->setText(signature.name);
  }
  for (const auto& field : kFields) {
    const auto found = std::ranges::find_if(list.columns, [&](const ListTemplate::Column& column) {
      return column.code.trimmed().compare(field.code, Qt::CaseInsensitive) == 0;
    });
    const ListTemplate::Column stored =
        found == list.columns.end() ? ListTemplate::Column{.width = kUsualWidth} : *found;
    grid_->setText(kCaptionRow, field.code, stored.caption);
    grid_->setText(kPrintedRow, field.code, stored.printed ? "x" : "");
    grid_->changeColumn(field.code,
                        [&](grid::Column& column) { column.width = std::max(stored.width, kLeastWidth); });
  }
  grid_->fitRow(kCaptionRow);
  seen_ = shown();
}

ListTemplate QL_udeTaoDanhSach::shown() const {
  ListTemplate list{.Tieude = title_->currentText(),
                    .HocKy = term_->text(),
                    .ThongtinTruoc = before_->text(),
                    .ThongtinSau = after_->text(),
                    .txtDiem = markCaption_->text(),
                    .LoaiGiay = paper_->currentKey(),
                    .TieuDeCao = grid_->rowHeight(kCaptionRow)};
  for (qsizetype i = 0; i < switches_.size(); ++i) list.*kSwitches[i].on = switches_[i]->isChecked();
  for (qsizetype i = 0; i < measures_.size(); ++i) list.*kMeasures[i].value = measures_[i]->value();
  for (int i = 0; i < 6; ++i)
    list.signatures[i / 3][i % 3] = {signatures_[i / 3 * 6 + i % 3]->text(),
                                     signatures_[i / 3 * 6 + i % 3 + 3]->text()};
  for (size_t i = 0; const auto& [code, caption] : kFields) {
    const QString typed = grid_->text(kCaptionRow, code);
    list.columns[i++] = {code, typed.isEmpty() ? caption : typed, grid_->columnAt(code).width,
                         !grid_->text(kPrintedRow, code).isEmpty()};
  }
  return list;
}

bool QL_udeTaoDanhSach::save() {
  Edited<QString> name{templates_->current().text, name_->text().trimmed()};
  Edited<ListTemplate> list{seen_, shown()};
  storeAndShow(
      list,
      [&] {
        sql::Transaction transaction(db());
        exams::renameListTemplate(id_, name);
        SaveMauDS(id_, list);
        transaction.commit();
      },
      [&] {
        loadIn(list.now);
        seen_ = list.seen;
        listTemplates(id_);
        name_->setText(name.now);
        setChanged(true);
      });
  setChanged(false);
  return true;
}

/// With the students of the clipboard, or else with a few that the user may see.
void QL_udeTaoDanhSach::preview() {
  if (hasChanges()) save();
  QStringList students = clippedStudents();
  if (students.isEmpty()) students = exams::specimenStudents();
  ShowPrintout(gReport().GetDanhSachTuTao(students.join(','), id_, "1060011", "8.30|15/10/2016|P101|90", {},
                                          {}, true, {}),
               "In danh sách ");
}

/// The new template begins as what is shown.
void QL_udeTaoDanhSach::addTemplate() {
  if (!mayLeaveRows()) return;
  const QString name =
      ui::dialogs().input("Mẫu in", "Nhập tên Mẫu in", {}).value_or(QString()).trimmed().left(kLongestName);
  if (name.isEmpty()) return;
  sql::Transaction transaction(db());
  const int id = exams::addListTemplate(name);
  Edited<ListTemplate> list{{}, shown()};
  SaveMauDS(id, list);
  transaction.commit();
  seen_ = list.now;
  listTemplates(id);
}

void QL_udeTaoDanhSach::deleteTemplate() {
  if (!AskLoss("Chắc chắn xóa Mẫu in này\n" + templates_->current().text)) return;
  exams::deleteListTemplate(id_);
  listTemplates(0);
}
