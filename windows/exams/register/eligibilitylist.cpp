#include "windows/exams/register/eligibilitylist.h"

#include <QCheckBox>

#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "windows/base/listfonts.h"
#include "windows/base/smallboxes.h"
#include "windows/exams/register/standingcolours.h"
#include "windows/printing/designedlist.h"
#include "windows/shared/exams/examlist.h"

using exams::Standing;
using grid::Cell;
using grid::Locked;

namespace {

constexpr std::pair<Standing, const char*> kStandings[] = {
    {Standing::Normal, "Bình thường"}, {Standing::Exempt, "Miễn thi"}, {Standing::Deferred, "Chưa thi"},
    {Standing::Banned, "Cấm thi"},     {Standing::Restudy, "Học lại"}, {Standing::Retake, "Thi lại"}};

const QColor kHeading(221, 231, 250), kCarriedOver(224, 224, 224), kBelowMinimum(255, 128, 255);

ui::ComboItem numbered(const QString& text, int number) {
  return {.text = text, .key = QString::number(number), .number = number};
}

}  // namespace

// clang-format off
const ToolOf<ude_DKDT> ude_DKDT::kTools[] = {
    {"load",          "Đọc danh sách",                   "refresh", Right::None,  &ude_DKDT::LoadDanhSachDKDT},
    {"tietvang",      "Quy định tiết vắng",              "clock",   Right::None,  &ude_DKDT::showAbsenceRules},
    {"loc",           "Lọc điểm theo cột",               "filter",  Right::Print, &ude_DKDT::DanhSachThiLai},
    {"xepphong",      "Xếp phòng thi - SBD ",            "room",    Right::None,  &ude_DKDT::numberCandidates, true},
    {"xepphongphach", "Xếp phòng thi - Phách",           "key",     Right::None,  &ude_DKDT::anonymise},
    {"kxthilai",      "Chuyển vào danh sách Thi lại",    "retake",  Right::Edit,  &ude_DKDT::toRetake, true},
    {"kxhoclai",      "Chuyển vào danh sách Học lại",    "restudy", Right::Edit,  &ude_DKDT::toRestudy},
    {"clipsel",       "Chọn hồ sơ vào Clipboard",        "user",    Right::None,  &ude_DKDT::clipSelected, true},
    {"clipselall",    "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::None,  &ude_DKDT::clipAll},
    {"in",            "In danh sách thi",                "exam",    Right::Print, &ude_DKDT::printExamList, true},
    {"inbd",          "In danh sách điểm",               "print",   Right::Print, &ude_DKDT::printMarks},
    {"H",             "Trợ giúp",                        "help",    Right::None,  &ude_DKDT::help},
};
// clang-format on

ude_DKDT::ude_DKDT(const TreeChoice& theClass)
    : StudentListWindow("Xét điều kiện dự thi học phần", GetRight("ql_dk")),
      class_(theClass.code),
      choice_(makeList("cboHK",
                       [this] {
                         choice_.termChosen();
                         LoadDanhSachDKDT();
                       }),
              makeList("cboHocPhan", [this] { LoadDanhSachDKDT(); })),
      countAbsences_(makeBox("bmCheck1", "Xét vắng (Phép + không)",
                             [this] {
                               saveAbsenceSetting(class_, countAbsences_->isChecked());
                               LoadDanhSachDKDT();
                             })),
      standings_(makeList("CboLoai")),
      conditions_(makeList("cboDkien", [this] { filter(); })),
      outcomes_(makeList("cboKetqua")) {
  const bool rightsApart = GetConfig("tachquyenlamdanhsachthi", "0") == "1";
  setTools(kTools, {"loc"}, rightsApart ? QStringList() : QStringList{"xepphongphach"});
  grid_->setEditable(false);
  countAbsences_->setEnabled(gIsAdmin);  // it holds for all classes of the level
  for (const auto& [standing, name] : kStandings) standings_->addItem(numbered(name, int(standing)));
  for (int outcome = 1; outcome <= grades::kOutcomeNames.size(); ++outcome)
    outcomes_->addItem(numbered(grades::kOutcomeNames[outcome - 1], outcome));
  for (ui::ComboList* ticks : {standings_, outcomes_}) {
    ticks->setTickMode(true);
    ticks->setPlaceholderText("Tất cả");
    connect(ticks, &ui::ComboList::ticksChanged, this, &ude_DKDT::filter);
  }
  addChoices({{"Học kỳ:", choice_.terms},
              {"Học phần:", choice_.units},
              {"", countAbsences_},
              {"Trích lọc danh sách:", standings_},
              {"Lọc điều kiện dự thi:", conditions_},
              {"Kết quả:", outcomes_}});
  setContent(grid_);
  choice_.setClass(class_, {{.text = "Tất cả học phần"}});
  safely([this] { LoadDanhSachDKDT(); });
}

void ude_DKDT::LoadDanhSachDKDT() {
  followResults([this] { LoadDanhSachDKDT(); });
  const AbsenceRules rules = LoadQuyDinhTietVang(regulationOf(class_));
  countAbsences_->setChecked(GetConfig(absenceSetting(class_), "1") == "1");
  list_ = exams::judgeClass(class_, choice_.term(), choice_.unit(), countAbsences_->isChecked());
  unit_ = choice_.unit();
  countAbsences_->setToolTip(
      rules.bySum ? QString("Cấm thi lần 1 khi vắng > %1%.\nBuộc Học lại khi vắng > %2%.")
                        .arg(rules.examBan)
                        .arg(rules.restudy)
                  : QString("Không đủ điều kiện dự thi nếu:\nSố tiết vắng LT>%1%.\nSố tiết vắng TH>%2%.")
                        .arg(rules.theory)
                        .arg(rules.practice));
  const int condition = conditions_->currentNumber();
  conditions_->setItems({});
  for (int number = 0;
       number <= int(rules.bySum ? grades::ExamCondition::MustRestudy : grades::ExamCondition::NotEligible);
       ++number)
    conditions_->addItem(numbered(grades::kConditionNames[number], number));
  if (!conditions_->selectNumber(condition)) conditions_->selectNumber(0);

  const grid::Grid::Loading loading(*grid_);
  layOutList(rules.bySum);
  grid_->setTitle((unit_.isEmpty() ? "" : unitTitle(class_, choice_.units->current().text) + '\n') +
                  classTitle(class_));
  for (const exams::JudgedUnit& judged : std::as_const(list_.units)) {
    if (unit_.isEmpty()) addHeading(judged.unit);
    for (const exams::JudgedStudent& one : judged.students) addJudged(judged.unit, one, rules.bySum);
  }
  if (!isReadingAnew()) setTicked("loc", false);
  filter();
}

void ude_DKDT::layOutList(bool bySum) {
  QList<grid::Column> columns = studentColumns();
  if (unit_.isEmpty()) columns[1].width += 32;  // stands in under the headings
  columns[2] = {"hoten1", "Tên HP/Họ và Tên", 160, Cell::Text, Locked};
  columns.insert(2, {"lop", "Lớp", 100, Cell::Text, Locked});
  for (const grades::MarkColumn& mark : std::as_const(list_.columns)) {
    columns.append({mark.key, mark.caption, 44, Cell::Number, Locked, grid::Centred});
    columns.last().format = unit_.isEmpty() ? "0.0" : mark.pattern;
    columns.last().formula = mark.formula;
  }
  // clang-format off
  columns += {{"vLT", bySum ? "Vắng" : "Vắng LT", 44,  Cell::Number, Locked, grid::Centred},
              {"vTH", "Vắng TH",                  44,  Cell::Number, Locked, grid::Centred},
              {"DK",  "Xét dự thi",               150, Cell::Text,   Locked},
              {"kq",  "Kết quả",                  150, Cell::Text,   Locked},
              {"Gc",  "Ghi Chú",                  170, Cell::Text,   Locked}};
  // clang-format on
  if (bySum) columns.removeIf([](const grid::Column& column) { return column.key == "vTH"; });
  layOutAll("qlDieukien", columns);
}

void ude_DKDT::addHeading(const exams::StudiedUnit& unit) {
  const int row = grid_->addRow(unit.code);
  grid_->setRowLevel(row, grid::Heading);
  grid_->setRowColours(row, kHeading);
  grid_->setRowFont(row, listFont(ListFont::Heading));
  grid_->setText(row, "mahs", unit.name);
  grid_->merge(row, "mahs", 1, 3);
  showCount(row, "vLT", unit.periods.theory + (grid_->column("vTH") ? 0 : unit.periods.practice));
  showCount(row, "vTH", unit.periods.practice);
}

void ude_DKDT::addJudged(const exams::StudiedUnit& unit, const exams::JudgedStudent& one, bool bySum) {
  const grades::MarkLine& line = one.line;
  const int row = addStudent(one.student, "hoten1");
  if (unit_.isEmpty()) grid_->setRowLevel(row, grid::Group1);
  grid_->setRowId(row, int(one.standing()));
  grid_->setCode(row, "~stt", unit.code);
  grid_->setText(row, "lop", GetLopHPInfo(one.student.code.left(kClassCode)));
  grid_->setCellColours(row, "lop", exams::colourOf(line.retakes ? Standing::Retake : one.standing()));
  if (line.verdict.carriedOver) grid_->setRowColours(row, kCarriedOver);

  const Regulation regulation = regulationOf(one.student.code);
  const PassMarks pass = passMarks(regulation, regulation.isNew);
  for (const grades::MarkColumn& column : std::as_const(list_.columns))
    if (const auto mark = line.marks.find(column.key); mark != line.marks.end()) {
      showMark(row, column.key, *mark);
      if (*mark < (column.weight == grades::Lan::Assessment ? pass.process : pass.exam))
        grid_->setCellColours(row, column.key, kBelowMinimum);
    }
  showCount(row, "vLT", bySum ? line.missed.total() : line.missed.theory());
  showCount(row, "vTH", line.missed.practice());
  grid_->setText(row, "DK", line.conditionText());
  grid_->setNumber(row, "DK", int(line.verdict.condition));
  grid_->setCell(row, "kq", line.outcomeText(), QString::number(line.verdict.failedComponents));
  grid_->setNumber(row, "kq", int(line.verdict.outcome));
  grid_->setText(row, "Gc", line.note);
}

// --- Filters

bool ude_DKDT::passesFilters(int row) const {
  const auto standing = Standing(grid_->rowId(row));
  const int wanted = conditions_->currentNumber(), condition = int(grid_->number(row, "DK"));
  const auto fits = [&] {
    switch (grades::ExamCondition(wanted)) {
      case grades::ExamCondition::None:
        return true;
      case grades::ExamCondition::Eligible:
        return condition == wanted && standing != Standing::Deferred;
      case grades::ExamCondition::NotEligible:
        return condition >= wanted;
      default:
        return condition == wanted;
    }
  };
  return fits() && isTickedIn(*standings_, int(standing)) &&
         isTickedIn(*outcomes_, int(grid_->number(row, "kq"))) && passesMarkFilter(row);
}

/// A heading shows only over somebody.
void ude_DKDT::filter() {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (!studentAt(row).isEmpty()) continue;
    grid_->setFolded(row, false);
    grid_->setRowVisible(row, false);
  }
  showOnly([this](int row) { return passesFilters(row); });
}

