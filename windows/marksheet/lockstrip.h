#pragma once
#include "grid/grid.h"
#include "rules/marksheet/columnlocks.h"

/// Two rows of ticks under a mark sheet, one for the first study and one for the re-study. It follows the
/// sheet's columns as the user moves, sizes and scrolls them.
class LockStrip : public grid::Grid {
  Q_OBJECT
 public:
  explicit LockStrip(grid::Grid& sheet);

  /// Shows the stored locks of the sheet's mark columns, also those of the classes that a study group's
  /// members come from. Ticks that wait to be saved stay while the sheet does.
  void load(const QString& owner, const QString& unit, const QStringList& markColumns,
            const QStringList& classes);
  QList<grades::MarkLock> changedLocks() const;  ///< ticks that wait to be saved
  /// "1", "2", "12" or "-": the studies for which a column is locked, as stored.
  QString legend(const QString& column) const;

 private:
  bool eventFilter(QObject* object, QEvent* event) override;
  bool isStored(int row, const QString& column) const;
  bool isLockedByClasses(int row, const QString& column) const;
  void tick(int row, const QString& column, bool on);
  void follow();

  grid::Grid& sheet_;
  QString owner_, unit_;
  std::map<std::pair<QString, grades::Study>, marksheet::LockState> stored_;
  std::map<std::pair<QString, grades::Study>, QStringList> closedIn_;  ///< names of classes
  qsizetype classes_ = 0;
  bool mayUnlock_ = false;
};
