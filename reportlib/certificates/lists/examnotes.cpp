#include "reportlib/certificates/lists/examnotes.h"

#include "rules/grades/book/marks.h"
#include "rules/grades/register/bans.h"
#include "rules/grades/register/studyplaces.h"

using grades::Process;

namespace certificates {

ExamNotes::ExamNotes(const QStringList& students, const QString& unit, Wording wording)
    : unit_(unit),
      wording_(wording),
      register_(students),
      banned_(grades::bannedFrom(unit, students, register_)) {
  const auto isDeferred = [&](const QString& student) {
    return register_.entry(student, unit).state == Process::Deferred;
  };
  QStringList asked = students;
  if (wording == Wording::Plain) asked.removeIf(std::not_fn(isDeferred));
  for (const grades::StudentMarks& student : grades::loadMarks(asked, {.units = {unit}})) {
    if (isDeferred(student.code) && grades::sittingsOf(student, unit) > 0) examined_ += student.code;
    if (const QString ban = grades::GetCamThiText(student, unit); !ban.isEmpty())
      bans_.insert(student.code, ban);
  }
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
      remark = "-Học lại";
      if (!bans_.contains(student)) break;  // he may sit the new exam
      if (withReason) remark = "-H.Lại do Nghỉ học";
      if (wording_ == Wording::Signing && studyModeOf(student) == StudyMode::FullTime22 && note.isEmpty())
        remark = "Ko đủ ĐK dự thi";
      break;
    case Process::Normal:
      if (withReason) remark = bans_.value(student);
      if (!remark.isEmpty() && !note.isEmpty()) remark.prepend(u'-');
      break;
  }
  return note.isEmpty() || remark.isEmpty() ? note + remark : note + separator + remark;
}

}  // namespace certificates
