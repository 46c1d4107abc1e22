#include "windows/records/studentlist.h"

#include "grid/listing.h"
#include "rules/common/cachedtable.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/lostsecret.h"
#include "rules/common/mainwindow.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/closedrecords.h"
#include "rules/common/persons/listedstudents.h"
#include "rules/common/persons/newcodes.h"
#include "rules/common/persons/recorddeletion.h"
#include "rules/common/persons/recordfilters.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/session.h"
#include "rules/common/texts/celltexts.h"
#include "rules/common/texts/classtexts.h"
#include "rules/common/visibility.h"
#include "rules/records/access.h"
#include "rules/records/reductions.h"
#include "sql/columntexts.h"
#include "widgets/dialogs.h"
#include "windows/base/fieldgrid.h"
#include "windows/base/guarded.h"
#include "windows/lists/menu/gridactions.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/records/numberpanel.h"
#include "windows/records/studentdialogs.h"
#include "windows/shared/students/clipmoves.h"
#include "windows/shared/students/studentlistwindow.h"

using grid::Cell;

namespace {

// clang-format off
const QList<grid::Column> kColumns = {
    {"~tt",       "TT",        32,  Cell::RowNumber, grid::Centred},
    {"mahs",      "Mã HS",     105, Cell::Text,      grid::Tag("202"), grid::Names(grid::RowName::Given)},
};
const QList<grid::Column> kBehindName = {
    {"lop",       "Lớp",       100, Cell::Text,      grid::Locked},
    {"Thongtin1", "Gói hồ sơ", 60,  Cell::Text,      grid::Locked},
    {"soHS",      "Số HS",     50,  Cell::Number,    grid::Centred, grid::Format("00000"), grid::Tag("4")},
};
// clang-format on

const QColor kReduced(189, 227, 255), kMonitor(128, 255, 128), kNotPlanned(255, 0, 255), kTick(255, 224, 192);

/// The school's usual web password is typed again when it can't be opened here. False when the user declines.
bool recoverUsualPassword() {
  if (!isSecretLost(kWebPasswordSetting)) return true;
  const auto typed =
      ui::dialogs().input("Nhập lại mật khẩu", lostSecretText("Mật khẩu web ban đầu của sinh viên"), {});
  if (!typed || typed->isEmpty()) return false;
  records::setUsualWebPassword(*typed);
  return true;
}

}  // namespace

