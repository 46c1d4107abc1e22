#include "windows/exams/roundeditor.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QSplitter>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "rules/exams/guards.h"
#include "rules/exams/roundchanges.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "windows/shared/exams/examparts.h"

using exams::Exam;
using exams::Kind;
using grid::Cell;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"TT",      "TT",             30,  Cell::RowNumber},
    {"ten",     "Tên khóa thi",   330, Cell::Text},
    {"ngaythi", "Ngày thi",       85,  Cell::Date},
    {"GioThi",  "Giờ thi",        60,  Cell::Text},
    {"thi",     "Đã tổ chức thi", 100, Cell::Check},
    {"ht",      "Đã hoàn thành",  100, Cell::Check},
    {"view",    "Công bố",        65,  Cell::Check},
};

constexpr std::pair<const char*, Kind> kKinds[] = {
    {"Thi tốt nghiệp", Kind::Graduation},
    {"Thi Môn học",    Kind::CourseUnit},
    {"Tổ chức phòng",  Kind::RoomsOnly},
    {"Thi tuyển",      Kind::Entrance},
};
// clang-format on

void addEntry(QListWidget& list, const QString& text, const QString& code) {
  (new QListWidgetItem(text.isEmpty() ? code : text, &list))->setData(Qt::UserRole, code);
}

QHBoxLayout* lineOf(const QList<QWidget*>& widgets) {
  auto* line = new QHBoxLayout;
  for (QWidget* widget : widgets) line->addWidget(widget);
  line->addStretch();
  return line;
}

}  // namespace

// clang-format off
const ToolOf<udeKhoaThi> udeKhoaThi::kTools[] = {
    {"new",      "Thêm mới",              "add",    Right::Edit,   &udeKhoaThi::newRound,   false, "Thêm mới khóa thi"},
    {"save",     "Lưu",                   "save",   Right::Edit,   &udeKhoaThi::saveRound,  false, "Lưu khóa thi"},
    {"del",      "Xóa",                   "delete", Right::Delete, &udeKhoaThi::deleteRound},
    {"themlop",  "Chọn lớp vào khóa thi", "class",  Right::Edit,   &udeKhoaThi::addClasses, true},
    {"xoalop",   "Xóa lớp",               "clear",  Right::Edit,   &udeKhoaThi::removeClass},
    {"xoanganh", "Xóa ngành",             "major",  Right::Edit,   &udeKhoaThi::removeMajor},
    {"xong",     "Xong",                  "close",  Right::None,   &udeKhoaThi::leave,      true,  "Đóng cửa sổ"},
};
// clang-format on

udeKhoaThi::udeKhoaThi()
    : ChildWindow("Khóa thi", GetRight(exams::kRoomsCommand)), rounds_(addGrid("udeKhoaThi", kColumns)) {
  if (may(Right::Edit)) exams::holdCompletedOnce();
  setTools(kTools);
  rounds_->setTitle("Danh sách khóa thi");
  rounds_->setEditable(false);
  auto* parts = new QSplitter(Qt::Vertical);
  parts->addWidget(makeForm());
  parts->addWidget(rounds_);
  parts->setStretchFactor(1, 1);
  setContent(parts);
  setFocusProxy(name_);
  resize(fontMetrics().horizontalAdvance('0') * 118, fontMetrics().height() * 35);

  connect(rounds_, &grid::Grid::currentChanged, this,
          [this](int row) { safely([&] { LoadKhoaThiCT(row); }); });
  LoadKhoaThi();
  showRound({});
}

