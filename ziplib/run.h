#pragma once
#include <QByteArray>
#include <QIODevice>
#include <QString>
#include <functional>

// The working side of a run, shared by writing and reading.

/// What the last run on this thread told; it stays readable until the next one starts.
struct RunLog {
  QString messages;
  QString listing;

  void print(const QString& line) { messages += line + "\r\n"; }
};
RunLog& runLog();

enum class Copied : quint8 { Whole, ReadFailed, WriteFailed };

/// Copies to the end, a block at a time, so that memory stays flat for files of any size. The program's
/// windows keep painting meanwhile. `change` may rewrite each block; `progress` hears the bytes read.
Copied copyAll(QIODevice& from, QIODevice& to, const std::function<void(QByteArray& block)>& change = {},
               const std::function<void(qint64 bytes)>& progress = {});
