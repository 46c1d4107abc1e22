#include "rules/printcentre/printoptions.h"

#include "rules/common/database.h"
#include "rules/common/lookups/runningyear.h"
#include "rules/common/papertexts.h"
#include "rules/common/requireright.h"
#include "rules/common/session.h"
#include "rules/common/settings.h"

namespace printcentre {
namespace {

constexpr char kSection[] = "Options";

QString keyOf(const Option& option) {
  if (option.kept == Kept::ForUser || option.kept == Kept::ForTerm) return kSection + option.name;
  return option.kept == Kept::ByStaffCode ? option.name + gMaHs : option.name;
}

Scope scopeOf(const Option& option) {
  return option.kept == Kept::ForUser || option.kept == Kept::OverSchool ? Scope::User : Scope::School;
}

/// By the options' names; those that are stored nowhere are left out.
QHash<QString, QString> storedValues(const OptionList& options) {
  if (options.isEmpty()) return {};
  QStringList keys;
  for (const Option& option : options) keys += keyOf(option);
  const StoredSettings stored(keys);
  const QString none(QChar::Null);
  QHash<QString, QString> values;
  for (const Option& option : options) {
    if (option.kept == Kept::InWindow) continue;
    QString value = option.kept == Kept::ForTerm ? chosenThisTerm(keyOf(option), none)
                                                 : stored.value(keyOf(option), none, scopeOf(option));
    if (value == none && option.kept == Kept::ForUser) value = iniFile().read(kSection, option.name, none);
    if (value != none && !(option.neverEmpty && value.trimmed().isEmpty())) values[option.name] = value;
  }
  return values;
}

bool mayStore(const Option& option) {
  return option.kept != Kept::ForSchool || allows(GetRight(kPrintCommand), Right::Edit);
}

void store(const Option& option, const QString& value) {
  if (option.kept == Kept::ForSchool) {
    requireRight(kPrintCommand, Right::Edit);
    return SetPaperText(keyOf(option), value, option.preset);
  }
  if (option.kept == Kept::ForTerm) return chooseThisTerm(keyOf(option), value);
  SetConfig(keyOf(option), value, {}, scopeOf(option));
}

}  // namespace

bool maySet(const Option& option) { return option.ofOnePrint || mayStore(option); }

void PrintOptions::loadIn(const OptionList& options, const Target& target) {
  target_ = target;
  const QHash<QString, QString> stored = storedValues(options);
  options_ = options;
  values_.clear();
  items_.clear();
  for (Option& option : options_) {
    QString value = stored.value(option.name, option.preset);
    if (const auto typed = inWindow_.constFind(option.name); typed != inWindow_.cend())
      value = option.carriedOver && typed->target.codes != target.codes
                  ? option.carriedOver(typed->value, typed->target, target)
                  : typed->value;
    if (option.presetFor) option.preset = option.presetFor(target);
    if (option.items) {
      const ui::ComboItems& items = items_[option.name] = option.items(target);
      if (option.preset.isEmpty()) option.preset = items.value(0).key;
      if (!std::ranges::count(items, value, &ui::ComboItem::key)) value = option.preset;
    }
    values_[option.name] = value;
  }
  seen_ = values_;
}

void PrintOptions::set(const QString& name, const QString& value) {
  const auto option = std::ranges::find(options_, name, &Option::name);
  if (option == options_.end()) return;
  values_[name] = option->neverEmpty && value.trimmed().isEmpty() ? option->preset : value;
  if (option->kept == Kept::InWindow || (option->ofOnePrint && option->kept != Kept::ForTerm))
    inWindow_[name] = {value, target_};
}

bool PrintOptions::counts(const Option& option) const {
  return option.dependsOn.isEmpty() || option.dependsOnValues.contains(value(option.dependsOn));
}

void PrintOptions::luuIn() {
  OptionList changed = options_;
  changed.removeIf([this](const Option& option) {
    return option.kept == Kept::InWindow || value(option.name) == seen_.value(option.name) ||
           (option.ofOnePrint && !mayStore(option));
  });
  if (changed.isEmpty()) return;
  std::ranges::sort(changed, {}, keyOf);  // each takes a lock
  sql::Transaction transaction(db());
  for (const Option& option : changed) store(option, value(option.name));
  transaction.commit();
  seen_ = values_;
}

bool PrintOptions::saveForPrinting() {
  luuIn();
  const QHash<QString, QString> stored = storedValues(options_);
  bool renewed = false;
  for (const Option& option : std::as_const(options_)) {
    if (option.kept == Kept::InWindow) continue;
    if (!stored.contains(option.name)) {
      if (option.box != Box::Tick && !option.ofOnePrint && !option.preset.isEmpty() && mayStore(option))
        SetConfig(keyOf(option), option.preset, {}, scopeOf(option));
      continue;
    }
    const QString now = stored[option.name];
    if (option.ofOnePrint || option.items || now == value(option.name)) continue;
    values_[option.name] = seen_[option.name] = now;
    renewed = true;
  }
  return renewed;
}

QHash<QString, QString> PrintOptions::ofThisPrint() const {
  QHash<QString, QString> settings;
  for (const Option& option : options_)
    if (option.ofOnePrint) settings[keyOf(option)] = value(option.name);
  return settings;
}

}  // namespace printcentre
