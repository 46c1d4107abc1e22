#include "reportlib/core/clsreport.h"

clsReport& gReport() {
  static clsReport library;
  return library;
}

void clsReport::diaChi(const QString& address) {
  names_.diaChi = address;
  if (!names_.DonViCapTren.isEmpty()) return;
  names_.DonViCapTren = names_.DonVi;
  names_.DonVi = address;
}
