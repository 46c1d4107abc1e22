#pragma once
#include <QString>
#include <span>

#include "rules/common/settings.h"

// What the options window offers: each line is a control on one of its pages and the place where its value
// lies.

namespace administration {

enum class OptionPage : quint8 { School, General, Reports, Data };
enum class OptionKind : quint8 { Text, Check, Number, Picture, Folder, Font, Plan, Password };
enum class OptionPlace : quint8 {
  School,       ///< settings table
  User,         ///< settings table, under the user's code; the school's value until he has one
  Workstation,  ///< settings file, in the section named
};

struct Option {
  OptionPage page;
  const char* group;  ///< caption over the controls that stand together
  OptionKind kind;
  OptionPlace place;
  const char* key;
  const char* caption;
  const char* preset = "";
  const char* section = "Option";
  bool adminOnly = false;
  const char* title = "";  ///< of the dialog that chooses a picture
};
std::span<const Option> schoolOptions();

inline constexpr char kOptionsCommand[] = "sys_option";

/// What the settings table holds of them.
StoredSettings readOptions();
QString valueOf(const Option& option, const StoredSettings& stored);
/// The school's options take the right to edit them, and some are for ADMIN alone; those of the backup at
/// exit take the right to make backups.
bool mayWrite(const Option& option);
void writeOption(const Option& option, const QString& value);

/// Gives every mark table its column `viewWeb` and shows all marks on the web, or none more than before.
void showAllMarksOnWeb();

}  // namespace administration
