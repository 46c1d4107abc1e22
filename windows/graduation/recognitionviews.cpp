#include "windows/graduation/recognitionviews.h"

#include "rules/common/lookups/absencerules.h"
#include "system/numberformat.h"
#include "windows/base/listfonts.h"

namespace graduation {
namespace {

using grid::Cell;
using grid::Locked;

enum Shows : quint8 {
  Average,
  Rank,
  Conduct,
  ConductRank,
  Owed,
  Retakes,
  RetakenUnits,
  Components,
  Exam,
  Mark,
  Class
};
// A bit for each view, in their order.
constexpr int kCollege = 1, kVocational = 2, kWorkStudy = 4, kSecondary = 8 | 16, kBy22 = 16;

// clang-format off
constexpr struct Line {
  int views;
  Shows shows;
  const char *key, *caption;
  int width;
} kColumns[] = {
    {kCollege,                Average,      "TKTB",       "ĐTB_TK",                   60},
    {kCollege,                Rank,         "loai",       "Xếp loại toàn khóa",       100},
    {kVocational,             Average,      "diemTBHT",   "Điểm TBHT",                50},
    {kWorkStudy | kSecondary, Average,      "diemTB",     "ĐTB_TK",                   60},
    {kBy22,                   Owed,         "no_TL",      "ĐVHT Chưa TL",             60},
    {kWorkStudy,              Rank,         "XloaiHT",    "Xếp loại (TK)",            100},
    {kSecondary,              Rank,         "loai",       "Xếp loại (TK)",            100},
    {kWorkStudy | kSecondary, Conduct,      "RenLuyen",   "RL",                       36},
    {kWorkStudy | kSecondary, ConductRank,  "RenLuyenXL", "Xếp loại (RL)",            95},
    {~0,                      Components,   "",           "",                         0},
    {kCollege,                Conduct,      "RenLuyen",   "RL",                       36},
    {kCollege,                ConductRank,  "RenLuyenXL", "Xếp loại (RL)",            95},
    {kCollege,                Mark,         "diemTBCTK",  "Điểm XHTN",                55},
    {kCollege,                Owed,         "SoNo",       "ĐVHT nợ",                  50},
    {kVocational,             Exam,         "diemThiTN",  "ĐTB thi TN",               50},
    {kVocational,             Mark,         "diemTBCTK",  "Điểm xếp loại tốt nghiệp", 62},
    {kVocational,             Retakes,      "Sono",       "Số môn thi lại",           55},
    {kVocational,             RetakenUnits, "ssono",      "Môn thi lại",              120},
    {kVocational,             Conduct,      "DiemRL",     "Điểm rèn luyện",           45},
    {kVocational,             ConductRank,  "XloaiRL",    "Xếp loại rèn luyện",       95},
    {kWorkStudy | kSecondary, Exam,         "diemThiTN",  "ĐTBTN",                    55},
    {kWorkStudy,              Mark,         "diemTBCTK",  "Điểm xếp hạng TN",         70},
    {kSecondary,              Mark,         "diemTBCTK",  "Điểm XLTN",                55},
    {kWorkStudy | kSecondary, Retakes,      "Sono",       "Số ĐVHT thi lại",          105},
    {kWorkStudy | kSecondary, RetakenUnits, "SonoGC",     "Các HP thi lại",           120},
    {kCollege | kWorkStudy,   Class,        "XloaiTK",    "Xếp hạng tốt nghiệp",      100},
    {kVocational | kSecondary, Class,       "XloaiTK",    "Xếp loại tốt nghiệp",      100},
};
// clang-format on

const QColor kFailed(255, 128, 128), kExempt(0, 128, 128), kSecondSitting(0, 255, 0),
    kAfterRetake(136, 192, 192), kDecisive(200, 192, 192), kTopic(216, 171, 224);

bool has(View view, const Line& line) { return line.views & 1 << int(view); }

QString keyOf(View view, Shows shows) {
  const auto line =
      std::ranges::find_if(kColumns, [&](const Line& one) { return one.shows == shows && has(view, one); });
  return line == std::end(kColumns) ? QString() : line->key;
}

/// Writes into one row; what a view has no column for goes nowhere.
struct Cells {
  grid::Grid& grid;
  int row;