void ude_DKDT::DanhSachThiLai() {
  toggleMarkFilter("loc");
  filter();
}

/// Students count within their unit, also while it is folded. Whoever is in sight has its heading above him.
void ude_DKDT::renumber() {
  bool isOverSomebody = false;
  for (int row = grid_->rowCount(); row > 0; --row) {
    const bool isHeading = studentAt(row).isEmpty();
    if (isHeading && isOverSomebody) grid_->setRowVisible(row, true);
    isOverSomebody = !isHeading && (isOverSomebody || grid_->isRowVisible(row));
  }
  int headings = 0, students = 0;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    const bool isHeading = studentAt(row).isEmpty();
    if (isHeading) students = 0;
    if (!grid_->isRowHidden(row))
      grid_->setText(row, "~stt", QString::number(isHeading ? ++headings : ++students));
  }
}

// --- Tools

void ude_DKDT::showAbsenceRules() { runCommand("QuydinhTietVang", {.kind = "lo", .code = class_}); }

void ude_DKDT::makeExamList(const QString& rightsKey) {
  if (unit_.isEmpty()) throw Refusal("Chọn một học phần để xếp phòng thi.");
  LapDanhSachThi(*grid_, unit_, class_, list_.units.first().unit.commonExam.join(','), rightsKey);
}

