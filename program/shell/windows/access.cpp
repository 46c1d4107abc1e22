#include "program/shell/windows/access.h"

#include "program/common/session.h"
#include "program/common/visibility.h"

namespace shell {
namespace {

constexpr const char* kForEveryone[] = {"sys_pass", "sys_gd", "thongbao",  "help_help",  "help_about",
                                        "sys_exit", "clip",   "clip_dong", "clip_dotim", "clip_sx",
                                        "dong",     "cay",    "frmGhiChu"};
constexpr const char* kForTeachers[] = {"ql_dd",    "ql_gg", "ql_rl",    "ql_cam",
                                        "ql_ndiem", "ql_sv", "ql_bdiem", "ql_in"};

bool isForEveryone(const QString& key) {
  return std::any_of(std::begin(kForEveryone), std::end(kForEveryone),
                     [&](const char* open) { return key == QLatin1String(open); });
}

}  // namespace

bool isForTeachers(const QString& key) {
  return key == "gv" || std::any_of(std::begin(kForTeachers), std::end(kForTeachers),
                                    [&](const char* open) { return key.startsWith(QLatin1String(open)); });
}

bool mayGive(const Command& command) {
  if (gIsAdmin || isForEveryone(command.key)) return true;
  if (command.adminOnly || gAccountRight.isEmpty()) return false;
  if (command.key.startsWith("xt_") && !maySee("2")) return false;  // about applicants
  return gAccountRight != "8888" || isForTeachers(command.key);
}

}  // namespace shell
