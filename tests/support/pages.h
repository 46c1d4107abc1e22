#pragma once
#include <QDir>
#include <QStringList>

#include "report/page.h"

// Reading printed pages in tests. Only for tests that link the report engine.

namespace pages {

/// The texts of a page from top to bottom, left to right, without blanks around them; of all pages for -1.
inline QStringList texts(const report::Document& document, int page = -1) {
  QStringList all;
  for (int i = 0; i < document.pageCount(); ++i)
    if (page < 0 || page == i)
      for (const report::Box* box : document.page(i).texts()) all << document.page(i).textOf(*box).trimmed();
  return all;
}

/// What stands to the right of the first text that is `caption`: the value of a particular, the further cells
/// of a table's row. Empty cells count, lone colons don't. {"?"} when no page has the caption.
inline QStringList beside(const report::Document& document, const QString& caption, int count = 1) {
  for (int i = 0; i < document.pageCount(); ++i) {
    const report::Document::Page& page = document.page(i);
    QStringList found;
    const report::Box* first = nullptr;
    for (const report::Box* box : page.cells(true)) {
      const QString text = page.textOf(*box).trimmed();
      if (!first && text == caption)
        first = box;
      else if (first && box->top == first->top && box->left > first->left && text != ":")
        found << text;
    }
    if (first) return found.mid(0, count);
  }
  return {"?"};
}

/// What spoils the pages: texts that are cut, lie on each other or leave the sheet, and pages without a text.
inline QStringList faults(const report::Document& document) {
  const auto letters = [](QStringView text) {
    return std::ranges::count_if(text, [](QChar c) { return !c.isSpace(); });
  };
  QStringList found;
  for (int i = 0; i < document.pageCount(); ++i) {
    const report::Document::Page& page = document.page(i);
    const std::vector<const report::Box*> boxes = page.texts();
    const QString where = QString("page %1: ").arg(i + 1);
    if (boxes.empty()) found << where + "blank";
    for (auto box = boxes.begin(); box != boxes.end(); ++box) {
      const QString text = page.textOf(**box);
      qsizetype shown = 0;
      for (quint32 line = (*box)->line; line < (*box)->line + (*box)->lines; ++line)
        shown += letters(QStringView(page.text).mid(page.lines[line].start, page.lines[line].length));
      if (shown < letters(text)) found << where + "cut: " + text;
      if (!QRect({}, page.size).contains((*box)->rect())) found << where + "off the sheet: " + text;
      for (auto other = box + 1; other != boxes.end(); ++other)
        if ((*box)->rect().intersects((*other)->rect()))
          found << where + text + " lies on " + page.textOf(**other);
    }
  }
  return found;
}

/// With VELMORAN_GRABS set to a folder, the first pages are left there to look at: name-1.png ...
inline void grab(const report::Document& document, const QString& name, int count = 3) {
  const QString folder = qEnvironmentVariable("VELMORAN_GRABS");
  if (folder.isEmpty()) return;
  QDir().mkpath(folder);
  for (int i = 0; i < std::min(count, document.pageCount()); ++i)
    document.image(i).save(QString("%1/%2-%3.png").arg(folder, name).arg(i + 1));
}

}  // namespace pages
