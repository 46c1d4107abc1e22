#include "windows/graduation/recognitionwindow.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

#include "grid/listing.h"
#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/persons/meantfor.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/common/texts/texts.h"
#include "system/clock.h"
#include "system/numberformat.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "windows/base/gridhelpers.h"
#include "windows/graduation/recognitionviews.h"
#include "windows/printing/showreport.h"
#include "windows/shared/marks/transcriptgrid.h"

using namespace graduation;
using grid::Cell;
using grid::Locked;

namespace {

// clang-format off
const grid::Column kEnglishColumns[] = {
    {"TenE",      "Tên Anh",       160, Cell::Text, Locked},
    {"ngaySinhE", "Ngày sinh Anh", 130, Cell::Text, Locked},
    {"GioitinhE", "Giới tính Anh", 65,  Cell::Text, Locked},
    {"NoisinhE",  "Nơi sinh Anh",  130, Cell::Text, Locked},
    {"tenNganh",  "Tên ngành Anh", 160, Cell::Text, Locked},
};
// clang-format on

constexpr char kAll[] = "99", kRecognised[] = "34567", kNotRecognised[] = "9";
const QColor kJustArchived(128, 255, 128);

ui::ComboItems outcomeItems() {
  ui::ComboItems items{{.text = "Công nhận tốt nghiệp", .key = kRecognised},
                       {.text = "Không công nhận tốt nghiệp", .key = kNotRecognised}};
  for (const Category& rank : grades::loadScale("HA")) items.append({.text = rank.name, .key = rank.code});
  return withAll(items, kAll);
}

/// Classes with which somebody graduates, and whatever begins with "Không". All else would graduate him, too.
bool takesRank(const QString& typed) {
  const grades::Scale scale = grades::loadScale("HA");
  const auto isPassing = [&](const QString& name) {
    return grades::isPassing(grades::rankNamed(scale, name).first);
  };
  if (isPassing(typed) || !isRecognised(typed)) return true;
  QStringList names;
  for (const Category& rank : scale)
    if (isPassing(rank.name)) names += rank.name;
  ShowRefusal("Nhập " + names.join(", ") + " hoặc Không đạt.");
  return false;
}

}  // namespace

TN_udeCongNhanTN::TN_udeCongNhanTN(const TreeChoice& node)
    : CohortWindow("Danh sách tốt nghiệp", kRecognition, Choosing::OneOfEach),
      outcomes_(makeList("CboLoai", [this] { filter(); })),
      retakenOnly_(makeBox("bmCheck1", "Có thi lại tốt nghiệp", [this] { filter(); })),
      regulation_(new QLabel(this)) {
  using W = TN_udeCongNhanTN;
  // clang-format off
  static const ToolOf<W> kTools[] = {
      {"lop",        "Phân tích lớp",                   "class",   Right::None,  &W::analyseClass},
      {"loc",        "Đọc dữ liệu",                     "refresh", Right::None,  &W::ChonQuyDinh, true},
      {"luu",        "Lưu/Chuyển vào hồ sơ cấp bằng",   "save",    Right::Edit,  &W::showPanel, true},
      {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &W::clipSelected, true},
      {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &W::clipAll},
      {"in",         "In danh sách, Thống kê",          "print",   Right::Print, &W::printList},
      {"anh",        "xem thông tin tiếng Anh",         "web",     Right::Print, &W::XemThongTinAnh, true},
  };
  // clang-format on
  setTools(kTools);
  outcomes_->setItems(outcomeItems());
  outcomes_->selectKey(kAll);
  regulation_->setObjectName("lblQD");
  addChoices({{"Cấp đào tạo:", levels_},
              {"Hình thức:", modes_},
              {"Khóa:", cohorts_},
              {"Ngành:", majors_},
              {"Loại:", outcomes_},
              {{}, retakenOnly_},
              {{}, regulation_}});
  makePanel();
  layOutAll({}, personalColumns(studentColumns()));
  setContent(grid_);
  for (const ui::ComboList* list : {modes_, majors_})
    connect(list, &ui::ComboList::chosen, this, [this] { safely([this] { showRegulation(); }); });
  connect(grid_, &grid::Grid::changing, this, [this](int, int column, QString& text, bool& accept) {
    if (accept && column == grid_->column("XloaiTK")) accept = takesRank(text = text.trimmed());
  });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (column == grid_->column("XloaiTK")) takeTypedRank(row);
    if (column == grid_->column("diemTBCTK")) takeTypedMark(row);
  });
  grid_->setTitle("Chọn cấp đào tạo, khóa và ngành, rồi bấm \"Đọc dữ liệu\"");
  TN_udeCongNhanTN::choose(node);
}

