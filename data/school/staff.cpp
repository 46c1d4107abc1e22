#include "data/school/sample.h"
#include "rules/common/accountscope.h"
#include "rules/common/texts/names.h"

namespace school {
namespace {

/// Accounts that show how scopes and rights differ.
struct Clerk {
  const char* account;
  const char* unit;
  const char* position;  ///< category CV
  const char* scope;
  const char* role;
  int rights;  ///< on every command in `kCommands`
};

constexpr Clerk kClerks[] = {
    {"HIEUTRUONG", "110", "CV02", AccountScope::kWholeSchool, "xem toàn trường", 8},
    {"DAOTAO", "111", "CV04", AccountScope::kWholeSchool, "phòng đào tạo, toàn quyền", 14},
    {"GIAOVU1", "101", "CV09", "101", "giáo vụ Khoa Kỹ thuật - Công nghệ", 14},
    {"GIAOVU2", "102", "CV09", "102", "giáo vụ Khoa Kinh tế - Du lịch", 10},
    {"KHOA2025", "112", "CV09", "2025", "quản lý khóa 2025", 10},
    {"KETOAN", "113", "CV09", AccountScope::kWholeSchool, "kế toán, thu học phí", 10},
};

const QStringList kCommands =
    QString(
        "ql_tcdt sys_phong ql_tieuthuc ql_khung ql_nganh ql_hocphan ql_loplist ql_loplistxt ql_kh nh_tao "
        "nn_ht nh_bc nh_add nh_lop ql_sv ql_canbo ql_song ql_uutien rep_uutien ql_tt ql_luutru ql_ndiem "
        "ql_diem ql_bdiem ql_bdiemHL ql_nam ql_chitiet ql_chitietmax ql_gd kh_lap gv ql_tiendo ql_view "
        "kh_hocphan ql_phongtuan "
        "ql_lop ql_gv ql_phong ql_trung ql_khthi ql_dk ql_cam ql_tl ql_thi ql_dst ql_nd ql_mauin bc_vang "
        "tk_tlai nh_thilai ql_lap ql_taophach ql_tot tn_ds tn_tk tn_in ql_dd nh_dd ql_ddanh bc_dd ql_rl "
        "rl_ct rl_tonghop ql_thrl rl_tc rl_capnhat rl_quantri rep_rl xt_hs xt_xt ts_tinh ts_tk ts_goi "
        "xt_online ql_tbao sys_tn sys_ks sys_web rep_tke rep_tkeHS bc_th tsonline rep_nl rep_KhaGioi rep_kg "
        "rep_LenLop ql_llop ql_in rep_rpt rep_user clip_luu")
        .split(' ');
const QStringList kTeachersCommands = {"ql_ndiem", "ql_dd", "nh_dd", "ql_rl", "rl_ct", "gv"};

constexpr struct {
  const char* faculty;
  int teachers;
} kFaculties[] = {{"101", 14}, {"102", 12}, {"103", 8}};  // of a small school
constexpr int kStudentsOfFew = 1100;                      ///< whom so many can teach

}  // namespace

QList<Account> addStaff(Sample& sample) {
  Bulk staff(sample.db, "udeHosoGV",
             "mahs, Hoten, tenviet, VietTat, account, accountRight, MaChucvu, GioChuan, GioiTinh, ngaySinh, "
             "ngayvaoCQ, Email, "
             "NhomGV, TKB, luu, stt");
  Bulk rights(sample.db, "udeRights", "mahs, menukey, quyen");
  QHash<QString, int> inUnit;
  const auto add = [&](const QString& unit, const QString& account, const QString& scope,
                       const QString& position) {
    const Person person = sample.person();
    const int number = ++inUnit[unit];
    const QString code = unit + QString::number(number).rightJustified(4, '0');
    staff.add({code, person.name, NameSortKey(person.name),
               person.name.section(' ', -1) + "." + person.name.section(' ', 0, 0), account, scope, position,
               position == "CV09" ? 0 : 450, person.male, sample.date(1965, 30),
               QDate(2000 + sample.number(24), 9, 1), account.toLower() + "@songxanh.example", "NH01", false,
               false, number});
    return Teacher{code, person.name, unit, account};
  };

  QList<Account> accounts{{"ADMIN", "quản trị"}};
  for (const Clerk& clerk : kClerks) {
    const Teacher person = add(clerk.unit, clerk.account, clerk.scope, clerk.position);
    for (const QString& command : kCommands) rights.add({person.code, command, clerk.rights});
    if (clerk.rights & 2) rights.add({person.code, "nhapdiem", 1});
    accounts += Account{clerk.account, clerk.role};
  }
  for (const auto& [faculty, few] : kFaculties)
    for (int i = 1; i <= few * std::max(1, sample.studentsWanted / kStudentsOfFew); ++i) {
      const QString account = QString("GV%1%2").arg(faculty).arg(i, 2, 10, QChar('0'));
      const char* const position = i == 1 ? "CV06" : i == 2 ? "CV07" : "CV01";
      const Teacher teacher = add(faculty, account, AccountScope::kOwnTeaching, position);
      sample.teachers.push_back(teacher);
      rights.add({teacher.code, "nhapdiem", 1});
      for (const QString& command : kTeachersCommands) rights.add({teacher.code, command, 10});
    }
  accounts += Account{"GV10103", "giảng viên"};
  staff.finish();
  rights.finish();
  return accounts;
}

}  // namespace school
