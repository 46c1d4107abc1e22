// The page of personal data that the official record form and the student file begin with.

#include "reportlib/books/studentbooks/studentbook.h"
#include "reportlib/core/clsreport.h"

namespace books {
namespace {

class PersonalPage : public StudentBook {
 protected:
  /// `key`: of the left margin that the user may set.
  PersonalPage(const QString& heading, const QString& key) {
    page = {.left = kit::printLength(key, 300) + 540, .top = 500, .right = 0, .bottom = 100};
    title = heading;
  }

  virtual void InLyLichSV(Form& form, const kit::Student& student) const = 0;

 private:
  void write(kit::Sheet& sheet, const kit::Student& student) const override {
    Form form(widthUpTo(10600), 450, 11.5);
    form.heading(title, 15);
    form.height = 1035;
    form.photo(photoOf(student));
    InLyLichSV(form, student);
    form.height += 450;
    form.signatures(
        {{}, {.title = "Người học nghề", .date = "................Ngày... tháng.... năm......."}});
    sheet.add(std::move(form));
  }
};

class M15_Hoso : public PersonalPage {
 public:
  M15_Hoso() : PersonalPage("I. THÔNG TIN CÁ NHÂN", "M15_hoso") {}

 private:
  void InLyLichSV(Form& form, const kit::Student& student) const override {
    addPersonalRecord(form, student, Record::WithClass);
    form.line(labelled("Học ngành nghề:", student.major));
  }
};

class HSSV_Hoso : public PersonalPage {
 public:
  HSSV_Hoso() : PersonalPage("I. SƠ YẾU LÝ LỊCH", "HSSV_hoso") {}

 private:
  void InLyLichSV(Form& form, const kit::Student& student) const override {
    const RecordLines of{student.record};
    form.line(labelled("Họ và tên khai sinh:", student.name), labelled("Giới tính:", student.sex));
    form.line(of.birth());
    form.line(labelled("Nơi sinh:", student.birthplace));
    form.line(of.stored("CMND/Thẻ CCCD số:", "CMND"), of.stored("Ngày cấp:", "NgayCap"));
    form.belowPhoto();
    form.line(of.stored("Nơi cấp:", "NoiCap"));
    form.line(of.stored("Hộ khẩu thường trú", "diaChi"));
    form.line(of.stored("Địa chỉ tạm trú", "lienhe"));
    form.line(of.stored("Điện thoại cá nhân:", "Mobile"), of.stored("Email:", "Email"));
    form.line(of.item("Dân tộc:", "DanToc"), of.item("Tôn giáo:", "TonGiao"));
    form.line(of.item("Trình độ văn hóa:", "tdhv"));
    form.line(of.stored("Họ và tên Cha:", "tenba"), of.stored("Năm sinh:", "namsinhba"));
    form.line(of.stored("Điện thoại liên lạc:", "lienlacba"));
    form.line(of.stored("Họ và tên Mẹ:", "tenme"), of.stored("Năm sinh:", "namsinhMe"));
    form.line(of.stored("Điện thoại liên lạc:", "lienlacme"));
    form.line("Tên trường PTTH đã học:");
    form.line(of.place("Lớp 12:", "TNPTTH"));
  }
};

const bool built =
    gReport().InSoHoso.isMadeBy([](QString VstrCode) { return kit::printStudents(VstrCode, M15_Hoso()); }) &&
    gReport().HSSV_Hoso.isMadeBy([](QString VstrCode) { return kit::printStudents(VstrCode, HSSV_Hoso()); });

}  // namespace
}  // namespace books
