#pragma once
#include <QHash>

#include "rules/common/messages.h"

// Where a course unit is studied again: with a class (`udeHocLai`), which is his own for whoever came back to
// a later cohort, or in a study group. Whatever brings students there or takes them away calls these, so that
// an act is the same in every window.

namespace grades {

class MarkBook;
struct StudentMarks;

/// Whether those who have finished a unit study it again in the group that they join, by student. Without it
/// nobody does.
using StudiesAgain = std::optional<QHash<QString, bool>>;

/// Thrown by what brings students into a study group, for those of whom the user hasn't decided that.
class FinishedBefore : public Refusal {
 public:
  /// `missed` are those of the students who haven't sat the exam.
  FinishedBefore(const QString& unit, const QStringList& students, const QStringList& missed);
  const QStringList students;
};
/// Runs such an action, which is begun anew with the user's answer. False when he cancelled: then it has
/// registered nobody.
bool askWhoStudiesAgain(const std::function<void(const StudiesAgain& decided)>& action);

/// Whether two study groups of one unit run in the same term: for the same training plan, or for the second
/// term's and made by hand since New Year, to begin before that ends. Nobody studies the unit twice there.
bool runTogether(const QString& group, const QString& other);

/// Where somebody studies a unit again.
struct StudyPlaces {
  QStringList owners;  ///< classes and study groups
  bool came = false;   ///< he began to by coming there
};
/// The students who study the unit again somewhere.
QHash<QString, StudyPlaces> placesOf(const QString& unit, const QStringList& students);
/// Among the students those who study the unit again, but neither in this study group nor with a class whose
/// code begins like this.
QSet<QString> studyElsewhere(const QString& unit, const QStringList& students, const QString& owner);
/// For a statement that calls a mark table "t": rows whose student doesn't study their unit again elsewhere
/// than with his own class.
inline constexpr char kStudiedWithClass[] =
    "not exists (select 1 from (select mahs, mahp from udeHocLai where Malop <> left(mahs, 10) union select "
    "mahs, left(malopHP, 7) from udeLopHocPhanCT where isnull(Huy, 0) = 0 and hoclai > 0) e where e.mahs = "
    "t.mahs and e.mahp = t.mahp)";

/// With whom some students take the unit: by student, for everybody there, his study group or the class with
/// which he studies it again, else his own.
QHash<QString, QString> fellowsOf(const QString& unit, const QStringList& students);

/// Of students who come to a place (class or study group) those who have finished a study of the unit without
/// a final mark: they were barred from the exam, or stayed away.
/// - Who has begun it with his own class has finished once that has sat the exam, or when he comes to a class
///   of a later term.
/// - Anybody else has if the place is of a later term than that study, or a group that began after his last
///   one had ended.
/// - Nobody has who owes the exam as "C": it was deferred, or he came after his class's. But he has if he
///   missed too much to sit it.
///
/// `from` is the group that they leave for the place.
QStringList haveMissedExam(const QString& unit, const MarkBook& book, QStringList students,
                           const QString& owner, const QString& from = {});

/// How often he has sat the unit's exam in the study that he is in.
int sittingsOf(const StudentMarks& student, const QString& unit);
/// Among the students those who only sit the unit again in a study group, with their sittings until they came
/// there.
QHash<QString, int> sittingsBefore(const QString& unit, const QStringList& students);

/// Among the students registered to study the unit again those who do so with their class, or whose new study
/// has a place, a missed period or a fee. Until then the registration is no more than a tick, and what was
/// missed before can be corrected.
QStringList haveBegun(const QString& unit, QStringList students);

/// Among the students registered for it those who study the unit again with their own class: they have their
/// place there, or new marks and no place, or have come from an earlier intake and the class has the exam
/// still before it. Of the others the class's roll tells what they missed before.
QStringList studyAgainInClass(const QString& unit, const QStringList& students);

/// Inside a transaction, once they are its members: whoever studied the unit again with a class does so here
/// from now on. Whoever has finished it and begins anew has his marks set aside. `from` is the group that
/// they leave for this one.
void joinGroup(const QString& group, const QStringList& students, const StudiesAgain& decided,
               const QString& from = {});
/// Called before the students are the group's members no more.
void leaveGroup(const QString& group, const QStringList& students);
/// The students have left a place, and began to study the unit again by coming to one. Unless they go on
/// elsewhere, have new marks or pay for it, they don't study it again, and their first marks come back.
void endStudyBegunThere(const QString& unit, const QStringList& students);
/// The students have finished what they studied again at a place, and begin once more.
void leavePlacesBehind(const QString& unit, const QStringList& students);
/// The first marks count again, so nobody is to type others over them: these students' places end.
void endPlaces(const QString& unit, const QStringList& students);

}  // namespace grades