QWidget* udeKhoaThi::makeForm() {
  name_ = new QLineEdit;
  name_->setObjectName("txtTen");
  name_->setMaxLength(500);
  note_ = new QLineEdit;
  note_->setMaxLength(250);
  date_ = new ui::DateBox;
  date_->setFixedWidth(date_->sizeHint().width());
  time_ = exams::shortBox(6);
  duration_ = exams::shortBox(8);
  majors_ = new ui::ComboList;
  majors_->setTickMode(true);
  kinds_ = new QButtonGroup(this);
  QList<QWidget*> kinds;
  for (const auto& [caption, kind] : kKinds) {
    auto* option = new QRadioButton(caption);
    kinds_->addButton(option, int(kind));
    kinds += option;
  }
  held_ = new QCheckBox("Đã tổ chức thi và ghi phách");
  held_->setToolTip(
      "Đối với khóa thi đã tổ chức thi. Không thể sửa được :DANH SÁCH PHÒNG THI, SBD, SỐ PHÁCH, SỐ TÚI");
  completed_ = new QCheckBox("Đã hoàn thành");
  completed_->setToolTip(
      "Khóa thi đã tổ chức thi và cập nhật điểm.\nChọn hoàn thành để đưa vào danh sách lưu trữ.");
  published_ = new QCheckBox("Công bố lịch thi");
  published_->setToolTip("Công bố danh sách thi lên web");

  auto* page = new QWidget;
  auto* form = new QFormLayout(page);
  form->addRow("Tên khóa thi:", name_);
  form->addRow(QString(), lineOf(kinds));
  form->addRow("Ngày thi:", lineOf({date_, new QLabel("Giờ:"), time_, new QLabel("Tgian:"), duration_}));
  form->addRow("Ghi chú:", note_);
  form->addRow("Các ngành:", majors_);
  form->addRow(QString(), makeLists());
  form->addRow(QString(), lineOf({held_, completed_, published_}));

  countEntry(*page);
  connect(majors_, &ui::ComboList::ticksChanged, this, [this] { setChanged(may(Right::Edit)); });
  connect(majors_, &ui::ComboList::ticksChanged, this, &udeKhoaThi::showMajors);
  connect(held_, &QCheckBox::toggled, this, &udeKhoaThi::followHeld);
  return page;
}

QWidget* udeKhoaThi::makeLists() {
  majorList_ = new QListWidget;
  classList_ = new QListWidget;
  auto* lists = new QWidget;
  auto* places = new QGridLayout(lists);
  places->setContentsMargins({});
  places->addWidget(new QLabel("Danh sách ngành"), 0, 0);
  places->addWidget(new QLabel("Các lớp:"), 0, 1);
  places->addWidget(majorList_, 1, 0);
  places->addWidget(classList_, 1, 1);
  lists->setMaximumHeight(fontMetrics().height() * 8);
  return lists;
}

void udeKhoaThi::LoadKhoaThi() {
  const grid::Grid::Loading loading(*rounds_);
  rounds_->clear();
  for (const Exam& round : exams::allRounds()) {
    const int row = rounds_->addRow({}, round.id);
    rounds_->setText(row, "ten", round.name);
    rounds_->setText(row, "ngaythi", round.dateText());
    rounds_->setText(row, "GioThi", round.time);
    rounds_->setChecked(row, "thi", round.held);
    rounds_->setChecked(row, "ht", round.completed);
    rounds_->setChecked(row, "view", round.published);
    if (round.id == round_.id) rounds_->setCurrentCell(row, "ten");
  }
  rounds_->numberRows();
}

void udeKhoaThi::LoadKhoaThiCT(int row) {
  const qint64 id = rounds_->rowId(row);
  if (id == 0 || id == round_.id) return;
  if (!mayLeaveRows()) return LoadKhoaThi();  // whose current row is the round that is shown
  if (const std::optional<Exam> round = exams::findExam(id)) showRound(*round);
  if (rounds_->rowId(rounds_->currentRow()) != id) LoadKhoaThi();
}

void udeKhoaThi::showRound(const Exam& round) {
  round_ = round;
  name_->setText(round.name);
  note_->setText(round.note);
  date_->setDate(round.date);
  time_->setText(round.time);
  duration_->setText(round.duration);
  kinds_->button(int(round.kind))->setChecked(true);
  held_->setChecked(round.held);
  completed_->setChecked(round.completed);
  published_->setChecked(round.published);

  ui::ComboItems majors = FillNganhList();
  majors.removeIf([](const ui::ComboItem& major) { return !maySee(major.key); });
  for (const QString& code : round.majors)  // one that has ended since stays in its rounds
    if (!std::ranges::count(majors, code, &ui::ComboItem::key))
      majors.append({.text = GetTenNganh(code), .key = code});
  majors_->setItems(majors);
  majors_->setTickedKeys(round.majors);
  showMajors();
  classList_->clear();
  AddListLop(round.classes);
  followHeld();
  setChanged(false);
}

void udeKhoaThi::showMajors() {
  majorList_->clear();
  for (const ui::ComboItem& major : majors_->tickedItems()) addEntry(*majorList_, major.text, major.key);
}

void udeKhoaThi::AddListLop(const QStringList& classes) {
  for (const QString& code : classes) addEntry(*classList_, GetLopHPInfo(code), code);
}

QStringList udeKhoaThi::listedClasses() const {
  QStringList codes;
  for (int i = 0; i < classList_->count(); ++i) codes += classList_->item(i)->data(Qt::UserRole).toString();
  return codes;
}

bool udeKhoaThi::isFrozen() const { return round_.held && held_->isChecked(); }

