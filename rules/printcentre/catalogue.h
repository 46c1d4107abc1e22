#pragma once
#include <QSet>

#include "rules/printcentre/printoptions.h"

// Everything that the print centre prints, and who may print it. An item's key also names its settings.

namespace printcentre {

/// The one length of a paper that each user may adjust, in twips.
struct Length {
  const char* meaning = nullptr;  ///< none where the paper has no such length
  int preset = 0;
  int ofCollege = 0;  ///< where the papers of college students have another
};

struct Item {
  const char* key;
  const char* caption;
  int kinds;  ///< of targets
  Length length = {};
  OptionList (*options)(const QString& key) = nullptr;
};

struct ItemGroup {
  const char* caption;  ///< none over items that stand by themselves
  QList<Item> items;
};

/// The key of every list that the school designed; they are granted together.
inline constexpr char kDesignedList[] = "dsthitao";

/// In the order of the screen.
const QList<ItemGroup>& BuildPrintMenu();
const Item* findItem(const QString& key);

/// The keys of the items that somebody may print. The administrator prints all, whatever they say.
QSet<QString> grantedItems(const QString& staff);
/// For the administrator alone.
void grantItems(const QString& staff, const QSet<QString>& keys);

/// How the items stand for the current user, read at once.
class ItemStates {
 public:
  ItemStates();
  /// Granted, not hidden, and a paper of such a target.
  bool isOffered(const Item& item, const Target& target) const;
  /// From everybody but the administrator.
  bool isHidden(const Item& item) const { return hidden_.contains(item.key); }
  int length(const Item& item, const Target& target) const;

 private:
  QSet<QString> granted_, hidden_;
  QHash<QString, int> lengths_;
};

/// For the current user.
void SaveDoCao(const Item& item, int twips);
/// For the administrator alone.
void hideItem(const Item& item, bool hidden);

}  // namespace printcentre
