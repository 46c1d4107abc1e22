#pragma once
#include <QStringList>

// What happens to students who take a course unit or its exam again. Each function is one transaction.

namespace grades {

enum class Repetition : bool { Retake, Restudy };

struct Repeater {
  QString student, unit;
  int attempt = 1;
  bool unfinished = false;  ///< begins anew without a final mark of the study before, too
};
/// Registers students in the study-process register; a fee that they have there stays. Whoever has finished
/// the unit, for the first time or again, begins anew. Leaves out and names who doesn't study here any more,
/// and gives the number of the registrations.
int DangKyThiLai(QList<Repeater> repeaters, Repetition repetition);
void DangKyThiLai(const QStringList& students, const QString& unit, Repetition repetition, int attempt = 1);
/// A re-study at another place than the study before, whose exam they may have missed.
void studyAnew(const QStringList& students, const QString& unit);

/// The same inside a transaction, for everybody: whoever comes back from leave is archived for a while yet.
void registerAnyway(const QList<Repeater>& repeaters, Repetition repetition);

// What `saveRegister` does with the marks of whoever is registered for a re-study, or no more.

QStringList haveFinalMark(const QStringList& students, const QString& unit);
QStringList haveMarksAside(const QStringList& students, const QString& unit);
/// Sets the students' marks of the unit aside, beside those of earlier studies.
void ChuyenDiemLan1(const QStringList& students, const QString& unit);
/// Brings those of the last study back, and ends the places where the students had others (studyplaces.h).
/// Students who got marks in the unit meanwhile keep those; the text to show names them and is empty when
/// everybody's came back.
QString KhoiPhucDiemLan1(const QStringList& students, const QString& unit, QStringList* kept = nullptr);

/// Deletes marks of 0 that formulas left in second and third sittings, for a class (or the beginning of its
/// code) and a course unit; empty takes all. Returns the text to show.
QString XoaDiemThiLai0(const QString& classCode, const QString& unit);

}  // namespace grades