void udeListHosoSV::addTools() {
  using List = udeListHosoSV;
  enum Shown { Always, OfClass, OfGroup };
  // clang-format off
  static const std::pair<Shown, ToolOf<List>> kTools[] = {
      {Always,  {"refresh",    "Đọc lại dữ liệu",                         "refresh", Right::None,   &List::reload<Gender::All>}},
      {OfGroup, {"refresh1",   "Đọc lại dữ liệu Nam",                     "male",    Right::None,   &List::reload<Gender::Male>}},
      {OfGroup, {"refresh0",   "Đọc lại dữ liệu Nữ",                      "female",  Right::None,   &List::reload<Gender::Female>}},
      {OfClass, {"new",        "Thêm hồ sơ mới",                          "add",     Right::Edit,   &List::addStudent, true}},
      {Always,  {"edit",       "Hồ sơ chi tiết",                          "edit",    Right::None,   &List::openRecord}},
      {Always,  {"del",        "Xóa hồ sơ",                               "delete",  Right::Delete, &List::deleteSelected}},
      {OfGroup, {"delclip",    "Xoá sinh viên có trong Clipboard",        "clear",   Right::Edit,   &List::removeClipboard, true}},
      {OfGroup, {"loptruong",  "Chọn lớp trưởng",                         "check",   Right::Edit,   &List::chooseMonitor}},
      {OfClass, {"copy",       "Copy cột từ dòng đang chọn",              "copy",    Right::Edit,   &List::copyDown, true}},
      {OfClass, {"save",       "Lưu danh sách hồ sơ",                     "save",    Right::Edit,   &List::saveList}},
      {OfClass, {"mien",       "Chế độ miễn giảm học phí",                "money",   Right::Edit,   &List::editReductions, true}},
      {OfClass, {"mienthi",    "Danh sách miễn thi",                      "exam",    Right::Edit,   &List::editExemptions}},
      {OfClass, {"chuyennhom", "Chuyển nhóm hồ sơ",                       "folder",  Right::Edit,   &List::moveToRecordGroup}},
      {OfClass, {"up",         "Chuyển vị trí hồ sơ lên trên",            "up",      Right::Edit,   &List::moveStudentUp, true}},
      {OfClass, {"down",       "Chuyển vị trí hồ sơ xuống dưới",          "down",    Right::Edit,   &List::moveStudentDown}},
      {OfClass, {"sort",       "Sắp xếp thứ tự họ tên theo bảng chữ cái", "list",    Right::Edit,   &List::sortStudents}},
      {Always,  {"clipsel",    "Chọn hồ sơ vào Clipboard",                "user",    Right::Print,  &List::clipSelected, true}},
      {Always,  {"clipselall", "Chọn tất cả hồ sơ vào Clipboard",         "users",   Right::Print,  &List::clipAll}},
      {OfClass, {"clipmove",   "Chuyển hồ sơ trong Clipboard vào lớp này", "swap",   Right::Edit,   &List::moveClipboardHere}},
      {OfGroup, {"inthi",      "In danh sách thi ",                       "exam",    Right::None,   &List::printExamList, true}},
      {Always,  {"inmau",      "In các loại Mẫu biểu",                    "word",    Right::Print,  &List::openPrintCentre, true}},
      {Always,  {"in",         "In danh sách",                            "print",   Right::Print,  &List::print}},
      {OfClass, {"masv",       "Phát sinh mã cho hồ sơ mới",              "mark",    Right::Edit,   &List::PhatSinhMaHS, true}},
      {OfClass, {"masv1",      "Phát sinh mã HS/SV",                      "card",    Right::Edit,   &List::showNumberPanel}},
      {OfClass, {"mksv",       "Phát sinh mật khẩu ban đầu",              "key",     Right::Edit,   &List::givePasswords}},
      {OfClass, {"changepass", "Reset mật khẩu cho học viên",             "unlock",  Right::Edit,   &List::resetPasswords}},
      {OfClass, {"excel",      "Cập nhật dữ liệu từ Windows Clipboard",   "excel",   Right::Edit,   &List::importStudents, true}},
  };
  // clang-format on
  for (const auto& [shown, tool] : kTools)
    if (shown == Always || (shown == OfClass ? isClass() : isGroup(BoPhanma_)))
      addTool(
          {.key = tool.key, .caption = tool.caption, .icon = tool.icon}, tool.rights,
          [this, run = tool.run] { (this->*run)(); }, tool.separatorBefore);
  showTools();
}

udeListHosoSV::udeListHosoSV(const TreeChoice& choice)
    : PersonList("Danh sách sinh viên", GetRight(records::kStudentList), records::kStudentTable),
      BoPhanma_(choice.kind == "nh" ? choice.code.leftJustified(kStudentCode + 1) : choice.code),
      BoPhanten_(choice.name),
      classes_(choice.classes),
      numbers_(new NumberPanel(cohortYear(BoPhanma_))),
      numbersLine_(addChoices({{{}, numbers_}})) {
  addTools();
  numbersLine_->hide();
  connect(numbers_, &NumberPanel::asked, this, [this] { safely([this] { giveNumbers(); }); });
  connect(numbers_, &NumberPanel::closed, numbersLine_, &QWidget::hide);
  connect(grid_, &grid::Grid::changing, this, [this](int row, int column, QString& text, bool& accept) {
    codeBefore_ = grid_->text(row, column);
    if (!accept || column != grid_->column("lydoluu") || text.isEmpty()) return;
    accept = AskYesNo("Chắc chắn chuyển hồ sơ này vào nhóm: " + text);
    if (!accept) grid::Grid::refuse({});
  });
  connect(grid_, &grid::Grid::changed, this, [this](int row, int column) {
    if (isField(grid_->columnAt(column).key, {"mahs", "masv"}))
      typedCodes_.append({row, column, codeBefore_});
  });
  connect(grid_, &grid::Grid::changesFinished, this, [this] { safely([this] { checkTypedCodes(); }); });
  connect(&recordNews(), &RecordNews::studentChanged, this, &udeListHosoSV::UpdateMotHoso);
  connect(&recordNews(), &RecordNews::studentsChanged, this, &udeListHosoSV::follow);
  LoadHoSoList(Gender::All);
}

