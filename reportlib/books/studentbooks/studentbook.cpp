#include "reportlib/books/studentbooks/studentbook.h"

#include "reportlib/core/kit/studentphoto.h"
#include "reportlib/transcripts/marktables.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/lookups/people.h"
#include "rules/common/texts/dates.h"
#include "rules/grades/results/periodresult.h"
#include "rules/grades/standing/conduct.h"
#include "rules/grades/standing/regulation22.h"

using namespace grades;
using report::Align;

namespace books {

QString RecordLines::stored(const QString& caption, const char* column) const {
  return labelled(caption, record.text(column).trimmed());
}

QString RecordLines::item(const QString& caption, const char* column) const {
  return labelled(caption, GetTieuThuc(record.text(column).trimmed()));
}

QString RecordLines::place(const QString& caption, const char* column) const {
  return labelled(caption, GetTenDiaPhuong(record.text(column).trimmed()));
}

QString RecordLines::birth() const {
  const QString typed = record.text("ngaySinh");
  const QDate day = typed.count(u'/') == 2 ? DateFromText(typed).date() : QDate();
  return day.isValid() ? day.toString("'Sinh ngày' dd 'tháng' MM 'năm' yyyy")
                       : labelled("Ngày tháng năm sinh:", typed);
}

void StudentBook::read(const QStringList& students) {
  tests_ = kit::ClassTests(students);
  photoFolder_ = GetConfig("pathanh");
  diplomas_ = graduation::diplomasOf(students);
  diplomas_.removeIf([](const auto& line) { return !isRecognised(line->xeploai); });  // they got none
}

QString StudentBook::decisionOf(const kit::Student& student) const {
  return graduation::decisionOf(diplomaOf(student), usualDecision_);
}

void StudentBook::InKetQua1SV(kit::Sheet& sheet, const kit::Student& student) const {
  write(sheet, student);
  sheet.numberPages("Mã: " + student.number + ": " + student.name, page.printableWidth() - 450);
}

kit::Table StudentBook::tableOf(const QList<kit::Column>& columns, int width, int headingHeight,
                                int rowHeight, double size) const {
  return {.columns = kit::fitted(columns, width),
          .left = 0,
          .secondLeft = width,
          .headingHeight = headingHeight,
          .rowHeight = rowHeight,
          .size = size,
          .shaded = shaded_};
}

QImage StudentBook::photoOf(const kit::Student& student) const { return kit::photoIn(photoFolder_, student); }

CourseResult StudentBook::courseResult(const kit::Student& student) const {
  return {markedFigure(student.marks, Period::all()).mark, results::graduationFigure(student)};
}

void StudentBook::addRecordHead(Form& form, const kit::Student& student, const QString& title) const {
  constexpr int kBox = 1395, kHeight = 520;
  form.add({.top = form.height,
            .width = kBox,
            .height = kHeight,
            .text = "Số đăng ký:\n" + diplomaOf(student).SoVaoSo,
            .font = {.size = 10},
            .align = Align::Centre,
            .borders = report::Borders::all()});
  form.add({.left = kBox + 90,
            .top = form.height,
            .width = form.width - 2 * (kBox + 90),
            .height = kHeight,
            .text = title,
            .font = {.size = 15, .bold = true},
            .align = Align::Centre,
            .valign = report::VAlign::Middle});
  form.height += kHeight + 90;
  form.photo(photoOf(student));
}

void StudentBook::addPersonalRecord(Form& form, const kit::Student& student, Record kind) {
  const RecordLines of{student.record};
  const QString job = "Nghề nghiệp:";
  form.line(labelled("Họ và tên khai sinh:", student.name), labelled("Nam, nữ:", student.sex));
  form.line(of.stored("Tên thường gọi:", "TenThuonggoi"),
            kind == Record::WithClass ? "Lớp: " + student.className : QString());
  form.line(of.birth());
  form.line(labelled("Nơi sinh:", student.birthplace));
  // The official form has higher lines, of which four fill the photo's height.
  if (kind == Record::WithClass) form.belowPhoto();
  form.line(of.place("Quê quán:", "QueQuan"));
  form.line(of.stored("Nơi đăng ký thường trú:", "diaChi"));
  form.belowPhoto();
  if (kind == Record::WithTemporaryAddress) form.line(of.stored("Nơi đăng ký tạm trú (Nếu có):", "tamtru"));
  form.line(of.item("Dân tộc:", "DanToc"), of.item("Tôn giáo:", "TonGiao"));
  form.line(of.item("Trình độ học vấn trước khi vào học:", "tdhv"));
  form.line(of.stored("Ngày tham gia Đảng CSVN:", "NgayDang"),
            of.stored("Ngày chính thức:", "Ngaychinhthuc"));
  form.line(of.stored("Ngày kết nạp vào Đoàn TNCS Hồ Chí Minh:", "NgayDoan"));
  form.line(of.stored("Họ và tên bố:", "tenba"), of.stored(job, "NNBa"));
  form.line(of.stored("Họ và tên mẹ:", "tenme"), of.stored(job, "NNMe"));
  form.line(of.stored("Họ và tên vợ (chồng):", "TenGiaDinh"), of.stored(job, "NNGiaDinh"));
  form.line(of.item("Đối tượng thuộc diện chính sách:", "Doituong"));
  form.line(of.stored("Nghề nghiệp làm trước khi vào học:", "QTCTTruoc"));
  form.line(of.stored("Địa chỉ liên lạc:", "DiaChi1"),
            of.stored("Điện thoại:", "DienThoai") + "  " + student.record.text("Mobile"));
}

kit::Block StudentBook::examTable(const kit::Student& student, const QString& heading,
                                  const QString& subjects, bool filled,
                                  const QList<std::pair<QString, QString>>& figures, int width) const {
  const QList<GraduationComponent> shown = filled ? shownSubjects(student) : QList<GraduationComponent>();
  int sittings = 2;
  for (const GraduationComponent& subject : shown)
    sittings = std::max(sittings, int(kit::GetCacLanThiTN(student.marks, subject.code).size()));

  kit::Rows rows;
  for (const GraduationComponent& subject : shown) {
    kit::Row row{{QString("%1. ").arg(rows.size() + 1) + subject.name}};
    if (isExemptFrom(student.marks, subject))
      row.cells.append({kit::kExempt, sittings});
    else
      for (const QString& mark : kit::GetCacLanThiTN(student.marks, subject.code)) row.cells << mark;
    rows << row;
  }
  for (const auto& [caption, value] : figures) rows.append({{caption, {value, sittings}}, kit::Row::Heading});

  QList<kit::Column> columns{{subjects, 3700, Align::Left, heading}};
  for (int sitting = 1; sitting <= sittings; ++sitting)
    columns.append({QString("Lần%1").arg(sitting), 760, Align::Centre, heading + "|Điểm"});
  kit::Table table = tableOf(columns, width, 840, 330, 10.5);
  table.formRows = 6;
  return kit::tableBlock(table, rows);
}

kit::Block StudentBook::graduationPart(const kit::Student& student, bool filled, const QString& remark,
                                       int width) const {
  const CourseResult result = filled ? courseResult(student) : CourseResult();
  const QString conduct = filled ? results::conductOf(student.marks, Period::all()).mark : QString();
  const graduation::Diploma diploma = filled ? diplomaOf(student) : graduation::Diploma();
  const QString number = filled ? decisionOf(student) : QString();

  Form decision(width / 2 - 240, 330);
  decision.line("Nhận xét tóm tắt quá trình học tập, rèn luyện:");
  if (!remark.isEmpty()) decision.line(remark);
  decision.writingLines(3);
  decision.line("Quyết định công nhận tốt nghiệp số:");
  decision.line(number.isEmpty() ? "Số:              Ngày           tháng              năm" : number);
  decision.line("Bằng tốt nghiệp số: " + diploma.sohieu);
  decision.line(labelled("Xếp loại tốt nghiệp:", result.graduation.rank));
  decision.line(diploma.NgayCap.isValid() ? labelled("Cấp ngày:", diploma.NgayCap.toString("dd/MM/yyyy"))
                                          : "Ngày cấp:                      tháng               năm");
  decision.signatures({{}, {"Người tổng hợp", "(Ký, ghi rõ họ tên)"}});

  Form part(width, 0);
  part.height = 180;
  part.heading("III. KẾT QUẢ TỐT NGHIỆP", 13);
  const int top = part.height;
  kit::place(part,
             examTable(student, "THI TỐT NGHIỆP", "Nội dung thi", filled,
                       {{"Điểm trung bình chung", result.average},
                        {"Điểm xếp loại tốt nghiệp", result.graduation.mark},
                        {"Điểm xếp loại rèn luyện", conduct}},
                       width / 2),
             0, top);
  kit::place(part, std::move(decision), width / 2 + 240, top);
  return part;
}

QList<GraduationComponent> shownSubjects(const kit::Student& student) {
  return student.showsGraduation ? student.marks.subjects() : QList<GraduationComponent>();
}

void addSpreads(kit::Sheet& sheet, Leaves left, Leaves right, int secondLeft) {
  for (size_t i = 0; i < std::max(left.size(), right.size()); ++i) {
    kit::Block spread;
    if (i < left.size()) kit::place(spread, std::move(left[i]), 0, 0);
    if (i < right.size()) kit::place(spread, std::move(right[i]), secondLeft, 0);
    spread.height = sheet.height();
    sheet.add(std::move(spread));
  }
}

}  // namespace books
