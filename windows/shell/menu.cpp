#include "windows/shell/menu.h"

#include <QSet>
#include <span>

#include "windows/base/commands.h"
#include "windows/shell/access.h"

namespace shell {
namespace {

struct Group {
  const char* caption;
  const char* keys;
};
struct Tab {
  const char* caption;
  QList<Group> groups;
};

/// In the order of a school year.
const QList<Tab>& tabs() {
  static const QList<Tab> tabs = {
      {"Danh mục",
       {{"Tổ chức", "ql_tcdt sys_phong sys_dp ql_tieuthuc"},
        {"Ngành, học phần", "ql_khung ql_nganh ql_hocphan ql_baigiang sys_diem"},
        {"Lớp", "ql_loplist ql_kh nh_tao"}}},
      {"Tuyển sinh",
       {{"Kế hoạch", "ts_goi ql_loplistxt xt_online"},
        {"Hồ sơ", "xt_hs xt_xt ql_tbao"},
        {"Thống kê", "ts_tk ts_tinh"}}},
      {"Hồ sơ",
       {{"Sinh viên", "ql_sv ql_song ql_tt ql_luutru"},
        {"Chế độ", "ql_uutien rep_uutien"},
        {"Giảng viên", "ql_canbo"},
        {"Tìm kiếm", "rep_tke rep_tim cc_clipboard"}}},
      {"Kế hoạch, thời khóa biểu",
       {{"Kế hoạch", "kh_lap ql_gd kh_hocphan gv ql_tiendo ql_phongtuan"},
        {"Thời khóa biểu", "ql_lop ql_gv ql_phong ql_trung"}}},
      {"Điểm danh, rèn luyện",
       {{"Điểm danh", "ql_dd ql_ddanh bc_dd"},
        {"Rèn luyện", "ql_rl rl_ct rl_tonghop ql_thrl rep_rl"},
        {"Thiết lập", "rl_tc rl_capnhat rl_quantri"}}},
      {"Thi",
       {{"Điều kiện", "ql_khthi ql_dk ql_cam bc_vang"},
        {"Tổ chức thi", "ql_thi ql_dst ql_mauin ql_nd sys_tn"},
        {"Thi lại, học lại", "ql_tl tk_tlai"}}},
      {"Điểm",
       {{"Nhập điểm", "ql_diem ql_ndiem ql_view"},
        {"Bảng điểm", "ql_bdiem ql_bdiemHL ql_nam ql_chitiet ql_chitietmax"},
        {"Tính lại", "ql_td cc_cn cc_bdiem"}}},
      {"Xét lên lớp, tốt nghiệp",
       {{"Lên lớp", "ql_llop rep_LenLop"}, {"Tốt nghiệp", "ql_tot tn_ds tn_tk tn_in"}}},
      {"Báo cáo",
       {{"Mẫu biểu", "ql_in rep_rpt rep_user"},
        {"Thống kê", "rep_tkeHS bc_th tsonline rep_nl"},
        {"Học lực", "rep_kg rep_KhaGioi"}}},
      {"Hệ thống",
       {{"Người dùng", "sys_user sys_pass sys_gs thongbao"},
        {"Thiết lập", "sys_option sys_gd sys_format"},
        {"Web", "sys_web sys_ks"},
        {"Dữ liệu", "dbzip help_bk"},
        {"Trợ giúp", "help_help help_about sys_exit"}}},
  };
  return tabs;
}

struct RightWithoutCommand {
  const char* tab;
  const char* key;
  const char* caption;
  int rights;
};
constexpr RightWithoutCommand kRightsWithoutCommand[] = {
    {"Thi", "ql_lap", "Lập số báo danh, phòng thi", Right::Edit | Right::Print},
    {"Thi", "ql_taophach", "Tạo phách bài thi", Right::Edit | Right::Print},
};

struct Popup {
  const char* nodeKinds;
  const char* keys;
};

constexpr char kUnit[] = "ql_tcdt ql_khung ql_hocphan ql_canbo ql_gd ql_tiendo ql_uutien ql_tt rep_nl";
constexpr char kMajor[] = "ql_nganh ql_loplist ql_baigiang ql_gd ql_ndiem ql_tl ql_tot tn_ds";
constexpr char kClass[] =
    "ql_sv ql_song ql_kh ql_baigiang ql_dd ql_rl ql_thrl rl_tonghop ql_dk ql_cam ql_tl ql_ndiem ql_bdiem "
    "ql_bdiemHL ql_nam ql_chitiet ql_chitietmax ql_in";

const Popup kOrganisationPopups[] = {
    {"ro ko bm", kUnit}, {"ks", "ql_khung"}, {"hp", "ql_hocphan"}, {"ng cn no", kMajor}, {"lo", kClass}};
const Popup kAdmissionsPopups[] = {
    {"ro ko bm ks", "ql_khung"}, {"hp", "ql_hocphan"}, {"ng cn", "ql_loplistxt"}, {"lo", "xt_hs xt_xt"}};

QList<ui::Tool> toolsOf(const char* keys) {
  QList<ui::Tool> tools;
  for (const QString& key : QString::fromLatin1(keys).split(' '))
    if (const Command* command = CommandRegistry::instance().find(key); command && mayGive(*command))
      tools.append({.key = key, .caption = command->caption, .icon = command->icon});
  return tools;
}

}  // namespace

QList<ui::RibbonTab> ribbonTabs() {
  QList<ui::RibbonTab> result;
  for (const Tab& tab : tabs()) {
    ui::RibbonTab shown{QString::fromUtf8(tab.caption), {}};
    for (const Group& group : tab.groups)
      if (const QList<ui::Tool> tools = toolsOf(group.keys); !tools.isEmpty())
        shown.groups.append({QString::fromUtf8(group.caption), tools});
    if (!shown.groups.isEmpty()) result.append(shown);
  }
  return result;
}

QList<ui::Tool> treePopup(TreeKind tree, const QString& nodeKind) {
  const std::span<const Popup> popups =
      tree == TreeKind::Organisation ? std::span<const Popup>(kOrganisationPopups) : kAdmissionsPopups;
  for (const Popup& popup : popups)
    if (QString::fromLatin1(popup.nodeKinds).split(' ').contains(nodeKind)) return toolsOf(popup.keys);
  return {};
}

QList<RightsGroup> rightsGroups() {
  QList<RightsGroup> groups;
  QSet<QString> listed;
  const auto entryOf = [](const Command& command) {
    return RightsEntry{command.key, command.caption, command.rights};
  };
  const auto offersRights = [](const Command* command) {
    return command && command->rights != Right::None && command->audience != Audience::Admin;
  };
  for (const Tab& tab : tabs()) {
    RightsGroup group{QString::fromUtf8(tab.caption), {}};
    for (const Group& part : tab.groups)
      for (const QString& key : QString::fromLatin1(part.keys).split(' '))
        if (const Command* command = CommandRegistry::instance().find(key); offersRights(command)) {
          group.entries.append(entryOf(*command));
          listed.insert(key);
        }
    for (const RightWithoutCommand& right : kRightsWithoutCommand)
      if (group.caption == QString::fromUtf8(right.tab))
        group.entries.append({right.key, QString::fromUtf8(right.caption), right.rights});
    if (!group.entries.isEmpty()) groups.append(group);
  }
  RightsGroup others{"Chức năng khác", {}};
  for (const Command& command : CommandRegistry::instance().all())
    if (offersRights(&command) && !listed.contains(command.key)) others.entries.append(entryOf(command));
  if (!others.entries.isEmpty()) groups.append(others);
  return groups;
}

QList<ui::Tool> studyGroupPopup() {
  return toolsOf("nh_ds nh_tao nn_ht nh_dd nh_thilai nh_bc nh_add nh_lop ql_sv ql_ndiem");
}

QList<ui::Tool> clipboardPopup() {
  return toolsOf(
      "clip_dotim clip_sx clip_chuyen clip_btvh clip_tb clip_email clip_luu clip_mo clip_in clip_dong");
}

QList<ui::Tool> commandBand() { return toolsOf("cay ql_sv ql_ndiem ql_in rep_tke clip sys_user"); }

}  // namespace shell
