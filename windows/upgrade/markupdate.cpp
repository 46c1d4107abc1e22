#include "windows/upgrade/markupdate.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QDir>
#include <QGridLayout>
#include <QLabel>
#include <QRadioButton>

#include "rules/common/audit.h"
#include "rules/common/backup/backup.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/choices.h"
#include "rules/common/messages.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/common/texts/dates.h"
#include "rules/plans/planheads.h"
#include "rules/upgrade/birthdates.h"
#include "rules/upgrade/lessonplans.h"
#include "rules/upgrade/markcleanup.h"
#include "system/clock.h"
#include "system/machine.h"
#include "windows/lists/headingrows.h"

using grid::Cell;
using upgrade::ClassUnit;
using upgrade::ClassUnitGroup;

namespace {

// clang-format off
const grid::Column kColumns[] = {
    {"STT",  "STT",          50,  Cell::Text,  grid::Locked, grid::Centred},
    {"HP",   "Tên học phần", 320, Cell::Text,  grid::Locked},
    {"Ten",  "Tên Lớp",      320, Cell::Text,  grid::Locked, grid::Names(grid::RowName::Title)},
    {"Loai", "Chọn",         50,  Cell::Check},
};

struct ListKind {
  udeCapNhat::List list;
  const char* caption;
  const char* headings;  ///< caption of the column that names the groups
  const char* items;
};
constexpr ListKind kLists[] = {
    {udeCapNhat::List::Online,     "Liệt kê học phần MỚI nhập điểm ONLINE theo kế hoạch (Theo kế hoạch bên dưới)",               "Tên học phần", "Tên Lớp"},
    {udeCapNhat::List::Plan,       "Liệt kê danh sách học phần theo kế hoạch đào tạo (Theo kế hoạch bên dưới)",                  "Tên HP",       "Tên Lớp"},
    {udeCapNhat::List::Term,       "Liệt kê danh sách học phần theo kế hoạch thực tế từng lớp (Theo học kỳ)",                    "Tên Lớp",      "Tên HP"},
    {udeCapNhat::List::Curriculum, "Liệt kê học phần theo ngành (lớp) trên cây tổ chức (Tất cả học phần có trong khung)",        "Tên HP",       "Tên Lớp"},
};
// clang-format on

constexpr char kLastRun[] = "NgayCapNhatMoiNhat";
constexpr char kMoment[] = "dd/MM/yyyy HH:mm:ss ";
const QColor kDone(128, 255, 128);
constexpr qsizetype kShownLines = 20;

/// As much of a long list as a message box can hold.
QString shortened(const QStringList& lines) {
  QString text = lines.mid(0, kShownLines).join('\n');
  if (lines.size() > kShownLines) text += QString("\n... và %1 dòng nữa").arg(lines.size() - kShownLines);
  return text;
}

}  // namespace

// clang-format off
const ToolOf<udeCapNhat> udeCapNhat::kTools[] = {
    {"xem",      "Xem",          "refresh", Right::None, &udeCapNhat::showList},
    {"chon",     "Chọn all",     "check",   Right::None, &udeCapNhat::tickAll,   true},
    {"bochon",   "Bỏ chọn all",  "clear",   Right::None, &udeCapNhat::untickAll},
    {"capnhat",  "Cập nhật",     "save",    Right::Edit, &udeCapNhat::recompute, true},
    {"xong",     "Xong",         "close",   Right::None, &udeCapNhat::finish},
};
const ToolOf<udeCapNhat> udeCapNhat::kAdminTools[] = {
    {"xoarac",   "Xóa rác",        "database", Right::None, &udeCapNhat::XoadienNienChe, true},
    {"ngaysinh", "Fix Ngày sinh",  "edit",     Right::None, &udeCapNhat::fixBirthDates},
    {"baigiang", "Nhận bài giảng", "copy",     Right::None, &udeCapNhat::NhanBiaGiang},
};
// clang-format on

