#include "ziplib/run.h"

#include <QCoreApplication>

RunLog& runLog() {
  thread_local RunLog log;
  return log;
}

Copied copyAll(QIODevice& from, QIODevice& to, const std::function<void(QByteArray&)>& change,
               const std::function<void(qint64)>& progress) {
  constexpr qint64 kBlock = 1 << 20;
  QByteArray block(kBlock, Qt::Uninitialized);
  for (;;) {
    block.resize(kBlock);
    const qint64 read = from.read(block.data(), kBlock);
    if (read < 0) return Copied::ReadFailed;
    if (read == 0) return Copied::Whole;
    block.resize(read);
    if (change) change(block);
    if (to.write(block) != block.size()) return Copied::WriteFailed;
    if (progress) progress(read);
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
  }
}
