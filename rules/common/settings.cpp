#include "rules/common/settings.h"

#include <optional>

#include "rules/common/accountscope.h"
#include "rules/common/database.h"
#include "rules/common/machinesealer.h"
#include "rules/common/papertexts.h"
#include "rules/common/session.h"
#include "rules/common/settingsonscreen.h"
#include "rules/common/texts/texts.h"
#include "sql/action.h"
#include "sql/lock.h"
#include "system/machine.h"

namespace {
QHash<QString, QString> onScreen;  ///< by the key in small letters
}

SettingsOnScreen::SettingsOnScreen(const QHash<QString, QString>& values) {
  for (const auto [key, value] : values.asKeyValueRange()) onScreen[key.toLower()] = value;
}

SettingsOnScreen::~SettingsOnScreen() { onScreen.clear(); }

const QString* SettingsOnScreen::find(const QString& key) {
  const auto found = onScreen.constFind(key.toLower());
  return found == onScreen.constEnd() ? nullptr : &*found;
}

namespace {

struct Setting {
  QString value, caption;
};

QString nameOf(const QString& key) { return key.trimmed().toLower(); }

/// By `nameOf`.
using Settings = QHash<QString, Setting>;

Settings settingsWhere(const QString& condition, const sql::Params& values) {
  Settings settings;
  for (const sql::Row row :
       db().query("select VarName, VarValue, VarCapTion from udeConfig where " + condition, values))
    settings.insert(nameOf(row.text(0)), {row.text(1), row.text(2)});
  return settings;
}

/// Whether `usualSettings` has this one, if it is stored. The others belong to one class, one colleague or
/// one form: their names hold a code or begin with a digit, and a school has tens of thousands of them.
bool isUsual(const QString& name) {
  static const QRegularExpression letter("^\\pL"), code("[0-9]{7}");
  if (name.startsWith(gMaHs, Qt::CaseInsensitive)) return true;
  return name.contains(letter) && (!name.contains(code) || name.contains(gMaHs, Qt::CaseInsensitive));
}

/// The school's settings and the user's own, read together once in each action.
const Settings& usualSettings() {
  static Settings settings;
  static std::tuple<qint64, qint64, QString> readAt;
  const std::tuple now(sql::Action::moment(), db().lastWrite("udeConfig"), gMaHs);
  if (now == readAt) return settings;
  settings = settingsWhere(
      "VarName like ? or (VarName >= 'A' and (VarName not like '%[0-9][0-9][0-9][0-9][0-9][0-9][0-9]%' or "
      "VarName like ?))",
      {gMaHs + '%', '%' + gMaHs + '%'});
  readAt = now;
  return settings;
}

/// Those of these settings that are stored, and maybe others. Before the login and outside an action each is
/// read by itself.
Settings settingsWith(const QStringList& keys) {
  const bool inAction = sql::Action::moment() != 0 && !gMaHs.isEmpty();
  Settings settings;
  sql::Params apart;
  for (const QString& key : keys) {
    const QString name = nameOf(key);
    if (!inAction || !isUsual(name))
      apart += name;
    else if (settings.isEmpty())
      settings = usualSettings();
  }
  if (!apart.isEmpty())
    settings.insert(settingsWhere("VarName in (" + sql::placeholders(apart.size()) + ')', apart));
  return settings;
}

/// No other setting of a user has this sign behind his code.
constexpr char kOwnText[] = "/";
QString ownTextOf(const QString& key) { return gMaHs + kOwnText + key; }
bool hasOwnTexts() { return !gMaHs.isEmpty() && !AccountScope(gAccountRight).isWholeSchool(); }

}  // namespace

void SetPaperText(const QString& key, const QString& value, const QString& preset) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "settings");
  if (!hasOwnTexts()) {
    SetConfig(key, value);
    // Or these would stay when the next one comes.
    db().exec("delete from udeConfig where VarName like ? and VarValue = ?",
              {"_______" + LiteralPattern(kOwnText + key), value});
  } else {
    const sql::Value schools = db().value("select VarValue from udeConfig where VarName = ?", {key});
    if (value == (schools.isNull() ? preset : schools.text()))
      db().exec("delete from udeConfig where VarName = ?", {ownTextOf(key)});
    else
      SetConfig(ownTextOf(key), value);
  }
  transaction.commit();
}

QString GetConfig(const QString& key, const QString& preset, Scope scope, QString* caption) {
  if (const QString* shown = SettingsOnScreen::find(key)) return *shown;
  QStringList keys{key};
  if (hasOwnTexts()) keys.prepend(ownTextOf(key));
  if (scope == Scope::User && !gMaHs.isEmpty()) keys.prepend(gMaHs + key);
  const Settings settings = settingsWith(keys);
  for (const QString& one : std::as_const(keys))
    if (const auto found = settings.constFind(nameOf(one)); found != settings.cend()) {
      if (caption) *caption = found->caption;
      return found->value;
    }
  return preset;
}

