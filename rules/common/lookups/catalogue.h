#pragma once
#include <QDate>
#include <QString>

// Names and details behind the codes of the catalogues: majors, course units, classes, groups, units, rooms.
// All are answered from memory (see cachedtable.h), so a list may ask for every row. An unknown code gives an
// empty answer.

struct Major {
  QString code, name, nameE;
  QString description;
  QString duration;
  QString faculty;  ///< that manages it, category "KO"
  int terms = 0;
  bool ended = false;  ///< trains nobody any more
};
/// The major that a class's or student's code begins with.
Major majorOf(const QString& code);
/// The major's name; with the description in brackets when that is asked for and there is one.
QString GetTenNganh(const QString& code, bool withDescription = false);
QString GetTenNganhE(const QString& code);
int GetSoHocKyNganh(const QString& code);

struct CourseUnit {
  QString code, name, nameE, shortName;
  QString formula;  ///< category "KC"
  double credits = 0;
  double hours = 0;
  double theoryHours = 0, practiceHours = 0, testHours = 0;
  bool isTest = false;  ///< has a test in place of an exam
  /// General education, which only those students take who left school without it; and its graduation exam.
  bool isGeneral = false, isGeneralExam = false;

  /// The total, or the sum of its parts where nobody has entered one.
  double hoursToTeach() const { return hours > 0 ? hours : theoryHours + practiceHours + testHours; }
};
/// With a student, a code of "TN1" or "1" is a graduation component of the student's major, of which only the
/// name is known.
CourseUnit GetHocPhanInfo(const QString& code, const QString& student = {});
/// The short name, or the name of a unit without one.
QString GetTenHP(const QString& code);
/// Name of a major's graduation component, "1" or "TN1".
QString GetTenDiem(const QString& major, const QString& component);
/// Whether a unit is general education, which counts only where the school teaches it (option "btvh"). Rules
/// that have a student's marks ask `StudentMarks::takes`.
bool GetTNBTVH(const QString& unit, bool* isExam = nullptr);
/// Whether it is one that this student doesn't take. Nothing in the program calls these two.
bool IsHocPhanBTVH(const QString& unit, const QString& student);

/// Code of the mark component "KD.." with a weight (100 for the overall result), of a unit's formula or of
/// all.
QString GetMaDiemTong();
QString GetMaDiemTrongSo(const QString& unit, double weight);

struct SchoolClass {
  QString code, name;
  QString cohort;    ///< "khóa"
  QString years;     ///< school years of the course, "2015-2018"
  QString schedule;  ///< pattern of school days, "10,2,4"
  QDate begins, ends;
  QString examDate, examPlace;  ///< of the graduation exam, as typed
  QString teacher;              ///< staff code
  bool ended = false;
};
/// The class whose code this is, or that a student's code begins with.
SchoolClass GetThongTinLop(const QString& code);
/// Whether a class is of a later intake than another: of a later year, or, since short courses have several
/// in one, begun after the other's end. One that begins only after its cohort's first school year is no
/// intake: the rest of the other goes on there.
bool isLaterIntake(const QString& code, const QString& other);
inline bool isSameIntake(const QString& code, const QString& other) {
  return !isLaterIntake(code, other) && !isLaterIntake(other, code);
}
QString GetNamHocLop(const QString& code);
QString GetKhoaLop(const QString& code);
/// Name of a course-unit group.
QString GetTenLopHP(const QString& group);
/// Name of a group or of a class (codes.h).
QString GetLopHPInfo(const QString& code);
/// The names of a comma list of such codes, one a line.
QString GetLopHPListText(const QString& codes);

/// Name of the faculty or office whose three characters any class, student or staff code begins with.
QString GetTenDonViMa(const QString& code);
/// The same for a unit's whole code, departments too.
QString GetTenDV(const QString& unit);

struct Room {
  QString name;
  int seats = 0;
};
Room GetPhongHoc(int id);

/// A salary scale; of a step "step, scale".
QString GetTenBangLuong(const QString& code);

/// "commune, district, province", as far down as the code reaches; of a school "school, province".
QString GetTenDiaPhuong(const QString& code);

/// What a value of the field dictionary shows, by the field's kind: names of places, salary scales and
/// categories, "0" or "1" for yes/no (11), nothing for a decimal 0 (4), else the value.
QString FormatFieldValue(const QString& kind, const QString& value);
