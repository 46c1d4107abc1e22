#pragma once
#include <QHash>
#include <QSet>
#include <QStringList>
#include <functional>

#include "rules/common/messages.h"

// For whom tools and papers are meant. They are used on whole lists, in which somebody has left the school,
// has failed, or was never admitted. Who isn't meant is told here and nowhere else: whatever stores or prints
// something for several people leaves him out and names him, and goes on with the others.

enum class Purpose : quint8 {
  Study,        ///< who studies here today: registrations, study groups
  Enrolment,    ///< a paper or card on which the school says so: no graduate gets one, archived or not yet
  Class,        ///< a place in a class: who studies, and applicants who are admitted
  Application,  ///< a place among applicants: who has applied and no class yet
  Admission,    ///< a letter that says so, and its number
  Results,      ///< what is kept of people until they leave: marks, exams, ranks; of graduates and
                ///< applicants, too
  Diploma,      ///< who has a result, unless the diploma register has him as failed
  Person,       ///< what is kept of somebody himself or sent to him, wherever he is: who has changed his
                ///< major has it under his new code. A graduate's old record stays his, since his diploma
                ///< tells it.
};

/// Why somebody is left out, in a clause such as "hồ sơ đã lưu trữ (Thôi học)", or what else there is to tell
/// of people; by their codes.
using Remarks = QHash<QString, QString>;
/// What the user calls somebody: where he sees codes in their place, names are none of his business.
using NameOf = std::function<QString(const QString& student)>;
/// A line for each remark, with the names of those whom it concerns; without `nameOf` those of their records.
QStringList linesOf(const Remarks& remarks, const NameOf& nameOf = {});

/// Among some people, students or applicants, those for whom a thing isn't meant. A few statements tell it of
/// any number. Codes that nobody has aren't among them.
Remarks notMeantFor(Purpose purpose, const QStringList& people);
/// The same for whoever goes on with the others: takes them out of the list.
Remarks leaveOut(QStringList& people, Purpose purpose);
/// Inside a transaction that stores something for several people: takes these out, and names them to the user
/// when the others are stored. Refuses when nobody is left.
void storeWithout(const Remarks& leftOut, QStringList& people);
void nameWhenStored(const Remarks& leftOut, const NameOf& nameOf = {});
inline void storeOnlyFor(Purpose purpose, QStringList& people) {
  storeWithout(notMeantFor(purpose, people), people);
}

/// The same for what somebody types or pastes in the rows of several people: tells whose stay as they are
/// stored. Where that would be everybody it is nobody, and what refuses one alone refuses them all.
QSet<QString> passedOver(const Remarks& leftOut, const QStringList& edited, const NameOf& nameOf = {});
/// Among the students those who have left, so that what is kept of them is closed to the user
/// (closedrecords.h), and the codes that nobody has any more. With `nameOf` the reasons tell nothing else of
/// them either.
Remarks whoHasLeft(const QStringList& students, const NameOf& nameOf = {});
/// Passes them over, with those who are `gone` from the list only, and refuses where there is nobody else.
QSet<QString> passedOverAsClosed(const QStringList& edited, const Remarks& gone = {});
template <class Edit>
QList<Edit> without(const QSet<QString>& students, QList<Edit> edits) {
  edits.removeIf([&](const Edit& edit) { return students.contains(edit.student); });
  return edits;
}

/// What a rule throws, with nothing stored, where something was typed for people for whom it isn't meant. A
/// list then gives it the others, names these, and keeps what was typed for them (windows/base/storedrows.h).
class NotMeant : public Refusal {
 public:
  explicit NotMeant(const Remarks& leftOut);
  NotMeant(const Remarks& leftOut, const QString& text) : Refusal(text), people(leftOut) {}
  Remarks people;
};
void requireMeant(Purpose purpose, const QStringList& people);

/// Names people and asks whether they are to be reached all the same; Return says no, and they are taken out.
/// Who cancels reaches nobody. Gives those who stay.
QSet<QString> askAbout(const Remarks& notMeant, const QString& question, QStringList& people);

/// "Bỏ qua vì ...: Lê An, ..." for each reason; empty when nobody is left out.
QString leftOutText(const Remarks& leftOut, const NameOf& nameOf = {});

/// Who is in the archive, with its reason.
Remarks archivedAmong(const QStringList& people);

/// False for a diploma class that begins with "Không": its student stands in the diploma register, but gets
/// no diploma.
bool isRecognised(const QString& xeploai);
/// Whom the diploma register has as recognised, or, unless it has them as failed, the archive as
/// graduates.
QSet<QString> graduatesAmong(const QStringList& students);

/// Of students' codes those that only an archived record has since its owner changed his major: "đã chuyển
/// ngành, nay có mã ...", which is the last that he has got.
Remarks codesOfFormerMajors(const QStringList& students);
