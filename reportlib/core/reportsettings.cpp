#include "reportlib/core/reportsettings.h"

#include "rules/common/settings.h"

ReportSettings LoadReportSettings() {
  const auto isOn = [](const char* key, const char* preset) { return GetConfig(key, preset) == "1"; };
  ReportSettings settings;
  if (const double twips = GetConfig("KhoanCachTenTruong", "150").toDouble(); twips > 0 && twips < 10000)
    settings.KhoanCachTenTruong = twips;
  if (isOn("inlogo", "0")) settings.LogoTruong = GetSettingDbIni("Option", "LogoTruong", {}, Scope::User);
  settings.intachhoten = isOn("intachhoten", "1");
  settings.koinKetQua = GetSettingDbIni("Options", "koinKetQua", "0", Scope::User) == "1";
  return settings;
}