bool udeListHosoSV::isClass() const { return kindOf(BoPhanma_) == CodeKind::Class; }

QString udeListHosoSV::listedClass() const { return isClass() ? GetLopHPInfo(BoPhanma_) : QString(); }

void udeListHosoSV::LoadHoSoList(Gender gender) {
  wholeList_ =
      gender == Gender::All && (gListChoice.recordKinds.isEmpty() || gListChoice.recordKinds.contains("TC"));
  const auto cohort = keepCohort(classes_);
  listed_ = listedIn(BoPhanma_, {}, true);
  if (gender != Gender::All)
    listed_ = listed_ && Condition{"isnull(GioiTinh, 0) = ?", {gender == Gender::Male}};
  layOut(BoPhanma_, kColumns, {}, kBehindName);
  for (int column = 1; column <= grid_->columnCount(); ++column)
    if (grid_->columnAt(column).kind == Cell::Check)
      grid_->changeColumn(column, [](grid::Column& tick) { tick.back = kTick; });
  grid_->setEditable(may(Right::Edit) && isClass() && mayChange(BoPhanma_));
  grid_->setPrintInfo(isClass() ? JoinLayoutValues(BoPhanma_, {}, {}) : QString());
  if (isGroup(BoPhanma_))
    grid_->changeColumn("GioiTinh", [](grid::Column& shown) {
      shown = {shown.key, "Giới tính", shown.width, Cell::Text, grid::Centred, grid::Locked};
    });
  load();

  QString title = isClass() ? "Lớp: " + BoPhanten_ + " - " + GetMoTaLop(BoPhanma_).trimmed() : BoPhanten_;
  title = joinFilled({withRecordKinds(title), daysText(group_.begins, group_.ends)}, "\n");
  grid_->setTitle(withScope(title, listed_));
  if (const QString sought = GetConfig("Mahstim"); !sought.isEmpty()) HighlightGridRows(*grid_, sought);
}

sql::Recordset udeListHosoSV::read() {
  const sql::Recordset students = records::loadStudents(listed_);
  const QStringList codes = sql::codesIn(students, "mahs");
  const QStringList reduced = records::reductionsOf(codes).keys();
  reduced_ = {reduced.begin(), reduced.end()};
  if (isGroup(BoPhanma_)) group_ = records::groupMarks(BoPhanma_);
  return students;
}

bool udeListHosoSV::isListed(const RecordField& field) const {
  return !isField(field.name, {"mahs", "sohs"});
}

void udeListHosoSV::dress(int row, const sql::Row& student) {
  PersonList::dress(row, student);
  const QString code = grid_->rowKey(row), classCode = code.left(kClassCode);
  grid_->setText(row, "lop", GetLopHPInfo(classCode));
  grid_->setText(row, "Thongtin1", GetHoSoNumberFilter(student.integer("sohs"), code));
  grid_->setCellColours(row, "mahs", reduced_.contains(code) ? kReduced : QColor());
  if (student.flag("luu"))
    showArchived(*grid_, row, "Hoten", isClosedRecord(true, student.text("lydoluu")));
  else
    grid_->setCellColours(row, "Hoten", QColor());
  if (!isGroup(BoPhanma_)) return;
  grid_->setText(row, "GioiTinh", student.flag("GioiTinh") ? "Nam" : "Nữ");
  grid_->setRowColours(row, code == group_.monitor                       ? kMonitor
                            : group_.planningClasses.contains(classCode) ? QColor()
                                                                         : kNotPlanned);
}

void udeListHosoSV::storeEdits(const records::Edits& edits) {
  records::saveStudents(BoPhanma_, edits, wholeList_ ? records::Order::Store : records::Order::Leave);
}

