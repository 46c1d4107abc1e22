#pragma once
#include "rules/grades/standing/averages.h"

// Averages on the 10-point scale become classification codes, and codes become names:
// 0 none, 1 Kém, 2 Yếu, 3 Trung bình, 4 Trung bình khá, 5 Khá, 6 Giỏi, 7 Xuất sắc,
// 8 no name, 9 Không, 10 Không đủ điều kiện.

namespace grades {

struct Classification {
  int code = 0;
  double average = 0;  ///< as it is shown, which is what the rule classifies
  QString note;        ///< why the code is lower than the average alone would give, where the rule tells
};

/// Code of an average alone: 4, 5, 6, 7, 8 and 9 are where the codes 2 to 7 begin; nothing above 0 gives 0.
int plainCode(double average);

/// Whole-course and graduation rule. In graduation mode a failed graduation exam, a failed conditional unit
/// or owed credits give 0.
Classification XepLoaiHocLuc(const StudentMarks& student, double average, bool graduation = false,
                             double owed = 0);
/// Term rule: good results step down when more than a fifth of the period's units failed at first.
Classification XepLoaiHocLucKy(const StudentMarks& student, double average, Period period);
/// School-year rule: every unit must reach a minimum that depends on the average.
Classification XepLoaiNamHoc(const StudentMarks& student, double average, Period period,
                             MarkKind kind = MarkKind::Final);

/// Code of the whole course, or of the terms before `term`, by its average.
int GetMaXepLoai(const StudentMarks& student, int term = 0, bool graduation = false);

struct ClassificationName {
  QString name;
  QString nameE;
  QString item;  ///< of category group HA
};
/// The school's own name of a code, from the category dictionary.
ClassificationName TenXepLoaiHocLuc(const Scale& academic, int code, bool graduation = false);
/// Fixed names of a code, whatever the dictionary says. Nothing in the program calls it: names come from
/// `TenXepLoaiHocLuc`.
QString TenXepLoai(int code, bool graduation = false);
/// The usual English name, by the Vietnamese one or by the code.
QString TenXepLoaiEN(const QString& name);
QString GetXepLoaiEnglish(int code);

}  // namespace grades
