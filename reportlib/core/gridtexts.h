#pragma once
#include <QImage>
#include <QString>

/// What a window adds to the grid that it prints. An empty text is taken from the grid's template; "|"
/// separates lines and cells.
struct GridTexts {
  QString TenBaoCao;        ///< title
  QString usualTitle;       ///< title where neither this nor the template gives one
  QString rptHeaderCenter;  ///< under the title, where the grid names no class
  QString rptFieldHead;     ///< above the table
  QString rptFieldFoot;     ///< below the table
  QString Ntext;            ///< a note at the end of the texts below the table

  // A small table under the title: its cells row by row, and the widths of its columns in twips, each with a
  // "|" before it ("|1000|2000").
  QString s_arrH, s_arrWidthH;
  // The same below the table, with the widths in millimetres and "|" between them ("30|60").
  QString s_arrF, s_arrWidthF;

  QImage picture;  ///< such as a chart of the statistics; under the table
};
