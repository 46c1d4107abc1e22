#include "rules/common/joining.h"

#include "rules/common/texts/celltexts.h"

namespace {
constexpr int kMostNamed = 12, kLongest = 60;

QString shortened(const QString& text) {
  const QString line = text.simplified();
  return line.size() > kLongest ? line.left(kLongest) + "..." : line;
}
}  // namespace

void Joining::layNote(QString& seen, QString& now, const QString& stored, const QString& caption) {
  const QString before = seen, typed = now;
  layTyped(seen, now, stored, caption);
  if (now == typed || typed == before) return;
  const bool isAdded = !before.isEmpty() && typed.startsWith(before + '\n');
  now = joinFilled({now, isAdded ? typed.mid(before.size() + 1) : typed}, "\n");
}

void Joining::lose(const QString& caption, const QString& stored, const QString& typed) {
  if (stored.isEmpty() && typed.isEmpty())
    lost_ += caption;
  else
    lost_ += QString("%1: \"%2\" (bạn đã nhập: \"%3\")").arg(caption, shortened(stored), shortened(typed));
}

void Joining::loseRow(const QString& name) { lost_ += name + " vừa bị xóa ở máy khác"; }

void Joining::finish() const {
  if (lost_.isEmpty()) return;
  throw Overtaken("Người khác vừa sửa, nội dung mới đã hiện lên:\n" + lost_.mid(0, kMostNamed).join('\n') +
                  (lost_.size() > kMostNamed ? "\n..." : "") + "\nHãy xem lại rồi lưu.");
}
