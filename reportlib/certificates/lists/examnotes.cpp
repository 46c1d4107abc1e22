#include "reportlib/certificates/lists/examnotes.h"

#include "rules/common/lookups/markstates.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyplaces.h"

using grades::Process;

namespace certificates {

ExamNotes::ExamNotes(const QStringList& students, const QString& unit, Wording wording)
    : unit_(unit),
      wording_(wording),
      register_(students),
      banned_(grades::bannedFrom(unit, students, register_)) {
  QStringList deferred = students;
  deferred.removeIf(
      [&](const QString& student) { return register_.entry(student, unit).state != Process::Deferred; });
  for (const grades::StudentMarks& student : grades::loadMarks(deferred, {.units = {unit}}))
    if (grades::sittingsOf(student, unit) > 0) examined_ += student.code;
  if (wording == Wording::Plain) return;
  QStringList trades;
  std::ranges::copy_if(students, std::back_inserter(trades), learnsTrade);
  bans_ = GetCamThiText(trades, unit);
}

QString ExamNotes::addedTo(const QString& note, const QString& student, const QString& separator) const {
  const bool withReason = wording_ != Wording::Plain && learnsTrade(student);
  QString remark;
  grades::RegisterEntry entry = register_.entry(student, unit_);
  if ((entry.state == Process::Banned && !banned_.contains(student)) || examined_.contains(student))
    entry.state = Process::Normal;
  switch (entry.shown()) {
    case Process::Exempt:
      remark = "-M.Thi";
      break;
    case Process::Deferred:
      remark = "-Chưa thi";
      break;
    case Process::Banned:
      remark = withReason ? "-C.thi do Nghỉ học" : "-Cấm thi";
      break;
    case Process::Restudied:
      remark = withReason ? "-H.Lại do Nghỉ học" : "-Học lại";
      if (wording_ == Wording::Signing && studyModeOf(student) == StudyMode::FullTime22 && note.isEmpty())
        remark = "Ko đủ ĐK dự thi";
      break;
    case Process::Normal:
      remark = bans_.value(student);
      if (!remark.isEmpty() && !note.isEmpty()) remark.prepend(u'-');
      break;
  }
  return note.isEmpty() || remark.isEmpty() ? note + remark : note + separator + remark;
}

}  // namespace certificates
