#pragma once
#include <QString>
#include <QStringList>

#include "system/settingsfile.h"

// What the whole program knows from login to exit. The names are those that settings, reports and the
// school's own notes use. Windows and rules read it here.

extern const QString gVersion;     ///< "11.1.3"
extern const QString gAppName;     ///< "Velmoran"
extern const QString gTenPhanMem;  ///< the program's title in capitals
extern const QString gTieuDe;      ///< title of the main window and of every box

extern int gUserRecord;    ///< number of the user's staff record, from which the rest is read (currentuser.h)
extern QString gNhanVien;  ///< login account, in capitals
extern QString gMaHs;      ///< staff code of the account; per-user settings begin with it
extern QString gHoTen;     ///< full name
extern QString gTenDonVi;  ///< name of the user's department
extern bool gIsAdmin;      ///< the account "ADMIN"
/// The scope as it is stored; `userScope` (accountscope.h) tells what it says.
extern QString gAccountRight;

extern QString gMenuKey;  ///< command being carried out

// The institution, as the settings table has it.
extern QString gDonViCapTren;  ///< parent body
extern QString gDonVi;         ///< name of the school
extern QString gDiaChi;
extern QString gDienThoai;
extern QString gWebSite;
extern QString gCuoiBC;  ///< place and date under reports

/// The program clipboard: student and staff codes that carry a selection between windows, without duplicates.
extern QStringList gClipSV;
extern QStringList gClipGV;

/// The per-machine settings file "Velmoran.ini" in the program folder.
sys::SettingsFile& iniFile();
/// Keeps something in it for the next start. A program folder that can't be written costs that memory, never
/// today's work.
void rememberHere(const QString& section, const QString& key, const QString& value);
