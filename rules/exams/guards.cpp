#include "rules/exams/guards.h"

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "sql/lock.h"

namespace exams {

void requireInScope(const QStringList& codes) {
  for (const QString& code : codes) requireScope(code);
}

void requireNotHeld(const Exam& exam) {
  if (exam.held) throw Refusal("Khóa thi đã tổ chức thi, không thể sửa được");
}

Exam lockExam(qint64 id) {
  const sql::Lock lock(db(), QString("exam %1").arg(id));
  const std::optional<Exam> exam = findExam(id);
  if (!exam) throw Refusal(id == 0 ? "Kiểm tra lại Khóa thi" : "Khóa thi này vừa bị xóa ở máy khác.");
  return *exam;
}

ExamChange::ExamChange(qint64 exam, const QString& command, int bits) : sql::Transaction(db()) {
  requireRight(command, bits);
  requireNotHeld(lockExam(exam));
}

}  // namespace exams
