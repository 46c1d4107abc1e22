#pragma once
#include <QList>
#include <QStringList>

// What the database keeps about the columns of grids.

struct GridSetting {
  QString name, value;
};
/// The settings whose names begin with any of these.
QList<GridSetting> gridSettings(const QStringList& starts);
/// Stores these in place of what stood under their names.
void saveGridSettings(const QList<GridSetting>& settings);

/// A visible column of a layout that is the same on every workstation.
struct SharedColumn {
  QString key, caption;
  int width = 0;
};
/// In their order; none when the layout was never saved.
QList<SharedColumn> sharedLayout(const QString& layout);
void saveSharedLayout(const QString& layout, const QList<SharedColumn>& columns);
