#include "windows/statistics/summarywindow.h"

#include <QVBoxLayout>

#include "rules/common/session.h"
#include "rules/statistics/organisation.h"
#include "widgets/sidesplitter.h"
#include "windows/base/gridhelpers.h"

using namespace statistics;

const ToolOf<SummaryWindow> SummaryWindow::kTools[] = {
    {"doc", "Đọc số liệu", "refresh", Right::Print, &SummaryWindow::run},
};

namespace {

constexpr SummaryWindow::Entry kOfOrganisation[] = {
    {"", "Thống kê hồ sơ"},
    {"tkkhoa", "Thống kê theo năm vào trường"},
    {"tkhs", "Thống kê theo giới tính, dân tộc"},
    {"tktuoi", "Thống kê theo độ tuổi"},
    {"tknoisinh", "Thống kê theo nơi sinh"},
    {"luu", "Thống kê hồ sơ lưu"},
    {"", "Thống kê tốt nghiệp"},
    {"tn_khoa1", "Thống kê theo năm vào trường."},
    {"tn_qd1", "Thống kê theo số quyết định."},
    {"", "Môn học/ Mô-đun"},
    {"soluonghs", "Thống kê số lượng hồ sơ"},
    {"baigiang", "Quản lý bài giảng chi tiết."},
    {"viewdiem", "Quản lý view điểm online."},
    {"", "Lớp"},
    {"giaoviencn", "Thống kê chủ nhiệm lớp"},
};

constexpr char kByCohort[] = "Thống kê theo năm vào trường.", kByLabel[] = "Thống kê xếp loại.",
               kByDecision[] = "Thống kê theo số quyết định.";
constexpr SummaryWindow::Entry kGeneral[] = {
    {"", "Thống kê hồ sơ"},
    {"tkkhoa", "Thống kê theo năm vào trường"},
    {"tkhs", "Thống kê theo giới tính, dân tộc"},
    {"tktuoi", "Thống kê theo độ tuổi"},
    {"luu", "Thống kê hồ sơ lưu"},
    {"", "Môn học/ Mô-đun"},
    {"soluonghs", "Thống kê số lượng hồ sơ"},
    {"baigiang", "Thống kê bài giảng chi tiết."},
    {"", "Thống kê kết quả học tập"},
    {"tknam", "Thống kê theo năm đào tạo."},
    {"tkxl", "Thống kê xếp loại điểm học tập theo kỳ."},
    {"tktl", "Thống kê xếp loại điểm tích luỹ."},
    {"tklenlop", "Thống kê kết quả học tập."},
    {"", "Thống kê tốt nghiệp chính quy"},
    {"tn_khoa1", kByCohort},
    {"tn_xl1", kByLabel},
    {"tn_qd1", kByDecision},
    {"", "Thống kê tốt nghiệp GDTC"},
    {"tn_khoa2", kByCohort},
    {"tn_xl2", kByLabel},
    {"tn_qd2", kByDecision},
    {"", "Thống kê tốt nghiệp GDQP"},
    {"tn_khoa3", kByCohort},
    {"tn_xl3", kByLabel},
    {"tn_qd3", kByDecision},
    {"", "Thống kê tốt nghiệp Chứng chỉ"},
    {"tn_khoa4", kByCohort},
    {"tn_xl4", kByLabel},
    {"tn_qd4", kByDecision},
};

bool takesYear(const QString& kind) { return kind.startsWith("tn_"); }
bool takesTerm(const QString& kind) { return kind == "tknam" || kind == "tkxl" || kind == "tklenlop"; }

/// Those that follow the organisation in place of the majors' outline.
std::optional<Table> organisationTable(const QString& kind, const QString& node) {
  if (kind == "soluonghs") return ThongKeNganhLop(node);
  if (kind == "baigiang") return ThongKeBaiGiangLop(node, CurriculumView::Lessons);
  if (kind == "viewdiem") return ThongKeBaiGiangLop(node, CurriculumView::PublishedMarks);
  if (kind == "giaoviencn") return TKChuNhiem(node);
  return {};
}

}  // namespace

