// The papers of "Xếp danh sách phòng thi".
#include <QCheckBox>

#include "grid/listing.h"
#include "reportlib/core/clsreport.h"
#include "rules/common/messages.h"
#include "widgets/combolist.h"
#include "windows/exams/roomallocation.h"
#include "windows/printing/showreport.h"
#include "windows/shared/exams/printoptionsdialog.h"

namespace {

void printRoomList(const Member<Printout(int, QString, QString)>& list, const exams::Papers& papers,
                   const QString& subject) {
  ShowPrintout(list(int(papers.exam), papers.room, subject), "In danh sách thi");
}

}  // namespace

void QL_udePhongThi::setUpPrints() {
  udeInThiTN::ask(round_.kind == exams::Kind::Graduation, exams::termOf(round_));
}

exams::Papers QL_udePhongThi::papers() const {
  if (round_.id == 0 || chosen_.subject().isEmpty()) throw Refusal("Phải chọn Khóa thi và Môn thi");
  return {round_.id, chosen_.subject(), rooms_->current().name,
          candidates_->byEnvelope->isChecked() ? candidates_->envelopes->currentNumber() : 0};
}

QString QL_udePhongThi::subjectText() const {
  return chosen_.subject() + QString(9, ' ') + exams::subjectName(round_, chosen_.subject());
}

void QL_udePhongThi::InDanPhongThi() {
  const exams::Papers room = papers();
  ShowPrintout(gReport().InDanPhong(int(room.exam), room.subject, room.room), "In danh sách phòng thi");
}

void QL_udePhongThi::InDSThiKyTen() { printRoomList(gReport().InDSThiTN, papers(), subjectText()); }

void QL_udePhongThi::InDSThiKyTenM1() { printRoomList(gReport().InDSThiTN_kyten, papers(), subjectText()); }

void QL_udePhongThi::InDSThiDiem() { printRoomList(gReport().InDSThiTN_diem, papers(), subjectText()); }

void QL_udePhongThi::InPhachPhong() { exams::printCodeList(papers()); }

void QL_udePhongThi::InPhachDiemPhong() {
  exams::Papers chosen = papers();
  if (candidates_->byEnvelope->isChecked()) chosen.room.clear();
  exams::printCodeMarks(chosen);
}

void QL_udePhongThi::InDanhSachTuTao() {
  const exams::Papers room{round_.id, chosen_.subject(), rooms_->current().name};
  exams::printDesignedList(*this, room, exams::seatedIn(room), round_.timeText(room.room, round_.note));
}

void QL_udePhongThi::printShown() {
  QList<exams::Candidate> shown;
  for (const int row : shownRows(candidates()))
    shown += exams::Candidate{.student = candidates().rowKey(row),
                              .number = candidates().text(row, "mahs"),
                              .code = candidates().text(row, "SoPhach").toInt()};
  exams::printDesignedList(*this, {.subject = chosen_.subject()}, shown, {});
}

void QL_udePhongThi::printPictured(bool photos) {
  const exams::Papers room = papers();
  QStringList students;
  for (const exams::Candidate& one : exams::seatedIn(room)) students += one.student;
  if (students.isEmpty()) throw Refusal("Chọn một phòng thi đã có thí sinh.");
  const auto& paper = photos ? gReport().DoiChieuHinh : gReport().TheDuthi;
  ShowPrintout(paper(students.join(','), int(room.exam), room.room, subjectText()),
               photos ? "In danh sách đối chiếu hình" : "In Thẻ dự thi");
}