  void emphasise(const QString& key, const QColor& back, const QColor& fore = Qt::black) const {
    grid.setCellColours(row, key, back, fore);
    grid.setCellFont(row, key, listFont(ListFont::Heading));
  }
  void number(const QString& key, double value, bool failed = false) const {
    if (grid.column(key) == 0) return;
    grid.setText(row, key, sys::formatNumber(value, grid.columnAt(key).format));
    if (failed) emphasise(key, kFailed);
  }
};

}  // namespace

QList<grid::Column> personalColumns(QList<grid::Column> columns) {
  columns.insert(2, {"lop", "Lớp", 100, Cell::Text, Locked});
  columns.insert(4, {"sGioiTinh", "Giới tính", 40, Cell::Text, Locked, grid::Centred});
  columns.append({"Noisinh", "Nơi sinh", 120, Cell::Text, Locked});
  return columns;
}

RecognitionView::RecognitionView(View view, const Regulation& regulation, const grades::MajorRules& major)
    : view_(view), regulation_(regulation), major_(major.major), components_(major.components) {}

QString RecognitionView::layoutName() const {
  if (view_ == View::Vocational) return QString("CongNhannghe%1").arg(int(regulation_.level));
  return view_ == View::College     ? "CongNhanTNDHCD"
         : view_ == View::WorkStudy ? "CongNhanTNVHVL"
                                    : "CongNhanTNTHCN";
}

/// With the major: another one has another subject under the same number, and users rename the columns.
QString RecognitionView::subjectKey(const grades::GraduationComponent& component) const {
  return "TN" + major_ + component.code;
}

QList<grid::Column> RecognitionView::componentColumns() const {
  QList<grid::Column> columns;
  for (const grades::GraduationComponent& component : components_) {
    const QString caption = component.shortName.isEmpty() ? component.name : component.shortName;
    columns.append(
        {subjectKey(component), caption, 44, Cell::Text, Locked, grid::Centred, grid::Format("0.0")});
    if (view_ == View::Vocational && component.topic) columns.last().back = kTopic;
  }
  return columns;
}

QList<grid::Column> RecognitionView::columns() const {
  const bool vocational = view_ == View::Vocational;
  QHash<Shows, QString> captions;
  if (vocational && regulation_.level == Level::Elementary)
    captions = {{Average, "ĐTKM"}, {Mark, "ĐTKKH"}};
  else if (vocational && LoadQuyDinhTietVang(regulation_).bySum)
    captions = {{Average, "ĐTB"}, {Mark, "ĐTN"}};

  QList<grid::Column> columns;
  for (const Line& line : kColumns) {
    if (!has(view_, line)) continue;
    if (line.shows == Components) {
      columns += componentColumns();
      continue;
    }
    grid::Column column(line.key, captions.value(line.shows, line.caption), line.width);
    column.locked = line.shows != Mark && line.shows != Class;
    if (line.shows == Class) column.maxLength = 50;
    if (line.shows == Average) column.format = grades::GetDiemFormat(regulation_);
    if (line.shows == Exam || line.shows == Mark) column.format = regulation_.formats.graduation;
    if (line.shows == Conduct) column.format = "00";
    if (!column.format.isEmpty() || line.shows == Owed) column.kind = Cell::Number;
    if (vocational && line.shows == Retakes) column.align = grid::Align::Centre;
    if (view_ != View::College && (line.shows == Mark || (vocational && line.shows == Average))) {
      column.back = kDecisive;
      column.fore = Qt::black;
    }
    columns += column;
  }
  return columns;
}

void RecognitionView::fill(grid::Grid& grid, int row, const Standing& standing) const {
  if (standing.outcome) {
    fillOutcome(grid, row, *standing.outcome);
  } else {
    grid.setCellLocked(row, keyOf(view_, Mark), true);
    grid.setCellLocked(row, keyOf(view_, Class), true);
  }
  if (!standing.counted) return;
  const Cells cells{grid, row};
  if (standing.average)
    cells.number(keyOf(view_, Average), *standing.average,
                 view_ != View::Vocational && *standing.average < grades::kPass);
  cells.number(keyOf(view_, Conduct), standing.conduct);
  cells.number(keyOf(view_, Owed), standing.owed, standing.owed > 0);
  for (const auto& [shows, text] : {std::pair(Rank, standing.rank),
                                    {ConductRank, standing.conductRank},
                                    {Retakes, standing.retakes},
                                    {RetakenUnits, standing.retakenUnits}})
    grid.setText(row, keyOf(view_, shows), text);
}

void RecognitionView::fillOutcome(grid::Grid& grid, int row, const Standing::Outcome& outcome) const {
  const Cells cells{grid, row};
  const bool tellsSittings = view_ != View::College && view_ != View::WorkStudy;
  for (int i = 0; i < components_.size(); ++i) {
    const QString key = subjectKey(components_[i]);
    const auto& [exempt, mark] = outcome.components.value(i);
    if (exempt) {
      grid.setText(row, key, "M");
      cells.emphasise(key, kExempt, Qt::white);
    } else if (mark.value) {
      cells.number(key, *mark.value, *mark.value < grades::kPass);
      if (tellsSittings && mark.retaken) cells.emphasise(key, kSecondSitting);
    }
  }
  const QString exam = keyOf(view_, Exam), mark = keyOf(view_, Mark);
  if (outcome.exam) cells.number(exam, *outcome.exam, *outcome.exam < grades::kPass);
  if (view_ != View::College) cells.emphasise(mark, kDecisive);
  if (outcome.mark)
    cells.number(mark, *outcome.mark, view_ == View::Secondary22 && *outcome.mark < grades::kPass);
  if (outcome.afterRetake) cells.emphasise(exam.isEmpty() ? mark : exam, kAfterRetake);
  grid.setText(row, keyOf(view_, Class), outcome.rank.name);
}

}  // namespace graduation
