#include "office/package.h"

#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

#include "system/savefile.h"

namespace office {

namespace {

constexpr const char* kTypes[][2] = {
    {"word/document.xml", "officedocument.wordprocessingml.document.main"},
    {"word/styles.xml", "officedocument.wordprocessingml.styles"},
    {"word/settings.xml", "officedocument.wordprocessingml.settings"},
    {"xl/workbook.xml", "officedocument.spreadsheetml.sheet.main"},
    {"xl/styles.xml", "officedocument.spreadsheetml.styles"},
    {"xl/worksheets/", "officedocument.spreadsheetml.worksheet"},
    {"docProps/core.xml", "package.core-properties"},
};

QByteArray contentTypes(const std::vector<Part>& parts) {
  QString result =
      "<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\">"
      "<Default Extension=\"rels\" ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
      "<Default Extension=\"xml\" ContentType=\"application/xml\"/>"
      "<Default Extension=\"png\" ContentType=\"image/png\"/><Default Extension=\"jpeg\" "
      "ContentType=\"image/jpeg\"/>";
  for (const Part& part : parts)
    for (const auto& [name, type] : kTypes)
      if (part.name.startsWith(name))
        result += QStringLiteral(
                      "<Override PartName=\"/%1\" ContentType=\"application/vnd.openxmlformats-%2+xml\"/>")
                      .arg(part.name, type);
  return kXml + (result + "</Types>").toUtf8();
}

void add(QuaZip& zip, const Part& part) {
  QuaZipFile file(&zip);
  const auto require = [&](bool done) {
    if (!done) throw std::runtime_error("Không nén được phần " + part.name.toStdString() + ".");
  };
  const auto write = [&](const QByteArray& piece) { require(file.write(piece) == piece.size()); };
  require(file.open(QIODevice::WriteOnly, QuaZipNewInfo(part.name)));
  write(part.content);
  if (part.writeRest) part.writeRest(write);
  file.close();
  require(file.getZipError() == ZIP_OK);
}

}  // namespace

QString escaped(const QString& text) {
  QString result;
  result.reserve(text.size());
  for (const QChar c : text)
    if ((c >= u' ' && c < QChar(0xfffe)) || c == u'\n' || c == u'\t') result += c;
  return result.toHtmlEscaped();
}

QByteArray relation(const QString& id, const QString& type, const QString& target) {
  return QStringLiteral(
             "<Relationship Id=\"%1\" Type=\"http://schemas.openxmlformats.org/%2/%3\" Target=\"%4\"/>")
      .arg(id,
           type == "core-properties" ? "package/2006/relationships/metadata"
                                     : "officeDocument/2006/relationships",
           type, target)
      .toUtf8();
}

QByteArray relations(const QByteArray& lines) {
  return QByteArray(kXml) +
         "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">" + lines +
         "</Relationships>";
}

void savePackage(const QString& path, const QString& title, const QString& mainPart,
                 const std::vector<Part>& parts, const std::function<std::vector<Part>()>& others) {
  const QString properties =
      "<cp:coreProperties "
      "xmlns:cp=\"http://schemas.openxmlformats.org/package/2006/metadata/core-properties\" "
      "xmlns:dc=\"http://purl.org/dc/elements/1.1/\"><dc:title>" +
      escaped(title) + "</dc:title></cp:coreProperties>";
  std::vector<Part> all = parts;
  all.push_back({"docProps/core.xml", kXml + properties.toUtf8()});
  all.push_back({"_rels/.rels", relations(relation("r1", "officeDocument", mainPart) +
                                          relation("r2", "core-properties", "docProps/core.xml"))});
  all.insert(all.begin(), {"[Content_Types].xml", contentTypes(all)});
  sys::saveFile(path, [&](QIODevice& file) {
    QuaZip zip(&file);
    zip.setAutoClose(false);
    if (!zip.open(QuaZip::mdCreate)) throw std::runtime_error("Không tạo được tập tin nén.");
    for (const Part& part : all) add(zip, part);
    if (others)
      for (const Part& part : others()) add(zip, part);
    zip.close();
  });
}

}  // namespace office
