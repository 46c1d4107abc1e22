#pragma once
#include <optional>

#include "rules/common/joining.h"
#include "rules/common/replacing.h"
#include "rules/exams/admission.h"

// Seats in the rooms of a round. A student has one row for each subject: placing again moves it, with its
// code, envelope and note. Who has failed there and gets another room sits the next exam in it. No two
// students of a subject get the same candidate number.
namespace exams {

/// A round and the subjects that are placed together. Nobody gets one to which he isn't admitted.
struct Sitting {
  qint64 round = 0;
  QStringList subjects;
};

struct SeatedRoom {
  QString name;
  int seats = 0;
  int order = 0;  ///< within the round; 0 for a room that it doesn't use
  int taken = 0;
  QString note;
};
/// All rooms of the school, with what the sitting takes of them. Where it has no candidates yet, the rooms
/// have the order that the round's other subjects gave them.
QList<SeatedRoom> roomsFor(const Sitting& sitting);
/// Seats and note go to the school's list of rooms; the order lives only in the candidates' rows.
void SavePhong(Edited<SeatedRoom>& room);

struct Numbered {
  QString student, number;
  bool renumbered = true;  ///< else who sits there already keeps the number that he has
};

/// Who has a seat in a sitting, as far as the user's scope reaches, and whether somebody has a code there.
struct Placed {
  QStringList students;
  bool coded = false;
  friend bool operator==(const Placed&, const Placed&) = default;
};
Placed placedIn(const Sitting& sitting);
/// Neighbours of one class count once.
int countClassRuns(const QList<Numbered>& students);

enum class Fill : bool { BySeats, ByClass };
enum class Earlier : bool { Keep, Delete };
/// Fills the rooms in the order given, none beyond its seats, and counts who has no room afterwards. Who has
/// one already stays there. By class, each that isn't seated yet goes whole into the first unused room that
/// holds it or names no seats. Of earlier rows only those within the user's scope are deleted; refuses when
/// others than the user has `seen` would go, and a room that was renamed meanwhile.
int placeAll(const Sitting& sitting, const QList<Numbered>& students, const QList<SeatedRoom>& rooms,
             Fill fill, Earlier earlier, Remarks* remarks = nullptr, const std::optional<Placed>& seen = {});

/// Refuses a renamed room, and more than it has seats for, where it names any. With a `decided` it throws
/// `WouldReplace` for who has another room, else he moves.
void placeInRoom(const Sitting& sitting, const QList<Numbered>& students, const SeatedRoom& room,
                 Remarks* remarks = nullptr, const std::optional<Replacing>& decided = {});
void takeOutOfRoom(const Sitting& sitting, const QStringList& students, const QString& room);

/// All subjects with their codes and envelopes, as far as the user's scope reaches.
void clearPlacement(qint64 round);

}  // namespace exams