/// Once for all that one action typed or pasted; a cell whose code can't be keeps the old one.
void udeListHosoSV::checkTypedCodes() {
  QList<TypedCode> typed = std::exchange(typedCodes_, {});
  std::ranges::reverse(typed);  // of several with the same code the first keeps it
  QStringList numbers, faults;
  for (const TypedCode& code : std::as_const(typed))
    if (code.column == grid_->column("masv")) numbers += grid_->text(code.row, code.column).trimmed();
  const QHash<QString, QString> holders = records::holdersOfNumbers(numbers);
  const auto refuse = [&](const TypedCode& code) {
    const auto& [row, column, before] = code;
    const QString text = grid_->text(row, column).trimmed();
    if (text.isEmpty()) return false;
    bool inList = false;
    for (int other = 1; other <= grid_->rowCount(); ++other)
      inList |= other != row && lookupKey(grid_->text(other, column)) == lookupKey(text);
    // Of a student in this list, the cell tells the number, not the record.
    const QString holder = holders.value(lookupKey(text));
    QString fault;
    if (column == grid_->column("masv")) {
      if (inList || (!holder.isEmpty() && grid_->findRow(holder) == 0)) fault = "Mã này đã tồn tại";
    } else if (!records::isCodeOfClass(text, BoPhanma_)) {
      fault = "Mã sinh viên chưa đúng, Dùng chức năng PHÁT SINH mã CHO HỒ SƠ MỚI";
    } else if (inList) {
      fault = "Trùng mã";
    }
    if (fault.isEmpty()) return false;
    grid_->setText(row, column, before);
    faults.prepend(QString("%1 (dòng %2: %3)").arg(fault).arg(row).arg(text));
    return true;
  };
  // What one gets back may have been typed for another.
  while (typed.removeIf(refuse) > 0) {
  }
  if (!faults.isEmpty()) ShowRefusal(faults.mid(0, kNamesShown).join('\n'));
}

void udeListHosoSV::addStudent() {
  records::requireClass(BoPhanma_);
  addPerson(FreeCodes(CodeOf::Student, BoPhanma_).next(1, unsavedCodes()).value(0));
}

void udeListHosoSV::PhatSinhMaHS() {
  QList<int> named;
  QStringList kept;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowId(row) != 0) continue;
    if (grid_->text(row, "Hoten").isEmpty())
      kept += grid_->text(row, "mahs");
    else
      named += row;
  }
  const QStringList codes = FreeCodes(CodeOf::Student, BoPhanma_).next(named.size(), kept);
  for (qsizetype i = 0; i < named.size(); ++i) grid_->setText(named[i], "mahs", codes.value(i));
}

void udeListHosoSV::showNumberPanel() {
  numbers_->countCohort();
  numbersLine_->show();
  if (grid_->rowCount() > 0) grid_->setCurrentCell(std::max(1, grid_->currentRow()), "masv");
}

void udeListHosoSV::giveNumbers() {
  const records::NumberPattern pattern = numbers_->pattern();
  const int column = grid_->currentColumn();
  if (column == 0 || column != grid_->column("masv")) return ShowInfoMsg("Không thể tạo mã trong cột này");
  QStringList inList;
  for (int row = 1; row <= grid_->rowCount(); ++row) inList += grid_->text(row, column);
  const lists::Edits edits = lists::decideNumbers(
      *grid_, column, shownRows(*grid_), [&](const QList<int>& rows, const lists::IsKept&) {
        return records::PhatSinhMaSV(pattern, int(rows.size()), inList);
      });
  if (grid_->editCells(edits) < edits.size()) return ShowNoRightMsg();
  numbersLine_->hide();
}

void udeListHosoSV::copyDown() {
  if (grid_->currentRow() == 0) throw Refusal("xác định ô (cell) Copy");
  lists::copyDown(*grid_);
}

bool udeListHosoSV::mayReorder() const {
  records::requireClass(BoPhanma_);
  if (!wholeList_) ShowInfoMsg("Cần chọn nhóm hồ sơ: [Tất cả] để sắp xếp danh sách.");
  return wholeList_;
}

void udeListHosoSV::moveStudentUp() {
  if (mayReorder()) moveUp();
}

void udeListHosoSV::moveStudentDown() {
  if (mayReorder()) moveDown();
}

void udeListHosoSV::sortStudents() {
  if (mayReorder()) sortByName();
}

void udeListHosoSV::importStudents() {
  if (!grid_->isEditable()) throw Refusal("Không có quyền thêm hồ sơ sinh viên");
  if (wholeList_) return importCells();
  importPeople([this] { LoadHoSoList(Gender::All); });
}