void TN_udeCongNhanTN::choose(const TreeChoice& node) {
  if (!mayLeaveRows()) return;
  takeNode(node.code);
  if (const Cohort chosen = chosenCohort();
      !chosen.major.isEmpty() && !chosen.year.isEmpty() && chosen.regulation().graduation)
    ChonQuyDinh();
}

void TN_udeCongNhanTN::makePanel() {
  archives_ = makeBox("bmCheck2", "Chuyển các dòng đã chọn vào hồ sơ lưu trữ");
  reasons_ = makeList("cboLydo");
  reasons_->setItems(categoryItems("LD"));
  day_ = new ui::DateBox(this);
  day_->setDate(sys::today());
  note_ = new QLineEdit(this);
  note_->setObjectName("txtGhiChu");
  for (QWidget* box : std::initializer_list<QWidget*>{reasons_, day_, note_}) {
    box->setEnabled(false);
    connect(archives_, &QCheckBox::toggled, box, &QWidget::setEnabled);
  }
  auto *keep = new QPushButton("Lưu", this), *close = new QPushButton("Đóng", this);
  keep->setObjectName("bmButton4");
  panel_ = addChoices(
      {{{}, archives_}, {"Lý do:", reasons_}, {"Ngày:", day_}, {"Ghi chú:", note_}, {{}, keep}, {{}, close}});
  panel_->hide();
  connect(keep, &QPushButton::clicked, this, [this] { press([this] { saveAndArchive(); }); });
  connect(close, &QPushButton::clicked, panel_, &QWidget::hide);
}

// --- Choosing and reading

Cohort TN_udeCongNhanTN::chosenCohort() const {
  return {majors().value(0), cohort(), levels_->currentNumber(), modes_->currentNumber()};
}

void TN_udeCongNhanTN::showRegulation() {
  Cohort chosen = chosenCohort();
  if (chosen.major.isEmpty()) chosen.major = treeCode().left(kUnitCode);
  regulation_->setText(chosen.level > 0 ? GetQuyCheText(chosen.regulation()) : QString());
}

void TN_udeCongNhanTN::levelChosen() {
  if (!mayLeaveRows()) return;
  CohortWindow::levelChosen();
  showRegulation();
  grid_->clear();
  followResults({});
}

void TN_udeCongNhanTN::analyseClass() {
  takeTreeNode();
  showRegulation();
}

void TN_udeCongNhanTN::ChonQuyDinh() {
  const Cohort chosen = chosenCohort();
  if (levels_->currentIndex() < 0 || modes_->currentIndex() < 0 || chosen.year.isEmpty())
    throw Refusal("Cần chọn đủ các thông tin về: Cấp đào tạo, Hệ đào tạo, khóa học");
  if (chosen.major.isEmpty()) throw Refusal("Chọn một ngành: mỗi ngành có các môn thi tốt nghiệp riêng.");
  if (!chosen.regulation().graduation)
    throw Refusal("Chưa có quy chế xét tốt nghiệp cho cấp và hình thức đào tạo này.");
  if (!mayLeaveRows()) return;

  const QString node = treeCode();
  showResults(chosen, node.size() == kClassCode ? node : QString());
  grid_->setTitle("Cấp đào tạo: " + levels_->currentText() + " - Hệ: " + modes_->currentText() +
                  " - Ngành: " + majors_->currentText());
  showRegulation();
}

