#include "windows/admissions/noticewindow.h"

#include <QHBoxLayout>
#include <QLineEdit>
#include <QScreen>

#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "widgets/dialogs.h"
#include "windows/admissions/boxes.h"
#include "windows/admissions/noticepagepanel.h"
#include "windows/base/boxsettings.h"
#include "windows/base/gridhelpers.h"
#include "windows/base/guarded.h"
#include "windows/printing/showreport.h"

using namespace admissions;
using grid::Cell, grid::Locked;

namespace {

constexpr char kWindow[] = "udeGiaybao", kLetter[] = "giaybao";

// clang-format off
const grid::Column kColumns[] = {
    {"TT",    "TT",        30,  Cell::RowNumber},
    {"loai",  "Thông tin", 150, Cell::Text,   Locked, grid::Back(188, 207, 249), grid::Names(grid::RowName::Title)},
    {"nd",    "Nội dung",  420, Cell::Memo,   grid::MaxLength(kLongestSetting)},
    {"Fontn", "Font",      120, Cell::Text},
    {"Fonts", "Size",      40,  Cell::Number},
    {"FontB", "Bold",      40,  Cell::Check},
    {"FontI", "Italic",    40,  Cell::Check},
    {"canh",  "Alignment", 72,  Cell::Number, grid::Format("0")},
};

constexpr std::pair<int, const char*> kLabels[] = {
    {NoticePlace::Number,       "Số thông báo"},
    {NoticePlace::Title,        "TIÊU ĐỀ "},
    {NoticePlace::Subject1,     "Về việc 1 "},
    {NoticePlace::Subject2,     "Về việc 2 "},
    {NoticePlace::Addressee,    "Kinh gửi"},
    {NoticePlace::FirstBody,    "Nội dung"},
    {NoticePlace::SignerTitle,  "Chức vụ người ký"},
    {NoticePlace::SignerDeputy, "Người ký thay"},
    {NoticePlace::SignerName,   "Tên người ký"},
    {NoticePlace::Note,         "Ghi chú"},
    {NoticePlace::FirstExtra,   "Thông tin thêm"},
};
// clang-format on

const QColor kFixedLine(224, 224, 224);
const LineFormat kUnformatted{.font = {}};
constexpr int kLongestName = 50;
constexpr int kLetterTop = 300;  // twips over the letter's head in the preview

/// The tools that are about templates and their blocks, of which the letter has none.
constexpr const char* kOfNotices[] = {"them",    "sua", "xoa",  "moi",    "chen",
                                      "xoadong", "up",  "down", "tuybien"};

}  // namespace

// clang-format off
const ToolOf<udeGiaybao> udeGiaybao::kTools[] = {
    {"them",    "Thêm",                  "add",      Right::Edit,  &udeGiaybao::addTemplate},
    {"sua",     "Sửa",                   "edit",     Right::Edit,  &udeGiaybao::saveTemplate},
    {"xoa",     "Xóa",                   "delete",   Right::Delete, &udeGiaybao::deleteTemplate},
    {"doc",     "Đọc",                   "refresh",  Right::None,  &udeGiaybao::readAgain, true},
    {"save",    "Cập nhật",              "save",     Right::Edit,  &udeGiaybao::saveAll},
    {"moi",     "Làm mới",               "word",     Right::Edit,  &udeGiaybao::beginAnew},
    {"chen",    "Chèn",                  "right",    Right::Edit,  &udeGiaybao::insertLine, true},
    {"xoadong", "Xoá dòng",              "clear",    Right::Edit,  &udeGiaybao::deleteLine},
    {"up",      "Di chuyển lên trên",    "up",       Right::Edit,  &udeGiaybao::moveUp},
    {"down",    "Di chuyển xuống dưới",  "down",     Right::Edit,  &udeGiaybao::moveDown},
    {"paste",   "Paste Clip",            "paste",    Right::Edit,  &udeGiaybao::pasteCells},
    {"tuybien", "Tuỳ biến",              "settings", Right::None,  &udeGiaybao::togglePanel, true},
    {"xem",     "Xem trang in",          "print",    Right::Print, &udeGiaybao::preview},
    {"thu",     "Thu nhỏ danh sách",     "eye-off",  Right::None,  &udeGiaybao::toggleSize, true},
    {"xong",    "Xong",                  "close",    Right::None,  &udeGiaybao::finish},
};
// clang-format on

