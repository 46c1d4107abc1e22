#pragma once
#include "reportlib/core/kit/sheet.h"

// Forms that are filled in line by line, partly by hand.

namespace books {

using kit::kSignHere;

/// "Dân tộc:   Kinh"
inline QString labelled(const QString& caption, const QString& value) { return caption + "   " + value; }

/// A place to sign.
struct Signature {
  QString title;  ///< "|" ends a line
  QString hint = kSignHere;
  QString name = {};
  QString date = {};  ///< above the title
};

/// A block that is written from top to bottom. A text that is too long for its line takes more.
class Form : public kit::Block {
 public:
  Form(int width, int lineHeight, double size = 11) : width(width), lineHeight_(lineHeight), size_(size) {}

  const int width;

  void heading(const QString& text, double size = 12, report::Align align = report::Align::Centre);
  /// `second` stands in the right part of the line.
  void line(const QString& text, const QString& second = {});
  /// Dotted, for handwriting.
  void writingLines(int count);
  /// A frame at the left edge, empty without a picture. The next lines stand beside it.
  void photo(const QImage& picture);
  /// Goes on under the photo.
  void belowPhoto();
  /// Side by side, in places of equal width; one without a title leaves its place free.
  void signatures(const QList<Signature>& places);

 private:
  const int lineHeight_;
  const double size_;
  int indent_ = 0, photoFoot_ = 0;
};

}  // namespace books
