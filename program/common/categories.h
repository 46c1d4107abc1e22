#pragma once
#include <QString>

#include "widgets/combolist.h"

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

/// The items of a group in the dictionary's order, hidden ones too. The dictionary is read once and answers
/// from memory; the window that edits it calls `reloadCategories`.
const QList<Category>& categories(const QString& group);
const Category* findCategory(const QString& code);
void reloadCategories();

/// Name of an item; empty for an unknown code.
QString GetTieuThuc(const QString& code);
/// Code of the group's default item; empty when it has none.
QString GetDefaultTieuThuc(const QString& group);

/// The group's visible items for a drop-down list, ordered by name, levels ("CD") by weight.
ui::ComboItems categoryItems(const QString& group);
