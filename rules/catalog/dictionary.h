#pragma once
#include "rules/common/editedlist.h"

// The category dictionary: groups with a code of two characters, whose items' codes begin with it.

namespace catalog {

inline constexpr char kDictionaryCommand[] = "ql_tieuthuc";

struct CategoryGroup {
  QString code, name;
};
/// By name.
QList<CategoryGroup> categoryGroups();

sql::Recordset loadCategoryItems(const QString& group);

/// Whether the code has more characters than items of the group may have.
bool isTooLong(const QString& code, const QString& group);

/// Stores the group's items in this order. New items without a code get the smallest number that is free.
void saveCategoryItems(sql::Recordset& items, const Lines& lines, const QString& group);

/// Where an item is used, in words such as "Dân tộc (312)"; empty when nowhere.
QStringList usesOfCategory(const QString& code);

/// Gives an item another code, also wherever it is used. Refused for a kind of mark that students have:
/// formulas name it, too.
void replaceCategoryCode(const QString& code, const QString& newCode);

/// Refused while the item is used.
void deleteCategoryItem(const QString& code);

}  // namespace catalog
