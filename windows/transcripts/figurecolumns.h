#pragma once
#include "grid/grid.h"
#include "rules/transcripts/figures.h"

// The columns behind the marks: what each is called, and which figure it shows in which way.

namespace transcripts {

inline constexpr grid::Trait Peach = grid::Back(255, 224, 192), Green = grid::Back(128, 255, 128);
inline constexpr QColor kPeach(255, 224, 192), kGreen(128, 255, 128);

/// Of computed columns, from which a workbook takes the numbers as such.
inline constexpr char kFigure[] = "0.0";

/// A figure as its cell shows it.
struct Shown {
  QString text;
  QColor back = {};
  bool bold = false;
  const NamedRank* rank = nullptr;  ///< its code and item stay behind the cell
};
void showFigure(grid::Grid& grid, int row, int column, const Shown& shown);

using Show = std::function<Shown(const Figures&)>;
struct FigureColumn {
  grid::Column column;
  Show show = {};  ///< none: the window fills it
};
using FigureColumns = QList<FigureColumn>;
/// A row of such columns.
void showFigures(grid::Grid& grid, int row, int firstColumn, const FigureColumns& columns,
                 const Figures& figures);

/// Figures that several sheets show alike. Counts and credits of 0 stay blank.
namespace shown {
/// Empty for none.
Shown average(const Figures& figures, std::optional<double> value);
Shown count(double value);

Shown firstAverage(const Figures& figures);
Shown finalAverage(const Figures& figures);
Shown firstRank(const Figures& figures);
Shown rank(const Figures& figures);
Shown cumulative(const Figures& figures);
Shown owed(const Figures& figures);
Shown conduct(const Figures& figures);
Shown conductRank(const Figures& figures);
Shown discipline(const Figures& figures);
Shown emulation(const Figures& figures);  ///< the titles with "SV " or "HS " before them
Shown reward(const Figures& figures);
Shown scholarship(const Figures& figures);
Shown result(const Figures& figures);
/// The average with the re-studied units, of somebody who has any.
Shown restudyAverage(const Figures& figures);
}  // namespace shown

/// What a transcript shows behind its marks, up to the note.
FigureColumns transcriptColumns(const QString& classCode, const Review& review);
/// What the overview of all marks shows behind them.
FigureColumns overviewColumns(const QString& classCode, const Review& review);

/// "Môn" or "HP", as the class's regulation says.
QString unitWord(const QString& classCode);

}  // namespace transcripts
