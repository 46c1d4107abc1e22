#pragma once
#include "rules/grades/standing/averages.h"

// Averages on the 10-point scale become ranks, and ranks become names.

namespace grades {

/// The numbers are the codes that stored results have.
enum class Rank : int {
  None = 0,       ///< no average yet, or no graduation
  Poor = 1,       ///< Kém
  Weak = 2,       ///< Yếu
  Average = 3,    ///< Trung bình; the lowest that a diploma is given for
  Fair = 4,       ///< Trung bình khá
  Good = 5,       ///< Khá; from here on also a title
  VeryGood = 6,   ///< Giỏi
  Excellent = 7,  ///< Xuất sắc
  // What may stand in a rank's place:
  NoTitle = 8,       ///< nothing
  Denied = 9,        ///< "Không"
  NotAdmitted = 10,  ///< "Không đủ điều kiện"
};
/// A step down.
constexpr Rank& operator--(Rank& rank) { return rank = Rank(int(rank) - 1); }

struct Classification {
  Rank code = Rank::None;
  double average = 0;  ///< as it is shown, which is what the rule classifies
  QString note;        ///< why the rank is lower than the average alone would give, where the rule tells
};

/// "Hạ bậc xếp loại do ...", for the note.
QString lowered(const QString& why);

/// Of an average alone: from 4 on `Weak`, then a rank for each point; nothing above 0 gives `None`.
Rank plainCode(double average);

/// Whole-course and graduation rule. In graduation mode a failed graduation exam, a failed conditional unit
/// or owed credits give `None`.
Classification XepLoaiHocLuc(const StudentMarks& student, double average, bool graduation = false,
                             double owed = 0);
/// Term rule: good results step down when more than a fifth of the period's units failed at first.
Classification XepLoaiHocLucKy(const StudentMarks& student, double average, Period period);
/// School-year rule: every unit must reach a minimum that depends on the average.
Classification XepLoaiNamHoc(const StudentMarks& student, double average, Period period,
                             MarkKind kind = MarkKind::Final);

struct ClassificationName {
  QString name;
  QString nameE;
  QString item;  ///< of category group HA
};
/// The school's own name of a rank, from the category dictionary.
ClassificationName TenXepLoaiHocLuc(const Scale& academic, Rank rank, bool graduation = false);
/// The other way round, for a name that somebody typed; one that the dictionary lacks has no rank.
std::pair<Rank, ClassificationName> rankNamed(const Scale& academic, const QString& name);
/// Fixed names of a rank, whatever the dictionary says. Nothing in the program calls it: names come from
/// `TenXepLoaiHocLuc`.
QString TenXepLoai(Rank rank, bool graduation = false);
/// The usual English name, by the Vietnamese one or by the rank.
QString TenXepLoaiEN(const QString& name);
QString GetXepLoaiEnglish(Rank rank);

}  // namespace grades
