#include "rules/common/replacing.h"

#include "rules/common/lookups/people.h"

namespace {

QString listed(const QMap<QString, QString>& having, const std::function<QString(const QString&)>& nameOf) {
  constexpr int kMostNames = 10;
  QStringList lines;
  for (const auto& [student, what] : having.asKeyValueRange())
    if (lines.size() < kMostNames)
      lines += (nameOf ? nameOf(student) : GetHoSoSV(student).name) + ": " + what;
  if (having.size() > kMostNames) lines += QString("và %1 trường hợp khác").arg(having.size() - kMostNames);
  return lines.join('\n');
}

}  // namespace

WouldReplace::WouldReplace(const QString& what, const QMap<QString, QString>& having,
                           const std::function<QString(const QString& student)>& nameOf)
    : Refusal(what + '\n' + listed(having, nameOf)), students(having.keyBegin(), having.keyEnd()) {}

void requireDecided(const Replacing& decided, const QString& what, QMap<QString, QString> having,
                    const std::function<QString(const QString& student)>& nameOf) {
  having.removeIf([&](const auto& one) {
    return decided.allowed.contains(one.key()) || decided.kept.contains(one.key());
  });
  if (!having.isEmpty() || !decided.confirmed) throw WouldReplace(what, having, nameOf);
}

bool askBeforeJoining(const QString& question, const QStringList& receiverHas) {
  if (receiverHas.isEmpty()) return AskYesNo(question);
  return AskLoss(question + "\n\nNơi nhận đã có dữ liệu của mình: " + receiverHas.join(", ") +
                 ".\nDữ liệu của hai bên sẽ nhập làm một, không tách lại được.");
}

Replacing askBeforeReplacing(const std::function<void(const Replacing&)>& action, const QString& question) {
  Replacing decided{.confirmed = question.isEmpty()};
  for (;;) try {
      action(decided);
      return decided;
    } catch (const WouldReplace& loss) {
      const QString others = QString(loss.what()) + "\nChắc chắn thay?";
      const std::optional<bool> replaced =
          decided.confirmed ? AskLoss(others)
          : loss.students.isEmpty()
              ? (AskYesNo(question) ? std::optional(true) : std::nullopt)
              : AskLossOrCancel(question + "\n\n" + others + " Nếu không, chỉ làm phần còn lại.");
      if (!replaced) return decided;
      decided.confirmed = true;
      (*replaced ? decided.allowed : decided.kept) += loss.students;
    }
}