udeGiaybao::udeGiaybao(const TreeChoice& choice)
    : ChildWindow("Tuỳ biến in thông báo", GetRight(kNoticeCommand)),
      grid_(addGrid("udeinThongbao", kColumns)),
      panel_(new NoticePagePanel(may(Right::Edit))),
      content_(new QWidget),
      templates_(choiceList("cboLoai", {})),
      papers_(choiceList("cboGiay", {{.text = "A4 Ngang ", .number = int(NoticePaper::A4Landscape)},
                                     {.text = "A4 đứng", .number = int(NoticePaper::A4)},
                                     {.text = "A4 đứng (2xA5)", .number = int(NoticePaper::TwoOnA4)},
                                     {.text = "A5 Ngang", .number = int(NoticePaper::A5Landscape)}})),
      models_(choiceList("cboMau", {{.text = "1 (Đào tạo)", .number = int(NoticeModel::Training)},
                                    {.text = "2 (tuyển sinh)", .number = int(NoticeModel::Admissions)}})),
      name_(new QLineEdit) {
  setTools(kTools);
  addBoxes();
  auto* line = new QHBoxLayout(content_);
  line->setContentsMargins({});
  line->addWidget(grid_, 1);
  line->addWidget(panel_);
  panel_->hide();
  content_->setFocusProxy(grid_);
  setContent(content_);
  connect(grid_, &grid::Grid::changing, this, [this](int, int column, const QString& text, bool& accept) {
    if (column != grid_->column("canh") || text.isEmpty() || QString("0 1 2").split(' ').contains(text))
      return;
    ShowRefusal("Chỉ nhận 0 (trái), 1 (giữa) hoặc 2 (phải)");
    accept = false;
  });
  connect(grid_, &grid::Grid::changed, this, &udeGiaybao::dressText);
  connect(panel_, &NoticePagePanel::edited, this, [this] { setChanged(true); });
  // Wide, or the tools for saving and closing lose their captions.
  resize(QSize(fontMetrics().averageCharWidth() * 186, fontMetrics().height() * 40)
             .boundedTo(screen()->availableSize() * 0.96));

  if (LoadComboSetting(kWindow, *papers_).isEmpty()) papers_->selectNumber(int(NoticePaper::TwoOnA4));
  offerTemplates(0);
  if (LoadComboSetting(kWindow, *templates_).isEmpty()) templates_->setCurrentIndex(0);
  udeGiaybao::choose(choice);
}

void udeGiaybao::addBoxes() {
  name_->setObjectName("txtTen");
  name_->setMaxLength(kLongestName);
  name_->setMinimumWidth(fontMetrics().averageCharWidth() * 28);
  for (QWidget* box : std::initializer_list<QWidget*>{name_, papers_, models_}) {
    box->setEnabled(may(Right::Edit));
    countEntry(*box);
  }
  boxes_ = addChoices({{"Mẫu in:", templates_}, {"Tên:", name_}, {"Giấy:", papers_}, {"Mẫu:", models_}});
  connect(templates_, &ui::ComboList::chosen, this, [this] {
    safely([this] { followTemplate(); });
    templates_->selectNumber(notice_.id);
  });
  connect(papers_, &ui::ComboList::chosen, this,
          [this] { safely([this] { SaveComboSetting(kWindow, *papers_); }); });
}

void udeGiaybao::choose(const TreeChoice& choice) {
  vmaCanIn_ = choice.print.isEmpty() ? clippedStudents() : choice.students;
  const bool isLetter = choice.print == kLetter;
  if (grid_->rowCount() > 0 && (isLetter == isLetter_ || !mayLeaveRows())) return;
  isLetter_ = isLetter;
  for (const char* tool : kOfNotices) toolBar().setEnabled(tool, !isLetter);
  boxes_->setVisible(!isLetter && !content_->isHidden());
  panel_->hide();
  read();
}

// --- Showing

void udeGiaybao::offerTemplates(int chosen) {
  ui::ComboItems items;
  for (const NoticeTemplate& one : noticeTemplates()) items.append({.text = one.name, .number = one.id});
  templates_->setItems(items);
  templates_->selectNumber(chosen);
}

void udeGiaybao::followTemplate() {
  const int chosen = templates_->currentNumber();
  if (!mayLeaveRows()) return;
  templates_->selectNumber(chosen);
  SaveComboSetting(kWindow, *templates_);
  read();
}

void udeGiaybao::read() {
  if (isLetter_) {
    letter_ = loadLetterLayout();
    showLines(letter_.lines);
  } else {
    notice_ = loadNoticeLayout(noticeKey(templates_->currentNumber()));
    showTemplate(notice_);
    panel_->setPage(notice_.page);
    showLines(notice_.lines);
  }
  setChanged(false);
}

void udeGiaybao::showTemplate(const NoticeTemplate& notice) {
  name_->setText(notice.name);
  if (notice.id == 0) return;
  if (!papers_->selectNumber(int(notice.paper))) papers_->selectNumber(int(NoticePaper::A5Landscape));
  models_->selectNumber(int(notice.model));
}

