#include "windows/admissions/applicantlist.h"

#include "rules/common/lookups/people.h"
#include "rules/common/persons/cliplist.h"
#include "rules/common/persons/recordnews.h"
#include "rules/common/visibility.h"
#include "windows/printing/designedlist.h"
#include "windows/printing/showreport.h"
#include "windows/shared/students/clipmoves.h"

using namespace admissions;
using grid::Cell, grid::Locked, grid::Format, grid::Back, grid::Names, grid::RowName;

namespace {

// clang-format off
const QList<grid::Column> kFirst = {
    {"~tt",       "TT",          32,  Cell::RowNumber, grid::Centred},
    {"mahs",      "Mã HS",       105, Cell::Text,      Locked, Names(RowName::Given)},
    {"Thongtin1", "Gói hồ sơ",   110, Cell::Text,      Locked},
    {"soHS",      "Số HS",       55,  Cell::Number,    grid::Centred, Format("00000"), grid::Tag("4")},
};
const QList<grid::Column> kPaid = {
    {"_HP",       "Học phí",     85,  Cell::Number,    Locked, Format("### ### ###"), Back(128, 255, 128)},
    {"_LP",       "Lệ phí khác", 85,  Cell::Number,    Locked, Format("### ### ###"), Back(128, 255, 128)},
};
// clang-format on

const QColor kTick(255, 224, 192), kAdmitted(255, 192, 255), kEnrolled(192, 192, 255);

}  // namespace

ApplicantList::ApplicantList(const QString& caption, int rights, const QString& layoutName, Fields fields,
                             ListOrder order)
    : PersonList(caption, rights, records::kStudentTable, fields), order_(order) {
  grid_->setLayoutName(layoutName);
  connect(&recordNews(), &RecordNews::studentChanged, this, &ApplicantList::UpdateMotHoso);
  connect(&recordNews(), &RecordNews::studentsChanged, this, &ApplicantList::follow);
}

QList<grid::Column> ApplicantList::firstColumns() { return kFirst; }

void ApplicantList::layOutApplicants(const QString& group, const QList<grid::Column>& first) {
  layOut(group, first, kPaid);
  for (int column = 1; column <= grid_->columnCount(); ++column)
    grid_->changeColumn(column, [](grid::Column& shown) {
      if (isField(shown.key, {"TrungTuyen"}))
        shown.back = kAdmitted;
      else if (shown.kind == Cell::Check && !shown.locked)
        shown.back = isField(shown.key, {"NhapHoc"}) ? kEnrolled : kTick;
    });
  // The name stays in sight where it stands in front.
  grid_->setFrozen(0, grid_->column("Hoten") == grid_->column("soHS") + 1 ? grid_->column("Hoten")
                                                                          : grid_->column("mahs"));
}

void ApplicantList::list(const RecordIds& ids, const QString& within) {
  ids_ = {ids.begin(), ids.end()};
  within_ = within;
  load();
}

void ApplicantList::listToo(const records::StoredStudent& applicant) {
  ids_ += applicant.id;
  follow();
  for (int row = grid_->findRow(applicant.code); row > 0 && row < grid_->rowCount(); ++row)
    grid_->swapRows(row, row + 1);
  grid_->numberRows();
}

sql::Recordset ApplicantList::read() {
  const Condition listed = withIds(ids_.values()) && under(within_) && visibleCodes("udeHoSoSV.mahs");
  paid_ = paymentsOf(listed);
  return loadApplicants(listed, order_);
}

bool ApplicantList::isListed(const RecordField& field) const {
  return !isField(field.name, {"mahs", "sohs"});
}

void ApplicantList::dress(int row, const sql::Row& applicant) {
  PersonList::dress(row, applicant);
  ids_ += applicant["ID"].integer();  // an imported row has one only since it was saved
  showPackage(row);
  const Paid paid = paid_.value(grid_->rowKey(row));
  grid_->setNumber(row, "_HP", paid.tuition);
  grid_->setNumber(row, "_LP", paid.fees);
}

void ApplicantList::showPackage(int row) {
  grid_->setText(row, "Thongtin1", GetHoSoNumberFilter(int(grid_->number(row, "soHS")), grid_->rowKey(row)));
}

void ApplicantList::clipSelected() { AddClipList(selectedCodes()); }

void ApplicantList::clipAll() { AddClipList(shownCodes()); }

void ApplicantList::print() { ShowReport(*grid_, {.rptHeaderCenter = grid_->title().replace('\n', '|')}); }

void ApplicantList::printExamList() {
  (new InChung({.vKey = metaObject()->className(), .VlistMaHs = shownCodes()}, this))->show();
}

bool ApplicantList::moveClipboardInto(const QString& group, const QString& command) {
  return mayLeaveRows() && ChangeMaHs(group, command, "Chuyển nhóm tuyển sinh");
}
