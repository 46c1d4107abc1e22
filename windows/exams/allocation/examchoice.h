#pragma once
#include "rules/exams/placement.h"
#include "rules/exams/rounds.h"
#include "widgets/combolist.h"

namespace exams {

/// What the window's boxes choose, for its lists.
struct ExamChoice {
  const Exam& round;  ///< without an id while none is chosen
  const ui::ComboList& subjects;

  QString subject() const { return subjects.currentKey(); }  ///< empty for none and for "Tất cả"
  /// "Tất cả" stands for all components of a graduation exam.
  Sitting sitting() const;
  // Both refuse where none is chosen.
  qint64 needRound(const char* otherwise = "Kiểm tra lại Khóa thi") const;
  QString needSubject() const;
};

}  // namespace exams
