#include "reportlib/core/clsreport.h"

clsReport& gReport() {
  static clsReport library;
  return library;
}
