#include "reportlib/core/member.h"

#include <QPrinter>
#include <QPrinterInfo>
#include <stdexcept>

void printAtOnce(const report::Document& document) {
  const QPrinterInfo usual = QPrinterInfo::defaultPrinter();
  if (usual.isNull()) throw std::runtime_error("Máy tính này chưa có máy in mặc định.");
  QPrinter printer(usual, QPrinter::HighResolution);
  document.print(printer);
}

void ReportMember::failUnbuilt() const {
  throw std::runtime_error(QString("Mẫu \"%1\" chưa có trong phiên bản này.").arg(caption).toStdString());
}

Printout ReportMember::whole(Printout printout) const {
  if (printout.document.pageCount() > 0) return printout;
  const QStringList why = QStringList(QString("%1: không có gì để in.").arg(caption)) + printout.remarks;
  throw std::runtime_error(why.join(u'\n').toStdString());
}
