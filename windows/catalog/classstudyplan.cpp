#include "windows/catalog/classstudyplan.h"

#include "grid/listing.h"
#include "rules/catalog/formerunits.h"
#include "rules/common/codes.h"
#include "rules/common/joining.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/grades/book/openunits.h"
#include "widgets/dialogs.h"
#include "windows/base/gridhelpers.h"
#include "windows/lists/files/clipimport.h"
#include "windows/lists/headingrows.h"
#include "windows/shared/pickers/classpicker.h"

using catalog::PlanUnit;
using grid::Cell;
using grid::Locked;
using grid::Names;
using grid::RowName;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"~tt",     "TT",           60,  Cell::Text,   Locked, grid::Centred},
    {"MaHP",    "Mã HP",        65,  Cell::Text,   Locked, Names(RowName::Code)},
    {"TenHP",   "Tên học phần", 210, Cell::Text,   Locked, Names(RowName::Title)},
    {"Heso",    "",             45,  Cell::Number, Locked},
    {"VietTat", "Viết tắt",     60,  Cell::Text,   Locked},
};
const grid::Column kCommonExam = {"thichung", "Thi chung", 130, Cell::Button, Locked};  // by its button only

const grid::Column kYearColumns[] = {
    {"tt",          "TT",                   60,  Cell::Text,   Locked, grid::Centred},
    {"mahp",        "Mã số",                80,  Cell::Text,   Locked},
    {"tenhp",       "Tên học phần/Tên lớp", 250, Cell::Text,   Locked},
    {"VietTat",     "Viết tắt",             100, Cell::Text,   Locked},
    {"heso",        "",                     45,  Cell::Number, Locked, grid::Format("0")},
    {"sogio",       "Tổng số tiết",         45,  Cell::Number, Locked, grid::Format("0")},
    {"LyThuyet",    "Lý thuyết",            45,  Cell::Number, Locked, grid::Format("0")},
    {"ThucHanh",    "Thực hành",            45,  Cell::Number, Locked, grid::Format("0")},
    {"tietKiemTra", "Ôn/Kiểm tra",          50,  Cell::Number, Locked, grid::Format("0")},
    {"magv",        "Giáo viên",            130, Cell::Text,   Locked},
    {"ngaybd",      "Ngày bắt đầu",         80,  Cell::Text,   Locked, grid::Back(255, 224, 192)},
    {"ngaykt",      "Ngày kết thúc",        80,  Cell::Text,   Locked, grid::Back(255, 224, 192)},
    {"ngaythi",     "ngày thi",             80,  Cell::Text,   Locked},
    {"tgThi",       "Thời gian thi",        90,  Cell::Text,   Locked},
    {"ghichu",      "Ghi chú",              90,  Cell::Text,   Locked},
};
// clang-format on

const QColor kTermBack(240, 158, 159), kClassBack(255, 224, 192), kExamBack(128, 255, 128),
    kSubstituted(Qt::blue);

constexpr int kMostTogether = 91;  // classes that the stored list has room for

}  // namespace

// clang-format off
const ToolOf<udeHocBong> udeHocBong::kTools[] = {
    {"open",    "Đọc kế hoạch thực tế cho lớp",          "refresh",  Right::None, &udeHocBong::open},
    {"chuyen",  "Chuyển kế hoạch của ngành cho lớp",     "copy",     Right::Edit, &udeHocBong::ChuyenKhungNganh, true},
    {"save",    "Cập nhật kế hoạch cho lớp",             "save",     Right::Edit, &udeHocBong::SaveData,         true},
    {"ct",      "Xem kế hoạch chi tiết học phần",        "list",     Right::None, &udeHocBong::showLessons,      true},
    {"excel",   "Cập nhật dữ liệu từ Windows Clipboard", "excel",    Right::Edit, &udeHocBong::importCells},
    {"opennam", "Đọc kế hoạch thực tế theo Năm học",     "calendar", Right::None, &udeHocBong::LoadKeHoachNam,   true},
};
// clang-format on