void udeGiaybao::readAgain() {
  if (mayLeaveRows()) read();
}

void udeGiaybao::showLines(std::span<const NoticeLine> lines) {
  const QString current = grid_->rowKey(grid_->currentRow());
  const int column = grid_->currentColumn();
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  for (int number = 1; const NoticeLine& line : lines) {
    const int row = grid_->addRow(QString::number(number));
    if (isLetter_)
      grid_->setText(row, "loai", kLetterPlaces[number - 1].label);
    else if (blockEnd(number) == 0)
      grid_->setRowColours(row, kFixedLine);
    showLine(number++, line);
  }
  if (!isLetter_)
    for (const auto& [line, label] : kLabels) grid_->setText(rowOf(line), "loai", label);
  grid_->numberRows();
  grid_->setCurrentCell(grid_->findRow(current), column);
}

/// The user may have sorted the lines to look at them.
int udeGiaybao::rowOf(int line) const { return grid_->findRow(QString::number(line)); }

int udeGiaybao::chosenLine() const { return grid_->rowKey(chosenRow(*grid_)).toInt(); }

void udeGiaybao::showLine(int number, const NoticeLine& line) {
  const int row = rowOf(number);
  const LineFormat format = line.format.value_or(kUnformatted);
  grid_->setText(row, "nd", line.text);
  grid_->setText(row, "Fontn", format.font);
  grid_->setNumber(row, "Fonts", format.size);
  grid_->setChecked(row, "FontB", format.bold);
  grid_->setChecked(row, "FontI", format.italic);
  grid_->setText(row, "canh",
                 format.align == LineFormat::Align::Unset ? QString() : QString::number(int(format.align)));
  dressText(row);
}

void udeGiaybao::dressText(int row) {
  constexpr grid::Align kAligns[] = {grid::Align::Left, grid::Align::Centre, grid::Align::Right};
  const LineFormat format = lineAt(grid_->rowKey(row).toInt()).format.value_or(kUnformatted);
  QFont font("Times New Roman");
  font.setPointSizeF(format.size);
  font.setBold(format.bold);
  font.setItalic(format.italic);
  grid_->setCellFont(row, "nd", font);
  grid_->setCellAlign(
      row, "nd",
      format.align == LineFormat::Align::Unset ? grid::Align::Default : kAligns[int(format.align)]);
  grid_->fitRow(row);
}

NoticeLine udeGiaybao::lineAt(int number) const {
  const int row = rowOf(number);
  LineFormat format{.font = grid_->text(row, "Fontn").remove(','),
                    .bold = grid_->isChecked(row, "FontB"),
                    .italic = grid_->isChecked(row, "FontI")};
  if (const double size = grid_->number(row, "Fonts"); size > 0) format.size = size;
  if (const QString align = grid_->text(row, "canh"); align == "0" || align == "1" || align == "2")
    format.align = LineFormat::Align(align.toInt());
  // A cell of several lines is stored as the papers read it.
  return {grid_->text(row, "nd").replace('\n', '|'),
          format == kUnformatted ? std::nullopt : std::optional(format)};
}

NoticeLayout udeGiaybao::editedNotice() const {
  NoticeLayout edited = notice_;
  edited.name = name_->text().trimmed();
  edited.paper = NoticePaper(papers_->currentNumber());
  edited.model = NoticeModel(models_->currentNumber());
  edited.page = panel_->page();
  for (int line = 1; line <= grid_->rowCount(); ++line) edited.line(line) = lineAt(line);
  return edited;
}

// --- Storing

bool udeGiaybao::save() {
  if (isLetter_) {
    Edited<LetterLayout> letter{letter_, letter_};
    for (int line = 1; line <= grid_->rowCount(); ++line)
      letter.now.lines.at(size_t(line - 1)) = lineAt(line);
    storeAndShow(
        letter, [&] { saveLetterLayout(letter); },
        [&] {
          letter_ = letter.seen;
          showLines(letter.now.lines);
        });
  } else if (const NoticeLayout notice = editedNotice(); notice.id == 0 && !notice.name.isEmpty()) {
    addNotice(notice);
  } else {
    saveParts(notice, [this](const Edited<NoticeLayout>& notice) {
      notice_ = notice.seen;
      showTemplate(notice.now);
      panel_->setPage(notice.now.page);
      showLines(notice.now.lines);
    });
  }
  setChanged(false);
  return true;
}

