#include "rules/administration/schooloptions.h"

#include "rules/common/currentuser.h"
#include "rules/common/database.h"
#include "rules/common/persons/webpassword.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/upgrade/marktables.h"

namespace administration {
namespace {

using enum OptionPage;
using Kind = OptionKind;
using Place = OptionPlace;

constexpr char kNames[] = "Tên và địa chỉ", kPictures[] = "Hình ảnh", kRecords[] = "Hồ sơ, danh sách",
               kMarks[] = "Điểm, thi", kBackup[] = "Sao lưu khi thoát", kClasses[] = "Lớp ẩn (quản trị)",
               kPrinting[] = "In danh sách và bảng điểm", kSignatures[] = "Chữ ký",
               kWeb[] = "Trang web của trường", kAccounts[] = "Tài khoản web (quản trị)",
               kAdmissions[] = "Tuyển sinh trực tuyến";

// clang-format off
constexpr Option kOptions[] = {
    {School,  kNames,      Kind::Text,    Place::School,      "DonViCapTren",   "Cơ quan cấp trên"},
    {School,  kNames,      Kind::Text,    Place::School,      "DonVi",          "Tên trường (dấu | để xuống dòng)"},
    {School,  kNames,      Kind::Text,    Place::School,      "tengoitruong",   "Tên gọi (cửa sổ chính, giấy tờ)"},
    {School,  kNames,      Kind::Text,    Place::School,      "tengoitruongE",  "Tên tiếng Anh trên văn bằng"},
    {School,  kNames,      Kind::Text,    Place::School,      "qeldiachi",      "Địa chỉ"},
    {School,  kNames,      Kind::Text,    Place::School,      "qeldienthoai",   "Điện thoại"},
    {School,  kNames,      Kind::Text,    Place::School,      "webtruong",      "Trang web"},
    {School,  kPictures,   Kind::Picture, Place::Workstation, "LogoTruong",     "Logo 100x100", "", "Option", false, "Chọn Logo 100x100"},
    {School,  kPictures,   Kind::Picture, Place::Workstation, "NenTruong",      "Hình nền của bảng điểm 500x500", "", "Option", false, "Chọn hình nền 500x500"},
    {School,  kPictures,   Kind::Check,   Place::School,      "inlogo",         "In logo trên báo cáo", "0"},

    {General, kRecords,    Kind::Check,   Place::School,      "ma58",           "Hiện mã sinh viên thay cho mã hồ sơ", "0"},
    {General, kRecords,    Kind::Check,   Place::School,      "nhapdiachicodinh", "Nhập địa chỉ theo danh mục địa phương", "0"},
    {General, kRecords,    Kind::Check,   Place::School,      "tuyensinhluuhoso", "Chỉ người tạo được sửa hồ sơ tuyển sinh", "0"},
    {General, kRecords,    Kind::Check,   Place::School,      "xemlichhoctheotime", "Xem lịch học theo năm", "0"},
    {General, kRecords,    Kind::Check,   Place::School,      "btvh",           "Trường có dạy bổ túc văn hoá", "0"},
    {General, kRecords,    Kind::Folder,  Place::School,      "pathanh",        "Thư mục ảnh"},
    {General, kRecords,    Kind::Font,    Place::Workstation, "font3",          "Phông chữ của danh sách"},
    {General, kMarks,      Kind::Check,   Place::School,      "quyennhapdiemmotmon", "Khoá điểm theo từng giảng viên", "0"},
    {General, kMarks,      Kind::Check,   Place::School,      "GVCN",           "Chủ nhiệm chỉ nhập điểm học phần mình dạy", "0"},
    {General, kMarks,      Kind::Check,   Place::School,      "dvhthoclai",     "Học phần học lại tính là chưa đạt khi xét tỉ lệ", "0"},
    {General, kMarks,      Kind::Check,   Place::School,      "habacrenluyen",  "Kỷ luật làm hạ bậc rèn luyện", "1"},
    {General, kMarks,      Kind::Check,   Place::School,      "xetduthi5",      "Xét dự thi tốt nghiệp không tính số học phần chưa đạt", "0"},
    {General, kMarks,      Kind::Check,   Place::School,      "tachquyenlamdanhsachthi", "Tách quyền xếp phòng thi và làm phách", "0"},
    {General, kMarks,      Kind::Check,   Place::School,      "ChonPhach",      "Đánh phách ngẫu nhiên theo đoạn", "0"},
    {General, kMarks,      Kind::Number,  Place::User,        "OptionsSoDoan",  "Số bài thi của một đoạn phách", "5"},
    {General, kClasses,    Kind::Check,   Place::School,      "locdulieuloc",   "Bỏ lớp ẩn khỏi các danh sách", "0", "", true},
    {General, kClasses,    Kind::Check,   Place::School,      "savedulieuloc",  "Hiện cột ẩn lớp trong danh sách lớp", "0", "", true},
    {General, kBackup,     Kind::Check,   Place::Workstation, "pathbackupAuto", "Tự động sao lưu khi thoát chương trình", "0"},
    {General, kBackup,     Kind::Folder,  Place::Workstation, "pathbackup",     "Thư mục sao lưu"},

    {Reports, kPrinting,   Kind::Text,    Place::School,      "SoQD",           "Số quyết định tốt nghiệp"},
    {Reports, kPrinting,   Kind::Text,    Place::School,      "TieuDeTN",       "Ghi chú cuối giấy chứng nhận"},
    {Reports, kPrinting,   Kind::Check,   Place::School,      "intachhoten",    "In họ và tên thành hai cột", "1"},
    {Reports, kPrinting,   Kind::Check,   Place::School,      "inthongtincanhtrai", "Mẫu danh sách có thông tin canh trái", "0"},
    {Reports, kSignatures, Kind::Picture, Place::Workstation, "diem",           "Chữ ký trên bảng điểm", "", "chuky", false, "Chọn hình chữ ký"},
    {Reports, kSignatures, Kind::Picture, Place::Workstation, "CNTN",           "Chữ ký giấy chứng nhận tốt nghiệp", "", "chuky", false, "Chọn hình chữ ký"},

    {Data,    kWeb,        Kind::Plan,    Place::School,      "idcodeweb",      "Học kỳ hiện trên web"},
    {Data,    kWeb,        Kind::Check,   Place::School,      "dieukhienxemdiemweb", "Chọn từng bảng điểm được xem trên web", "0"},
    {Data,    kWeb,        Kind::Check,   Place::School,      "konhapdiem",     "Không cho giảng viên nhập điểm trên web", "0"},
    {Data,    kWeb,        Kind::Check,   Place::School,      "koxemdiem",      "Không cho sinh viên xem điểm trên web", "0"},
    {Data,    kWeb,        Kind::Text,    Place::School,      "tbdiemsv",       "Thông báo cho sinh viên"},
    {Data,    kWeb,        Kind::Text,    Place::School,      "tbgv",           "Thông báo cho giảng viên"},
    {Data,    kAccounts,   Kind::Password, Place::School,     kWebPasswordSetting, "Mật khẩu ban đầu của sinh viên", "", "", true},
    {Data,    kAdmissions, Kind::Text,    Place::School,      "dataTuyenSinh",  "Cơ sở dữ liệu tuyển sinh"},
    {Data,    kAdmissions, Kind::Text,    Place::School,      "maTuyenSinh",    "Mã trường trong tuyển sinh"},
};
// clang-format on

}  // namespace

std::span<const Option> schoolOptions() { return kOptions; }

StoredSettings readOptions() {
  QStringList keys;
  for (const Option& option : kOptions)
    if (option.place != Place::Workstation) keys += option.key;
  return StoredSettings(keys);
}

QString valueOf(const Option& option, const StoredSettings& stored) {
  if (option.place == Place::Workstation) return iniFile().read(option.section, option.key, option.preset);
  if (option.kind == Kind::Password) return GetSecretConfig(option.key);
  return stored.value(option.key, option.preset, option.place == Place::User ? Scope::User : Scope::School);
}

bool mayWrite(const Option& option) {
  if (option.adminOnly) return isAdministrator();
  if (option.group == kBackup) return allows(GetRight("dbzip"), Right::Edit);
  return option.place != Place::School || allows(GetRight(kOptionsCommand), Right::Edit);
}

void writeOption(const Option& option, const QString& value) {
  requireAmong(mayWrite(option) ? Right::All : Right::None, Right::All);
  if (option.place == Place::Workstation) return iniFile().write(option.section, option.key, value);
  if (option.kind == Kind::Password) return SetSecretConfig(option.key, value);
  SetConfig(option.key, value, {}, option.place == Place::User ? Scope::User : Scope::School);
}

void showAllMarksOnWeb() {
  sql::Transaction transaction(db());
  requireRight(kOptionsCommand, Right::Edit);
  upgrade::TaoBangdiem(db());  // older tables lack the column
  for (const QString& table : upgrade::markTables(db()))
    db().exec("update " + db().table(table) + " set viewWeb = 1");
  transaction.commit();
}

}  // namespace administration