udeHocBong::udeHocBong(const TreeChoice& choice)
    : ChildWindow("Kế hoạch học tập thực tế của lớp", GetRight("ql_kh")),
      views_(new QStackedWidget),
      cboNam_(new ui::ComboList) {
  setTools(kTools);
  cboNam_->setObjectName("cboNam");
  grid_ = addGrid("udeKeHoachLop", kColumns);
  yearGrid_ = addGrid("udelistkhLop", kYearColumns);
  yearGrid_->setEditable(false);
  views_->addWidget(grid_);
  views_->addWidget(yearGrid_);

  yearChoice_ = addChoices({{"Năm học:", cboNam_}});
  setContent(views_);
  setFocusProxy(grid_);

  connect(grid_, &grid::Grid::changed, this, &udeHocBong::tickTerm);
  connect(grid_, &grid::Grid::buttonClicked, this, &udeHocBong::chooseCommonExam);
  connect(grid_, &grid::Grid::activated, this, [this](int row, int column) {
    column == grid_->column(kCommonExam.key) ? chooseCommonExam(row, column) : DoToolBar("ct");
  });
  connect(cboNam_, &ui::ComboList::chosen, this, [this] { DoToolBar("opennam"); });
  choose(choice);
}

void udeHocBong::choose(const TreeChoice& choice) {
  if (!mayLeaveRows()) return;
  Malop_ = choice.code;
  HoTen_ = GetLopHPInfo(Malop_);
  const QString year = cboNam_->currentKey();
  cboNam_->setItems(withAll(FillNamKeHoach("20" + cohortOf(Malop_))));
  if (!cboNam_->selectKey(year)) cboNam_->selectKey("");
  setupColumns();
  Loaddata();
}

void udeHocBong::open() {
  const TreeChoice choice = currentChoice();
  if (choice.kind != "lo") return ShowErrorMsg("Chọn một lớp trên cây tổ chức");
  choose(choice);
}

void udeHocBong::showSchoolYear(bool on) {
  for (const char* key : {"chuyen", "save", "ct", "excel"}) toolBar().setVisible(key, !on);
  yearChoice_->setVisible(on);
  views_->setCurrentWidget(on ? yearGrid_ : grid_);
}

void udeHocBong::setupColumns() {
  terms_ = GetSoHocKyNganh(Malop_);
  QList<grid::Column> columns(std::begin(kColumns), std::end(kColumns));
  columns[3].caption = creditsWord(Malop_);
  for (int term = 1; term <= terms_; ++term)
    columns.append({QString("L%1").arg(term), QString("HK %1").arg(term), 42, Cell::Check});
  columns.append(kCommonExam);
  setColumns(*grid_, columns);
  grid_->setFrozen(0, 3);
}

int udeHocBong::termOf(int column) const {
  const QString key = grid_->columnAt(column).key;
  return key.startsWith('L') ? key.mid(1).toInt() : 0;
}

void udeHocBong::Loaddata() {
  showSchoolYear(false);
  read_ = catalog::loadClassPlan(Malop_);
  {
    const grid::Grid::Loading loading(*grid_);
    grid_->clear();
    grid_->setTitle(QString("%1 - %2 - %3").arg(Malop_, HoTen_, GetTenNganh(Malop_)));
    grid_->setPrintInfo(JoinLayoutValues(Malop_, {}, {}));
    int count = 0;
    for (int term = 1; term <= terms_; ++term) {
      const int heading = grid_->addRow();
      grid_->setRowLevel(heading, grid::Heading);
      grid_->setRowColours(heading, kTermBack);
      standForOthers(*grid_, heading);
      grid_->setText(heading, "TenHP", QString("Học kỳ: %1").arg(term));
      int inTerm = 0;
      for (const PlanUnit& unit : std::as_const(read_)) {
        if (unit.term != term) continue;
        const int row = grid_->addRow(unit.code, term);
        grid_->setRowLevel(row, grid::Group1);
        grid_->setText(row, "~tt", QString("%1.%2").arg(++count).arg(++inTerm));
        grid_->setText(row, "MaHP", unit.code);
        grid_->setText(row, "TenHP", unit.name + (unit.hasSubstitutes ? " + HP thay thế" : ""));
        if (unit.hasSubstitutes) grid_->setCellColours(row, "TenHP", {}, kSubstituted);
        grid_->setNumber(row, "Heso", unit.credits);
        grid_->setText(row, "VietTat", unit.shortName);
        showTerms(row, unit.terms);
        showCommonExam(row, unit.commonExam);
      }
    }
    grid_->sumIntoHeadings("Heso", grid::Group1);
  }
  setChanged(false);
}

