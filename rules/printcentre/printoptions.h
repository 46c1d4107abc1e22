#pragma once
#include <QHash>

#include "rules/printcentre/target.h"
#include "widgets/comboitem.h"

// What users choose for a paper. Most of it reaches the paper through the settings table, so it is saved
// before every print.

namespace printcentre {

/// The right to edit on this command covers signers, titles and stored texts.
inline constexpr char kPrintCommand[] = "ql_in";

enum class Box : quint8 { Text, Number, Tick, List, Picture, ThreeTexts };

enum class Kept : quint8 {
  ForSchool,    ///< under its name; who works with a part of the school has his own (papertexts.h)
  ForUser,      ///< under the staff code, "Options" and its name
  ForTerm,      ///< the same, until the next term
  OverSchool,   ///< under the staff code and its name; until the user has one, it is the school's
  ByStaffCode,  ///< under its name and the staff code
  InWindow,     ///< nowhere; the paper gets it as an argument, or under its name where it is of one print
};

struct Option {
  QString name;  ///< of the setting, and of the box on the screen
  QString caption;
  Box box = Box::Text;
  Kept kept = Kept::ForSchool;
  QString preset;
  QString tip;
  bool neverEmpty = false;  ///< an empty text stands for the preset
  /// What one letter says, who has made it, or which term: the paper has it as it stands in the box, whatever
  /// is stored. It is stored when the user chose another than the usual one, and for the school only with the
  /// right to do so.
  bool ofOnePrint = false;
  /// What was typed here for others, as it holds for the target: without it, it stays; empty begins anew.
  QString (*carriedOver)(const QString& value, const Target& typedFor, const Target& target) = nullptr;
  int most = 0;  ///< of a number
  QString on = "1", off = "0";
  /// Of a list; the key is the value. Without a preset the first is chosen.
  ui::ComboItems (*items)(const Target&) = nullptr;
  QString (*presetFor)(const Target&) = nullptr;  ///< where each has its own
  /// It only counts while that option has one of these values.
  QString dependsOn;
  QStringList dependsOnValues;
};
using OptionList = QList<Option>;

/// Whether the current user may change it, if only for the own print.
bool maySet(const Option& option);

/// The values of some options, as the user sees them.
class PrintOptions {
 public:
  /// Reads these in place of the former ones. What is kept in the window, or was typed here for one print,
  /// keeps its value from item to item and from target to target, as far as the option carries it over.
  void loadIn(const OptionList& options, const Target& target);
  const OptionList& options() const { return options_; }
  /// What a list offers for the target.
  ui::ComboItems items(const QString& name) const { return items_.value(name); }

  /// Empty for an option that isn't among them.
  QString value(const QString& name) const { return values_.value(name); }
  void set(const QString& name, const QString& value);
  /// For this print, as something else that was chosen has it; it isn't stored as the user's choice.
  void follow(const QString& name, const QString& value) { values_[name] = seen_[name] = value; }
  bool counts(const Option& option) const;

  /// Writes what this user changed, and leaves the rest as others have stored it meanwhile.
  void luuIn();
  /// The same, and the presets of settings that nobody has stored yet, so that the paper says what the boxes
  /// say. True when others changed some of the values that this user left alone: the boxes have to show them.
  bool saveForPrinting();
  /// Settings that the paper has to read as they stand in the boxes.
  QHash<QString, QString> ofThisPrint() const;

 private:
  OptionList options_;
  QHash<QString, ui::ComboItems> items_;
  QHash<QString, QString> values_, seen_;
  struct Typed {
    QString value;
    Target target;
  };
  QHash<QString, Typed> inWindow_;
  Target target_;
};

}  // namespace printcentre
