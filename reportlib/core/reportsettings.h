#pragma once
#include <QString>

/// The school's choices for its reports, under the names of their settings. A report reads them when it
/// begins.
struct ReportSettings {
  bool dvhthoclai = false;
  bool inDKmondieukien = false;  ///< print the units that are only a condition
  /// Room at the head of a paper for a letter of the school's name, in twips.
  double KhoanCachTenTruong = 150;
  bool intachhoten = true;  ///< family and given names in two columns
  bool koinKetQua = false;
  QString LogoTruong;       ///< path of the logo; empty when none is printed
  bool Quydinhmoi = false;  ///< the training unit follows the new regulation
};

/// The unit is named by the first three characters of any code; without one it follows no new regulation.
ReportSettings LoadReportSettings(const QString& code = {});
