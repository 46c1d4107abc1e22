#pragma once
#include "office/package.h"
#include "report/page.h"

namespace report {

/// Writes pages as the body of a Word document, a piece each: a cohort's record books take some GB as a
/// whole. Texts become cells of tables, in rows as high and columns as wide as on the page, so that a user
/// can go on typing; what lies over other texts becomes a text box in its place.
class WordBody {
 public:
  QByteArray addPage(const Document::Page& page);
  QByteArray finish();  ///< the last piece

  /// In "media/", related as "p1", "p2" ...
  const std::vector<office::Part>& pictures() const { return pictures_; }

 private:
  struct Cell {
    const Box* box;
    int left, right, row, lastRow;
  };
  struct Rows;

  static QString properties(const Document::Page& page, const Cell& cell, int row, int margin);
  void sort(const Document::Page& page, Rows& rows);
  QString table(const Document::Page& page, const Rows& rows, int first, int last, int bottom);
  int goOn(int planned, int needed);
  QString floating(const Document::Page& page, const Box& box);
  QString picture(const Document::Page& page, const Box& box);
  QString anchored(const QRect& place, bool behind, const QString& graphic);
  void endSection(bool last);

  QByteArray body_ = "<w:body>";  ///< of this page, as it is saved
  QSize size_;
  QPoint margin_;
  int late_ = 0;  ///< how much lower than on the page the text has come
  int drawings_ = 0;
  std::vector<office::Part> pictures_;
  QHash<QPair<const void*, quint32>, int> known_;  ///< pictures and codes, by palette and number
};

}  // namespace report
