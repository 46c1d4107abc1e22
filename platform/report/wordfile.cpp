#include "office/package.h"
#include "report/worddocument.h"
#include "widgets/progress.h"

namespace report {

namespace {

#define OFFICE "http://schemas.openxmlformats.org/"

constexpr const char* kStyles =
    "<w:styles xmlns:w=\"" OFFICE
    "wordprocessingml/2006/main\"><w:docDefaults><w:rPrDefault><w:rPr>"
    "<w:rFonts w:ascii=\"Times New Roman\" w:hAnsi=\"Times New Roman\" w:eastAsia=\"Times New Roman\" "
    "w:cs=\"Times New Roman\"/><w:sz w:val=\"22\"/><w:lang "
    "w:val=\"vi-VN\"/></w:rPr></w:rPrDefault></w:docDefaults>"
    "</w:styles>";

constexpr const char* kSettings =
    "<w:settings xmlns:w=\"" OFFICE
    "wordprocessingml/2006/main\"><w:compat><w:compatSetting "
    "w:name=\"compatibilityMode\" w:uri=\"http://schemas.microsoft.com/office/word\" "
    "w:val=\"15\"/></w:compat>"
    "</w:settings>";

constexpr const char* kDocument =
    "<w:document xmlns:w=\"" OFFICE
    "wordprocessingml/2006/main\" "
    "xmlns:r=\"" OFFICE "officeDocument/2006/relationships\" xmlns:a=\"" OFFICE
    "drawingml/2006/main\" "
    "xmlns:wp=\"" OFFICE "drawingml/2006/wordprocessingDrawing\" xmlns:pic=\"" OFFICE
    "drawingml/2006/picture\" "
    "xmlns:mc=\"" OFFICE
    "markup-compatibility/2006\" "
    "xmlns:wps=\"http://schemas.microsoft.com/office/word/2010/wordprocessingShape\">";

}  // namespace

void Document::saveDocx(const QString& path) const {
  if (d->pages.empty()) throw std::runtime_error(kNothingToPrint);
  WordBody body;
  const auto writePages = [&](const auto& add) {
    ui::Progress progress(pageCount(), "Lưu Word");
    for (const auto& page : d->pages) {
      add(body.addPage(*page));
      progress.step();
    }
    add(body.finish() + "</w:document>");
  };
  const std::vector<office::Part> parts = {
      {"word/document.xml", QByteArray(office::kXml) + kDocument, writePages},
      {"word/styles.xml", QByteArray(office::kXml) + kStyles},
      {"word/settings.xml", QByteArray(office::kXml) + kSettings},
  };
  office::savePackage(path, d->title, "word/document.xml", parts, [&] {
    std::vector<office::Part> pictures;
    QByteArray relations =
        office::relation("s1", "styles", "styles.xml") + office::relation("s2", "settings", "settings.xml");
    for (const office::Part& picture : body.pictures()) {
      pictures.push_back({"word/" + picture.name, picture.content});
      relations += office::relation(QStringLiteral("p%1").arg(pictures.size()), "image", picture.name);
    }
    pictures.push_back({"word/_rels/document.xml.rels", office::relations(relations)});
    return pictures;
  });
}

}  // namespace report
