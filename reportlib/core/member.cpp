#include "reportlib/core/member.h"

#include <QPrinter>
#include <QPrinterInfo>

#include "rules/common/messages.h"

void printAtOnce(const report::Document& document) {
  const QPrinterInfo usual = QPrinterInfo::defaultPrinter();
  if (usual.isNull()) throw Refusal("Máy tính này chưa có máy in mặc định.");
  QPrinter printer(usual, QPrinter::HighResolution);
  document.print(printer);
}

Printout ReportMember::whole(Printout printout) const {
  if (printout.document.pageCount() > 0) return printout;
  const QStringList why = QStringList(QString("%1: không có gì để in.").arg(caption)) + printout.remarks;
  throw Refusal(why.join(u'\n'));
}
