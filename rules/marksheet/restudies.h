#pragma once
#include "rules/common/persons/listedstudents.h"
#include "rules/grades/entry/entrygate.h"
#include "rules/grades/register/retakes.h"

// From the mark sheet into the study-process register, and the students of other classes who study a unit
// again with a class (`udeHocLai`).

namespace marksheet {

/// Registers those of the students whose rows come to a retake, or to a re-study. Gives their number.
int ChuyenThiLaiHocLai(const grades::MarkEntry& entry, const QStringList& students, grades::Repetition kind);
/// Whether the unit has tests, and none of the student's is marked.
bool lacksTests(const grades::UnitSheet& sheet, const grades::MarkLine& line);
/// How many that would register anew without a test, or without any mark in a unit that has no tests. They
/// may be typed on Monday; whoever has missed too much doesn't wait for them.
int repeatersWithoutTests(const grades::MarkEntry& entry, const QStringList& students,
                          grades::Repetition kind);
/// Registers a retake of each graduation subject that was failed and not passed since.
int registerGraduationRetakes(const grades::MarkEntry& entry, const QStringList& students);

/// Who studies the unit again with a class, or with one of a major or cohort; by his own class and the order
/// in it.
QList<ListedStudent> LoadDanhSachHocLai(const QString& node, const QString& unit);
/// Each once, however often. Leaves out and names who doesn't study here any more.
void DangKyHocLai(const grades::MarkEntry& entry, QStringList students);
void removeRestudy(const grades::MarkEntry& entry, const QString& student);

}  // namespace marksheet
