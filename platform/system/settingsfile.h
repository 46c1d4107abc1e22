#pragma once
#include <QDateTime>
#include <QHash>
#include <QString>

namespace sys {

/// The per-machine settings file: sections of key=value lines in UTF-8. Section and key are found in any
/// letter case; a text keeps its blanks and line breaks. What other programs write meanwhile is seen by the
/// next read and kept by the next write, and so are the order of the lines and those that mean nothing here.
class SettingsFile {
 public:
  explicit SettingsFile(QString path);
  const QString& path() const { return path_; }
  QString read(const QString& section, const QString& key, const QString& preset = {}) const;
  /// Writes beside the file and renames, so a full disk never costs the old one. Throws std::runtime_error.
  void write(const QString& section, const QString& key, const QString& value);

 private:
  void load() const;
  QString path_;
  mutable QDateTime loadedAt_;
  mutable qint64 loadedSize_ = -1;
  mutable QHash<QString, QString> values_;
};

}  // namespace sys