udeCapNhat::udeCapNhat(const TreeChoice& choice)
    : ChildWindow("Cập nhật điểm học tập", upgrade::markRights("ql_td")) {
  setTools(kTools);
  if (gIsAdmin) setTools(kAdminTools);

  auto* content = new QWidget;
  auto* layout = new QVBoxLayout(content);
  layout->addWidget(makeChoices());
  grid_ = addGrid("udeCapNhat", kColumns);
  grid_->setEditable(true);
  connect(grid_, &grid::Grid::changed, this, [this](int row) {
    fillUnder(*grid_, row, "Loai");
    setChanged(false);  // ticks are nothing to save
  });
  layout->addWidget(grid_, 1);
  setContent(content);
  showLastRun();
  choose(choice);
  resize(900, 640);
}

QWidget* udeCapNhat::makeChoices() {
  auto* box = new QWidget;
  auto* layout = new QGridLayout(box);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setColumnStretch(0, 1);
  int line = 0;

  plans_ = new ui::ComboList;
  plans_->setItems(FillKeHoach());
  plans_->selectKey(plans::planAt(sys::today()).code);

  lists_ = new QButtonGroup(this);
  for (const ListKind& kind : kLists) {
    auto* button = new QRadioButton(kind.caption);
    lists_->addButton(button, int(kind.list));
    layout->addWidget(button, line++, 0);
  }
  connect(lists_, &QButtonGroup::idToggled, this, [this](int list, bool on) {
    if (on) plans_->setEnabled(List(list) == List::Plan || List(list) == List::Term);
  });
  layout->addWidget(plans_, line, 0, Qt::AlignLeft);
  choose(List::Plan);

  auto* when = new QLabel(
      "Thực hiện chức năng này khi:\n"
      "1. Có sự thay đổi về công thức tính điểm học phần.\n"
      "2. Sau khi nhập điểm qua mạng internet.\n"
      "3. Muốn xét lại kết quả theo số tiết và quy định hiện nay.\n"
      "Sao lưu dữ liệu trước khi thực hiện chức năng này.");
  layout->addWidget(when, 0, 1, 3, 1, Qt::AlignTop);
  lastRun_ = new QLabel;
  layout->addWidget(lastRun_, 3, 1);
  scope_ = new QLabel;
  layout->addWidget(scope_, line++, 1);

  withFinished_ = new QCheckBox("Cho phép cập nhật các lớp đã hoàn thành");
  withSetAside_ = new QCheckBox("Cho phép cập nhật điểm đã chuyển lưu học lần 1");
  layout->addWidget(withFinished_, line, 0);
  layout->addWidget(withSetAside_, line, 1);
  return box;
}

void udeCapNhat::choose(const TreeChoice& choice) {
  if (choice.code != choice_.code && !onlineReadAt_.isValid()) show({});  // the list was of the other node
  choice_ = choice;
  if (choice_.code.isEmpty()) choice_.name = "Toàn trường";
  scope_->setText("Phạm vi: " + choice_.name);
}

void udeCapNhat::showOnlineEntries() {
  choose(List::Online);
  showList();
}

void udeCapNhat::choose(List list) { lists_->button(int(list))->setChecked(true); }

void udeCapNhat::choosePlan(const QString& plan) { plans_->selectKey(plan); }

void udeCapNhat::showLastRun() { lastRun_->setText("Lần cuối: " + GetConfig(kLastRun)); }

