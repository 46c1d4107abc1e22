#pragma once
#include "tests/support/pages.h"

/// `pages::beside` as one text, with "|" between the cells.
inline QString row(const report::Document& document, const QString& caption, int count = 1) {
  return pages::beside(document, caption, count).join(u'|');
}
