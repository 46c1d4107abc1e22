#pragma once
#include <functional>

#include "reportlib/cards/design.h"
#include "reportlib/core/member.h"

namespace cards {

/// What the boxes of a design show.
struct Content {
  QHash<QString, QString> texts;
  QHash<QString, QImage> pictures;
};

/// The codes of a comma list as they stand: one that is named twice gets two cards.
QStringList SetupCodes(const QString& codes);

/// Cards in rows, in the order of their codes.
class CardSheet : public report::Report {
 public:
  /// What is a person's own on a card; nothing for a code without a record, whose card shows the rest.
  /// `photo` is the most dots that the card has use for.
  using FillCard = std::function<Content(const QString& code, QSize photo)>;

  CardSheet(const QString& caption, Design design, Content common, QStringList codes, FillCard fill);
  Printout print(const QStringList& remarks = {});

 protected:
  /// Boxes that stand once in a section, with the common content.
  void addBoxes(report::Section& section, const std::vector<Box>& boxes);
  void format(report::Section& section) override;

 private:
  void addCard(report::Section& section, const std::vector<Box>& boxes, int column, const Content& own);
  QSize photoDots() const;

  const Design design_;
  const Content common_;
  const QStringList codes_;
  const FillCard fill_;
  QStringList remarks_;
};

}  // namespace cards
