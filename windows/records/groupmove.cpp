#include "windows/records/groupmove.h"

#include <QDialogButtonBox>
#include <QFormLayout>

#include "rules/common/codes.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/messages.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/session.h"
#include "rules/records/access.h"
#include "rules/records/archive.h"
#include "system/clock.h"
#include "widgets/combolist.h"
#include "widgets/datebox.h"
#include "windows/base/guarded.h"
#include "windows/shared/students/clipmoves.h"

namespace {

constexpr char kStudying[] = "DTH";

}  // namespace

ChuyenNhom::ChuyenNhom(const TreeChoice& choice)
    : count_(new QLabel),
      groups_(new ui::ComboList),
      day_(new ui::DateBox),
      note_(new QLineEdit),
      withHistory_(new QCheckBox("Lưu vào \"Quá trình học tập\"")) {
  setWindowTitle("Chuyển nhóm hồ sơ");
  groups_->setItems(categoryItems("LD") << ui::ComboItem{.text = "Đang theo học", .key = kStudying});
  day_->setDate(sys::today());
  note_->setMinimumWidth(fontMetrics().averageCharWidth() * 40);
  withHistory_->setChecked(true);
  withHistory_->setToolTip("Không chọn thì chỉ ghi nhớ nhóm lưu, hồ sơ chưa được chuyển.");
  auto* buttons = new QDialogButtonBox;
  buttons->addButton("&Lưu", QDialogButtonBox::AcceptRole)
      ->setEnabled(allows(GetRight(records::kStudentList), Right::Edit));
  buttons->addButton("Bỏ &qua", QDialogButtonBox::RejectRole);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* form = new QFormLayout(this);
  form->addRow("Số hồ sơ:", count_);
  form->addRow("Nhóm lưu:", groups_);
  form->addRow("Ngày lưu:", day_);
  form->addRow("Ghi chú:", note_);
  form->addRow(QString(), withHistory_);
  form->addRow(buttons);
  ChuyenNhom::choose(choice);
}

void ChuyenNhom::choose(const TreeChoice& choice) {
  students_ = choice.students.isEmpty() ? clippedStudents() : choice.students;
  students_.removeIf([](const QString& code) { return code.size() != kStudentCode; });
  count_->setText(QString::number(students_.size()));
}

void ChuyenNhom::accept() {
  guarded("ChuyenNhom", [&] {
    if (moveStudents()) QDialog::accept();
  });
}

bool ChuyenNhom::moveStudents() {
  const QString group = groups_->currentKey();
  if (!withHistory_->isChecked())
    throw Refusal("Hồ sơ chưa được chuyển. Hãy đánh dấu: " + withHistory_->text());
  if (group.isEmpty()) throw Refusal("Chọn lý do lưu trữ");
  const QString question = "Chắc chắn chuyển nhóm?";
  if (!(group == kStudying
            ? askWhoComesBack(question, students_)
            : AskYesNo(question + "\n\nVào nhóm " + GetTieuThuc(group) + ":\n" + namesOf(students_))))
    return false;
  QStringList students = students_;
  QSet<QString> anyway;
  if (group != kStudying)
    anyway = askAbout(records::notForArchiving(students, group),
                      "Vẫn chuyển những người này vào nhóm: " + GetTieuThuc(group) + '?', students);
  if (students.isEmpty()) return false;
  const records::DaysOfLeaving left = records::daysOfLeaving(students);
  const QStringList unknown =
      group == kStudying
          ? records::returnStudents(students, note_->text())
          : records::archiveStudents(
                students, {.reason = group, .day = day_->date(), .note = note_->text(), .anyway = anyway})
                .unknown;
  if (!unknown.isEmpty()) ShowErrorMsg("Không có mã sinh viên: " + unknown.join(", "));
  if (group == kStudying) askWhoMissedExams(left, records::kStudentList);
  return true;
}
