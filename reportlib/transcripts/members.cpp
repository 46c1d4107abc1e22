#include "reportlib/core/clsreport.h"
#include "reportlib/transcripts/models.h"

namespace results {
namespace {

bool hasModeOf22(const QString& code) { return isModeOf22(studyModeOf(code)); }

const Model& firstModel(const QString& code) {
  if (learnsTrade(code)) return rptKetQuaSCNghe;
  return regulationOf(code).by22() ? rptKetQua22 : rptKetQua;
}

const Model& secondModel(const QString& code) {
  return hasModeOf22(code) ? rptKetQua22_Mau2 : rptKetQua_Mau2;
}

const bool built[] = {
    gReport().InKetQuaHT.isMadeBy(printByChoice<firstModel>),
    gReport().InKetQuaMau2.isMadeBy(printByChoice<secondModel>),
    gReport().InKetQuaMau3.isMadeBy(printBy<rptKetQua_Mau3>),
    gReport().InKetQuaHTM4.isMadeBy(printBy<rptKetQua_Mau4>),
    gReport().InKetQuaNghe.isMadeBy(printBy<rptKetQuaNghe>),
    gReport().InKetQuaHTM6.isMadeBy(printBy<rptKetQua_Mau6>),
    gReport().InKetQuaHTM8.isMadeBy(printBy<rptKetQua_Mau8>),
    gReport().InKetQuaMau9.isMadeBy(printBy<rptKetQua22_Mau9>),
};

}  // namespace
}  // namespace results
