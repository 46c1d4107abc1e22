#include "windows/shared/exams/examparts.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRegularExpressionValidator>

#include "reportlib/core/clsreport.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/messages.h"
#include "rules/common/visibility.h"
#include "widgets/combolist.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/shared/students/studentlistwindow.h"

using grid::Cell;

namespace exams {
namespace {

// clang-format off
const grid::Column kCandidateColumns[] = {
    {"~1",       "TT",        30,  Cell::RowNumber},
    {"mahs",     "SBD",       60,  Cell::Text,   grid::Locked, grid::Centred, grid::Names(grid::RowName::Number)},
    {"hoten",    "Họ và tên", 150, Cell::Text,   grid::Locked, grid::Names(grid::RowName::Title)},
    {"ngaySinh", "Ngày sinh", 80,  Cell::Text,   grid::Locked, grid::Centred},
    {"NoiSinh",  "Nơi sinh",  100, Cell::Text,   grid::Locked},
    {"Lop",      "Lớp",       130, Cell::Text,   grid::Locked},
    {"SoPhach",  "phách",     50,  Cell::Number, grid::Format("0")},
    {"tui",      "Túi",       35,  Cell::Number, grid::Format("0")},
    {"GhiChu",   "Ghi chú",   100, Cell::Text,   grid::MaxLength(250)},
};
// clang-format on

}  // namespace

QLineEdit* shortBox(int characters, int longest) {
  auto* box = new QLineEdit;
  box->setMaxLength(longest);
  box->setFixedWidth(box->fontMetrics().horizontalAdvance('0') * (characters + 3));
  return box;
}

void requireSeating(qsizetype students, qsizetype rooms) {
  if (students == 0) throw Refusal("Không có hồ sơ để xếp phòng");
  if (rooms == 0)
    throw Refusal(
        "Chưa có phòng để xếp. Thêm phòng trong Danh mục -> Danh sách phòng học và đánh dấu Xếp lịch.");
}

NumberBoxes::NumberBoxes() : prefix_(shortBox(4, 10)), first_(shortBox(5, 9)), length_(shortBox(2, 2)) {
  const NumberPattern last = lastNumberPattern();
  auto* line = new QHBoxLayout(this);
  line->setContentsMargins({});
  for (const auto& [caption, name, box, text] :
       {std::tuple{"Số báo danh: Ký tự đầu", "txtSBD", prefix_, last.prefix},
        {"Bắt đầu", "txtSau", first_, last.first},
        {"Số ký tự", "txtDai", length_, last.length}}) {
    box->setObjectName(name);
    box->setText(text);
    if (box != prefix_) box->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), box));
    line->addWidget(new QLabel(caption));
    line->addWidget(box);
  }
  prefix_->setToolTip("Chuỗi bắt đầu");
}

NumberPattern NumberBoxes::pattern() const {
  return {prefix_->text().trimmed(), first_->text(), length_->text()};
}

void listRounds(ui::ComboList& box, const QList<Exam>& rounds) {
  const int chosen = box.currentNumber();
  ui::ComboItems items;
  for (const Exam& round : rounds) {
    const char* kind = round.kind == Kind::Entrance     ? "Thi tuyển"
                       : round.kind == Kind::Graduation ? "Môn tốt nghiệp"
                                                        : "Môn học";
    items.append({.text = titleOf(round), .number = int(round.id), .more = {kind, round.held ? "x" : ""}});
  }
  box.setHeader({"Tên khóa", "Loại", "Đã thi"});
  box.setItems(items);
  box.selectNumber(chosen);
}

ui::ComboItems subjectItems(const QList<Subject>& subjects) {
  ui::ComboItems items;
  for (const auto& [code, name] : subjects) items.append({.text = name, .key = code, .more = {code}});
  return items;
}

bool askForNewCodes() {
  return AskLoss(
      "Mọi thí sinh đã có số phách. Phát sinh số phách mới cho tất cả?\n"
      "Bài thi đã ghi số phách cũ sẽ không còn đúng người.");
}

void tellOf(const Remarks& remarks) {
  if (!remarks.isEmpty()) ShowInfoMsg(linesOf(remarks).join('\n'));
}

std::span<const grid::Column> candidateColumns() { return kCandidateColumns; }

void showCandidates(grid::Grid& grid, const QList<Candidate>& candidates, bool withRooms) {
  const grid::Grid::Loading loading(grid);
  grid.clear();
  for (const Candidate& one : candidates) {
    const int row = grid.addRow(one.student, one.id);
    grid.setText(row, "mahs", one.number);
    grid.setText(row, "hoten", one.name);
    if (one.closed) showArchived(grid, row, "hoten", true);
    grid.setText(row, "ngaySinh", one.birthDate);
    grid.setText(row, "NoiSinh", one.birthplace);
    grid.setText(row, "Lop",
                 GetThongTinLop(one.student).name + (withRooms ? " (" + one.room + ')' : QString()));
    grid.setText(row, "SoPhach", one.codeText());
    if (one.envelope > 0) grid.setNumber(row, "tui", one.envelope);
    grid.setText(row, "GhiChu", one.note);
  }
  grid.numberRows();
}

QList<Candidate> seatedIn(const Papers& papers) {
  QList<Candidate> all =
      candidatesOf(papers.exam, papers.subject, {.room = papers.room, .beyondScope = true});
  std::ranges::stable_partition(all, maySee, &Candidate::student);
  return all;
}

void printCodeList(const Papers& papers) {
  ShowPrintout(gReport().InPhach(int(papers.exam), papers.subject, papers.room, papers.envelope, {}),
               "In danh sách đối chiếu phách");
}

void printCodeMarks(const Papers& papers) {
  ShowPrintout(gReport().InPhachDiem(int(papers.exam), papers.subject, papers.room, papers.envelope, {}),
               "In phiếu điểm");
}

void printDesignedList(QWidget& window, const Papers& papers, const QList<Candidate>& candidates,
                       const QString& timeText) {
  if (candidates.isEmpty()) return ShowInfoMsg("Không xác định được danh sách để in, kiểm tra lại PHÒNG thi");
  ListPrint list{.vKey = window.metaObject()->className(),
                 .vmaHP = papers.subject,
                 .Malop = findExam(papers.exam).value_or(Exam()).owner(),
                 .VThoiGianThi = timeText};
  for (const Candidate& one : candidates) {
    list.VlistMaHs += one.student;
    list.VstrSBD += one.number;
    list.VstrPhach += one.codeText();
  }
  (new InChung(list, &window))->show();
}

}  // namespace exams
