#pragma once
#include "rules/common/settings.h"

/// The title that the school keeps under this setting. An empty one counts as none: no paper goes out without
/// a title.
inline QString paperTitle(const QString& setting, const QString& preset) {
  const QString stored = GetConfig(setting);
  return stored.trimmed().isEmpty() ? preset : stored;
}
