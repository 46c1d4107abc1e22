#pragma once
#include <QHash>
#include <QString>

/// While one lives, these of the school's settings read as given, whatever is stored: a paper gets its texts
/// from the settings, and has to say what its user has on the screen. One at a time.
class SettingsOnScreen {
  Q_DISABLE_COPY_MOVE(SettingsOnScreen)
 public:
  explicit SettingsOnScreen(const QHash<QString, QString>& values);
  ~SettingsOnScreen();

  /// Null for a setting that reads as it is stored.
  static const QString* find(const QString& key);
};