void udeListHosoSV::deleteSelected() {
  chosenRows(*grid_);
  if (isGroup(BoPhanma_)) {
    if (AskLoss("Chắc chắn xóa những đăng ký đang chọn?\n" + namesOf(selectedCodes())))
      leaveGroup(selectedCodes(), Right::Delete);
    return;
  }
  QString question = "Chắc chắn xóa những hồ sơ đang chọn?\n" + namesOf(selectedCodes());
  if (const QStringList results = resultsOf(selectedCodes()); !results.isEmpty())
    question += "\nSẽ mất: " + results.join(", ");
  if (const QStringList heirs = heirsOf(selectedCodes()).values(); !heirs.isEmpty())
    question += "\nHọc phí, miễn giảm, nhóm học phần và chỗ thi trở về hồ sơ cũ trước khi chuyển ngành: " +
                heirs.mid(0, kNamesShown).join(", ");
  if (!AskLoss(question)) return;
  const QStringList refused = deleteSelectedStudents();
  if (!refused.isEmpty()) ShowErrorMsg(refused.mid(0, kNamesShown).join('\n'));
}

void udeListHosoSV::leaveGroup(const QStringList& students, int rights) {
  const QStringList refused = records::leaveGroup(BoPhanma_.trimmed(), students, rights);
  load();
  if (!refused.isEmpty()) ShowErrorMsg("Hồ sơ này đã nộp lệ phí, không được xoá.\n" + namesOf(refused));
}

void udeListHosoSV::removeClipboard() {
  const QStringList students = clippedStudents();
  if (AskLoss(QString("Chắc chắn xóa Đăng ký <<%1>> sinh viên có trong Clipboard?").arg(students.size())))
    leaveGroup(students, Right::Edit);
}

void udeListHosoSV::chooseMonitor() {
  records::chooseMonitor(BoPhanma_, chosenCode());
  follow();
}

void udeListHosoSV::moveClipboardHere() {
  if (mayLeaveRows() && AddToClipboardList(BoPhanma_, records::kStudentList)) LoadHoSoList(Gender::All);
}

void udeListHosoSV::moveToRecordGroup() { runCommand("clip_chuyen", {.students = chosenCodes()}); }

void udeListHosoSV::editReductions() {
  udeCNMien dialog(chosenCode(), this);
  ui::dialogs().run(dialog);
  follow();
}

void udeListHosoSV::editExemptions() {
  udeMienThi dialog(chosenCode(), this);
  ui::dialogs().run(dialog);
}

void udeListHosoSV::clipSelected() { AddClipList(selectedCodes()); }

void udeListHosoSV::clipAll() { AddClipList(shownCodes()); }

void udeListHosoSV::givePasswords() {
  if (!recoverUsualPassword()) return;
  if (!AskYesNo("Khởi tạo mật khẩu ban đầu là Ngày sinh của sinh viên theo định dạng <<dd/mm/yyyy>>.\n"
                "Nếu không có ngày sinh mật khẩu là: " +
                proposedWebPassword() +
                ".\nChỉ tạo cho những sinh viên chưa có mật khẩu.\nChức năng này áp dụng cho toàn trường."))
    return;
  ShowInfoMsg(QString("%1 sinh viên khởi tạo mật khẩu").arg(records::KhoiTaoMatKhau()));
}

void udeListHosoSV::resetPasswords() {
  const QStringList students = chosenCodes();
  if (!recoverUsualPassword()) return;
  const auto password = ui::dialogs().input("Nhập lại mật khẩu", "Mật khẩu mới là:", proposedWebPassword());
  if (!password || password->isEmpty()) return;
  ShowInfoMsg("Đổi mật khẩu thành công cho: \n" + namesOf(records::resetWebPasswords(students, *password)));
}

void udeListHosoSV::print() {
  ShowReport(*grid_,
             {.usualTitle = "DANH SÁCH SINH VIÊN", .rptHeaderCenter = grid_->title().replace('\n', '|')});
}

void udeListHosoSV::printExamList() {
  (new InChung({.vKey = "udeListHosoSV",
                .VlistMaHs = shownCodes(),
                .vmaHP = BoPhanma_.left(kCourseUnitCode),
                .Malop = BoPhanma_},
               this))
      ->show();
}
