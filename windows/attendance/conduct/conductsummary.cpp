#include "windows/attendance/conduct/conductsummary.h"

#include <QLabel>

#include "rules/attendance/conductmarks.h"
#include "rules/common/codes.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/levels.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"

using grades::Period;
using grid::Back;
using grid::Cell;
using grid::Centred;

namespace {

// clang-format off
const QList<grid::Column> kSummaryColumns = {
    {"Tongsv",   " Điểm HS/SV",       52,  Cell::Number, Centred},
    {"TongLop",  " Điểm lớp ",        52,  Cell::Number, Centred},
    {"Tongkhoa", " Điểm khoa",        52,  Cell::Number, Centred},
    {"TDKT",     "Điểm khen thưởng",  60,  Cell::Number, Centred, Back(226, 246, 226)},
    {"GCKT",     "Lý do khen thưởng", 120, Cell::Text},
    {"TDKL",     "Điểm Kỷ luật",      52,  Cell::Number, Centred, Back(255, 230, 230)},
    {"GCKL",     "Lý do Kỷ luật",     120, Cell::Text},
    {"MKL",      "Mức Kỷ luật",       80,  Cell::Text},
    {"Tonghd",   " Điểm hội đồng",    60,  Cell::Number, Centred},
    {"XL",       "Xếp loại",          96,  Cell::Text},
    {"GC",       "Ghi chú",           80,  Cell::Text},
};
// clang-format on

grid::Column scoreColumn(const QString& key, const QString& caption) {
  return {key, caption, 56, Cell::Number, Centred, Back(255, 244, 214)};
}
grid::Column rankColumn(const QString& key, const QString& caption) {
  return {key, caption, 96, Cell::Text, Back(226, 246, 226)};
}
QString numbered(const char* text, int number) { return QString(text).arg(number); }

}  // namespace

// --- One term

// clang-format off
const ToolOf<RL_NhapDiem_Sum> RL_NhapDiem_Sum::kTools[] = {
    {"lop",     "Phân tích lớp",           "class",   Right::None,  &RL_NhapDiem_Sum::takeClassFromTree},
    {"refresh", "Đọc dữ liệu",             "refresh", Right::None,  &RL_NhapDiem_Sum::LoaddiemRenLuyen},
    {"chitiet", "Chi tiết phiếu đánh giá", "card",    Right::Print, &RL_NhapDiem_Sum::openSheet, true},
    {"in",      "In danh sách",            "print",   Right::Print, &RL_NhapDiem_Sum::printWithRanks},
};
// clang-format on

RL_NhapDiem_Sum::RL_NhapDiem_Sum(const TreeChoice& theClass)
    : ConductWindow("Tổng hợp điểm rèn luyện kỳ", GetRight("rl_tonghop")) {
  setTools(kTools);
  grid_->setEditable(false);
  makeTermLists([this] { LoaddiemRenLuyen(); });
  makeRankList("XL");
  addChoices({{"Năm học:", years_}, {"Học kỳ:", digits_}, {"", termLabel_}, {"Xếp loại:", ranks_}});
  setContent(grid_);
  safely([&] { choose(theClass); });
}

void RL_NhapDiem_Sum::choose(const TreeChoice& theClass) {
  class_ = theClass.code;
  listYears(class_);
  listRanks(class_);
  LoaddiemRenLuyen();
}

void RL_NhapDiem_Sum::takeClassFromTree() {
  const TreeChoice node = currentChoice();
  kindOf(node.code) == CodeKind::Class ? choose(node) : ShowInfoMsg("Cần chọn một lớp");
}

void RL_NhapDiem_Sum::LoaddiemRenLuyen() {
  followResults([this] { LoaddiemRenLuyen(); });
  const grid::Grid::Loading loading(*grid_);
  layOut(IsQuyDinhMoi(class_) ? "udenhapdiem_RL09_Sum" : "udenhapdiem_SUM", kSummaryColumns);
  const SchoolClass theClass = GetThongTinLop(class_);
  grid_->setTitle(termText() + "\nLớp: " + theClass.name +
                  (theClass.teacher.isEmpty() ? "" : " - GVCN: " + GetHoTenGV(theClass.teacher)));
  requireMarkTable(class_, attendance::kNoMarkTable);
  const int term = termOf(class_);
  if (term == 0) return;
  const QList<ListedStudent> students = listStudents(class_);
  const QHash<QString, attendance::TermConduct> stored = attendance::loadConduct(codesOf(students), term);
  for (const ListedStudent& student : students) {
    const attendance::TermConduct conduct = stored.value(student.code);
    const int row = addStudent(student);
    showPoints(row, "Tongsv", conduct.selfSum);
    showPoints(row, "TongLop", conduct.classSum);
    showPoints(row, "Tongkhoa", conduct.classSum);
    for (const char* points : {attendance::kReward, attendance::kPenalty})
      showPoints(row, points, conduct.pointsOf(points));
    grid_->setText(row, "GCKT", conduct.rewardReason);
    grid_->setText(row, "GCKL", conduct.disciplineReason);
    grid_->setText(row, "MKL", conduct.discipline.formName);
    showPoints(row, "Tonghd", conduct.score);
    showRank(row, "XL", conduct.rank);
    grid_->setText(row, "GC", conduct.note);
  }
  CboLoai_Click();
}

// --- Terms, years and the course

