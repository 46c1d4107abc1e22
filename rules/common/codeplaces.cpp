#include "rules/common/codeplaces.h"

#include "rules/common/database.h"

namespace {

using enum CodePlace::Site;
using enum CodePlace::Form;
using enum CodePlace::Deletion;
using enum CodePlace::Move;

/// In another database than the school's.
CodePlace beside(CodePlace::Site site, const char* table, const char* column,
                 CodePlace::Move move = Follows) {
  return {.table = table, .column = column, .deletion = Detached, .move = move, .site = site};
}

// clang-format off
const QList<CodePlace> kStudents{
    {"udeHoSoSV",       "mahs",      Row,  Person,  "sinh viên"},
    {"udeHoSoSVe",      "mahs",      Row,  Person},
    {"udeQTHT",         "mahs",      Row,  Person},
    {"udeNgoaiNgu",     "mahs",      Row,  Person},
    {"udemiengiam",     "mahs",      Row,  Follows},  // as payments do, or both would be summed
    {"udeMienThi",      "mahs",      Row,  Study},
    {"udeKhenthuong",   "mahs",      Row,  Study},
    {"udeGiaDinh",      "mahs",      Row,  Person},
    {"udeKyLuat",       "mahs",      Row,  Study},
    {"udeRenluyen",     "mahs",      Row,  Study},
    {"udeDiemdanh",     "mahs",      Row,  Study},
    {"udeKetQua",       "mahs",      Row,  Study},
    {"udeLopHocPhanCT", "mahs",      Row,  Follows},
    {"udeHocLai",       "mahs",      Row,  Follows},
    {"udeKhoaThiCT",    "mahs",      Row,  Follows},
    {"udeThucTap",      "mahs",      Row,  Study},
    {"udeVanBang",      "mahs",      Row,  None,    "văn bằng"},  // stays with the record that earned it
    {"udeVayVon",       "mahs",      Row,  Study},
    {"udeTotNghiep",    "mahs",      Row,  Study},
    {"udeKeHoachDKy",   "mahs",      Row,  Study},
    {"udeHocPhi",       "mahs",      Row,  Follows},  // a payment is never copied
    {"udeChiTietHP",    "mahs",      Row,  Follows},
    {kMarkTables,       "mahs",      Row,  Study,   "điểm"},
    {"udeLop",          "loptruong", Code, Ends},
    {"udeLopHocPhan",   "MaLT",      Code, Follows},
    {"udeLopHocPhan",   "MaLP",      Code, Follows},
    {"UdeDoiTac",       "mahs",      Code, Follows},  // partner companies belong to everybody
    {"udeBaoCao",       "NoiDung",   Code, Follows, "", Listed, "%1", "Loai = 1"},
    beside(Admissions, "rozedor_Registration", "mahs"),
    beside(Portal, "udeYeucau", "mahs"),
    beside(Portal, "KS_KhaoSat", "mahs"),
    beside(Portal, "KS_KhaoSat_pp", "mahs"),
    beside(OnlineTests, "mdl_user", "mahs", Person),
};

const QList<CodePlace> kStaff{
    {"udeHosoGV",        "mahs",      Row,      Follows},
    {"udeQTHT_GV",       "mahs",      Row,      HandedOn, "lý lịch"},
    {"udeNgoaiNgu_GV",   "mahs",      Row,      HandedOn, "lý lịch"},
    {"udeQTCT_GV",       "mahs",      Row,      HandedOn, "lý lịch"},
    {"udeKhenthuong_GV", "mahs",      Row,      HandedOn, "lý lịch"},
    {"udeKyluat_GV",     "mahs",      Row,      HandedOn, "lý lịch"},
    {"udeGiadinh_GV",    "mahs",      Row,      HandedOn, "lý lịch"},
    {"UdeHocPhan_GV",    "mahs",      Row,      HandedOn, "đăng ký giảng dạy"},
    {"udeRights",        "mahs",      Row,      Right},
    {"udeRights",        "mahs",      Row,      Right,    "", Whole,  "%1TKB"},
    {"udeSysFields",     "listacc",   Code,     Right,    "", Listed},
    {"udeSysFields",     "listacc",   Code,     Right,    "", Listed, "%1TS"},
    {"udeXulyOnline",    "maPhong",   Row,      Follows},
    {"TKB_RBuoc_GV",     "MaGV",      Row,      Follows},
    {"udeHoSoSV",        "NGUOITAO",  Code,     Follows},
    {"udeHoSoSV",        "NGUOISUA",  Code,     Follows},
    {"udeHosoGV",        "NGUOITAO",  Code,     Follows},
    {"udeHosoGV",        "NGUOISUA",  Code,     Follows},
    {"udeHocPhi",        "NhanVien",  Withheld, Follows},
    {"udeChiTietHP",     "NhanVien",  Withheld, Follows},
    {"udeLop",           "MaGV",      Withheld, HandedOn, "lớp chủ nhiệm"},
    {"udeLopHocPhan",    "MaGV",      Withheld, HandedOn, "nhóm học phần"},
    {"udeTKB_GV",        "MaGV",      Withheld, HandedOn, "kế hoạch giảng dạy"},
    {"udeTKBCT",         "MaGV",      Withheld, HandedOn, "buổi dạy"},
    {"udeTKB",           "MaGV",      Withheld, HandedOn, "kế hoạch giảng dạy"},
    {"udeTKBCT",         "Nguoidung", Withheld, HandedOn},
    {"udeTKBDK",         "MaGV",      Withheld, HandedOn, "thời khóa biểu"},
    {"udeGioGiang",      "MaGV",      Withheld, HandedOn, "giờ giảng"},
    {"udeKeHoach_TKB",   "MaGV",      Withheld, HandedOn, "kế hoạch giảng dạy"},
    {"udeHocPhanCT",     "MaGV",      Withheld, HandedOn, "bài giảng"},
    {"udeKhoaThiCT",     "MaGV",      Withheld, HandedOn, "lịch thi"},
    {"udeDiemLock",      "MaGV",      Withheld, HandedOn},
    {"TKB_TKB",          "MaGV",      Withheld, HandedOn, "thời khóa biểu"},
    {"TKB_NgayNghi",     "MaGV",      Withheld, HandedOn, "thời khóa biểu"},
    {"TKB_HP_GV",        "MaGV",      Withheld, HandedOn, "đăng ký giảng dạy"},
    beside(Portal, "udeYeucau", "maPhong"),
    beside(Portal, "udeYeucau", "nguoixuly"),
    beside(Portal, "QuaTrinhXyLy", "MaGV"),
    beside(Portal, "KS_KhaoSat", "MaGV"),
    beside(Portal, "LopHocPhan", "MaGV"),
};

const QList<CodePlace> kClasses{
    {"udeLop",            "Malop",     Row,     None},
    {"udeHocBong",        "Malop",     Row,     None,     "kế hoạch học tập"},
    {"udeTKB",            "Malop",     Row,     HandedOn, "kế hoạch giảng dạy"},
    {"udeHocPhanCT",      "Malop",     Row,     None,     "bài giảng"},
    {"udeKeHoach_TKB",    "Malop",     Row,     None},
    {"udeKeHoach_Ghichu", "MaTree",    Row,     None},
    {"udeHocLai",         "Malop",     Row,     None,     "đăng ký học lại"},
    {"udeMucHP",          "manganh",   Row,     HandedOn, "mức học phí"},
    {"udeDiemLock",       "Malop",     Row,     None},
    {"udeDiemLock_RL",    "Malop",     Row,     None},
    {"udeLockRL",         "Malop",     Row,     None},
    {kMarkTables,         "mahs",      Row,     None},  // the test columns that were added for the class
    {"udeHocBong",        "Thichung",  Code,    None,     "", Listed},
    {"udeKhoaThi",        "Lop",       Code,    HandedOn, "lịch thi", Listed},
    {"TKB_LopGhep",       "ListLopHP", Code,    None,     "", Listed},
    {"TKB_TKB",           "Malop",     Row,     None,     "", Begins},
    {"udeConfig",         "VarName",   Row,     None,     "", Whole, "diemtn%1"},
    {"mdl_user",          "Malop",     WithRow, None,     "", Whole, "%1", "", OnlineTests},
};

const QList<CodePlace> kMajors{
    {"udeNganh",              "manganh",     Row,     None},
    {"udeNganh_HocPhan",      "manganh",     Row,     None},
    {"udeNganhdiem",          "manganh",     Row,     None},
    {"udeNganh_HocPhan",      "ChuyenNganh", Code,    None},
    {"udeTKB",                "Malop",       Row,     None},
    {"udeHocPhanCT",          "Malop",       Row,     None},
    {"udeKeHoach_Ghichu",     "MaTree",      Row,     None},
    {"udeMucHP",              "manganh",     Row,     None},
    {"udeDiemLock",           "Malop",       Row,     None},
    {"udeKhoaThi",            "manganh",     Code,    None, "", Listed},
    {"udeKhoaThi",            "Lop",         Code,    None, "", Listed},
    {kMarkTables,             "mahs",        Row,     None},
    {"udeHoSoSV",             "manganh",     WithRow, None},
    beside(OnlineTests, "mdl_course", "manganh", None),
    beside(OnlineTests, "mdl_course_categories", "manganh", None),
};

const QList<CodePlace> kGroups{
    {"udeLopHocPhan",   "malopHP",   Row,      None},
    {"udeLopHocPhanCT", "malopHP",   Row,      None},
    {"udeTKB",          "Malop",     Row,      None},
    {"udeTKB_GV",       "malopHP",   Row,      None},
    {"udeTKBDK",        "malopHP",   Row,      None},
    {"TKB_RBuoc",       "malopHP",   Row,      None},
    {"TKB_LopGhep",     "ListLopHP", Code,     None, "", Listed},
    {"udeDiemdanh",     "mahp",      Row,      None},
    {"udeMienThi",      "mahp",      Row,      None},
    {"udeKhoaThi",      "mahp",      Row,      None},
    {"udeKhoaThiCT",    "mahp",      Row,      None},
    {"udeDiemLock",     "Malop",     Row,      None},
    {"udeDiemLock_RL",  "Malop",     Row,      None},
    {kMarkTables,       "mahs",      Row,      None},
    {"udeKeHoachDKy",   "malopHP",   Code,     None},
    {"udeChiTietHP",    "Khoan",     Withheld, None},
    beside(Portal, "LopHocPhan", "malopHP", None),
    beside(Portal, "KS_KhaoSat", "malopHP", None),
};

/// A unit that something uses isn't deleted, and keeps its code.
const QList<CodePlace> kCourseUnits{
    {"udeHocPhan",       "mahp",         Row,      None},
    {"udeNganh_HocPhan", "mahp",         Refused,  None, "khung chương trình"},
    {"udeNganh_HocPhan", "tuChon",       Refused,  None, "học phần thay thế", Listed},
    {"udeNganh_HocPhan", "listdieukien", Refused,  None, "học phần điều kiện", Listed},
    {"udeHocBong",       "mahp",         Refused,  None, "kế hoạch học của lớp"},
    {"udeTKB",           "mahp",         Refused,  None, "kế hoạch giảng dạy"},
    {"udeKeHoach_TKB",   "mahp",         Refused,  None, "kế hoạch giảng dạy"},
    {"udeKehoach",       "MaHocPhan",    Refused,  None, "đăng ký học phần"},
    {"udeKeHoachDKy",    "mahp",         Refused,  None, "đăng ký học phần"},
    {"udeLopHocPhan",    "malopHP",      Refused,  None, "nhóm học phần", Begins},
    {"udeHocPhanCT",     "mahp",         Refused,  None, "bài giảng"},
    {"udeMienThi",       "mahp",         Refused,  None, "miễn thi, học lại"},
    {"udeHocLai",        "mahp",         Refused,  None, "miễn thi, học lại"},
    {"udeDiemdanh",      "mahp",         Refused,  None, "điểm danh"},
    {"udeKhoaThi",       "mahp",         Refused,  None, "lịch thi"},
    {"udeKhoaThiCT",     "mahp",         Refused,  None, "lịch thi"},
    {"UdeHocPhan_GV",    "mahp",         Refused,  None, "đăng ký giảng dạy"},
    {"TKB_HP_GV",        "mahp",         Refused,  None, "đăng ký giảng dạy"},
    {"udeGioGiang",      "mahp",         Refused,  None, "giờ giảng"},
    {"udeChiTietHP",     "Khoan",        Refused,  None, "phiếu thu", Begins},
    {kMarkTables,        "mahp",         Refused,  None, "điểm"},
    {"udeTKBCT",         "mahp",         WithRow,  None},
    {"udeDiemLock",      "mahp",         Row,      Follows},
    {"TKB_LopGhep",      "mahp",         Row,      Follows},
    beside(OnlineTests, "mdl_course", "mahp"),
};

const QList<CodePlace> kUnits{
    {"udeDonvi",          "madv",         Row,  None},
    {"udeKeHoach_Ghichu", "MaTree",       Row,  None},
    {"udeHosoGV",         "accountRight", Code, None, "", Listed},
    {"udeKhoaThi",        "Lop",          Code, None, "", Listed},
};

/// Items of the category dictionary, by their groups; of an empty group any.
const struct {
  const char* group;
  CodePlace place;
} kCategories[] = {
    {"KC", {"udeHocPhan",    "macongthuc",   Refused, Follows, "học phần"}},
    {"KC", {"udeNganhdiem",  "macongthuc",   Refused, Follows, "thi tốt nghiệp"}},
    {"KC", {"udeCongThuc",   "mact",         Refused, Follows, "công thức điểm"}},
    {"KC", {"udeConfig",     "VarName",      Row,     Follows, "", Whole, "%1ThemCot"}},
    {"KC", {"udeConfig",     "VarName",      Row,     Follows, "", Whole, "ThemCot%1"}},
    {"KD", {"udeCongThuc",   "MaDiem",       Refused, Follows, "công thức điểm"}},
    {"KD", {"udeCongThuc",   "CongThuc",     Refused, Follows, "công thức điểm", Within, "[%1]"}},
    {"KD", {"udeKhoaThi",    "ma",           Refused, Follows, "lịch thi"}},
    {"KD", {"udeDiemLock",   "MaDiem",       Row,     Follows}},
    {"KD", {"udeTKB_GV",     "Cotdiem",      Code,    Follows, "", Listed}},
    {"KO", {"udeNganh",      "KhoaQuanly",   Refused, Follows, "ngành học"}},
    {"KO", {"udeHoSoSV",     "KhoaQuanly",   Refused, Follows, "hồ sơ"}},
    {"TI", {"udeHocPhan",    "maThi",        Refused, Follows, "học phần"}},
    {"TI", {"udeHocPhanCT",  "LoaiBaiGiang", Refused, Follows, "bài giảng"}},
    {"TU", {"udeHocPhan",    "maTT",         Refused, Follows, "học phần"}},
    {"LP", {"udeHocPhan",    "loaiPhong",    Refused, Follows, "học phần"}},
    {"LP", {"udePhongHoc",   "loaiPhong",    Refused, Follows, "phòng học"}},
    {"LP", {"udeTKB",        "RB_KieuPhong", Refused, Follows, "kế hoạch giảng dạy"}},
    {"LP", {"TKB_RBuoc",     "RB_KieuPhong", Refused, Follows, "ràng buộc xếp lịch"}},
    {"VT", {"udePhongHoc",   "ViTri",        Refused, Follows, "phòng học"}},
    {"VT", {"udeLop",        "diadiemhoc",   Refused, Follows, "lớp"}},
    {"VT", {"udeLopHocPhan", "diadiemhoc",   Refused, Follows, "nhóm học phần"}},
    {"VT", {"udeTKB",        "ViTri",        Refused, Follows, "kế hoạch giảng dạy"}},
    {"VT", {"TKB_RBuoc",     "ViTri",        Refused, Follows, "ràng buộc xếp lịch"}},
    {"PH", {"udeHocPhan",    "listPhong",    Refused, Follows, "học phần", Listed}},
    {"N1", {"udeLopHocPhan", "Nhom",         Refused, Follows, "nhóm học phần"}},
    {"N9", {"udeLop",        "NhomSoGB",     Refused, Follows, "lớp"}},
    {"N9", {"udeHoSoSV",     "NhomSoGB",     Refused, Follows, "hồ sơ"}},
    {"LD", {"udeHoSoSV",     "lydoluu",      Refused, Follows, "hồ sơ lưu"}},
    {"LD", {"udeHosoGV",     "lydo",         Refused, Follows, "hồ sơ cán bộ lưu"}},
    {"DO", {"udemiengiam",   "Doituong",     Refused, Follows, "miễn giảm"}},
    {"DO", {"udeMucHP",      "Loai",         Refused, Follows, "mức học phí"}},
    {"HA", {"udeMucHP",      "Loai",         Refused, Follows, "mức học phí"}},
    {"HA", {"udeKetQua",     "xeploai1",     Refused, Follows, "kết quả học tập"}},
    {"HA", {"udeTotNghiep",  "xeploai",      Refused, Follows, "tốt nghiệp"}},
    {"DH", {"udeTotNghiep",  "DanhHieu",     Refused, Follows, "tốt nghiệp"}},
    {"DH", {"udeVanBang",    "DanhHieu",     Refused, Follows, "văn bằng"}},
    {"H1", {"udeHocPhi",     "HinhThuc",     Refused, Follows, "phiếu thu"}},
    {"H1", {"udeChiTietHP",  "HinhThuc",     Refused, Follows, "phiếu thu"}},
    {"BV", {"udeChiTietHP",  "BenhVien",     Refused, Follows, "phiếu thu"}},
    {"TO", {"udeChiTietHP",  "Khoan",        Refused, Follows, "phiếu thu"}},
    {"T9", {"udeChiTietHP",  "Khoan",        Refused, Follows, "phiếu thu"}},
    {"N5", {"udeXulyOnline", "MaCV",         Refused, Follows, "xử lý online"}},
    {"N5", {"udeYeucau",     "MaCV",         Refused, Follows, "yêu cầu online", Whole, "%1", "", Portal}},
    {"N7", {"udeYeucau",     "tinhtrang",    Refused, Follows, "yêu cầu online", Whole, "%1", "", Portal}},
    {"N7", {"udeYeucau",     "tinhtrangTC",  Refused, Follows, "yêu cầu online", Whole, "%1", "", Portal}},
    {"N7", {"QuaTrinhXyLy",  "tinhtrang",    Refused, Follows, "yêu cầu online", Whole, "%1", "", Portal}},
    {"N7", {"QuaTrinhXyLy",  "tinhtrangTC",  Refused, Follows, "yêu cầu online", Whole, "%1", "", Portal}},
    {"KS", {"KS_CauHoi",     "Nhom",         Refused, Follows, "câu hỏi khảo sát", Whole, "%1", "", Portal}},
    {"",   {kMarkTables,     "maheso",       Refused, None,    "điểm"}},
    {"",   {kMarkTables,     "maheso",       Refused, None,    "điểm", Begins, "%1_", "mahp like 'LAN_'"}},
    {"",   {"udeBaoCao",     "NoiDung",      Refused, Follows, "tìm kiếm đã lưu", Within, R"("value":"%1")", "Loai = 2"}},
};
// clang-format on

QList<CodePlace> existing(QList<CodePlace> places) {
  places.removeIf([](const CodePlace& place) {
    return place.site == School && place.table != kMarkTables && !db().tableExists(place.table);
  });
  return places;
}

}  // namespace

