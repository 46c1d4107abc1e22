#include "windows/attendance/conduct/assessmentsheet.h"

#include <QCheckBox>
#include <QLabel>
#include <QSplitter>

#include "rules/attendance/criteria.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/session.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/texts/names.h"
#include "rules/common/visibility.h"
#include "rules/grades/entry/markstore.h"
#include "system/numberformat.h"
#include "windows/base/boxsettings.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/listfonts.h"
#include "windows/base/tablerows.h"
#include "windows/printing/showreport.h"
#include "windows/shared/fields/fieldeditors.h"

using grid::Back;
using grid::Cell;
using grid::Centred;
using grid::Locked;

namespace {

constexpr char kCommand[] = "rl_ct", kWindow[] = "RL_NhapDiemCT";

// clang-format off
const QList<grid::Column> kStudentColumns = {
    {"~stt", "", 28,  Cell::RowNumber, Centred},
    {"b",    "", 110, Cell::Text},
    {"c",    "", 56,  Cell::Text},
};
const grid::Column kSheetColumns[] = {
    {"STT",      "Tiêu chí",          40,  Cell::Text, Locked, Centred, grid::Names(grid::RowName::Code)},
    {"NoiDung",  "Nội dung đánh giá", 330, Cell::Memo, Locked},
    {"Diem",     "Điểm tối đa",       50,  Cell::Text, Locked, Centred},
    {"Dhs",      "Tự đánh giá",       64,  Cell::Text, Locked, Centred, Back(240, 240, 240)},
    {"lydo",     "Học sinh xem bảng hướng dẫn và ghi lại mục bị trừ điểm (nếu có)",
                                      190, Cell::Memo, grid::MaxLength(1000)},
    {"Dlop",     "Đánh giá của lớp",  60,  Cell::Text, Locked, Centred, Back(240, 240, 240)},
    {"Dkhoa",    "Đánh giá của khoa", 60,  Cell::Text, Locked, Centred, Back(240, 240, 240)},
    {"Dhoidong", "Hội đồng Đánh giá", 64,  Cell::Text, Locked, Centred, Back(240, 240, 240)},
};
// clang-format on

const QString kDots = ".........";

/// The form teacher needs no right to keep the conduct of the class; whose that is shows with each student.
int rightsOfUser() { return GetRight(kCommand) | (GetLopGVDayAll().isEmpty() ? Right::None : Right::Edit); }

}  // namespace

// clang-format off
const ToolOf<RL_NhapDiemCT> RL_NhapDiemCT::kTools[] = {
    {"doc", "Đọc danh sách lớp",         "refresh", Right::None,  &RL_NhapDiemCT::takeNodeFromTree},
    {"luu", "Lưu Khen thưởng - Kỷ luật", "save",    Right::Edit,  &RL_NhapDiemCT::saveLists},
    {"in",  "In phiếu đánh giá",         "print",   Right::Print, &RL_NhapDiemCT::printSheet, true},
};
// clang-format on

RL_NhapDiemCT::RL_NhapDiemCT(const TreeChoice& node)
    : ConductWindow("Phiếu đánh giá rèn luyện", rightsOfUser()),
      sheet_(addGrid("udenhapdiemRLCT3", kSheetColumns)),
      blank_(makeBox("bmCheck1", "Phiếu trắng", [this] { BuildPhieuDanhGia(); })),
      teacherLabel_(new QLabel),
      studentLabel_(new QLabel) {
  setTools(kTools);
  layOutAll("RL_NhapDiemCT", kStudentColumns);
  grid_->setEditable(false);
  sheet_->setTitle("PHIẾU ĐÁNH GIÁ ĐIỂM RÈN LUYỆN");
  addRecords(lists_[0], "GridKy", "Kỷ luật");
  addRecords(lists_[1], "GridKhen", "Khen thưởng");
  makeTermLists([this] {
    if (mayLeaveRows()) LoadDanhSachLop();
  });

  auto* parts = new QSplitter(Qt::Vertical);
  const auto makePart = [&](const char* name, const char* caption, grid::Grid* part, const char* preset) {
    QCheckBox* box =
        makeBox(name, caption, [this, name] { SaveCheckSetting(kWindow, *findChild<QCheckBox*>(name)); });
    box->setChecked(GetConfig(kWindow + QString(name) + gMaHs, preset) == "1");
    parts->addWidget(part);
    part->setVisible(box->isChecked());
    connect(box, &QCheckBox::toggled, part, &QWidget::setVisible);
    return box;
  };
  addChoices({{"Năm học:", years_},
              {"Học kỳ:", digits_},
              {"", termLabel_},
              {"", makePart("cPhieu", "Phiếu đánh giá", sheet_, "1")},
              {"", makePart("Cky", "Kỷ luật", lists_[0].grid, "0")},
              {"", makePart("cKhen", "Khen thưởng", lists_[1].grid, "0")},
              {"", blank_},
              {"", teacherLabel_},
              {"", studentLabel_}});
  parts->setStretchFactor(0, 1);
  parts->setSizes({400, 110, 110});
  auto* sides = new QSplitter;
  sides->addWidget(grid_);
  sides->addWidget(parts);
  sides->setStretchFactor(1, 1);
  sides->setSizes({220, 880});
  sides->setFocusProxy(grid_);
  setContent(sides);

  connect(grid_, &grid::Grid::currentChanged, this, [this](int row) { safely([&] { studentChosen(row); }); });
  connect(sheet_, &grid::Grid::changed, this, [this](int row) { saveReason(row); });
  tellStoredAtOnce(*sheet_);
  listYears({});
  safely([&] { choose(node); });
}

