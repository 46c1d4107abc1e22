#include "rules/printcentre/catalogue.h"

#include "rules/common/lookups/regulation.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"
#include "rules/printcentre/itemoptions.h"

namespace printcentre {
namespace {

using namespace offered;

constexpr int kAll = OneClass | OneStudent | StudentList;
constexpr Length row(int preset = 300) { return {"Cao dòng", preset}; }
constexpr Length top(int preset = 300, int ofCollege = 0) { return {"Cao trên", preset, ofCollege}; }
constexpr Length left(int preset = 300) { return {"Lề trái", preset}; }

constexpr char kGranted[] = "QI", kLength[] = "IN", kHidden[] = "INAN";

}  // namespace

const QList<ItemGroup>& BuildPrintMenu() {
  // clang-format off
  static const QList<ItemGroup> groups = {
    {"In thẻ", {
      {"thesv",            "In thẻ sinh viên",                              kAll,     {"Cao trên,\nmẫu 10-13", 300}, studentCard},
      {"theduthi",         "In thẻ dự thi",                                 kAll,     {},            examCard}}},
    {"In Danh sách", {
      {"diemdanh",         "Danh sách điểm danh",                           kAll,     row(),         classList},
      {"dsthi",            "In danh sách thi (Mẫu 1)",                      kAll,     row(250),      classList},
      {"dsthi2",           "In danh sách thi (Mẫu 2)",                      kAll,     row(250),      classList},
      {"dsthiTH",          "In danh sách thi thực hành",                    kAll,     row(250),      classList},
      {"dsphach",          "In danh sách phách",                            kAll},
      {"dsphachdiem",      "In danh sách phách - Điểm",                     kAll}}},
    {"In Danh sách tự tạo", {
      {kDesignedList,      "Các danh sách tự tạo",                          kAll,     {},            designedList}}},
    {"Chứng nhận - Đề nghị", {
      {"CNQS",             "Chứng nhận học tại trường (A4)",                kAll,     top(),         letter},
      {"CNdanghocA5",      "Chứng nhận học tại trường (A5)",                kAll,     top(250),      letter},
      {"gioithieu",        "Giấy giới thiệu",                               kAll,     top(250),      letter},
      {"CNVV",             "Chứng nhận vay vốn",                            kAll,     top(),         letter},
      {"denghi",           "Đề nghị miễn giảm học phí",                     kAll,     top(),         letter}}},
    {"Điểm rèn luyện", {
      {"renluyenHK",       "Điểm học kỳ QC 60/2007",                        kAll,     top(),         conduct},
      {"renluyenHK2",      "Điểm học kỳ QC 17/2017",                        kAll,     top(),         conduct},
      {"renluyen",         "Điểm toàn khóa",                                kAll,     top(),         conduct}}},
    {"Bảng điểm toàn khóa", {
      {"dsToanKhoa",       "1. Bảng điểm (QĐ14,46,22,25,36,40,09)",         kAll,     top(),         transcript},
      {"dsToanKhoaM2",     "2. Bảng điểm (QĐ22,25,36,40,09)",               kAll,     top(),         transcript},
      {"dsToanKhoaM3",     "3. Bảng điểm (QĐ40)",                           kAll,     top(),         transcript},
      {"dsToanKhoaM4",     "4. Bảng điểm (QĐ25,36,40, có chữ ký)",          kAll,     top(),         transcript},
      {"dsToanKhoaM5",     "5. Bảng điểm (QĐ14,09)",                        kAll,     top(),         transcript},
      {"dsToanKhoaM6",     "6. Bảng điểm (QĐ25,36,40)",                     kAll,     top(),         transcript},
      {"dsToanKhoaM7",     "7. Bảng điểm (QĐ25,36-Xét công chức)",          kAll,     top(),         transcript},
      {"dsToanKhoaM8",     "8. Bảng điểm (QĐ40)",                           kAll,     top(),         transcript},
      {"dsToanKhoaM9",     "9. Bảng điểm (QĐ22)",                           kAll,     top(),         transcript},
      {"diemchitiet",      "10. Điểm chi tiết",                             kAll,     top(750),      detailedMarks}}},
    {"Sổ quản lý", {
      {"inll",             "1. Sổ quản lý học sinh (TCCN,QĐ42 )",           kAll,     left()},
      {"inso",             "2. Sổ quản lý sinh viên (M15,16/QĐ62/BLĐTBXH)", kAll,     {},            recordBook},
      {"sokq1",            "3. Sổ kết quả học tập (M1,QĐ 14) (3 trang)",    kAll},
      {"sokq2",            "4. Sổ kết quả học tập (M1,QĐ 14) (5 trang)",    kAll,     top(550)}}},
    {"Sổ quản lý từng kỳ (M15,16/QĐ62)", {
      {"M15_hoso",         "1. Hồ sơ cá nhân",                              kAll,     left()},
      {"m15_diemhocky",    "2. Bảng điểm kỳ/Năm",                           kAll,     left(),        termMarks},
      {"m15_totnghiep",    "4. Tốt nghiệp và Tổng kết",                     kAll,     top(750)}}},
    {"Sổ lên lớp (M3/QĐ62)-Khổ A4 ngang", {
      {"sllBia",           "Trang bìa cho một lớp",                         OneClass, top(900),      yearOfCourse},
      {"sllGV",            "Danh sách giảng viên theo năm",                 OneClass, top(900),      yearOfCourse},
      {"sllTKB",           "Mẫu Thời khóa biểu",                            OneClass, top(900),      yearOfCourse},
      {"sllDiemDanh",      "Mẫu Điểm danh theo tháng",                      OneClass, top(900),      yearOfCourse},
      {"sllBaiGiang",      "Mẫu Ghi nội dung bài giảng",                    OneClass, top(500),      yearOfCourse},
      {"sllDiemHP",        "Bảng điểm môn học",                             OneClass, top(900)},
      {"sllDiemRL",        "Bảng điểm Rèn luyện kỳ 1",                      OneClass, top(900),      yearOfCourse},
      {"sllDiemRL2",       "Bảng điểm Rèn luyện kỳ 2",                      OneClass, top(900),      yearOfCourse},
      {"sllDiemNam",       "Tổng hợp cuối Năm",                             OneClass, top(900),      yearOfCourse},
      {"sllDiemKhoa",      "Tổng hợp cuối Khóa",                            OneClass, top(900),      yearOfCourse}}},
    {"Sổ tay giáo viên (M4/QĐ62/BLĐTBXH)", {
      {"sotaynghithang",   "Số ngày nghỉ trong tháng",                      OneClass, left(900)},
      {"sotaynghitong",    "Tổng hợp ngày nghỉ",                            OneClass, left(900)},
      {"sotayketqua",      "Kết quả học tập",                               OneClass, left(900)}}},
    {"Sổ quản lý HSSV (theo TT23/2017)-Khổ A4", {
      {"HSSV_bia",         "Trang bìa Sổ quản lý",                          OneClass, top(900)},
      {"HSSV_hoso",        "Hồ sơ cá nhân",                                 kAll,     left()},
      {"HSSV_diem",        "Kết quả học tập rèn luyện",                     kAll,     left(),        termMarks}}},
    {"Sổ lên lớp (theo TT23/2017)-Khổ A4", {
      {"sllA4Bia",         "Trang bìa cho một lớp",                         OneClass, top(900)},
      {"sllA4diemdanh",    "DS sinh viên và theo dõi ngày học",             OneClass, row()},
      {"sllBaiGiangCo",    "Bảng ghi tóm tắt nội dung bài giảng",           OneClass, row()},
      {"sllA4renluyen",    "Kết quả rèn luyện",                             OneClass, top(900)},
      {"sotaydiemTP23",    "Bảng điểm quá trình",                           OneClass, row(250)},
      {"sllDiemHPA4",      "Bảng ghi điểm môn học",                         OneClass, row()},
      {"sllGVA4",          "Danh sách giảng viên theo năm",                 OneClass, row()}}},
    {"Sổ tay giáo viên (theo TT23/2017)", {
      {"sotayBia",         "Trang bìa cho một lớp/Môn",                     OneClass, top(900)},
      {"sotaybaigiang",    "Tóm tắt nội dung bài giảng",                    OneClass, row(200)},
      {"sotaynghithang23", "Theo dõi ngày học tập",                         OneClass, row()},
      {"sotaynhanxet",     "Nhận xét của giáo viên",                        OneClass, row(1000)},
      {"sotaydiemTP",      "Bảng điểm quá trình (Mẫu 1)",                   OneClass, row(250)},
      {"sotaydiemTP1",     "Bảng điểm quá trình (Mẫu 2)",                   OneClass, row(250)},
      {"linkNhapdiem",     "Link: Kết quả học tập môn",                     OneClass},
      {"sotayketquadiem",  "Kết quả học tập (Có điểm)",                     OneClass, left(900)}}},
    {"Giấy chứng nhận tốt nghiệp", {
      {"CNTNM1",           "1. Tốt nghiệp (QĐ14,46,22,25,40)",              kAll,     top(160, 450), graduation},
      {"CNTNM2",           "2. Tốt nghiệp (QĐ14,46,25,40)",                 kAll,     top(450),      graduation},
      {"CNTNM3",           "3. Tốt nghiệp (QĐ14,46,25,40)",                 kAll,     top(450),      graduation},
      {"CNTNM4",           "4. Tốt nghiệp ngắn hạn(QĐ43)",                  kAll,     top(160),      graduation},
      {"CNTNM5",           "5. Chứng nhận Nâng hạng GPLX",                  kAll,     top(160),      graduation}}},
    {nullptr, {
      {"luubang",          "Sao lưu bằng tốt nghiệp",                       OneClass, row()},
      {"luuthe",           "Sổ lưu thẻ sinh viên",                          OneClass, row()},
      {"baocao",           "In các thông báo tự tạo",                       kAll,     top()}}},
    {"Báo cáo riêng", {
      {"giaybao",          "Giấy báo trúng tuyển",                          kAll,     top()},
      {"diemth",           "Danh sách thực hành",                           kAll,     row(250),      classList},
      {"songngu",          "Bảng điểm song ngữ",                            kAll,     top(),         bilingualMarks},
      {"CNSongNgu",        "Chứng nhận hoàn thành khóa học song ngữ",       kAll,     top(),         signers},
      {"CNDangHoc",        "Giấy chứng nhận đang theo học",                 kAll,     top(),         letter},
      {"CNTNTova",         "Giấy chứng nhận tốt nghiệp",                    kAll,     top()}}},
  };
  // clang-format on
  return groups;
}

const Item* findItem(const QString& key) {
  for (const ItemGroup& group : BuildPrintMenu())
    for (const Item& item : group.items)
      if (key == QLatin1String(item.key)) return &item;
  return nullptr;
}

QSet<QString> grantedItems(const QString& staff) {
  const QStringList keys = GetConfig(kGranted + staff).split(',', Qt::SkipEmptyParts);
  return {keys.begin(), keys.end()};
}

void grantItems(const QString& staff, const QSet<QString>& keys) {
  requireAdministrator();
  QString granted = ",";
  for (const ItemGroup& group : BuildPrintMenu())
    for (const Item& item : group.items)
      if (keys.contains(item.key)) granted += QString(item.key) + ',';
  SetConfig(kGranted + staff, granted);
}

ItemStates::ItemStates() : granted_(grantedItems(gMaHs)) {
  QStringList keys, names;
  for (const ItemGroup& group : BuildPrintMenu())
    for (const Item& item : group.items) keys += item.key;
  for (const QString& key : keys) names << kLength + key << kHidden + key;
  const StoredSettings stored(names);
  for (const QString& key : keys) {
    if (stored.value(kHidden + key, {}, gIsAdmin ? Scope::School : Scope::User) == "1") hidden_ += key;
    bool isNumber = false;
    const double twips =
        stored.value(kLength + key, iniFile().read(kLength, key), Scope::User).toDouble(&isNumber);
    if (isNumber) lengths_[key] = qRound(twips);
  }
}

bool ItemStates::isOffered(const Item& item, const Target& target) const {
  return (item.kinds & target.kind) && (gIsAdmin || (granted_.contains(item.key) && !isHidden(item)));
}

int ItemStates::length(const Item& item, const Target& target) const {
  const bool ofCollege = item.length.ofCollege > 0 && isHigherEducation(target.classCode());
  return lengths_.value(item.key, ofCollege ? item.length.ofCollege : item.length.preset);
}

void SaveDoCao(const Item& item, int twips) {
  constexpr int kLongest = 8000;
  if (twips < 0 || twips > kLongest) throw Refusal(QString("Độ cao phải từ 0 đến %1.").arg(kLongest));
  SetSettingDb(kLength, item.key, QString::number(twips), Scope::User);
}

void hideItem(const Item& item, bool hidden) {
  requireAdministrator();
  SetSettingDb(kHidden, item.key, hidden ? "1" : "0");
}

}  // namespace printcentre