void SetConfig(const QString& key, const QString& value, const QString& caption, Scope scope) {
  const QString name = scope == Scope::User ? gMaHs + key : key;
  if (sql::Action::moment() != 0 && !db().inTransaction()) {
    // Boxes keep what is chosen in them, which mostly stands there already.
    const Settings settings = settingsWith({name});
    const auto stored = settings.constFind(nameOf(name));
    if (stored != settings.cend() && stored->value == value && stored->caption == caption) return;
  }
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), "settings");  // of several, each window has its own order
  if (db().exec("update udeConfig set VarValue = ?, VarCapTion = ? where VarName = ?",
                {value, caption, name}) == 0)
    db().exec("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)",
              {name, value, caption});
  transaction.commit();
}

StoredSettings::StoredSettings(const QStringList& keys) {
  QStringList all = keys;
  if (!gMaHs.isEmpty())
    for (const QString& key : keys) all += gMaHs + key;
  QStringList own;
  if (hasOwnTexts())
    for (const QString& key : keys) own += ownTextOf(key);
  const Settings settings = settingsWith(all + own);
  for (const QString& key : std::as_const(all))
    if (const auto found = settings.constFind(nameOf(key)); found != settings.cend())
      values_[key.toLower()] = found->value;
  for (qsizetype i = 0; i < own.size(); ++i)
    if (const auto found = settings.constFind(nameOf(own[i])); found != settings.cend())
      values_[keys[i].toLower()] = found->value;
  for (const QString& key : keys)
    if (const QString* shown = SettingsOnScreen::find(key))
      for (const QString& whose : {QString(), gMaHs}) values_[(whose + key).toLower()] = *shown;
}

QString StoredSettings::value(const QString& key, const QString& preset, Scope scope) const {
  const QString school = values_.value(key.toLower(), preset);
  return scope == Scope::User ? values_.value((gMaHs + key).toLower(), school) : school;
}

const sys::Sealer& machineSealer() {
  static const sys::Sealer machine = sys::Sealer::forMachine(sys::appFolder() + "machine.key");
  return machine;
}

namespace {

constexpr QLatin1String kSealed("sealed:");

/// Deriving a key takes some tenths of a second, so it is kept as long as the login stays.
const sys::Sealer& schoolSealer() {
  static std::optional<sys::Sealer> sealer;
  static QString password;
  if (db().isEmbedded()) return machineSealer();  // an embedded file has no password
  if (!sealer || password != db().login().password) {
    password = db().login().password;
    sealer = sys::Sealer::fromPassword(password);
  }
  return *sealer;
}

}  // namespace

QString GetSecretConfig(const QString& key, const QString& preset, Scope scope) {
  const QString stored = GetConfig(key, preset, scope);
  if (!stored.startsWith(kSealed)) return stored;
  return schoolSealer().open(stored.sliced(kSealed.size())).value_or(preset);
}

void SetSecretConfig(const QString& key, const QString& value, const QString& caption, Scope scope) {
  SetConfig(key, value.isEmpty() ? QString() : kSealed + schoolSealer().seal(value), caption, scope);
}

void SealSecrets(const QStringList& keys) {
  for (const sql::Row row :
       db().query("select VarName, VarValue, VarCapTion from udeConfig where VarName in (" +
                      sql::placeholders(keys.size()) + ")",
                  sql::Params(keys.begin(), keys.end())))
    if (const QString value = row.text(1); !value.isEmpty() && !value.startsWith(kSealed))
      SetSecretConfig(row.text(0), value, row.text(2));
}

QString schoolName() {
  const QString shortName = GetConfig("tengoitruong");
  return JoinLines(shortName.isEmpty() ? gDonVi : shortName);
}

QString GetBaoCaoText(const QString& title, const QString& preset, Scope scope) {
  const sql::Recordset rows = db().query(
      "select NoiDung from udeBaoCao where Loai = 5 and TieuDe in (?, ?) order by len(TieuDe) desc",
      {(scope == Scope::User ? gMaHs : QString()) + title, title});
  return rows.isEmpty() ? preset : rows.first().text(0);
}

QString GetSettingDbIni(const QString& section, const QString& key, const QString& preset, Scope scope) {
  const QString value = GetConfig(section + key, preset, scope);
  return value == preset ? iniFile().read(section, key, preset) : value;
}

void SetSettingDb(const QString& section, const QString& key, const QString& value, Scope scope) {
  SetConfig(section + key, value, {}, scope);
}

namespace {
Options current;
}

const Options& options() { return current; }

void LoadOptions() {
  const StoredSettings stored({"SoQD", "ma58", "ThuHocPhiTheoKy", "intachhoten", "inthongtincanhtrai",
                               "locdulieuloc", "savedulieuloc", "btvh"});
  const auto flag = [&](const char* key, const char* preset) {
    return stored.value(key, preset).toInt() != 0;
  };

  Options read;
  read.SoQD = stored.value("SoQD", "");
  read.ma58 = flag("ma58", "0");
  read.ThuHocPhiTheoKy = stored.value("ThuHocPhiTheoKy", "1").toInt();
  read.intachhoten = flag("intachhoten", "1");
  read.inthongtincanhtrai = flag("inthongtincanhtrai", "0");
  read.locdulieuloc = flag("locdulieuloc", "0");
  read.savedulieuloc = flag("savedulieuloc", "0");
  read.btvh = flag("btvh", "0");
  read.tenGoiMaSV = LookupValue("TenGoi", "udeSysFields", "Tab = ? and TenField = ?", {"udehososv", "masv"});
  current = read;
}
