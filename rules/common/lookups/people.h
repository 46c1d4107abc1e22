#pragma once
#include <QString>

#include "rules/common/settings.h"
#include "sql/recordset.h"

// Names and details behind the codes of students and staff, from memory (see cachedtable.h): a list of
// students costs two statements for each major in it. An unknown code gives an empty answer.

struct Student {
  QString code, name;
  QString number;      ///< for cards and the web, shown in place of the code where the school wants it
  QString fileNumber;  ///< of the application file
  QString birthDate;   ///< as typed
  QString birthplace;  ///< place code
  QString office;      ///< in the class, category "CO"
  QString position;    ///< category item
  QString address, mobile, email;
  bool takesGeneral = false;  ///< makes up for general education
  bool archived = false;
};
Student GetHoSoSV(const QString& code);

/// The code that people see: the student number with the option "ma58", else the code.
QString GetMaSV(const QString& code);
/// What stands over a column of them: "Mã HS", or the school's name for the student number.
QString GetMaSVCaption();
/// The same code from a row with the columns `mahs` and `masv`.
QString GetMaSVFromRs(const sql::Row& student);
/// The student's code behind what people see and type.
QString GetMaHsBySV(const QString& shown);

/// The class monitor.
Student GetCanBoLop(const QString& classCode);
/// Students of a class (or of all whose codes begin so) without the archived ones.
int CountSVLop(const QString& classCode);
/// Company of the latest internship; empty when that is over.
QString GetCongTyThucTap(const QString& student);

/// The number of the diploma's decision, or the school's present one. Nothing in the program calls it: papers
/// name a decision with `graduation::decisionOf`.
QString GetSoQDVanBang(const QString& student);
/// The number of the diploma's line in the register book, or what the school prints without one.
QString GetSoVaoSoVanBang(const QString& student, const QString& without = GetConfig("CNTNM3"));

/// Where somebody's photo may lie below the folder of photos, without its ending. A student's is named by his
/// number or code. An applicant's is named by the number of his file, and so is that of a student without a
/// number. A new photo belongs to the first place; without any it belongs in the record.
QStringList photoPlaces(const QString& code);
/// Path of a photo; empty when there is no such file. A list reads the folder once.
QString GetHinhPath(const QString& code, const QString& folder = GetConfig("pathanh"));

/// Application files are put away in packages by their numbers: what the label says of the package that holds
/// this one, of the applicant's year.
QString GetHoSoNumberFilter(int fileNumber, const QString& applicant);

struct Staff {
  QString code, name, shortName;
  double norm = 0;  ///< teaching hours owed
};
Staff staffOf(const QString& code);
QString GetHoTenGV(const QString& code);
/// The short name, or the name of somebody without one.
QString GetVietTatHoSoGV(const QString& code);
QString GetMaHsByAccount(const QString& account);
