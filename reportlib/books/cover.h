#pragma once
#include "reportlib/books/form.h"
#include "reportlib/core/kit/blocks.h"

namespace books {

/// A book's cover: in a frame the school, the title and what the book is about.
struct Cover {
  QSize size;
  bool motto = true;
  QStringList contacts = {};  ///< under the school's name
  QString title;              ///< "|" ends a line
  double titleSize = 26;
  QList<kit::Particular> about;
  int lineHeight = 480;
  // At its foot:
  QList<kit::Particular> people = {};
  QString lastLine = {};
  QList<Signature> signatures = {};

  kit::Block block() const;
};

/// The school's address, phone, e-mail and web site, as the settings have them.
struct Contacts {
  Contacts();
  QString address, phone, email, web;
};

}  // namespace books