void udeCapNhat::showList() {
  if (const TreeChoice now = currentChoice(); !now.code.isEmpty()) choose(now);
  const auto list = List(lists_->checkedId());
  const upgrade::Candidates candidates{plans_->currentKey(), choice_.code, withFinished_->isChecked()};
  if (list == List::Curriculum && choice_.code.size() != 5 && choice_.code.size() != 10)
    return ShowErrorMsg("Chọn một ngành hoặc một lớp trên cây tổ chức");

  onlineReadAt_ = {};
  switch (list) {
    case List::Plan:
      show(upgrade::unitsOfPlan(candidates));
      break;
    case List::Term:
      show(upgrade::unitsOfTerm(candidates));
      break;
    case List::Curriculum:
      show(upgrade::unitsOfCurriculum(candidates));
      break;
    case List::Online: {
      const QDateTime readAt = GetServerDate();
      show(upgrade::unitsEnteredOnline(DateFromText(GetConfig(kLastRun, "01/01/1900"))));
      onlineReadAt_ = readAt;
      break;
    }
  }
  const auto kind = std::ranges::find(kLists, list, &ListKind::list);
  grid_->changeColumn("HP", [&](grid::Column& column) { column.caption = kind->headings; });
  grid_->changeColumn("Ten", [&](grid::Column& column) { column.caption = kind->items; });
}

void udeCapNhat::show(const upgrade::ClassUnitList& list) {
  const grid::Grid::Loading loading(*grid_);
  grid_->clear();
  int number = 0, items = 0;
  for (const ClassUnitGroup& group : list) {
    const int heading = grid_->addRow();
    grid_->setRowLevel(heading, grid::Heading);
    standForOthers(*grid_, heading);
    grid_->setText(heading, "STT", QString::number(++number));
    grid_->setText(heading, "HP", group.heading);
    grid_->setChecked(heading, "Loai", true);
    int numberInGroup = 0;
    for (const ClassUnit& item : group.items) {
      const int row = grid_->addRow(item.classCode);
      grid_->setRowLevel(row, grid::Group1);
      grid_->setCode(row, "STT", item.unit);
      QString text = QString("%1.%2").arg(number).arg(++numberInGroup);
      if (!item.enteredAt.isEmpty()) text += "    (" + item.enteredAt + ')';
      grid_->setCell(row, "HP", text, item.enteredAt);
      grid_->setText(row, "Ten", item.caption);
      grid_->setChecked(row, "Loai", item.ticked);
    }
    items += numberInGroup;
  }
  grid_->setTitle(QString("%1 học phần của lớp").arg(items));
}

void udeCapNhat::tickAll() { tick(true); }
void udeCapNhat::untickAll() { tick(false); }

void udeCapNhat::tick(bool on) {
  const grid::Grid::Loading loading(*grid_);
  for (int row = 1; row <= grid_->rowCount(); ++row)
    if (!grid_->isRowHidden(row)) grid_->setChecked(row, "Loai", on);
}

void udeCapNhat::recompute() {
  QHash<QString, QStringList> classes;
  QList<int> rows;
  bool all = true;
  for (int row = 1; row <= grid_->rowCount(); ++row) {
    if (grid_->rowLevel(row) == grid::Heading) continue;
    if (!grid_->isChecked(row, "Loai") || grid_->isRowHidden(row)) {
      // An entry without a readable time is offered every time anyway.
      all = all && !DateFromText(grid_->code(row, "HP")).isValid();
      continue;
    }
    classes[grid_->rowKey(row)] += grid_->code(row, "STT");
    rows.append(row);
  }

  const int graduates = upgrade::graduatesIn(classes);
  const std::optional<bool> withGraduates =
      graduates > 0 ? AskLossOrCancel(QString("Cập nhật lại cả điểm của %1 người đã tốt nghiệp?\n"
                                              "Điểm và kết quả của họ có thể khác đi so với giấy tờ đã cấp.\n"
                                              "Nếu không, chỉ cập nhật điểm của những người khác.")
                                          .arg(graduates))
      : AskYesNo("Chắc chắn cập nhật lại điểm theo lựa chọn trên lưới dữ liệu") ? std::optional(false)
                                                                                : std::nullopt;
  if (!withGraduates) return;

  const bool online = onlineReadAt_.isValid();
  const upgrade::Recomputed result =
      upgrade::recomputeClasses(classes, withSetAside_->isChecked(), *withGraduates, online);
  for (const int row : std::as_const(rows)) grid_->setRowColours(row, kDone);
  QStringList failures;
  for (const grades::FormulaFailure& failure : result.failures)
    failures +=
        GetHocPhanInfo(failure.unit).name + " - " + GetTieuThuc(failure.component) + ": " + failure.reason;
  failures.removeDuplicates();

  if (online && all && upgrade::listsWholeSchool()) {
    // Later entries are offered the next time; so are all of these while one of them is left out.
    SetConfig(kLastRun, onlineReadAt_.toString(kMoment));
    showLastRun();
  }
  WriteAudit(windowTitle() + (online ? " Online-> Cập nhật" : " -> Cập nhật - " + plans_->current().text));
  QString account =
      QString("Xong - %1\n%2 lớp, %3 học phần của lớp, %4 học viên, %5 điểm hoặc kết quả thay đổi")
          .arg(GetServerNowText())
          .arg(classes.size())
          .arg(rows.size())
          .arg(result.students)
          .arg(result.changedMarks);
  if (!failures.isEmpty()) account += "\nKhông tính được, điểm cũ giữ nguyên:\n" + shortened(failures);
  ShowInfoMsg(account);
}

