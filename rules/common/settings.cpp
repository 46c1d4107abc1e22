#include "rules/common/settings.h"

#include <optional>

#include "rules/common/database.h"
#include "rules/common/machinesealer.h"
#include "rules/common/session.h"
#include "rules/common/settingsonscreen.h"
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

/// The settings as an action of the user reads them. With the first one come those that followed it before;
/// one that is new there brings all of the school's and the user's own.
class SettingsOfAction {
 public:
  /// By `nameOf`, these and others; good until the next call.
  const QHash<QString, Setting>& read(const QStringList& keys) {
    const std::tuple now(sql::Action::moment(), db().lastWrite("udeConfig"), gMaHs);
    const bool inAction = std::get<0>(now) != 0;
    if (now != state_ || !inAction) forget();
    state_ = now;
    QSet<QString> names;
    for (const QString& key : keys) names += nameOf(key);
    if (!inAction) {
      readNamed(names);
      return settings_;
    }
    const bool isFirst = first_.isEmpty();
    if (isFirst) first_ = nameOf(keys.first());
    QSet<QString>& followers = followers_[first_];
    if (isFirst && followers.contains(names)) readNamed(followers);
    if (followers.size() > kMostFollowers) followers.clear();
    followers += names;
    const auto isKnown = [this](const QString& name) { return isAnswered(name); };
    names.removeIf(isKnown);
    if (!names.isEmpty() && !knowsAll_) readAll();
    names.removeIf(isKnown);
    readNamed(names);
    return settings_;
  }

 private:
  static constexpr qsizetype kMostFollowers = 400, kPortion = 50;

  void forget() {
    settings_.clear();
    answered_.clear();
    first_.clear();
    knowsAll_ = false;
  }

  bool isAnswered(const QString& name) const {
    return answered_.contains(name) || (knowsAll_ && isOurs(name));
  }

  /// Settings of one class or of one member of the staff have the code in their names.
  static bool isOurs(const QString& name) {
    static const QRegularExpression code("[0-9]{7}");
    return !name.contains(code) || (!gMaHs.isEmpty() && name.contains(gMaHs, Qt::CaseInsensitive));
  }

  void readAll() {
    take(
        db().query("select VarName, VarValue, VarCapTion from udeConfig where VarName not like "
                   "'%[0-9][0-9][0-9][0-9][0-9][0-9][0-9]%' or VarName like ?",
                   {gMaHs.isEmpty() ? QString() : '%' + gMaHs + '%'}));
    knowsAll_ = true;
  }

  void readNamed(const QSet<QString>& names) {
    if (names.isEmpty()) return;
    answered_ += names;
    sql::Params wanted(names.begin(), names.end());
    // In even portions, since a server plans each length of a list anew.
    while (wanted.size() > 2 && wanted.size() % kPortion != 0) wanted += wanted.last();
    take(db().query("select VarName, VarValue, VarCapTion from udeConfig where VarName in (" +
                        sql::placeholders(wanted.size()) + ')',
                    wanted));
  }

  void take(const sql::Recordset& rows) {
    for (const sql::Row row : rows) settings_.insert(nameOf(row.text(0)), {row.text(1), row.text(2)});
  }

  std::tuple<qint64, qint64, QString> state_;
  QString first_;                            ///< that was asked for
  QHash<QString, QSet<QString>> followers_;  ///< by the first one, with itself
  QSet<QString> answered_;
  bool knowsAll_ = false;
  QHash<QString, Setting> settings_;
};

const QHash<QString, Setting>& settingsWith(const QStringList& keys) {
  static SettingsOfAction settings;
  return settings.read(keys);
}

}  // namespace

QString GetConfig(const QString& key, const QString& preset, Scope scope, QString* caption) {
  if (const QString* shown = SettingsOnScreen::find(key)) return *shown;
  QStringList keys{key};
  if (scope == Scope::User && !gMaHs.isEmpty()) keys.prepend(gMaHs + key);
  const QHash<QString, Setting>& settings = settingsWith(keys);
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
    const QHash<QString, Setting>& settings = settingsWith({name});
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
  const QHash<QString, Setting>& settings = settingsWith(all);
  for (const QString& key : std::as_const(all))
    if (const auto found = settings.constFind(nameOf(key)); found != settings.cend())
      values_[key.toLower()] = found->value;
  for (const QString& key : keys)
    if (const QString* shown = SettingsOnScreen::find(key)) values_[key.toLower()] = *shown;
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
  const StoredSettings stored({"SoQD", "ma58", "TieuDeTN", "dvhthoclai", "ThuHocPhiTheoKy", "habacrenluyen",
                               "KhoanCachTenTruong", "intachhoten", "inthongtincanhtrai", "locdulieuloc",
                               "savedulieuloc", "btvh"});
  const auto flag = [&](const char* key, const char* preset) {
    return stored.value(key, preset).toInt() != 0;
  };

  Options read;
  read.SoQD = stored.value("SoQD", "");
  read.ma58 = flag("ma58", "0");
  read.TieuDeTN = stored.value("TieuDeTN", "");
  read.dvhthoclai = flag("dvhthoclai", "0");
  read.ThuHocPhiTheoKy = stored.value("ThuHocPhiTheoKy", "1").toInt();
  read.habacrenluyen = flag("habacrenluyen", "1");
  if (const double twips = stored.value("KhoanCachTenTruong", "150").toDouble(); twips > 0)
    read.KhoanCachTenTruong = twips;
  read.intachhoten = flag("intachhoten", "1");
  read.inthongtincanhtrai = flag("inthongtincanhtrai", "0");
  read.locdulieuloc = flag("locdulieuloc", "0");
  read.savedulieuloc = flag("savedulieuloc", "0");
  read.btvh = flag("btvh", "0");
  read.tenGoiMaSV = LookupValue("TenGoi", "udeSysFields", "Tab = ? and TenField = ?", {"udehososv", "masv"});
  for (const sql::Row row : db().query("select malop from udelop where lock = 1"))
    read.lopKhoa += row.text(0);
  current = read;
}
