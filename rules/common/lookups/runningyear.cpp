#include "rules/common/lookups/runningyear.h"

#include "rules/common/lookups/catalogue.h"
#include "rules/common/settings.h"

int runningTermOf(const QString& code) {
  return std::max(1, std::min(GetHocKyLop(runningTerm(), code), GetSoHocKyNganh(code)));
}

QString chosenThisTerm(const QString& key, const QString& preset) {
  QString chosenIn = runningTerm();  // what a paper has from the screen has no time
  const QString value = GetConfig(key, preset, Scope::User, &chosenIn);
  return chosenIn == runningTerm() ? value : preset;
}

void chooseThisTerm(const QString& key, const QString& value) {
  SetConfig(key, value, runningTerm(), Scope::User);
}
