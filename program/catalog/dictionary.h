#pragma once
#include "program/grid/editedlist.h"

// The category dictionary: groups with a code of two characters, whose items' codes begin with it.

namespace catalog {

struct CategoryGroup {
  QString code, name;
};
/// By name.
QList<CategoryGroup> categoryGroups();

sql::Recordset loadCategoryItems(const QString& group);

/// Stores the group's items in this order. New items without a code get the smallest number that is free.
void saveCategoryItems(sql::Recordset& items, const Lines& lines, const QString& group);

/// Records whose coded fields hold this item.
int usesOfCategory(const QString& code);

/// Gives an item another code, also in all records that hold it.
void replaceCategoryCode(const QString& code, const QString& newCode);

/// Refused while records hold the item.
void deleteCategoryItem(const QString& code);

}  // namespace catalog