void RL_NhapDiemCT::addRecords(Records& records, const char* name, const QString& title) {
  const QList<grid::Column> columns = QList<grid::Column>{{"~tt", "TT", 30, Cell::RowNumber, Centred}} +
                                      editableColumns(recordFields(records.table, {"ViewList = 1"}));
  grid::Grid* list = records.grid = addGrid(records.table + QString(name), columns);
  list->setObjectName(name);
  list->setTitle(title);
  new FieldEditors(*list, {});
  connect(list, &grid::Grid::changesFinished, this, [list] {
    if (!isEmptyRow(*list, list->rowCount())) list->addRow();
    list->numberRows();
  });
}

void RL_NhapDiemCT::choose(const TreeChoice& node) {
  const CodeKind kind = kindOf(node.code);
  if (kind != CodeKind::Class && kind != CodeKind::Major)
    return ShowInfoMsg("Chọn một lớp hoặc 1 ngành để xem điểm rèn luyện.");
  if (!mayLeaveRows()) return;
  node_ = node.code;
  classes_ = node.classes;
  student_ = node.students.value(0, student_);
  listYears(node_, node.plan);
  LoadDanhSachLop();
}

void RL_NhapDiemCT::takeNodeFromTree() { choose(currentChoice()); }

void RL_NhapDiemCT::LoadDanhSachLop() {
  if (node_.isEmpty()) return;
  const QString teacher = GetThongTinLop(node_).teacher;
  teacherLabel_->setText(teacher.isEmpty() ? QString() : "GVCN: " + GetHoTenGV(teacher).toUpper());
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  grid_->setTitle(classOrMajor(node_, {}));
  const auto cohort = keepCohort(classes_);
  for (const ListedStudent& student : listStudents(node_)) {
    if (termOf(student.code) == 0) continue;
    const HoTen name = SplitHoTen(student.name, true);
    const int row = grid_->addRow(student.code);
    grid_->setText(row, "b", name.family);
    grid_->setText(row, "c", name.given);
    if (student.archived)
      showArchived(*grid_, row, "b", isClosedRecord(student.archived, student.archiveReason));
  }
  grid_->numberRows();
  const int row = std::min(std::max(grid_->findRow(student_), 1), grid_->rowCount());
  if (row > 0) grid_->setCurrentCell(row, "b");
  showStudent(studentAt(row));
}

void RL_NhapDiemCT::studentChosen(int row) {
  const QString student = studentAt(row);
  if (student == student_) return;
  const auto stay = qScopeGuard([this] {
    const grid::Grid::Loading quiet(*grid_);
    if (studentAt(grid_->currentRow()) != student_) grid_->setCurrentCell(grid_->findRow(student_), "b");
  });
  if (mayLeaveRows()) showStudent(student);
}