SummaryWindow::SummaryWindow(const QString& caption, const QString& command, std::span<const Entry> catalogue,
                             Outline outline)
    : StatisticsWindow(caption, command),
      outline_(outline),
      catalogue_(addList("udeTK_Hoso")),
      figures_(addList({})),
      year_(makeList("cboNam", years(), [this] { run(); })),
      term_(makeList("cboHK", outline == Outline::Units ? resultTerms() : ui::ComboItems(),
                     [this] { run(); })) {
  setTools(kTools);
  year_->selectNumber(0);
  if (!term_->selectNumber(1)) term_->setCurrentIndex(0);
  yearLine_ = addChoices({{"Năm tốt nghiệp:", year_}});
  termLine_ = addChoices({{"Học kỳ:", term_}});
  // Beside the catalogue, which must not move between the two clicks of a double click.
  auto* side = new QWidget;
  auto* parts = new QVBoxLayout(side);
  parts->setContentsMargins({});
  parts->setSpacing(0);
  parts->addWidget(yearLine_);
  parts->addWidget(termLine_);
  parts->addWidget(figures_, 1);
  splitter_ = new ui::SideSplitter(catalogue_, side);
  splitter_->setPanelWidth(fontMetrics().horizontalAdvance('0') * 43);
  setContent(splitter_);

  Table table{.columns = {textColumn("STT", "", 24), textColumn("ten", "Tên báo cáo", 245)}};
  for (const Entry& entry : catalogue) {
    const bool heading = !*entry.key;
    table.rows.append({.level = heading ? 0 : 16,
                       .key = entry.key,
                       .texts = {{"ten", entry.caption}},
                       .tint = heading ? tint::kBlue : QColor(),
                       .bold = heading});
  }
  showTable(*catalogue_, table);
  connect(catalogue_, &grid::Grid::currentChanged, this, &SummaryWindow::offerChoices);
  connect(catalogue_, &grid::Grid::activated, this, [this] { safely([&] { run(); }); });
  catalogue_->setCurrentCell(2, "ten");  // the first statistic
  offerChoices();
  run();
}

QString SummaryWindow::chosenKind() const {
  return catalogue_->currentRow() > 0 ? catalogue_->rowKey(catalogue_->currentRow()) : QString();
}

void SummaryWindow::offerChoices() {
  yearLine_->setVisible(takesYear(chosenKind()));
  termLine_->setVisible(takesTerm(chosenKind()));
}

void SummaryWindow::run() {
  const QString kind = chosenKind();
  if (kind.isEmpty()) return;
  const TreeChoice node = chosenNode();
  int group = catalogue_->currentRow();  // several have statistics of one name
  while (!catalogue_->rowKey(group).isEmpty()) --group;
  QString title = catalogue_->text(group, "ten") + '\n' + catalogue_->text(catalogue_->currentRow(), "ten");
  if (title.endsWith('.')) title.chop(1);
  QString filter;
  if (std::optional<Table> table = organisationTable(kind, node.code)) {
    figures_->setLayoutName(kind == "giaoviencn" ? "LOPGIAOVIENCN" : "ThongKe_NganhLop_BaiGiang");
    followResults({});
    showTable(*figures_, *table);
    filter = table->title;
  } else {
    const SummaryRequest request{outline_, node.code, year_->currentNumber(), term_->currentKey()};
    follow([=, this] {
      const QString title = figures_->title();
      Table summed = summary(kind, request);
      if (isReadingAnew()) summed.title = title;
      figures_->setLayoutName("udeTK_Hoso" + kind);
      showTable(*figures_, summed);
      ResetGridColWidths(*figures_, 6);
    });
    filter = figures_->title();
  }
  if (takesYear(kind) && year_->currentNumber() > 0) title += " - Năm tốt nghiệp " + year_->currentText();
  if (takesTerm(kind)) title += " - " + term_->currentText();
  if (!filter.isEmpty()) title += " - " + filter;
  if (kind != "soluonghs") title = withCohort(title);  // that one counts the whole faculty
  figures_->setTitle(title);
}

udeTK_HosoTC::udeTK_HosoTC()
    : SummaryWindow("Thống kê tổng hợp (Tổ chức)", "bc_th", kOfOrganisation, Outline::ManagingFaculties) {}

BC_BaoCaoChung::BC_BaoCaoChung() : SummaryWindow("Báo cáo chung", "tsonline", kGeneral, Outline::Units) {
  constexpr int kTwipsInPixel = 15;
  if (const int twips = iniFile().read("Position", "pleftbaocao").toInt(); twips > 0)
    splitter_->setPanelWidth(twips / kTwipsInPixel);
  connect(splitter_, &ui::SideSplitter::panelChanged, this, [this] {
    rememberHere("Position", "pleftbaocao", QString::number(splitter_->panelWidth() * kTwipsInPixel));
  });
}
