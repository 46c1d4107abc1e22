#pragma once
#include <QHash>
#include <QStringList>

// School-wide options live in the table `udeConfig`, one row a key; what belongs to one workstation lives in
// the per-machine settings file (`iniFile()`).

/// Whose a setting is. The key of a user's own one begins with his staff code.
enum class Scope : bool { School, User };

/// The longest value that a setting can have, in characters.
constexpr int kLongestSetting = 999;

/// With `Scope::User`, who has no setting of his own gets the school's. Without either it is the preset, and
/// `caption` stays; else that takes the setting's second text.
QString GetConfig(const QString& key, const QString& preset = {}, Scope scope = Scope::School,
                  QString* caption = nullptr);
/// Throws when it could not be written. A user's own setting leaves the school's alone.
void SetConfig(const QString& key, const QString& value, const QString& caption = {},
               Scope scope = Scope::School);

/// Several of the school's settings, read with one statement.
class StoredSettings {
 public:
  explicit StoredSettings(const QStringList& keys);
  /// As `GetConfig` gives it.
  QString value(const QString& key, const QString& preset = {}, Scope scope = Scope::School) const;

 private:
  QHash<QString, QString> values_;  ///< by the key in small letters
};

// Secrets that the whole school shares, such as the password of its mail account. They lie sealed with the
// main connection's password, which every workstation holds and a copy of the database doesn't; those in an
// embedded file, which has no password, with this machine's key.

/// A value that an older version wrote in the clear is read too. One that was sealed under another password
/// counts as missing: it has to be typed again.
QString GetSecretConfig(const QString& key, const QString& preset = {}, Scope scope = Scope::School);
void SetSecretConfig(const QString& key, const QString& value, const QString& caption = {},
                     Scope scope = Scope::School);
/// Seals those of the school's values that an older version wrote in the clear.
void SealSecrets(const QStringList& keys);

/// What the school is called where there is room for one line: its short name, or else the whole one.
QString schoolName();

/// A longer text that the school keeps under a title; a per-user read falls back to the school's.
QString GetBaoCaoText(const QString& title, const QString& preset = {}, Scope scope = Scope::School);

/// A line of the settings file, unless the settings table holds another value than the preset under section +
/// key.
QString GetSettingDbIni(const QString& section, const QString& key, const QString& preset = {},
                        Scope scope = Scope::School);
void SetSettingDb(const QString& section, const QString& key, const QString& value,
                  Scope scope = Scope::School);

/// The program-wide options, read at start-up and whenever they are saved.
struct Options {
  QString SoQD;                     ///< of the graduation decision, for papers
  bool ma58 = false;                ///< show the student number in place of the student code
  int ThuHocPhiTheoKy = 1;          ///< 0: tuition follows the classification of the term before
  bool intachhoten = true;          ///< print family and given names in two columns
  bool inthongtincanhtrai = false;  ///< designed lists have their heading in columns at the left
  bool locdulieuloc = false;        ///< locked classes are left out of lists
  bool savedulieuloc = false;       ///< the list of classes has a column that locks them
  bool btvh = false;                ///< the school teaches supplementary general education
  QString tenGoiMaSV;               ///< caption of the student-number field
};
const Options& options();
void LoadOptions();