void RL_NhapDiemCT::showStudent(const QString& student) {
  // What is entered under the sheet stays until it is saved.
  followResults([this] { hasChanges() ? BuildPhieuDanhGia() : showStudent(student_); });
  student_ = student;
  const Student record = GetHoSoSV(student);
  studentLabel_->setText(student.isEmpty()
                             ? QString()
                             : "Họ và tên: " + record.name + "     - Chức vụ:" + GetTieuThuc(record.office));
  BuildPhieuDanhGia();
  for (Records& records : lists_) LoadChiTiet(records);
  setChanged(false);
}

// --- The sheet

bool RL_NhapDiemCT::mayAssess(int term) const {
  return grades::conductRefusal(kCommand, student_.left(kClassCode), term).isEmpty() &&
         lockedRecords({student_}).isEmpty();
}

void RL_NhapDiemCT::BuildPhieuDanhGia() {
  const grid::Grid::Loading loading(*sheet_);
  sheet_->clear();
  if (student_.isEmpty()) return;
  const int term = term_ = termOf(student_);
  const bool blank = blank_->isChecked();
  const attendance::TermConduct conduct =
      blank ? attendance::TermConduct() : attendance::loadConduct({student_}, term).value(student_);
  reasons_ = attendance::criterionReasons(student_, blank ? 0 : term);
  sheet_->setEditable(!blank && mayAssess(term));

  double maximum = 0;
  for (const attendance::Criterion& criterion :
       attendance::loadCriteria(attendance::criteriaSetOf(student_))) {
    const int row = addLine(QString::number(sheet_->rowCount() + 1),
                            (criterion.text + '\n' + criterion.details).trimmed());
    sheet_->setRowKey(row, criterion.code);
    sheet_->setCellLocked(row, "lydo", false);
    sheet_->setText(row, "Diem", numberText(criterion.maximum));
    for (const char* column : {"NoiDung", "Diem"}) sheet_->setCellColours(row, column, {}, Qt::blue);
    sheet_->setText(row, "Dhs", numberText(conduct.pointsOf(attendance::selfScore(criterion.number))));
    sheet_->setText(row, "lydo", reasons_.value(criterion.code));
    for (const char* column : {"Dlop", "Dkhoa", "Dhoidong"})
      sheet_->setText(row, column, numberText(conduct.pointsOf(attendance::classScore(criterion.number))));
    sheet_->fitRow(row);
    maximum += criterion.maximum;
  }
  addPointsLine("KT", "Điểm cộng: ", conduct.rewardReason, "+ ", conduct.pointsOf(attendance::kReward));
  addPointsLine("KL", "Điểm trừ: ", conduct.disciplineReason, "- ", conduct.pointsOf(attendance::kPenalty));
  addSums(conduct, maximum);
}

int RL_NhapDiemCT::addLine(const QString& number, const QString& text) {
  const int row = sheet_->addRow();
  sheet_->setText(row, "STT", number);
  sheet_->setText(row, "NoiDung", text);
  sheet_->setCellLocked(row, "lydo", true);
  return row;
}

void RL_NhapDiemCT::addPointsLine(const char* code, const QString& caption, const QString& reason,
                                  const char* sign, std::optional<double> points) {
  if (reason.isEmpty() && points.value_or(0) == 0) return;
  const int row = addLine(code, caption + reason);
  sheet_->merge(row, "NoiDung", 1, sheet_->column("Dhoidong") - sheet_->column("NoiDung"));
  if (points) sheet_->setText(row, "Dhoidong", sign + numberText(points));
}

void RL_NhapDiemCT::addSums(const attendance::TermConduct& conduct, double maximum) {
  const bool blank = blank_->isChecked(), isNew = IsQuyDinhMoi(student_);
  const std::shared_ptr<const grades::MajorRules> rules = grades::loadMajorRules(student_);
  const int sums = addLine({}, "Tổng cộng điểm rèn luyện"), ranks = addLine({}, "Xếp loại điểm rèn luyện");
  for (const int row : {sums, ranks}) sheet_->setRowFont(row, listFont(ListFont::Heading));
  sheet_->setText(sums, "Diem", numberText(maximum));
  for (const auto& [column, points] :
       {std::pair("Dhs", conduct.selfSum), std::pair("Dlop", conduct.classSum),
        std::pair("Dkhoa", conduct.classSum), std::pair("Dhoidong", conduct.score)})
    sheet_->setText(sums, column, blank ? kDots : numberText(points));

  const QString ownRank =
      conduct.selfSum > 0
          ? grades::XepLoaiRenLuyen(*rules, isNew, *conduct.selfSum, conduct.discipline.level).name
          : QString();
  sheet_->merge(ranks, "Diem", 1, 2);
  sheet_->setText(ranks, "Diem", blank ? kDots + kDots : ownRank);
  sheet_->setText(ranks, "lydo", conduct.rank.note);
  sheet_->merge(ranks, "Dlop", 1, 3);
  sheet_->setText(ranks, "Dlop", blank ? kDots + kDots : conduct.rank.name);

  const int legend = addLine("Ghi chú: " + grades::MoTaThangRenLuyen(*rules, isNew), {});
  sheet_->merge(legend, 1, 1, sheet_->columnCount());
  sheet_->setCellAlign(legend, 1, grid::Align::Left);
  for (int row = sums; row <= legend; ++row) sheet_->setRowAside(row, grid::Aside::Last);
}

