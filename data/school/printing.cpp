#include "data/school/sample.h"

namespace school {

void addPrintTemplates(Sample& sample) {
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
                 {"LOP", "Lớp", 110},         {"SOTO", "Số tờ", 50},
                 {"KYTEN", "Ký tên", 100},    {"D1", "Điểm", 50},
                 {"ghichu1", "Ghi chú", 80}};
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

}  // namespace school