bool isPlaceOf(sql::Connection& connection, const CodePlace& place) {
  return connection.tableExists(place.table) &&
         std::ranges::any_of(connection.columns(place.table), [&](const sql::ColumnInfo& column) {
           return column.name.compare(place.column, Qt::CaseInsensitive) == 0;
         });
}

QList<CodePlace> placesOf(CodeOf owner) {
  switch (owner) {
    case CodeOf::Student:
      return existing(kStudents);
    case CodeOf::Staff:
      return existing(kStaff);
    case CodeOf::Class:
      return existing(kClasses);
    case CodeOf::Major:
      return existing(kMajors);
    case CodeOf::Group:
      return existing(kGroups);
    case CodeOf::CourseUnit:
      return existing(kCourseUnits);
    case CodeOf::Unit:
      return existing(kUnits);
  }
  return {};
}

QString takenAlong(const CodePlace& place, Beginning beginning) {
  // Units count in every study, while each major has a graduation exam of its own.
  constexpr struct {
    const char* table;
    const char* units;
    const char* withoutExam;
  } kMarks[] = {
      {kMarkTables, "len(mahp) = 7", "isnull(mahp, '') <> 'TN' and isnull(mahp, '') not like 'L[1-4]%'"},
      {"udeMienThi", "len(mahp) = 7 and Loai = 0", "isnull(mahp, '') not like 'TN%'"}};
  if (place.move == Person) return "1 = 1";
  if (place.move != Study || beginning == Beginning::AsApplicant) return {};
  const bool hasGraduated = beginning == Beginning::AfterGraduation;
  for (const auto& [table, units, withoutExam] : kMarks)
    if (place.table == table) return hasGraduated ? units : withoutExam;
  return hasGraduated ? "" : "1 = 1";
}

QList<CodePlace> fieldsOfKind(const QString& kind) {
  QList<CodePlace> places;
  for (const sql::Row field :
       db().query("select tab, TenField, min(TenGoi) from udeSysFields where Kieu = ? group by tab, TenField",
                  {kind}))
    // The dictionary also describes fields that this school's database never had.
    if (const CodePlace place{field.text(0).trimmed(), field.text(1).trimmed()}; isPlaceOf(db(), place))
      places.append(
          {db().table(place.table), db().column(place.table, place.column), Refused, Follows, field.text(2)});
  return places;
}

QList<CodePlace> placesOfCategories(const QString& group) {
  QList<CodePlace> others;
  for (const auto& [kind, place] : kCategories)
    if (!*kind || group.compare(kind, Qt::CaseInsensitive) == 0) others.append(place);
  return fieldsOfKind(group) + existing(others);
}