void RL_NhapDiemCT::saveReason(int row) {
  const QString criterion = sheet_->rowKey(row);
  Edited<QString> reason{reasons_.value(criterion), sheet_->text(row, "lydo")};
  safely([&] { attendance::saveCriterionReason(student_, term_, criterion, reason); });
  safely([&] { reasons_ = attendance::criterionReasons(student_, term_); });
  sheet_->setText(row, "lydo", reasons_.value(criterion));
  sheet_->fitRow(row);
  setChanged(std::ranges::any_of(lists_, &Records::isChanged));
}

void RL_NhapDiemCT::printSheet() {
  if (student_.isEmpty()) throw Refusal("Chọn một học viên.");
  const Student student = GetHoSoSV(student_);
  ShowReport(*sheet_, {.TenBaoCao = sheet_->title(),
                       .rptHeaderCenter = termText(),
                       .rptFieldHead = "Họ và tên: " + student.name + "     Ngày sinh: " + student.birthDate +
                                       "     Mã: " + GetMaSV(student_) +
                                       "|Lớp: " + GetLopHPInfo(student_.left(kClassCode)) +
                                       "     Ngành: " + GetTenNganh(student_)});
}

// --- Rewards and discipline

bool RL_NhapDiemCT::Records::isChanged() const {
  for (int row = 1; row <= grid->rowCount(); ++row)
    if (grid->isRowChanged(row)) return true;
  return false;
}

attendance::RecordList RL_NhapDiemCT::Records::edited() const {
  attendance::RecordList list = stored;
  list.seen = stored.records;
  for (int row = 1; row <= grid->rowCount(); ++row) {
    const int record = int(grid->rowId(row)) - 1;
    const bool isEmpty = isEmptyRow(*grid, row);
    list.lines += isEmpty ? -1 : takeRecord(*grid, row, list.records);
    if (isEmpty && record >= 0 && grid->isRowChanged(row))
      list.removed += list.records.row(record)["ID"].integer();
  }
  return list;
}

void RL_NhapDiemCT::LoadChiTiet(Records& records) {
  records.stored = attendance::loadRecordList(records.table, student_);
  const grid::Grid::Loading loading(*records.grid);
  records.grid->clear();
  if (student_.isEmpty()) return;
  for (const sql::Row record : records.stored.records)
    showRecord(*records.grid, records.grid->addRow(), record);
  records.grid->setEditable(mayAssess(0));
  if (records.grid->isEditable()) records.grid->addRow();
  records.grid->numberRows();
}

bool RL_NhapDiemCT::save() {
  const auto edited = [this] {
    QList<attendance::RecordList> lists;
    for (const Records& records : lists_)
      if (records.isChanged()) lists += records.edited();
    return lists;
  };
  qsizetype removed = 0;
  for (const attendance::RecordList& list : edited()) removed += list.removed.size();
  if (removed > 0 && !AskLoss(QString("Xóa %1 dòng khen thưởng, kỷ luật đã bị xóa trắng?").arg(removed)))
    return false;
  storeJoined([&] { attendance::saveRecordLists(kCommand, edited()); },
              [this] {
                QStringList lost;
                for (Records& records : lists_)
                  lost += joinRecords(*records.grid, records.stored.records,
                                      attendance::loadRecordList(records.table, student_).records);
                lost.removeAll(QString());
                return lost.join('\n');
              });
  showStudent(student_);
  return true;
}