bool udeCapNhat::backUp() {
  const QString chosen = iniFile().read("Option", "pathbackup");
  // The program's own folder is where the user may surely write.
  const QString folder = chosen.isEmpty() ? QDir(sys::appFolder()).absolutePath() : chosen;
  try {
    ShowInfoMsg(BackupDatabase(db(), folder, false).told());
    return true;
  } catch (const std::exception& failure) {
    return AskYesNo("Không sao lưu được CSDL.\n" + QString::fromUtf8(failure.what()) +
                    "\nTiếp tục thực hiện không?");
  }
}

void udeCapNhat::XoadienNienChe() {
  if (AskYesNo("Cần Backup dữ liệu trước khi thực hiện chức năng này.") && !backUp()) return;

  const upgrade::CleanupAccount found = upgrade::cleanMarkTables(db(), upgrade::Cleanup::Trial);
  if (found.text().isEmpty()) return ShowInfoMsg("Không có dữ liệu rác.");
  if (!AskLoss(QString("Chắc chắn thực hiện Xóa rác dữ liệu?\nSẽ xóa %1 dòng:\n").arg(found.removedRows()) +
               found.text()))
    return;
  const upgrade::CleanupAccount done = upgrade::cleanMarkTables(db(), upgrade::Cleanup::Real);
  WriteAudit(QString("Xóa rác bảng điểm: %1 dòng").arg(done.removedRows()));
  if (const QString problem = ShrinkDatabase(db()); !problem.isEmpty()) ShowErrorMsg(problem);
  ShowInfoMsg("Xóa rác bảng điểm xong.\n" + done.text());
}

void udeCapNhat::fixBirthDates() {
  if (!AskYesNo("Chắc chắn sửa lỗi ngày sinh theo cây tổ chức: " + choice_.name)) return;
  const upgrade::BirthDateRepair repair = upgrade::repairBirthDates(db(), choice_.code, choice_.classes);
  QString account = QString("Đã cập nhật thành công: %1 - %2").arg(repair.changed).arg(GetServerNowText());
  if (!repair.unreadable.isEmpty())
    account += QString("\n%1 ngày sinh không đọc được, giữ nguyên:\n").arg(repair.unreadable.size()) +
               shortened(repair.unreadable);
  ShowInfoMsg(account);
}

void udeCapNhat::NhanBiaGiang() {
  const QList<upgrade::LessonPlanCopy> copies = upgrade::missingLessonPlans(db());
  if (copies.isEmpty()) return ShowInfoMsg("Lớp nào cũng có bài giảng của các học phần.");
  if (!AskYesNo(QString("Chép bài giảng cho %1 học phần của lớp chưa có bài giảng?").arg(copies.size())))
    return;
  const qint64 lessons = upgrade::copyLessonPlans(db(), copies);
  ShowInfoMsg(QString("Đã thêm %1 bài giảng cho %2 học phần của lớp.").arg(lessons).arg(copies.size()));
}
