#pragma once
#include "report/report.h"
#include "reportlib/certificates/form.h"
#include "reportlib/core/kit/tables.h"
#include "reportlib/core/member.h"
#include "rules/common/texts/everybody.h"

// All lists are one paper: the school's head, a title with some lines under it, a ruled table over as many
// numbered pages as it needs, and places to sign. Each list only says what these hold.

namespace certificates {

/// Three columns of places to sign, two in each.
struct ListFoot {
  QString counts;  ///< of the papers handed in
  QStringList upper, lower;
  QString checker = {};
  bool hinted = false;  ///< the upper ones say how to sign

  kit::Block block(int width) const;
};

class List {
 public:
  /// `options`: the section of the user's options that tells whether headings are shaded.
  explicit List(const QString& options = "Options");

  report::PageSetup page{.left = 300, .top = 300, .right = 200, .bottom = 200};
  bool dated = false;  ///< place and date stand under the motto
  QString title;
  QString subtitle;
  QStringList lines;  ///< under them, as they are
  kit::Table table{.headingHeight = 540, .size = 11, .between = report::Line::Solid};
  bool inHalves = false;
  kit::Rows rows;
  std::function<kit::Block(int width)> foot;
  QStringList remarks;

  /// Two columns under one caption, for the family and the given name.
  QList<kit::Column> nameColumns(int width, const QString& group = {}) const;
  /// For them, as the school has chosen: apart or together.
  QList<kit::Cell> nameCells(const QString& name) const;
  /// The cells follow its running number, and the note stands in the last column.
  void addRow(const QList<kit::Cell>& cells, const QString& note = {});
  void addBlankRows(int count);
  void setRowHeight(int twips);

  /// `name` is the document's where the list has no title.
  Printout print(const QString& name) const;

 private:
  const kit::Stationery stationery_;
};

/// Columns that are filled in by hand.
inline QList<kit::Column> markColumns(int figures, int words, const QString& group = "Điểm") {
  return {{"Số", figures, report::Align::Centre, group}, {"Chữ", words, report::Align::Centre, group}};
}
inline kit::Column noteColumn(int width, const QString& caption = "Ghi chú") {
  return {caption, width, report::Align::Left, {}, 8};
}
inline kit::Column birthplaceColumn(int width) { return {"Nơi sinh", width, report::Align::Left, {}, 10}; }

/// "Cấp đào tạo: ...  -  Hình thức: ..."
QString levelLine(const Everybody& whom, const QString& label = "Cấp đào tạo");

}  // namespace certificates
