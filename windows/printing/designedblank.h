#pragma once
#include <QStringList>

#include "reportlib/core/member.h"

/// The school's own tables for texts in 8-bit fonts, read once for many texts.
class FontEncodings {
 public:
  FontEncodings();
  /// As a font of this name needs it.
  QString encoded(const QString& text, const QString& font) const;

 private:
  QString abc_, vni_;  ///< the school's own tables, if it has any
};

/// Prints onto pre-printed blanks (diplomas, certificates, cards) that the school described in its designer:
/// a page for each student, with every text where the blank leaves room for it. Throws for an unknown
/// template; the remarks name students without a record, and whose diplomas lack what the register hasn't
/// yet.
///
///     ShowPrintout(printDesignedBlank(blank, gClipSV), "In bằng tốt nghiệp");
Printout printDesignedBlank(int blank, const QStringList& students);
