#include "rules/exams/printoptions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/categories.h"
#include "rules/common/papertexts.h"
#include "rules/common/rights.h"
#include "rules/common/settings.h"

namespace exams {
namespace {

// clang-format off
constexpr struct {
  const char* key;
  QString PrintOptions::*text;
  const char* preset;
} kTexts[] = {
    {"QuanLyKyThi", &PrintOptions::QuanLyKyThi, "Chủ tịch hội đồng"},
    {"tnNguoiKy",   &PrintOptions::tnNguoiKy,   ""},
    {"coi1",        &PrintOptions::coi1,        "Cán bộ coi thi 1"},
    {"coi2",        &PrintOptions::coi2,        "Cán bộ coi thi 2"},
    {"cham1",       &PrintOptions::cham1,       "Cán bộ chấm thi 1"},
    {"cham2",       &PrintOptions::cham2,       "Cán bộ chấm thi 2"},
    {"ktra",        &PrintOptions::ktra,        "Cán bộ kiểm tra"},
    {"slbaithi",    &PrintOptions::slbaithi,    "Số lượng có mặt: ................. * Vắng mặt:.................... "
                                                "* Tổng số bài thi:............... * Tổng số tờ giấy thi:..............."},
};

/// The user's lie in the section "Options".
constexpr struct {
  const char* key;
  bool PrintOptions::*on;
  Scope scope;
  const char* preset = "0";
} kSwitches[] = {
    {"tenLopTN",          &PrintOptions::withClass,          Scope::User},
    {"CotGhiChuTN",       &PrintOptions::withGraduationNote, Scope::User, "1"},
    {"ghichuCamthiTN",    &PrintOptions::withBans,           Scope::User},
    {"khonginngaysinhTN", &PrintOptions::withoutBirth,       Scope::User},
    {"sotoTN",            &PrintOptions::withoutSheets,      Scope::School},
    {"sodeTN",            &PrintOptions::withoutQuestions,   Scope::School},
};
// clang-format on

struct Keys {
  Keys(bool graduation, Paper paper)
      : prefix(graduation ? "TN" : ""),
        section(prefix + "Options"),
        suffix(paper == Paper::List ? QString() : QString::number(int(paper))),
        titleScope(paper == Paper::List ? Scope::User : Scope::School) {}

  const QString prefix, section, suffix;
  const Scope titleScope;

  QString termLine(const QString& term) const { return prefix + "tnhocky" + suffix + '_' + term; }
};

/// A title is kept by its code; older settings hold its name.
QString titleName(const QString& stored) {
  const Category* item = findCategory(stored);
  return item ? item->name : stored;
}

QString titleCode(const QString& name) {
  for (const Category& item : categories("TD"))
    if (item.name == name) return item.code;
  return name;
}

/// What papers say while the school has stored nothing. Cards are the same for every kind of exam until
/// graduation exams get texts of their own.
PrintOptions presets(bool graduation, Paper paper) {
  if (graduation && paper == Paper::Card) return loadPrintOptions(false, paper);
  PrintOptions options;
  for (const auto& [key, text, preset] : kTexts) options.*text = preset;
  return options;
}

}  // namespace

PrintOptions loadPrintOptions(bool graduation, Paper paper, const QString& term) {
  const Keys keys(graduation, paper);
  PrintOptions options = presets(graduation, paper);
  options.title = titleName(
      GetSettingDbIni(keys.section, "TieuDeTN" + keys.suffix, options.title, keys.titleScope).trimmed());
  if (paper != Paper::List) options.tnhocky = GetConfig(keys.termLine(term));
  options.blankRows = GetSettingDbIni(keys.section, "SoDongTN", "0", Scope::User).toInt();
  options.rowHeight = GetSettingDbIni(keys.section, "CaoTN", "200", Scope::User).toInt();
  for (const auto& [key, text, preset] : kTexts)
    options.*text = GetConfig(keys.prefix + key + keys.suffix, options.*text);
  for (const auto& [key, on, scope, preset] : kSwitches)
    options.*on = (scope == Scope::User ? GetSettingDbIni(keys.section, key, preset, scope)
                                        : GetConfig(keys.prefix + key, preset)) == "1";
  return options;
}

void savePrintOptions(bool graduation, Paper paper, const Edited<PrintOptions>& options,
                      const QString& term) {
  const auto& [seen, now] = options;
  const Keys keys(graduation, paper);
  const PrintOptions usual = presets(graduation, paper);
  const auto keep = [forSchool = maySetPapers()](const QString& key, const QString& was, const QString& is,
                                                 Scope scope, const QString& preset = {}) {
    if (is == was) return;
    if (scope == Scope::User) return SetConfig(key, is, {}, scope);
    if (forSchool) SetPaperText(key, is, preset);
  };
  sql::Transaction transaction(db());
  keep(keys.section + "TieuDeTN" + keys.suffix, titleCode(seen.title), titleCode(now.title), keys.titleScope,
       titleCode(usual.title));
  keep(keys.section + "SoDongTN", QString::number(seen.blankRows), QString::number(now.blankRows),
       Scope::User);
  keep(keys.section + "CaoTN", QString::number(seen.rowHeight), QString::number(now.rowHeight), Scope::User);
  if (paper != Paper::List) keep(keys.termLine(term), seen.tnhocky, now.tnhocky, Scope::School);
  for (const auto& [key, text, preset] : kTexts)
    keep(keys.prefix + key + keys.suffix, seen.*text, now.*text, Scope::School, usual.*text);
  for (const auto& [key, on, scope, preset] : kSwitches)
    keep((scope == Scope::User ? keys.section : keys.prefix) + key, seen.*on ? "1" : "0", now.*on ? "1" : "0",
         scope, preset);
  transaction.commit();
}

bool maySetPapers() {
  return std::ranges::any_of(std::array{"ql_thi", "ql_dst", "ql_ndiem", "ql_lap", "ql_taophach"},
                             [](const char* command) { return allows(GetRight(command), Right::Edit); });
}

CodeOptions loadCodeOptions() {
  return {.random = GetConfig("ChonPhach") == "1",
          .block = GetSettingDbIni("Options", "SoDoan", "5", Scope::User).toInt()};
}

void saveCodeOptions(const CodeOptions& options) {
  if (maySetPapers()) SetConfig("ChonPhach", options.random ? "1" : "0");
  SetSettingDb("Options", "SoDoan", QString::number(options.block), Scope::User);
}

}  // namespace exams
