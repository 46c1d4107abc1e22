#pragma once
#include <QRect>

#include "reportlib/core/kit/blocks.h"

// Certificates, notices and lists:
//
//     form.h          papers whose lines have their places
//     certificate.h   what the papers about one student share
//     graduation/     graduation and training certificates
//     letters/        other certificates, letters, notices and the receipt
//     conduct/        conduct sheets
//     lists/          class lists, exam lists and registers; start at list.h

namespace certificates {

inline constexpr report::Font kPlain{.size = 12}, kBold{.size = 12, .bold = true},
    kItalic{.size = 12, .italic = true}, kSmall{.size = 10, .italic = true},
    kHeading{.size = 14, .bold = true}, kTitle{.size = 18, .bold = true};

using kit::kSignHere;

/// To write on by hand.
inline QString dots(int count) { return {count, u'.'}; }
inline QString orDots(const QString& text, int count) {
  return text.trimmed().isEmpty() ? dots(count) : text;
}

/// A caption and its value, which runs up to the next entry of the row.
struct Entry {
  int left;
  QString caption;
  int valueLeft;
  QString value;
  report::Font font = kPlain;  ///< of the value
  report::Font captionFont = kPlain;
};

/// Entries side by side, up to `right`; one without a caption leaves its place free. `colons` puts one before
/// each value whose caption doesn't end in one.
kit::Block rowOf(const QList<Entry>& entries, int right, bool colons = false);

/// Side by side between two edges, each with room under it.
kit::Block placesToSign(const QStringList& titles, int left, int right);

/// A text at the left of the signature.
struct Aside {
  int top;
  QString text;
  report::Font font = kPlain;
};

struct Signing {
  int left, top, nameTop;
  QString placeAndDate = {};
  QStringList titles;
  QString hint = {};
  QString name = {};
  QImage picture = {};  ///< between titles and name
  QList<Aside> beside = {};
};

/// Writes a paper from top to bottom between two edges. Everything stands at the `top` that it is given,
/// unless what is above has needed that room: then it moves down, at last onto a new page. Nothing is cut,
/// and an empty text takes no room.
class Form {
 public:
  Form(kit::Sheet& sheet, int left, int right) : left(left), right(right), sheet_(sheet) {}

  int left, right;
  bool colons = false;  ///< see `rowOf`

  int foot() const { return sheet_.top; }
  void add(int top, kit::Block block);

  void head(int top, const Letterhead& head);
  /// Only the national title and motto, in the middle.
  void motto(int top, Letterhead head);
  void text(int top, const QString& text, const report::Font& font = kPlain,
            report::Align align = report::Align::Left, const QColor& colour = Qt::black);
  void centred(int top, const QString& text, const report::Font& font = kBold,
               const QColor& colour = Qt::black);
  void row(int top, const QList<Entry>& entries);
  /// "|" ends a line in its texts.
  void sign(const Signing& signing);
  /// Who prepared the paper at the left, and who signs it at the right.
  void sign(int top, int nameTop, const kit::Signers& signers);

  // These keep their places and push nothing down.
  void picture(const QRect& place, const QImage& image, bool stretch = true);
  void frame(const QRect& place, report::Line line = report::Line::Solid, const QColor& colour = Qt::black);
  /// In a frame, which shows `otherwise` when there is no photo.
  void photo(const QRect& place, const QImage& image, const QString& otherwise = {});

 private:
  kit::Sheet& sheet_;
  bool turned_ = false;  ///< places count on the first page only
};

}  // namespace certificates