void udeHocBong::showTerms(int row, const QSet<int>& terms) {
  for (int term = 1; term <= terms_; ++term)
    grid_->setChecked(row, QString("L%1").arg(term), terms.contains(term));
}

QSet<int> udeHocBong::termsIn(int row) const {
  QSet<int> terms;
  for (int term = 1; term <= terms_; ++term)
    if (grid_->isChecked(row, QString("L%1").arg(term))) terms += term;
  return terms;
}

/// A unit belongs to one term: the new tick takes the others away. On a term's own row it goes to all units
/// below. Only an imported table may have a unit in several terms.
void udeHocBong::tickTerm(int row, int column) {
  if (gClipImportActive) return;
  const int ticked = termOf(column);
  const bool on = grid_->isChecked(row, column), isHeading = grid_->rowLevel(row) == grid::Heading;
  if (!ticked || !(on || isHeading)) return;
  for (const int below : QList<int>{row} + rowsUnder(*grid_, row))
    for (int term = 1; term <= terms_; ++term)
      grid_->setChecked(below, QString("L%1").arg(term), on && term == ticked);
}

/// What the class has begun to study stays where it was, with its lessons and the transcripts of that term.
/// What it hasn't studied doesn't get into a term that the class has behind it: nobody would have marks
/// there, and the whole class would lose that term's result. Nor does what it studies under a former code.
/// Those that move are named, too: somebody may have put them into another term by hand.
void udeHocBong::ChuyenKhungNganh() {
  const catalog::TaughtUnits taught({Malop_});
  const auto isTaughtIn = [&](int row, int term) {
    return taught.contains(Malop_, grid_->rowKey(row), term);
  };
  const grades::MarkBook book = grades::loadMarks(grades::studentsOf(Malop_));
  int firstAhead = 0;
  QHash<QString, QSet<int>> studied;  // also what the curriculum lost
  if (!book.students().empty())
    for (const auto& [term, course] : book.students().front().rules->plan)
      if (taught.contains(Malop_, course.code, term)) {
        firstAhead = std::max(firstAhead, term);
        studied[course.code] += term;
      }
  if (firstAhead && grades::openClasses(book, grades::Period::term(firstAhead)).isEmpty()) ++firstAhead;
  const catalog::FormerUnits former(Malop_);
  QList<int> staying, renewed, late, moved;
  {
    const grid::Grid::Loading loading(*grid_);
    for (int row = 1; row <= grid_->rowCount(); ++row) {
      if (grid_->rowLevel(row) == grid::Heading || grid_->isRowHidden(row)) continue;
      const int ofMajor = int(grid_->rowId(row));
      if (termsIn(row).isEmpty()) showTerms(row, studied.value(grid_->rowKey(row)));  // cleared by now
      const QSet<int> terms = termsIn(row);
      if (terms == QSet<int>{ofMajor}) continue;
      if (std::ranges::any_of(terms, [&](int term) { return isTaughtIn(row, term); })) {
        staying += row;
      } else if (terms.isEmpty() && former.isRenewed(Malop_, grid_->rowKey(row))) {
        renewed += row;
      } else if (ofMajor < firstAhead) {
        late += row;
      } else {
        showTerms(row, {ofMajor});
        if (!terms.isEmpty()) moved += row;
      }
    }
  }
  setChanged(true);
  QStringList told;
  for (const auto& [rows, what] :
       {std::pair(staying, "Lớp đang học hoặc đã học những học phần sau nên vẫn giữ học kỳ cũ:"),
        {renewed, "Lớp đã có những học phần sau theo mã cũ, nên mã mới không vào kế hoạch của lớp:"},
        {late,
         "Khung chương trình xếp những học phần sau vào học kỳ mà lớp đã qua, nên kế hoạch của lớp giữ "
         "nguyên. Học phần nào lớp đã học hoặc sẽ học thì đánh dấu học kỳ đó:"},
        {moved, "Những học phần sau đổi sang học kỳ của khung chương trình:"}})
    if (!rows.isEmpty()) told += what + RowNames(*grid_, rows, "TenHP");
  if (!told.isEmpty()) ShowInfoMsg(told.join("\n\n"));
}