void udeGiaybao::saveParts(const NoticeLayout& layout,
                           const std::function<void(const Edited<NoticeLayout>&)>& show) {
  Edited<NoticeLayout> notice{notice_, layout};
  storeAndShow(
      notice, [&] { saveNoticeLayout(notice); }, [&] { show(notice); });
  offerTemplates(notice_.id);
  setChanged(editedNotice() != notice_);
}

void udeGiaybao::addTemplate() {
  NoticeLayout layout = editedNotice();
  layout.name = ui::dialogs().input("Mẫu in", "Nhập tên Mẫu in", {}).value_or(QString()).trimmed();
  if (!layout.name.isEmpty()) addNotice(layout);
}

void udeGiaybao::addNotice(const NoticeLayout& notice) {
  offerTemplates(addNoticeTemplate(notice));
  SaveComboSetting(kWindow, *templates_);
  read();
}

/// Its name, paper and model.
void udeGiaybao::saveTemplate() {
  if (notice_.id == 0) return;
  NoticeLayout layout = notice_;
  static_cast<NoticeTemplate&>(layout) = editedNotice();
  saveParts(layout, [this](const Edited<NoticeLayout>& notice) {
    static_cast<NoticeTemplate&>(notice_) = notice.seen;
    showTemplate(notice.now);
  });
}

void udeGiaybao::deleteTemplate() {
  if (notice_.id == 0 || !AskLoss("Chắc chắn xóa Mẫu in này\n" + templates_->current().text)) return;
  deleteNoticeTemplate(notice_.id);
  offerTemplates(0);
  read();
}

void udeGiaybao::beginAnew() {
  if (!mayLeaveRows()) return;
  showLines(loadNoticeLayout(noticeKey(0)).lines);
  setChanged(notice_.id != 0);
}

// --- Lines

/// The last line of the block that a line lies in; 0 for a fixed line.
int udeGiaybao::blockEnd(int line) const {
  if (line >= NoticePlace::FirstBody && line <= NoticePlace::LastBody) return NoticePlace::LastBody;
  return line >= NoticePlace::FirstExtra && line <= NoticePlace::LastExtra ? NoticePlace::LastExtra : 0;
}

void udeGiaybao::insertLine() {
  const int line = chosenLine(), last = blockEnd(line);
  if (last == 0) throw Refusal("Không được thêm dòng này");
  if (!AskLoss(QString("Chèn dòng tại dòng: %1 và Xoá dòng thứ: %2").arg(line).arg(last))) return;
  for (int below = last; below > line; --below) showLine(below, lineAt(below - 1));
  showLine(line, {});
  setChanged(true);
}

void udeGiaybao::deleteLine() {
  const int line = chosenLine(), last = blockEnd(line);
  if (last == 0) throw Refusal("Không được xoá dòng này");
  if (!AskLoss(QString("Xoá dòng: %1 ").arg(line))) return;
  for (int below = line; below < last; ++below) showLine(below, lineAt(below + 1));
  showLine(last, {});
  setChanged(true);
}

void udeGiaybao::moveLine(int step) {
  const int line = chosenLine(), other = line + step;
  if (blockEnd(line) == 0 || blockEnd(line) != blockEnd(other)) return;
  const NoticeLine moved = lineAt(line);
  showLine(line, lineAt(other));
  showLine(other, moved);
  grid_->setCurrentCell(rowOf(other), grid_->currentColumn());
  setChanged(true);
}

// --- The window

void udeGiaybao::togglePanel() {
  if (NoticeLayout layout = notice_; std::exchange(layout.page, panel_->page()) != panel_->page())
    saveParts(layout, [this](const Edited<NoticeLayout>& notice) {
      notice_.page = notice.seen.page;
      panel_->setPage(notice.now.page);
    });
  panel_->setVisible(panel_->isHidden());
}

/// Down to its tools, so that the preview behind it can be seen.
void udeGiaybao::toggleSize() {
  const bool grows = content_->isHidden();
  if (!grows) fullHeight_ = height();
  content_->setVisible(grows);
  boxes_->setVisible(grows && !isLetter_);
  toolBar().setCaption("thu", grows ? "Thu nhỏ danh sách" : "Mở rộng danh sách");
  layout()->activate();
  resize(width(), grows ? fullHeight_ : toolBar().sizeHint().height());
}

void udeGiaybao::preview() {
  if (vmaCanIn_.isEmpty()) throw Refusal("Không có sinh viên để in");
  // Papers print what is stored. Edits that the user doesn't want stored yet stay in the window.
  if (!AskSaveChanges(hasChanges(), [this] { return save(); })) return;
  const QString students = vmaCanIn_.join(',');
  ShowPrintout(isLetter_ ? gReport().InTrungTuyen(students, kLetterTop)
                         : gReport().InThongbao(students, noticeKey(notice_.id)),
               "In thông báo tự tạo");
}
