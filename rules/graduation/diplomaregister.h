#pragma once
#include <QHash>
#include <QStringList>
#include <optional>

#include "rules/common/joining.h"
#include "widgets/comboitem.h"

// The diploma register as its windows list, count and complete it, within the user's scope.

namespace graduation {

inline constexpr char kRegister[] = "tn_ds", kRegisterBook[] = "tn_tk";

/// What is left empty, or 0, narrows nothing.
struct RegisterChoice {
  QString node;    ///< what the students' codes begin with
  QString cohort;  ///< two digits
  int level = 0, mode = 0;
  QStringList majors;
  QStringList students;  ///< of more than a thousand, all of their cohorts may come
  QString search;        ///< part of a name, code or student number
  /// An empty text asks for the lines that have none.
  std::optional<QString> year, decision, rank;
  bool inClassOrder = false;  ///< within a major; else by given name
};

/// What the register says of a diploma, as it is typed: dates as dd/MM/yyyy, a tick as "1" or "0", the title
/// as its code. The keys are "DanhHieu", "SoHieu", "SovaoSo", "ngayvaoSo", "SoQD", "namTN", "ngayCap",
/// "lanCap", "CVNguoiKy", "NguoiKy1", "NguoiKy2", "KyNhan" and "Xeploai".
using Facts = QHash<QString, QString>;

struct RegisterLine {
  QString student, number, name, birthDate;
  QString birthplace, ethnicity, nationality, specialisation;  ///< codes
  bool male = false;
  std::optional<double> mark;
  Facts facts;
};
QList<RegisterLine> registerLines(const RegisterChoice& choice);

/// All majors by name, those that have ended too. Columns: code with description, unit.
ui::ComboItems majorItems();

struct RegisterCount {
  QString value;  ///< empty for the lines that have none
  QString year;   ///< of a decision
  int lines = 0;
};
QList<RegisterCount> countByYear();
QList<RegisterCount> countByDecision();
QList<RegisterCount> countByRank();

struct DiplomaEdit {
  QString student;
  Facts seen, now;  ///< none in both once a colleague has deleted the line
};
/// Of a column's numbers each stands once in its book. Of register books each level has one a year ("namTN");
/// serial numbers have the whole register.
QString bookOf(const QString& column, const QString& student, const QString& year);
/// Refuses edits that would give a number twice in its book. Numbers that the edits don't touch are left in
/// peace.
void requireFreeNumbers(const QList<DiplomaEdit>& edits);
/// All or nothing. Refuses numbers that are taken; who gets no diploma gets none and is named. A line that
/// was deleted meanwhile isn't entered again.
void SaveVanBang(QList<DiplomaEdit>& edits);
/// The students' records stay.
void deleteDiplomas(const QStringList& students);

}  // namespace graduation