void udeHocBong::SaveData() { save(); }

bool udeHocBong::save() {
  QList<PlanUnit> units;
  bool changed = false;
  for (const int row : grid_->rowsInOrder()) {
    if (grid_->rowLevel(row) == grid::Heading) continue;
    const PlanUnit unit{
        .code = grid_->rowKey(row), .terms = termsIn(row), .commonExam = grid_->code(row, "thichung")};
    units.append(unit);
    const auto seen = std::ranges::find(read_, unit.code, &PlanUnit::code);
    changed |= seen == read_.end() || seen->terms != unit.terms || seen->commonExam != unit.commonExam;
  }
  catalog::StayingUnits staying;
  const auto store = [&](bool intoSchoolPlan) {
    staying = catalog::saveClassPlan(Malop_, units, intoSchoolPlan, read_);
  };
  try {
    const bool intoSchoolPlan =
        changed && catalog::askBeforePlanning("Thêm vào kế hoạch toàn trường.", Malop_, [&] { store(true); });
    QList<int> reopening;
    if (changed)
      for (const QString& unit : catalog::unitsReopeningTerms(Malop_, units, read_))
        reopening += grid_->findRow(unit);
    if (!reopening.isEmpty() &&
        !AskLoss("Nếu lưu, cả lớp sẽ mất điểm trung bình của học kỳ đã qua, vì lớp không học những học phần "
                 "sau trong học kỳ được đánh dấu:" +
                 RowNames(*grid_, reopening, "TenHP") + "\n\nVẫn lưu kế hoạch?"))
      return false;
    store(intoSchoolPlan);
  } catch (const Overtaken&) {
    followPlan();
    throw;
  }
  followPlan();
  setChanged(false);
  if (!staying.isEmpty()) ShowInfoMsg(catalog::stayingText(staying));
  return true;
}

/// Shows what was stored since the plan was read. Elsewhere what the user chose stays.
void udeHocBong::followPlan() {
  QHash<QString, PlanUnit> before;
  for (const PlanUnit& unit : std::as_const(read_)) before.insert(unit.code, unit);
  read_ = catalog::loadClassPlan(Malop_);
  const grid::Grid::Loading loading(*grid_);
  for (const PlanUnit& unit : std::as_const(read_)) {
    const PlanUnit old = before.value(unit.code);
    const int row = grid_->findRow(unit.code);
    if (row && old.terms != unit.terms) showTerms(row, unit.terms);
    if (row && old.commonExam != unit.commonExam) showCommonExam(row, unit.commonExam);
  }
  for (const PlanUnit& unit : std::as_const(read_)) before.remove(unit.code);
  for (const QString& gone : before.keys()) grid_->removeRow(grid_->findRow(gone));
}

void udeHocBong::showLessons() {
  const int row = grid_->currentRow();
  if (row && !grid_->rowKey(row).isEmpty())
    runCommand("ql_baigiang",
               {.kind = "lo", .code = Malop_, .name = HoTen_, .courseUnit = grid_->rowKey(row)});
}

void udeHocBong::importCells() { openClipImport(*grid_); }

void udeHocBong::chooseCommonExam(int row, int column) {
  const QString unit = grid_->rowKey(row);
  if (unit.isEmpty() || !grid_->isEditable()) return;
  udeKH_NganhLop picker(catalog::classesWithUnit(unit, Malop_));
  picker.tick(grid_->code(row, column).split(','));
  if (!ui::dialogs().run(picker)) return;
  QStringList classes = picker.ChonLop().codes;
  if (classes.size() >= kMostTogether)
    return ShowErrorMsg(QString("Chỉ thi chung được tối đa %1 lớp.").arg(kMostTogether));
  if (!classes.isEmpty()) classes.prepend(Malop_);
  showCommonExam(row, classes.join(','));
  setChanged(true);
}

