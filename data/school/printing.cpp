#include "data/school/sample.h"

namespace school {
namespace {

void addExamList(Sample& sample) {
  constexpr int kExamList = 10;
  const qint64 list =
      sample.db.insert("insert into udemauIn (tenThe, Loai) values (?, ?)", {"Danh sách dự thi", kExamList});
  Bulk values(sample.db, "udeMauInDanhSach", "IDmau, Thongtin, GiaTri");
  values.add({list, "Tieude", "DANH SÁCH DỰ THI"});
  values.add({list, "AnCotDiem", "1"});
  values.add({list, "Cot11", "Cán bộ coi thi 1"});
  values.add({list, "Cot12", "Cán bộ coi thi 2"});
  values.add({list, "Cot13", "Cán bộ chấm thi"});

  // Columns without a field are filled in by hand.
  const struct {
    const char *field, *caption;
    int width;
  } columns[] = {{"STT", "STT", 40},          {"MaSV", "Mã SV", 110},
                 {"HOTEN", "Họ và tên", 190}, {"NGAYSINH", "Ngày sinh", 90},
                 {"LOP", "Lớp", 130},         {"SOTO", "Số tờ", 50},
                 {"KYTEN", "Ký tên", 90},     {"D1", "Điểm", 50},
                 {"ghichu1", "Ghi chú", 70}};
  int number = 0;
  for (const auto& [field, caption, width] : columns) {
    const QString place = QString::number(++number);
    values.add({list, "arrMa" + place, field});
    values.add({list, "arrTieude" + place, caption});
    values.add({list, "arrRong" + place, QString::number(width)});
    values.add({list, "arrCot" + place, "x"});
  }
  values.finish();
}

struct NoticeLine {
  int number;
  const char* text;
  const char* format = "12,0,0,0";  ///< size, bold, italic, alignment
};

void addNotice(Sample& sample, Bulk& settings, const char* name, int paper, int model,
               std::initializer_list<NoticeLine> lines) {
  constexpr int kNotice = 9;
  const qint64 id = sample.db.insert("insert into udemauIn (tenThe, Loai, Rong, dai) values (?, ?, ?, ?)",
                                     {name, kNotice, paper, model});
  for (const auto& [number, text, format] : lines)
    settings.add({QString("thongbao%1_%2").arg(id).arg(number), text, QString("Times New Roman,") + format});
}

void addNotices(Sample& sample, Bulk& settings) {
  constexpr int kA4 = 42, kTwoOnA4 = 43, kTraining = 1, kAdmissions = 2;
  addNotice(sample, settings, "Giấy báo nhập học", kA4, kAdmissions,
            {{1, "Số: <<SOGIAYBAO>>/GB-CĐSX", "11,0,0,1"},
             {2, "GIẤY BÁO NHẬP HỌC", "16,1,0,1"},
             {5, "Kính gửi thí sinh:"},
             {6, "Hội đồng tuyển sinh chúc mừng bạn đã trúng tuyển ngành <<NGANH>>, trình độ <<CAP>>."},
             {7, "Khi nhập học, bạn cần mang theo:", "12,1,0,0"},
             {8,
              "- Giấy báo này (bản chính);|- Học bạ và bằng tốt nghiệp (bản sao có chứng thực);|"
              "- Căn cước công dân và 4 ảnh 3x4."},
             {37, "CHỦ TỊCH HỘI ĐỒNG TUYỂN SINH", "12,1,0,1"},
             {39, "Nguyễn Minh Khang", "12,1,0,1"},
             {40, "Mọi thắc mắc xin liên hệ Phòng Đào tạo.", "10,0,1,0"},
             {41, "Thí sinh đến chậm quá 15 ngày mà không có lý do được coi như bỏ học.", "11,0,1,0"}});
  const QByteArray fees = QString("<<HPHK1%1.2>>").arg(schoolYear()).toUtf8();
  addNotice(sample, settings, "Thông báo học phí", kTwoOnA4, kTraining,
            {{1, "Số: ......../TB-CĐSX", "11,0,0,1"},
             {2, "THÔNG BÁO", "16,1,0,1"},
             {3, "Về việc nộp học phí", "12,0,1,1"},
             {5, "Kính gửi sinh viên:"},
             {6, "Nhà trường thông báo học phí của sinh viên lớp <<LOP>> như sau:"},
             {7, fees.constData()},
             {8, "Đề nghị sinh viên hoàn thành học phí trước kỳ thi kết thúc học phần."},
             {37, "TRƯỞNG PHÒNG ĐÀO TẠO", "12,1,0,1"},
             {39, "Trần Thu Hà", "12,1,0,1"}});
}

/// The words that certificates, lists and the admission letter leave to the school.
void addWording(Bulk& settings) {
  const QString year = QString::number(schoolYear());
  const std::pair<const char*, QString> texts[] = {
      {"giaybaotieude", "GIẤY BÁO TRÚNG TUYỂN"},
      {"giaybaocancu1", "Căn cứ quy chế tuyển sinh của nhà trường;"},
      {"giaybaocancu2", "Căn cứ kết quả xét tuyển, Hội đồng tuyển sinh thông báo thí sinh:"},
      {"giaybaond", "Đã trúng tuyển vào Trường Cao đẳng Sông Xanh."},
      {"giaybaotgiankg", "25/8 đến 30/8/" + year},
      {"giaybaongaykg", "05/9/" + year},
      {"giaybaotghoc", "Từ thứ Hai đến thứ Sáu"},
      {"giaybaodiadiem", "215 Đường Bờ Sông, Thành phố Thủ Đức"},
      {"giaybaothongbao", "Khi nhập học, thí sinh mang theo giấy báo này, học bạ và căn cước công dân."},
      {"giaybaoloiket", "Nhà trường hân hạnh được đón tiếp bạn."},
      {"giaybaochucvu", "CHỦ TỊCH HỘI ĐỒNG TUYỂN SINH"},
      {"giaybaonguoiky", "Nguyễn Minh Khang"},
      {"CNDangHoc", "để bổ túc hồ sơ."},
      {"NoiDungCNECNDangHoc", "to complete the personal file."},
      {"CNQS", "hiện đang học tại trường."},
      {"TenBCCNdanghocA5", "GIẤY CHỨNG NHẬN"},
      {"TenBCgioithieu", "GIẤY GIỚI THIỆU"},
      {"noidungCNEgioithieu", "Xin thực tập tốt nghiệp ngành <<NGANH>>.|Mong quý cơ quan giúp đỡ."},
      {"TenBCCNTNM4", "GIẤY CHỨNG NHẬN"},
      {"TenBCdenghi", ""},
      {"denghi", "Kính gửi: Phòng Lao động - Thương binh và Xã hội"},
      {"MaTuyenSinh", "CSX"},
      {"OptionsInTieuDe", "TD01"},
      {"OptionsTieuDeTN", "TD01"},
      {"OptionsTieuDeTN2", "BẢNG ĐỐI CHIẾU PHÁCH"},
      {"TNOptionsTieuDeTN", "TD01"},
      {"TNOptionsTieuDeTN2", "BẢNG ĐỐI CHIẾU PHÁCH"},
      {"coi1", "Cán bộ coi thi 1"},
      {"coi2", "Cán bộ coi thi 2"},
      {"cham1", "Cán bộ chấm thi 1"},
      {"cham2", "Cán bộ chấm thi 2"},
      {"NguoiKyThi", "Trưởng khoa"},
      {"NguoiKy", "HIỆU TRƯỞNG"},
      {"NguoiKyThay", ""},
      {"NguoiKy1", "Nguyễn Minh Khang"},
  };
  for (const auto& [key, text] : texts) settings.add({key, text, ""});
}

void addCards(Sample& sample, Bulk& settings) {
  const QString examTitle = "TD04";
  sample.db.exec("insert into udeTieuthuc (ma, ten, stt) values (?, ?, 4)", {examTitle, "THẺ DỰ THI"});
  sample.db.exec("update udeHosoGV set Maso = 'CB' + mahs");
  const std::pair<const char*, QString> texts[] = {
      {"GhiChuThe", "Thẻ có giá trị trong suốt khóa học"},
      {"ThesvHieuTruongCV", "HIỆU TRƯỞNG"},
      {"ThesvHieuTruong", "Nguyễn Minh Khang"},
      {"OptionsmauTheGV", "M1"},
      {"OptionsInTieuDeGVM1", "THẺ GIẢNG VIÊN"},
      {"OptionsInTieuDeGVM2", "THẺ VIÊN CHỨC"},
      {"OptionsTieuDeTN4", examTitle},
      {"tnNguoiKy4", "Nguyễn Minh Khang"},
  };
  for (const auto& [key, text] : texts) settings.add({key, text, ""});
}

}  // namespace

void addPrintTemplates(Sample& sample) {
  addExamList(sample);
  Bulk settings(sample.db, "udeConfig", "VarName, VarValue, VarCapTion");
  addNotices(sample, settings);
  sample.db.exec(
      "update udeLop set MauGiayBao = (select cast(min(t.ID) as nvarchar(20)) from udemauIn t where t.Loai = "
      "9) "
      "where Malop like '2%'");
  addWording(settings);
  addCards(sample, settings);
  settings.finish();
}

}  // namespace school
