#include "data/school/sample.h"

namespace school {
namespace {

/// Admissions have units and majors of their own: the same codes with a 2 in front.
struct Unit {
  const char* code;
  const char* name;
  int kind;  ///< 0 office, 1 training faculty, 2 teaching faculty
  bool newRegulation;
};

constexpr Unit kUnits[] = {
    {"110", "Ban Giám hiệu", 0, false},
    {"111", "Phòng Đào tạo", 0, false},
    {"112", "Phòng Công tác học sinh - sinh viên", 0, false},
    {"113", "Phòng Kế toán - Tài chính", 0, false},
    {"114", "Trung tâm Tuyển sinh", 0, false},
    {"101", "Khoa Kỹ thuật - Công nghệ", 1, false},
    {"10101", "Bộ môn Công nghệ thông tin", 1, false},
    {"10102", "Bộ môn Điện", 1, false},
    {"10103", "Bộ môn Ô tô", 1, false},
    {"102", "Khoa Kinh tế - Du lịch", 1, true},
    {"10201", "Bộ môn Kế toán", 1, true},
    {"10202", "Bộ môn Du lịch", 1, true},
    {"103", "Khoa Khoa học cơ bản", 2, false},
    {"201", "Tuyển sinh Khoa Kỹ thuật - Công nghệ", 1, false},
    {"202", "Tuyển sinh Khoa Kinh tế - Du lịch", 1, true},
};

struct Building {
  const char* letter;
  const char* site;  ///< category VT
  const char* kind;  ///< category LP
  int floors, rooms, seats;
};

constexpr Building kBuildings[] = {
    {"A", "VT01", "LP01", 3, 8, 50},
    {"B", "VT02", "LP01", 2, 6, 70},
    {"M", "VT02", "LP02", 1, 6, 40},
    {"X", "VT03", "LP03", 1, 8, 30},
};

constexpr struct {
  const char* key;
  const char* value;
} kSettings[] = {
    {"DonViCapTren", "ỦY BAN NHÂN DÂN THÀNH PHỐ"},
    {"DonVi", "TRƯỜNG CAO ĐẲNG SÔNG XANH"},
    {"tengoitruong", "Trường Cao đẳng Sông Xanh"},
    {"tengoitruongE", "Song Xanh College"},
    {"qeldiachi", "215 Đường Bờ Sông, Phường Linh Trung, Thành phố Thủ Đức"},
    {"qeldienthoai", "028 5550 1234"},
    {"webtruong", "www.songxanh.example"},
    {"cuoibc0000000", "TP. Hồ Chí Minh, ngày ... tháng ... năm"},
    {"SoQD", "125/QĐ-CĐSX"},
};

void addPlaces(Sample& sample) {
  const schema::Rows places = sampleRows("places.tsv", "udeDiaPhuong");
  schema::insert(sample.db, places);
  QHash<QString, QString> names;
  for (const QStringList& province : schema::seed("udeDiaPhuong").rows) names[province[0]] = province[1];
  for (const QStringList& place : places.rows) {
    const QString code = place[0];
    names[code] = place[1];
    if (place[2] == "TR") sample.highSchools.push_back(code);
    if (code.size() == 6)
      sample.places.push_back({place[1], names[code.left(4)], names[code.left(2)], code.left(4)});
  }
}

/// A new school's placeholders, by their names in this one.
constexpr struct {
  const char* code;
  const char* name;
} kCategoryNames[] = {{"KO01", "Khoa Kỹ thuật - Công nghệ"},
                      {"KO02", "Khoa Kinh tế - Du lịch"},
                      {"KK01", "Thành tích học tập"},
                      {"KK02", "Thành tích rèn luyện"},
                      {"CT01", "Công ty Điện máy Đông Nam"},
                      {"BV01", "Bệnh viện Thành phố Thủ Đức"},
                      {"N901", "Sổ 1/2026"},
                      {"N902", "Sổ 2/2026"}};

}  // namespace

void addOrganisation(Sample& sample) {
  Bulk units(sample.db, "udeDonvi", "madv, tendv, IsDaotao, Quydinhmoi, an, stt");
  int order = 0;
  for (const Unit& unit : kUnits)
    units.add({unit.code, unit.name, unit.kind, unit.newRegulation, false, ++order});
  units.finish();

  addPlaces(sample);

  const int roomsForOne = sample.isFull() ? 5 : 1;
  Bulk rooms(sample.db, "udePhongHoc",
             "maPhong, sochohoc, sochothi, loaiPhong, Tang, ViTri, XepLich, sua, stt");
  order = 0;
  for (const Building& building : kBuildings)
    for (int floor = 1; floor <= building.floors; ++floor)
      for (int room = 1; room <= building.rooms * roomsForOne; ++room)
        rooms.add({QString("%1%2%3").arg(building.letter).arg(floor).arg(room, 2, 10, QChar('0')),
                   building.seats, building.seats / 2, building.kind, floor, building.site, true, false,
                   ++order});
  rooms.finish();

  QList<sql::Params> settings;
  for (const auto& setting : kSettings) settings += sql::Params{setting.value, setting.key};
  sample.db.execMany("update udeConfig set VarValue = ? where VarName = ?", settings);

  schema::insert(sample.db, sampleRows("categories.tsv", "udeTieuthuc"));
  QList<sql::Params> names;
  for (const auto& category : kCategoryNames) names += sql::Params{category.name, category.code};
  sample.db.execMany("update udeTieuthuc set ten = ? where ma = ?", names);
  sample.db.exec("update udeTieuthuc set Defa = 1 where ma in ('LP01', 'VT01')");
}

}  // namespace school