void udeHocBong::showCommonExam(int row, const QString& classes) {
  grid_->setCell(row, "thichung", GetLopHPListText(classes), classes);
  grid_->fitRow(row);
}

void udeHocBong::LoadKeHoachNam() {
  if (!mayLeaveRows()) return;
  const TreeChoice choice = currentChoice();
  const QString node = choice.code.isEmpty() ? Malop_ : choice.code;
  const ui::ComboItem year = cboNam_->current();
  const QList<catalog::PlannedUnit> units = catalog::schoolYearPlan(node, year.key);
  const auto dates = catalog::planDates();

  showSchoolYear(true);
  const grid::Grid::Loading loading(*yearGrid_);
  yearGrid_->clear();
  yearGrid_->changeColumn("heso", [&](grid::Column& column) { column.caption = creditsWord(node); });
  const bool isClass = node.size() == kClassCode;
  const QString period = year.key.isEmpty() ? "TOÀN KHÓA" : "Năm học " + year.text;
  yearGrid_->setTitle(classOrMajor(node, choice.name) + "      " + period);
  yearGrid_->setPrintInfo(JoinLayoutValues(node, {}, period));

  const auto addHeading = [this](int level, const QColor& back, const QString& text) {
    const int row = yearGrid_->addRow();
    yearGrid_->setRowLevel(row, level);
    yearGrid_->setRowColours(row, back);
    yearGrid_->setText(row, "tenhp", text);
  };
  QString plan, classCode;
  int terms = 0, number = 0;
  for (const catalog::PlannedUnit& unit : units) {
    if (unit.plan != plan) {
      plan = unit.plan;
      classCode.clear();
      const catalog::PlanDates term = dates.value(plan);
      const QString begins = dateText(term.begins), ends = dateText(term.ends);
      QString heading = "Học kỳ " + QString::number(++terms);
      if (!begins.isEmpty() || !ends.isEmpty()) heading += QString(" (%1 -> %2)").arg(begins, ends);
      addHeading(grid::Heading, kTermBack, heading);
    }
    if (unit.classCode != classCode) {
      classCode = unit.classCode;
      number = 0;
      if (!isClass) addHeading(grid::Group1, kClassBack, GetLopHPInfo(classCode));
    }
    const int row = yearGrid_->addRow(unit.unit, unit.id);
    yearGrid_->setRowLevel(row, isClass ? grid::Group1 : grid::Group2);
    yearGrid_->setText(row, "tt", QString::number(++number));
    showPlannedUnit(row, unit);
  }
  for (const char* column : {"heso", "sogio", "LyThuyet", "ThucHanh"}) {
    if (!isClass) yearGrid_->sumIntoHeadings(column, grid::Group2);
    yearGrid_->sumIntoHeadings(column, grid::Group1);
  }
}

void udeHocBong::showPlannedUnit(int row, const catalog::PlannedUnit& unit) {
  yearGrid_->setCode(row, "tt", unit.classCode);
  yearGrid_->setText(row, "mahp", unit.unit);
  yearGrid_->setText(row, "tenhp", unit.name);
  yearGrid_->setText(row, "VietTat", unit.shortName);
  yearGrid_->setNumber(row, "heso", unit.credits);
  yearGrid_->setNumber(row, "sogio", unit.hours);
  yearGrid_->setNumber(row, "LyThuyet", unit.theory);
  yearGrid_->setNumber(row, "ThucHanh", unit.practice);
  yearGrid_->setNumber(row, "tietKiemTra", unit.tests);
  yearGrid_->setCell(row, "magv", GetHoTenGV(unit.teacher), unit.teacher);
  yearGrid_->setText(row, "ngaybd", dateText(unit.begins));
  yearGrid_->setText(row, "ngaykt", dateText(unit.ends));
  yearGrid_->setText(row, "ngaythi", dateText(unit.examDate));
  yearGrid_->setText(row, "tgThi", unit.examTime);
  if (unit.examIsSet) yearGrid_->setCellColours(row, "ngaythi", kExamBack);
  yearGrid_->setCell(row, "ghichu", unit.note, unit.plan);
}