void udeKhoaThi::followHeld() {
  completed_->setEnabled(held_->isChecked());
  if (!held_->isChecked()) completed_->setChecked(false);
  for (QWidget* box : QList<QWidget*>{name_, note_, date_, majors_}) box->setEnabled(!isFrozen());
  for (QAbstractButton* kind : kinds_->buttons()) kind->setEnabled(!isFrozen());
}

bool udeKhoaThi::save() {
  if (!date_->isSound()) throw Refusal("Ngày thi không hợp lệ: " + date_->text());
  Edited<Exam> round{round_,
                     {.id = round_.id,
                      .name = name_->text(),
                      .kind = Kind(kinds_->checkedId()),
                      .majors = majors_->tickedKeys(),
                      .classes = listedClasses(),
                      .date = date_->date(),
                      .time = time_->text(),
                      .duration = duration_->text(),
                      .note = note_->text(),
                      .held = held_->isChecked(),
                      .completed = completed_->isChecked(),
                      .published = published_->isChecked()}};
  if (const int seated = exams::seatedInClassesLeaving(round);
      seated > 0 &&
      !AskLoss(
          QString(
              "Những lớp bị loại khỏi khóa thi có %1 sinh viên đã xếp phòng.\nChắc chắn xóa chỗ thi của họ?")
              .arg(seated)))
    return false;
  try {
    showRound(exams::findExam(exams::saveRound(round)).value_or(Exam()));
  } catch (const Overtaken&) {
    showRound(round.now);
    round_ = round.seen;
    setChanged(true);
    throw;
  }
  if (round.seen.id == 0) made_ = round_.id;
  LoadKhoaThi();
  emit roundsChanged();
  return true;
}

/// Rounds are made in series, so kind, date and the like stay.
void udeKhoaThi::newRound() {
  if (!mayLeaveRows()) return;
  showRound({.kind = Kind(kinds_->checkedId()),
             .date = date_->date(),
             .time = time_->text(),
             .duration = duration_->text(),
             .note = note_->text(),
             .published = published_->isChecked()});
  LoadKhoaThi();
  name_->setFocus();
}

void udeKhoaThi::deleteRound() {
  exams::requireNotHeld(round_);
  if (round_.id == 0) throw Refusal("Chọn khóa thi cần xóa trong danh sách trước.");
  if (!AskLoss("Chắc chắn Xoá khóa thi này?\n" + round_.name)) return;
  exams::deleteExam(round_.id, exams::kRoomsCommand, Right::Delete);
  setChanged(false);
  newRound();
  emit roundsChanged();
}

void udeKhoaThi::leave() {
  if (close() && made_ != 0) emit roundMade(made_);
}

void udeKhoaThi::addClasses() {
  exams::requireNotHeld({.held = isFrozen()});
  const TreeChoice chosen = currentChoice();
  if (chosen.classes.isEmpty() && chosen.code.size() != kClassCode) throw Refusal("Chọn một lớp ");
  if (name_->text().trimmed().isEmpty()) throw Refusal("Cần có tên khóa thi");
  QStringList passedOver;
  for (const QString& code : chosen.classes.isEmpty() ? QStringList{chosen.code} : chosen.classes) {
    if (code.size() != kClassCode) continue;
    if (!majors_->tickedKeys().contains(code.left(kMajorCode))) {
      passedOver += "Lớp " + code + " không thuộc các ngành đã chọn";
    } else if (listedClasses().contains(code)) {
      passedOver += "Lớp " + GetLopHPInfo(code) + " đã có trong khóa thi: " + name_->text();
    } else {
      AddListLop({code});
      setChanged(true);
    }
  }
  if (!passedOver.isEmpty()) throw Refusal(passedOver.join('\n'));
}

void udeKhoaThi::removeClass() {
  exams::requireNotHeld({.held = isFrozen()});
  if (!classList_->currentItem()) throw Refusal("Chọn lớp cần xóa trong danh sách trước.");
  if (!AskLoss("Chắc chắn loại lớp này ra khỏi khóa thi")) return;
  delete classList_->currentItem();
  setChanged(true);
}

void udeKhoaThi::removeMajor() {
  exams::requireNotHeld({.held = isFrozen()});
  if (!majorList_->currentItem()) throw Refusal("Chọn ngành cần xóa trong danh sách trước.");
  if (!AskLoss("Chắc chắn loại ngành này ra khỏi khóa thi")) return;
  QStringList kept = majors_->tickedKeys();
  kept.removeAll(majorList_->currentItem()->data(Qt::UserRole).toString());
  majors_->setTickedKeys(kept);
  showMajors();
  setChanged(true);
}
