#pragma once
#include <QString>

#include "widgets/comboitem.h"

/// One item of the category dictionary: what a coded field of a record can hold.
struct Category {
  QString code;  ///< the group's two characters and one to three more
  QString name;
  QString nameE;
  double weight = 0;  ///< its meaning depends on the group
  bool isDefault = false;
  bool hidden = false;
  QString regulation;  ///< of the study modes, group "HT"
};

/// The items of a group in the dictionary's order, hidden ones too. The dictionary answers from memory and
/// follows every change that goes through `db()` (see cachedtable.h); `reloadCategories` is for others.
QList<Category> categories(const QString& group);
/// To be used at once: the next changes of the dictionary take it away.
const Category* findCategory(const QString& code);
/// First item of a group with a weight: levels ("CD") and study modes ("HT") are found so by a code's digit.
const Category* findCategory(const QString& group, double weight);
void reloadCategories();

/// Name of an item; empty for an unknown code.
QString GetTieuThuc(const QString& code);
/// Name of the first item of a group with a weight.
QString GetTenTieuThucTrongSo(const QString& group, double weight);
/// Code of the last item of a group with a weight that occurs in a text such as a formula; of all when that
/// is empty.
QString FillTieuThucByPrefix(const QString& group, double weight, const QString& within = {});
/// Weight of an item as a text; empty for an unknown code.
QString GetTrongSoTieuThuc(const QString& code);
/// Code of the group's default item; empty when it has none.
QString GetDefaultTieuThuc(const QString& group);

/// The group's visible items for a drop-down list, ordered by name, levels ("CD") by weight. Further columns:
/// code, weight and, for study modes, the regulation.
ui::ComboItems categoryItems(const QString& group);

/// Carries the changed code of an item into every column that holds codes of its group (`kind`, "CV").
void UpdateSysFieldValue(const QString& kind, const QString& oldCode, const QString& newCode);