void TN_udeCongNhanTN::showResults(const Cohort& cohort, const QString& onlyClass) {
  followResults([=, this] { showResults(cohort, onlyClass); });
  const Regulation regulation = cohort.regulation();
  const View view = *regulation.graduation;
  const QList<ListedStudent> students = candidatesOf(cohort, onlyClass);
  standings_ = standingsOf(codesOf(students), view);
  if (!isReadingAnew()) decided_.clear();
  for (const auto& [student, decided] : std::as_const(decided_).asKeyValueRange())
    if (std::optional<Standing::Outcome>& outcome = standings_[student].outcome) {
      outcome->mark = decided.mark;
      outcome->rank = decided.rank;
    }
  const RecognitionView shown(view, regulation, *grades::loadMajorRules(cohort.major));
  const bool inEnglish = grid_->column("TenE") > 0 && isReadingAnew();
  layOutAll(shown.layoutName(), personalColumns(studentColumns()) + shown.columns());
  grid_->setFrozen(0, grid_->column("hoten"));
  {
    const grid::Grid::Loading loading(*grid_);
    LoadDanhSach(students);
    for (int row = 1; row <= grid_->rowCount(); ++row)
      shown.fill(*grid_, row, standings_.value(studentAt(row), {.counted = false}));
  }
  if (inEnglish) XemThongTinAnh();
  filter();
}

void TN_udeCongNhanTN::LoadDanhSach(const QList<ListedStudent>& students) {
  const QSet<QString> men = menAmong(codesOf(students));
  for (const ListedStudent& student : students) {
    const int row = addStudent(student);
    grid_->setText(row, "lop", GetThongTinLop(student.code).name);
    grid_->setText(row, "sGioiTinh", men.contains(student.code) ? "Nam" : "Nữ");
    grid_->setText(row, "Noisinh", GetTenDiaPhuong(student.birthplace));
  }
}

void TN_udeCongNhanTN::filter() {
  const QString wanted = outcomes_->currentKey();
  showOnly([&](int row) {
    const std::optional<Standing::Outcome> outcome = standings_.value(studentAt(row)).outcome;
    if (retakenOnly_->isChecked() && !(outcome && outcome->afterRetake)) return false;
    if (wanted == kAll) return true;
    if (!outcome || outcome->rank.name.isEmpty()) return false;  // nothing is decided yet
    if (wanted == kRecognised || wanted == kNotRecognised)
      return grades::isPassing(outcome->rank.code) == (wanted == kRecognised);
    return outcome->rank.item == wanted;
  });
}

/// The council may decide otherwise than the rules; the filters then follow what it decided.
void TN_udeCongNhanTN::takeTypedRank(int row) {
  const auto [code, name] = grades::rankNamed(categories("HA"), grid_->text(row, "XloaiTK").trimmed());
  standings_[studentAt(row)].outcome->rank = {code, name.name, name.item};
}

// --- Register and archive

void TN_udeCongNhanTN::showPanel() {
  if (grid_->rowCount() > 0) panel_->show();
}

void TN_udeCongNhanTN::takeTypedMark(int row) {
  Standing::Outcome& outcome = *standings_[studentAt(row)].outcome;
  outcome.mark = sys::parseNumber(grid_->text(row, "diemTBCTK"));
  if (!outcome.mark) return;
  const QString rounded = sys::formatNumber(*outcome.mark, outcome.pattern);
  outcome.mark = rounded.toDouble();
  grid_->setText(row, "diemTBCTK", rounded);
}

/// Rows without an outcome are left out: they must not overwrite what the register knows.
QList<Recognised> TN_udeCongNhanTN::shownGraduates(const grades::Waiting& waiting) const {
  QList<Recognised> graduates;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (waiting.students.contains(studentAt(row))) continue;
    const std::optional<Standing::Outcome> outcome = standings_.value(studentAt(row)).outcome;
    if (!grid_->isRowVisible(row) || !outcome || (!outcome->mark && outcome->rank.name.isEmpty())) continue;
    if (!outcome->mark || *outcome->mark < 0 || *outcome->mark > 10)
      throw Refusal("Điểm tốt nghiệp phải từ 0 đến 10: " + grid_->text(row, "hoten"));
    graduates.append({studentAt(row), *outcome->mark, outcome->rank.name, grid_->isRowChanged(row)});
  }
  if (graduates.isEmpty() && !waiting.classes.isEmpty()) throw Refusal(grades::openText(waiting.classes));
  return graduates;
}

/// Whom the register has with another result may keep that.
Recorded TN_udeCongNhanTN::store(const QList<Recognised>& graduates, const QStringList& leaving,
                                 const records::Archiving& archiving) {
  Recorded stored;
  askBeforeReplacing(
      [&](const Replacing& decided) { stored = ChuyenVanBang(graduates, leaving, archiving, decided); });
  return stored;
}

