#pragma once
#include "rules/grades/standing/averages.h"

// Conduct marks (0 to 100, one a term), their ranks, and discipline.

namespace grades {

/// The conduct mark of a period, a whole number: the weighted mean of those of its terms that have a score,
/// year by year. Nothing when none has.
std::optional<int> GetDiemRenLuyen(const StudentMarks& student, Period period);
/// Term 0 is the whole course.
inline std::optional<int> GetDiemRenLuyenHK(const StudentMarks& student, int term) {
  return GetDiemRenLuyen(student, Period::term(term));
}
// No window or paper calls these two: a year and the whole course are periods like the others.
inline std::optional<int> GetDiemRenLuyenNam(const StudentMarks& student, int year) {
  return GetDiemRenLuyen(student, Period::year(year));
}
inline std::optional<int> GetDiemRenLuyenKhoa(const StudentMarks& student) {
  return GetDiemRenLuyen(student, Period::all());
}
/// Sum of everything that was entered for the term's conduct. Nothing in the program calls it: the conduct
/// sheet adds its criteria up by itself (attendance/conductmarks.h).
double TongDiemTieuChiRL(const StudentMarks& student, int term);

struct ConductRank {
  QString name;
  QString item;
  int mark = 0;  ///< after discipline lowered it
  QString note;
};
/// Empty for somebody who has not been assessed, and a blank name for a mark below every rank.
ConductRank XepLoaiRenLuyen(const MajorRules& rules, bool newRegulation, std::optional<double> mark,
                            int disciplineLevel);
inline ConductRank XepLoaiRenLuyen(const StudentMarks& student, std::optional<double> mark,
                                   int disciplineLevel) {
  return XepLoaiRenLuyen(student.major(), student.regulation().isNew, mark, disciplineLevel);
}
/// The ranks that a class or a student can have, the best first.
Scale conductScale(const QString& code);
/// The ranks with the marks they begin at: "Xuất sắc >= 90; Tốt >= 80".
QString MoTaThangRenLuyen(const MajorRules& rules, bool newRegulation);

/// Discipline of a period.
struct DisciplineSummary {
  QString text;   ///< "Khiển trách (Kỳ:3); Cảnh cáo (Kỳ:4)"
  int level = 0;  ///< heaviest form: 0 also for a reprimand; 2 pauses the studies, 3 ends them
  QString form;   ///< item code of the last record
  QString formName;
};
enum class DisciplineText : quint8 { WithTerms, HeaviestOnly };
DisciplineSummary GetKyLuat(const StudentMarks& student, Period period, bool countedOnly,
                            DisciplineText text = DisciplineText::WithTerms);

// What the conduct windows keep beside the marks.

/// Reasons behind a criterion, by student; those without one are left out.
QHash<QString, QString> GetLyDoRenLuyen(const QStringList& students, int term, const QString& criterion);
/// An empty reason is taken away.
void SaveLyDoRenLuyen(int term, const QString& criterion, const QHash<QString, QString>& reasons);

struct DisciplineEntry {
  QString student;
  QString form;                    ///< empty takes the record away
  int year = 0;                    ///< 0 leaves the stored one
  std::optional<QString> content;  ///< nothing leaves the stored one
  bool counted = false;
};
/// Writes the student's last record of the term that counts, or doesn't, as the entry says; the others stay.
void SaveKyLuat(int term, const QList<DisciplineEntry>& entries);

}  // namespace grades
