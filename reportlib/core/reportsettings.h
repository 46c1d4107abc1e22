#pragma once
#include <QString>

/// The school's choices for its reports, under the names of their settings. A report reads them when it
/// begins. Which regulation holds and how re-studied units count is told by the marks that it loads.
struct ReportSettings {
  /// Room at the head of a paper for a letter of the school's name, in twips.
  double KhoanCachTenTruong = 150;
  bool intachhoten = true;  ///< family and given names in two columns
  bool koinKetQua = false;
  QString LogoTruong;  ///< path of the logo; empty when none is printed
};

ReportSettings LoadReportSettings();
