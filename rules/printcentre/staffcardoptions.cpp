#include "rules/printcentre/staffcardoptions.h"

#include "rules/common/database.h"
#include "rules/common/settings.h"

namespace printcentre {
namespace {

constexpr char kSection[] = "Options", kTemplate[] = "mauTheGV", kBackground[] = "NenGV",
               kTitle[] = "InTieuDeGV";

QString read(const QString& key) { return GetSettingDbIni(kSection, key, {}, Scope::User); }

}  // namespace

StaffCardOptions loadStaffCardOptions(const QString& key) {
  return {key, read(kBackground + key), read(kTitle + key)};
}

void SaveCardOptions(const StaffCardOptions& options) {
  sql::Transaction transaction(db());
  SetSettingDb(kSection, kBackground + options.key, options.background, Scope::User);
  SetSettingDb(kSection, kTitle + options.key, options.title, Scope::User);
  SetSettingDb(kSection, kTemplate, options.key, Scope::User);
  transaction.commit();
}

QString chosenStaffTemplate() { return read(kTemplate); }

}  // namespace printcentre
