#pragma once
#include <QByteArray>
#include <QString>
#include <functional>
#include <vector>

namespace office {

/// A file of an office program: parts, mostly XML, zipped together.
struct Part {
  QString name;  ///< such as "word/document.xml"
  QByteArray content;
  /// Gives `add` the rest of it piece by piece, where the whole would take much memory.
  std::function<void(const std::function<void(const QByteArray& piece)>& add)> writeRest = {};
};

constexpr const char* kXml = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";

/// For text between tags and in attributes; characters that XML has no place for are left out.
QString escaped(const QString& text);

/// Adds what every such file needs (its list of content types, its properties, the way to its main part).
/// Throws std::runtime_error with a readable message and leaves an older file as it was. `others`: pictures
/// and the like, which are known only when the first parts are written.
void savePackage(const QString& path, const QString& title, const QString& mainPart,
                 const std::vector<Part>& parts, const std::function<std::vector<Part>()>& others = {});

/// One line of a list of relations; `type` is the last word of its address.
QByteArray relation(const QString& id, const QString& type, const QString& target);
QByteArray relations(const QByteArray& lines);

}  // namespace office
