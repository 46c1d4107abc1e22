#pragma once
#include <QDate>
#include <QHash>
#include <QStringList>
#include <functional>

// A student's code begins with the code of the class, so whoever moves to another class gets a new code, and
// everything known about the student goes along.

struct MoveResult {
  int moved = 0;
  QHash<QString, QString> newCodes;  ///< by the old ones
  QStringList failed;                ///< to tell the user: who or what didn't come along, and why
  QString split;                     ///< to tell him, too: by whose plan a new class goes on
};

/// What a move brings about in plans and in the study-process register is stored with it. `BeforeMove` is
/// called inside the transaction, before anybody has moved. What it gives is called once they have, by old
/// and new codes.
using AfterMove = std::function<void(const QHash<QString, QString>& newCodes)>;
using BeforeMove = std::function<AfterMove(const QStringList& students)>;

/// Moves students, official or applicants, into a class or an applicant group, behind those who are in it.
/// Those stay and don't count.
///
/// Within a major all rows take the new code. In another major the student begins anew: the old record stays
/// in the archive, its student number marked with "_C", and a copy goes into the new class; payments, study
/// groups and seats in exams of course units move there. So does a graduate at another level of his major, or
/// with a later intake.
/// His study is finished and keeps what was earned, paid and decided in it: he takes his personal data along,
/// and into a class the marks of course units. `codeplaces.h` tells whose each table is. The new record's
/// history says what `happened`: "Xếp lớp" for applicants, else "Chuyển lớp", if nothing else is given. A
/// `note` for it takes the old class, the old code and the user as %1 to %3.
///
/// An applicant keeps his file number unless somebody has it in the intake year that he comes to.
///
/// All move in one transaction with as many statements as one would take. If that fails, each is tried alone,
/// so that one student who cannot move doesn't hold the others up; nobody is ever left between two codes.
MoveResult ChangeMaHsAll(const QStringList& students, const QString& classCode, const QString& happened = {},
                         const QString& note = {}, const BeforeMove& begin = {});

/// The records that students left behind when they began anew, with their codes of today. Left out are those
/// whose student number somebody else has by now.
QHash<QString, QString> recordsLeftBehind(const QStringList& students);
/// Of the records left behind those whose payments and whatever else `Follows` went along. A graduate's
/// stayed.
QHash<QString, QString> handedOver(QHash<QString, QString> leftBehind);
/// After a move by mistake, before the new records are deleted: the old ones get number and logins again, and
/// all that had followed.
void takeBack(const QHash<QString, QString>& leftBehind);

/// One line in the study history of a student.
struct HistoryLine {
  QString student, happened, note;
};
/// Adds lines with the current time and the students' classes.
void AddQTHT(const QList<HistoryLine>& lines);
/// Lines of a given day, signed by the current user.
void AddQTHT2(const QStringList& students, const QString& happened, QDate day);
inline void AddQTHT2(const QString& student, const QString& happened, QDate day) {
  AddQTHT2(QStringList{student}, happened, day);
}
