#include "rules/common/replacing.h"

#include "rules/common/lookups/people.h"

namespace {

QString listed(const QMap<QString, QString>& marks, const std::function<QString(const QString&)>& nameOf) {
  constexpr int kMostNames = 10;
  QStringList lines;
  for (const auto& [student, mark] : marks.asKeyValueRange())
    if (lines.size() < kMostNames)
      lines += (nameOf ? nameOf(student) : GetHoSoSV(student).name) + ": " + mark;
  if (marks.size() > kMostNames) lines += QString("và %1 trường hợp khác").arg(marks.size() - kMostNames);
  return lines.join('\n');
}

}  // namespace

WouldReplace::WouldReplace(const QString& what, const QMap<QString, QString>& marksByStudent,
                           const std::function<QString(const QString& student)>& nameOf)
    : Refusal(what + '\n' + listed(marksByStudent, nameOf)),
      students(marksByStudent.keyBegin(), marksByStudent.keyEnd()) {}

Replacing askBeforeReplacing(const std::function<void(const Replacing&)>& action) {
  Replacing decided;
  for (;;) try {
      action(decided);
      return decided;
    } catch (const WouldReplace& loss) {
      (AskLoss(QString(loss.what()) + "\nChắc chắn thay?") ? decided.allowed : decided.kept) += loss.students;
    }
}
