#include "rules/common/session.h"

#include "system/machine.h"

const QString gVersion = VELMORAN_VERSION;
const QString gAppName = "Velmoran";
const QString gTenPhanMem = "PHẦN MỀM QUẢN LÝ TRƯỜNG HỌC";
const QString gTieuDe = "Phần mềm quản lý trường học..:: Velmoran " + gVersion + " ::.. ";

int gUserRecord = 0;
QString gNhanVien;
QString gMaHs;
QString gHoTen;
QString gTenDonVi;
QString gAccountRight;
bool gIsAdmin = false;

QString gMenuKey;

QString gDonViCapTren;
QString gDonVi;
QString gDiaChi;
QString gDienThoai;
QString gWebSite;
QString gCuoiBC;

QStringList gClipSV;
QStringList gClipGV;

sys::SettingsFile& iniFile() {
  static sys::SettingsFile file(sys::appFolder() + "Velmoran.ini");
  return file;
}

void rememberHere(const QString& section, const QString& key, const QString& value) {
  try {
    iniFile().write(section, key, value);
  } catch (const std::runtime_error& failure) {
    qWarning("%s", failure.what());
  }
}