void ude_DKDT::registerShown(grades::Repetition repetition) {
  const bool restudy = repetition == grades::Repetition::Restudy;
  QSet<std::pair<QString, QString>> due, staying;
  for (const exams::JudgedUnit& judged : std::as_const(list_.units))
    for (const exams::JudgedStudent& one : judged.students)
      if (one.hasPassed && (restudy || one.line.verdict.outcome != grades::Outcome::Passed))
        staying.insert({one.student.code, judged.unit.code});
      else if (one.isDueTo(repetition))
        due.insert({one.student.code, judged.unit.code});
  QList<grades::Repeater> students;
  QSet<QString> people, others;
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (const QString student = studentAt(row); grid_->isRowVisible(row) && !student.isEmpty()) {
      const QString unit = grid_->code(row, "~stt");
      if (staying.contains({student, unit})) continue;
      students.append({student, unit, grid_->code(row, "kq").toInt()});
      people += student;
      if (!due.contains({student, unit})) others += student;
    }
  if (students.isEmpty())
    throw Refusal(
        shownStudents().isEmpty()
            ? "Không có học viên nào để chuyển."
            : "Không chuyển ai, vì những học viên đang hiển thị đã đạt theo kết quả đã lưu.\nNếu kết quả đã "
              "lưu không đúng, hãy mở \"Cập nhật điểm\" và nhấn \"Cập nhật lại bảng điểm\".");
  QString question = QString("Chắc chắn chuyển vào %1 những học viên đang hiển thị?\n%2 học viên, %3 lượt.")
                         .arg(restudy ? "HỌC LẠI" : "THI LẠI")
                         .arg(people.size())
                         .arg(students.size());
  if (!others.isEmpty())
    question += QString("\n\nTheo kết quả, %1 học viên trong đó không phải %2.")
                    .arg(others.size())
                    .arg(restudy ? "học lại, điểm đã có của họ sẽ được cất riêng" : "thi lại");
  if (!AskLoss(question)) return;
  exams::registerRepeaters(students, repetition);
  LoadDanhSachDKDT();
}

void ude_DKDT::printExamList() {
  ListPrint list{.vKey = "ude_DKDT", .vmaHP = unit_, .Malop = class_};
  if (unit_.isEmpty()) {
    const int heading = grid_->currentRow();
    if (heading == 0 || !studentAt(heading).isEmpty()) throw Refusal("Chọn một học phần để in danh sách thi");
    list.vmaHP = grid_->rowKey(heading);
  } else if (!list_.units.first().unit.commonExam.isEmpty()) {
    list.Malop.clear();
  }
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (grid_->isRowVisible(row) && grid_->code(row, "~stt") == list.vmaHP) list.VlistMaHs += studentAt(row);
  (new InChung(list, window()))->show();
}

void ude_DKDT::printMarks() {
  const bool isNamed =
      conditions_->currentNumber() > 0 && showsOnly([this](int row) { return passesFilters(row); });
  print(isNamed ? "DANH SÁCH " + conditions_->current().text.toUpper() : QString(), {});
}

void ude_DKDT::help() { runCommand("frmGhiChu", {}); }
