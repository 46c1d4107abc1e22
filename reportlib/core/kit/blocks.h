#pragma once
#include "reportlib/core/kit/sheet.h"
#include "reportlib/core/letterhead.h"

// What stands above and below a paper's table. Each `add` writes at the foot of a block and makes it higher;
// `Sheet::add` then puts the block on the page. Texts that come from records are printed as they are.

namespace kit {

inline const QColor kTitleColour(192, 0, 0), kHeadColour(0, 0, 255);

/// How the school wants its papers to look, read once for a report.
struct Stationery {
  Stationery();

  ReportSettings settings;
  Letterhead letterhead;  ///< blue when there is a logo
  bool hasBackground;     ///< one is named, "NenTruong"
  QImage background;
  bool onWhite;  ///< nothing is shaded, "inmau"

  /// Blue head and red title, as a logo gives them.
  void colourHead() { letterhead.colour = kHeadColour; }
  QColor titleColour() const { return letterhead.colour == kHeadColour ? kTitleColour : QColor(Qt::black); }
};

/// A length in twips that a user may set for a print item, section "IN".
int printLength(const QString& key, int preset);
/// A user's option, section "Options".
QString printOption(const QString& key, const QString& preset = "0");

/// A text over the block's width, as high as it needs; an empty one adds nothing. `look` tells place, font,
/// colour and alignment.
void addText(Block& block, const QString& text, report::Control look, int gap = 0);

/// The letterhead, and the title at `titleTop` or as far below as the letterhead asks. The block must be
/// empty.
void addHeading(Block& block, const Stationery& stationery, const QString& title, int width, int titleTop,
                double titleSize = 16);

struct Particular {
  QString caption;  ///< without a colon; empty leaves the place free
  QString value;
  double size = 0;  ///< of the value's letters, when not the usual
  bool bold = false;
};
using Particulars = QList<QList<Particular>>;  ///< line by line

/// Where a column's captions and values begin.
struct Tabs {
  int caption, value;
};
enum class Colon : bool { AfterCaption, BeforeValue };

/// A value runs up to the next caption of its line, or to `width`.
void addParticulars(Block& block, const Particulars& lines, const QList<Tabs>& columns, Colon colon,
                    int width, double size = 11.5);

struct SummaryLine {
  enum Look : quint8 {
    Figures,  ///< "caption : value", once or twice
    Wide,     ///< one caption across both columns, its value in the second
    Heading,  ///< bold, with its value, if it has one, right after it
    Title,    ///< the caption alone, bold in the middle
    Text,     ///< the caption alone
    Note,     ///< the same in italics
  };
  QString caption, value = {};  ///< the colon is added
  QString secondCaption = {}, secondValue = {};
  Look look = Figures;
};
using Summary = QList<SummaryLine>;

/// Lines without a caption are left out.
void addSummary(Block& block, const Summary& lines, Tabs first, Tabs second, int width);

/// Who prepared a paper and who signs it, as the settings name them. "|" ends a line.
struct Signers {
  Signers();

  QString NguoiLap, NguoiLap1;             ///< title and name, at the left
  QString NguoiKy, NguoiKyThay, NguoiKy1;  ///< title, deputy's title and name, at the right
  QImage preparerPicture, signerPicture;   ///< scanned signatures; none until a paper sets them
};
/// `namesAt`: how far below the titles' top the names stand, unless titles or pictures need more.
void addSignatures(Block& block, const Signers& signers, int width, int namesAt = 1400);

}  // namespace kit
