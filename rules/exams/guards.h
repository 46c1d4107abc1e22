#pragma once
#include "rules/common/requireright.h"
#include "rules/exams/rounds.h"
#include "sql/connection.h"

// What every rule that writes an exam asks first. All throw `Refusal`.
namespace exams {

/// The commands whose rights the rules test.
inline constexpr char kRoomsCommand[] = "ql_thi", kListsCommand[] = "ql_dst", kPlanCommand[] = "ql_khthi",
                      kTemplatesCommand[] = "ql_mauin";

/// Students, classes or majors.
void requireInScope(const QStringList& codes);
void requireNotHeld(const Exam& exam);

/// The exam as it is now. Until the running transaction ends, no other workstation changes it or its
/// candidates.
Exam lockExam(qint64 id);

/// The transaction of one change to the candidates of an exam that hasn't been held.
class ExamChange : public sql::Transaction {
 public:
  explicit ExamChange(qint64 exam, const QString& command = kRoomsCommand, int bits = Right::Edit);
};

}  // namespace exams
