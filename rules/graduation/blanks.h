#pragma once
#include <QMap>

#include "rules/common/joining.h"
#include "rules/graduation/blankfields.h"

// The school's descriptions of pre-printed blanks (diplomas, certificates, cards), as the designer keeps them
// and the printer reads them. `LoadCboMauIn` lists them.

namespace graduation {

inline constexpr char kBlankDesigner[] = "tn_in";

struct Blank {
  int id = 0;
  QString name;
  QSizeF sheet;  ///< millimetres; empty until the blank was first saved
  /// Millimetres by which the picture of the blank lies off the corner; the sheet grows by as much.
  QPointF margin;
  QPoint shift;  ///< twips by which the printer moves every field
  bool landscape = false;
  bool spread = false;           ///< a blank after every letter, for needle printers
  QString ownPicture;            ///< path of the picture that the school designs on
  QString sheetPicture;          ///< path of the one that older versions laid under it; never written
  QMap<int, BlankField> fields;  ///< by their numbers; only these are printed

  QSizeF wholeSheet() const { return sheet + QSizeF(margin.x(), margin.y()); }
};

/// Refuses an unknown one.
Blank loadBlank(int id);

// Each is one transaction, and tests the user's right in the designer.
int addBlank(const QString& name);
void SaveMauIn(Edited<Blank>& blank);
/// Deletes the blank with its fields.
void deleteBlank(int id);

}  // namespace graduation
