#include "windows/exams/allocation/examchoice.h"

#include "rules/common/messages.h"

namespace exams {

Sitting ExamChoice::sitting() const {
  Sitting sitting{round.id};
  if (!subject().isEmpty()) return {round.id, {subject()}};
  if (subjects.currentIndex() < 0) return sitting;
  for (const ui::ComboItem& one : subjects.items())
    if (!one.key.isEmpty()) sitting.subjects += one.key;
  sitting.subjects.removeDuplicates();
  return sitting;
}

qint64 ExamChoice::needRound(const char* otherwise) const {
  if (round.id == 0) throw Refusal(otherwise);
  return round.id;
}

QString ExamChoice::needSubject() const {
  needRound();
  if (subject().isEmpty()) throw Refusal("Chọn môn cần xem");
  return subject();
}

}  // namespace exams
