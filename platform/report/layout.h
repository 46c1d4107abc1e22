#pragma once
#include "report/drawing.h"
#include "report/report.h"

namespace report {

/// One run of a report: sends its events and puts its sections on pages.
class Layout {
 public:
  explicit Layout(Report& report) : report_(report) {}
  Document run();

 private:
  Section* section(SectionKind kind, int group = 0) const;
  int groupCount() const;

  void openPage();   ///< an empty sheet
  void closePage();  ///< with its footer
  /// With the headings that stand on every page. `begun`: the record that is being printed stands on the old
  /// one, too.
  void nextPage(bool begun);
  void printPageHeader();
  void printRecord(bool first);
  void printGroupHeader(int group);
  void endGroups(int outermost);
  void print(Section* section, Role role = Role::Body);
  void place(const Section& section, const Document::Page& strip, Role role);
  int neededHeight(const Section& section, int lowest) const;
  void fillFields(Section& section);

  Report& report_;
  Drawing drawing_;
  Document document_;
  std::shared_ptr<Document::Page> page_;
  int top_ = 0;               ///< where the next section goes
  int bottom_ = 0;            ///< where the page footer begins
  bool headed_ = false;       ///< the page header stands
  bool hasTitle_ = false;     ///< the report header, or its end, stands on the page
  bool hasBody_ = false;      ///< more than headings stands on the page
  bool breakWanted_ = false;  ///< before the next section that shows something
  int openGroups_ = 0;        ///< whose headers have been printed
  QStringList groupValues_;

  /// The record at the foot of the page and what the page held before it. It goes to the next page with the
  /// report's footer: signatures alone on a sheet could belong to any list.
  struct LastRow {
    Document::Page strip;
    int height, groups;
    size_t boxes, lines, rules;
    qsizetype text;
  };
  std::optional<LastRow> lastRow_;
  std::optional<LastRow> takeLastRow(int footer);

  /// What footers see: the record that was printed last, while the next one is already fetched.
  class LastRecord;
  Report::Record printed_;
  int printedNumber_ = 0;
  bool lastShown_ = false;  ///< the two have changed places
};

}  // namespace report