/// Names those for whom something was typed that isn't saved: a filter hides them, or their course isn't
/// over.
QString TN_udeCongNhanTN::noteSaved(const grades::Waiting& waiting) {
  QList<int> hidden;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->isRowChanged(row)) {
      continue;
    } else if (grid_->isRowVisible(row) && !waiting.students.contains(studentAt(row))) {
      decided_[studentAt(row)] = *standings_[studentAt(row)].outcome;
      grid_->setRowChanged(row, false);
    } else {
      hidden += row;
    }
  setChanged(!hidden.isEmpty());
  return hidden.isEmpty() ? QString()
                          : "Chưa lưu kết quả đã nhập của những sinh viên đang bị ẩn hoặc chưa thi xong:" +
                                RowNames(*grid_, hidden, "hoten");
}

bool TN_udeCongNhanTN::save() {
  const grades::Waiting waiting = waitingStudents(shownStudents());
  store(shownGraduates(waiting));
  const QString hidden = noteSaved(waiting);
  if (!waiting.classes.isEmpty()) ShowInfoMsg(grades::openText(waiting.classes));
  if (!hidden.isEmpty()) ShowInfoMsg(hidden);
  return hidden.isEmpty();
}

void TN_udeCongNhanTN::saveAndArchive() {
  const grades::Waiting waiting = waitingStudents(shownStudents());
  const QList<Recognised> graduates = shownGraduates(waiting);
  const QString reason = reasons_->currentKey();
  QList<int> leaving;
  if (archives_->isChecked() && reason.isEmpty())
    ShowErrorMsg("Chọn lý do lưu trữ");
  else if (archives_->isChecked())
    leaving = chosenRows(*grid_);
  leaving.removeIf([&](int row) { return waiting.students.contains(studentAt(row)); });
  if (!leaving.isEmpty() &&
      !AskYesNo(QString("Chắc chắn chuyển %1 sinh viên đang chọn trên lưới sang hồ sơ lưu trữ?")
                    .arg(leaving.size()) +
                RowNames(*grid_, leaving, "hoten")))
    leaving.clear();
  const Recorded stored = store(
      graduates, rowKeys(*grid_, leaving),
      {.reason = reason, .day = archives_->isChecked() ? day_->date() : QDate(), .note = note_->text()});
  WriteAudit(windowTitle() + " -> Lưu");
  const QString hidden = noteSaved(waiting);

  QString told = QString("Đã lưu %1 sinh viên vào hồ sơ cấp bằng.").arg(stored.written);
  if (stored.notRecognised > 0)
    told += QString("\n%1 người trong số này không được công nhận tốt nghiệp.").arg(stored.notRecognised);
  if (const qsizetype left = shownStudents().size() - graduates.size(); left > 0)
    told += QString("\n%1 sinh viên không có kết quả tốt nghiệp nên không được lưu.").arg(left);
  if (!stored.archived.isEmpty()) {
    for (const QString& student : stored.archived)
      grid_->setRowColours(grid_->findRow(student), kJustArchived, Qt::black);
    told += QString("\nĐã chuyển %1 sinh viên sang hồ sơ lưu trữ.").arg(stored.archived.size());
  }
  if (!hidden.isEmpty()) told += '\n' + hidden;
  ShowInfoMsg(told + grades::openNote(waiting.classes));
}

// --- For paper

void TN_udeCongNhanTN::printList() {
  ShowReport(*grid_, {.rptHeaderCenter = grid_->title(),
                      .Ntext = grades::ThongKeXepLoai(*grid_, 1, {}, {}, "XloaiTK", false)});
}

void TN_udeCongNhanTN::XemThongTinAnh() {
  if (grid_->column("TenE") > 0) return;
  for (const grid::Column& column : kEnglishColumns) grid_->addColumn(column);
  const QString dateForm = GetConfig("NgayAnh", "dd mmmm yyyy");
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    grid_->setText(row, "TenE", StripAccents(grid_->text(row, "hoten")));
    grid_->setText(row, "ngaySinhE", DateToWords(grid_->text(row, "ngaysinh"), dateForm));
    grid_->setText(row, "GioitinhE", grid_->text(row, "sGioiTinh") == "Nam" ? "Male" : "Female");
    grid_->setText(row, "NoisinhE", StripAccents(grid_->text(row, "Noisinh")));
    grid_->setText(row, "tenNganh", GetTenNganhE(studentAt(row)));
  }
  if (grid_->currentRow() > 0) grid_->setCurrentCell(grid_->currentRow(), "tenNganh");
}
