#pragma once
#include "reportlib/core/gridtable.h"
#include "reportlib/core/gridtexts.h"
#include "reportlib/core/schoolreport.h"
#include "rules/common/texts/everybody.h"
#include "widgets/progress.h"

/// The paper and the margins that a template names.
report::PageSetup pageOf(const ReportTemplate& layout);
/// How a grid is printed that nobody has set up yet: upright, unless its columns need more room; on further
/// pages only when their texts find no room on a lying sheet.
ReportTemplate usualLayout(const grid::Grid& grid);

/// A grid as a paper of the school: letterhead, title, what the list is about, the rows, and the blocks to
/// sign in. The grid's `printInfo` tells what it shows: the codes of the classes or students, with commas;
/// the course unit or study group; " "; a heading, unless all take the unit in a known term; and a text above
/// the table, with "||" between them. A grid that says "NOHEADER" instead gets neither letterhead nor
/// signatures.
class rptTemplate : public SchoolReport {
 public:
  rptTemplate(const grid::Grid& grid, const GridTexts& texts, const ReportTemplate& layout);

 protected:
  bool fetch() override;
  QString groupValue(int group) override;
  void format(report::Section& section) override;

 private:
  struct About {
    Everybody whom;
    QString unit, heading, above;
    QString student = {};  ///< whose sheet it is alone
  };
  static About aboutOf(const grid::Grid& grid);
  QString titleText() const;

  void setPaper();
  void addHeadings();
  void addHead();
  void addFoot();
  QString countedRows() const;
  void addPicture();

  const grid::Grid& grid_;
  const GridTexts texts_;
  const ReportTemplate layout_;
  const About about_;
  const bool bare_;  ///< neither letterhead nor signatures
  GridTable table_;
  int width_ = 0;  ///< between the margins
  int room_ = 0;   ///< left on the page for rows
  std::optional<ui::Progress> progress_;
};