// clang-format off
const ToolOf<RL_Tonghop> RL_Tonghop::kTools[] = {
    {"refresh",    "Đọc lại dữ liệu",                 "refresh", Right::None,  &RL_Tonghop::refresh},
    {"clipsel",    "Chọn hồ sơ vào Clipboard",        "user",    Right::Print, &RL_Tonghop::clipSelected, true},
    {"clipselall", "Chọn tất cả hồ sơ vào Clipboard", "users",   Right::Print, &RL_Tonghop::clipAll},
    {"in",         "Thống kê và In danh sách",        "print",   Right::Print, &RL_Tonghop::printWithRanks, true},
};
// clang-format on

RL_Tonghop::RL_Tonghop(const TreeChoice& theClass)
    : ConductWindow("Tổng hợp điểm rèn luyện", GetRight("ql_thrl")),
      periods_(makeList("cboHK", [this] { refresh(); })) {
  setTools(kTools);
  grid_->setEditable(false);
  makeRankList("XXL");
  addChoices({{"Học kỳ:", periods_}, {"Xếp loại:", ranks_}});
  setContent(grid_);
  safely([&] { choose(theClass); });
}

void RL_Tonghop::choose(const TreeChoice& theClass) {
  class_ = theClass.code;
  listPeriods(*periods_, class_);
  listRanks(class_);
  refresh();
}

void RL_Tonghop::refresh() {
  followResults([this] { refresh(); });
  const Period period = periodOf(periods_->current());
  const grid::Grid::Loading loading(*grid_);
  layOutPeriod(period);
  grid_->setTitle("Lớp: " + GetLopHPInfo(class_) + " - " + periods_->current().text);
  requireMarkTable(class_, attendance::kNoMarkTable);
  const QList<ListedStudent> students = listStudents(class_);
  const grades::MarkBook book = attendance::loadConductBook(codesOf(students));
  for (const ListedStudent& listed : students) {
    const int row = addStudent(listed);
    const grades::StudentMarks* student = book.find(listed.code);
    if (!student) continue;
    if (period.isWholeCourse())
      LoaddiemKhoa(row, *student);
    else if (period.isYear())
      Loaddiemnam(row, *student, period.number());
    else
      LoaddiemRenLuyen(row, *student, period.number());
  }
  CboLoai_Click();
}

void RL_Tonghop::layOutPeriod(const Period& period) {
  QList<grid::Column> columns;
  if (period.isWholeCourse()) {
    for (int term = 1; term <= GetSoHocKyNganh(class_); ++term) {
      columns.append({numbered("TC%1", term), numbered("Điểm (HK%1)", term), 50, Cell::Number, Centred});
      if (term % 2 == 0)
        columns += {scoreColumn(numbered("NA%1", term / 2), numbered("Điểm (Năm%1)", term / 2)),
                    rankColumn(numbered("XL%1", term / 2), numbered("Xếp loại (Năm%1)", term / 2))};
    }
    layOut("udediemRenLuyenRL" + levelAndMode(class_).left(1),
           columns << scoreColumn("KTK", "Điểm khóa") << rankColumn("XXL", "Xếp loại khóa"));
  } else if (period.isYear()) {
    for (const int term : {2 * period.number() - 1, 2 * period.number()})
      columns += {scoreColumn(numbered("TC%1", term), numbered(" Điểm  (HK%1)", term)),
                  rankColumn(numbered("XL%1", term), numbered("Xếp loại (HK%1)", term))};
    layOut("udenhapdiemnam", columns << scoreColumn("TTC", "Tổng công") << rankColumn("XXL", "Xếp loại"));
  } else {
    layOut(
        "udetonghop_RL",
        {scoreColumn("TC", "Tổng công"), rankColumn("XXL", "Xếp loại"), {"GC", "Ghi chú", 120, Cell::Text}});
  }
}

/// Nothing for somebody who has not been assessed.
void RL_Tonghop::showScore(int row, const QString& scoreColumn, const QString& rankColumn,
                           const grades::StudentMarks& student, const Period& period) {
  const std::optional<int> score = grades::GetDiemRenLuyen(student, period);
  if (!score) return;
  showPoints(row, scoreColumn, score);
  showRank(row, rankColumn,
           grades::XepLoaiRenLuyen(student, score, grades::GetKyLuat(student, period, true).level));
}

void RL_Tonghop::LoaddiemRenLuyen(int row, const grades::StudentMarks& student, int term) {
  showScore(row, "TC", "XXL", student, Period::term(term));
}

void RL_Tonghop::Loaddiemnam(int row, const grades::StudentMarks& student, int year) {
  for (const int term : {2 * year - 1, 2 * year})
    showScore(row, numbered("TC%1", term), numbered("XL%1", term), student, Period::term(term));
  showScore(row, "TTC", "XXL", student, Period::year(year));
}

void RL_Tonghop::LoaddiemKhoa(int row, const grades::StudentMarks& student) {
  for (int term = 1; term <= GetSoHocKyNganh(class_); ++term) {
    showPoints(row, numbered("TC%1", term), grades::GetDiemRenLuyenHK(student, term));
    if (const int year = term / 2; term % 2 == 0)
      showScore(row, numbered("NA%1", year), numbered("XL%1", year), student, Period::year(year));
  }
  showScore(row, "KTK", "XXL", student, Period::all());
}
