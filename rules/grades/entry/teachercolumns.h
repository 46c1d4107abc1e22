#pragma once
#include <QSet>
#include <QStringList>

#include "rules/grades/entry/marklocks.h"

namespace grades {

/// The mark columns that a teacher enters, as his share of the teaching keeps them (`Cotdiem`). One that is
/// locked is set aside there: who looks for its name doesn't find it, but it stays his.
class TeacherColumns {
 public:
  static constexpr int kLongest = 250;  ///< characters, of the table's column

  /// Added tests by caption and key, components by their codes.
  explicit TeacherColumns(const QStringList& names = {}) : names_(names) {}
  explicit TeacherColumns(const QString& stored) : names_(stored.split(',', Qt::SkipEmptyParts)) {}

  /// The keys of all columns that are the teacher's, open or not.
  QSet<QString> keys() const;
  bool has(const QString& column) const { return place(column) >= 0; }
  void close(const QString& column);
  /// Gives him the column if he hasn't got it.
  void open(const QString& column);
  void remove(const QString& column);
  /// Those of a share that joins this one. What is open to either of them is open.
  void join(const TeacherColumns& other);
  /// As it is stored. Added tests go by their keys alone where the captions find no room.
  QString text() const;

 private:
  qsizetype place(const QString& column) const;
  QStringList names_;
};

/// Columns that were opened for the first study go back to the teachers who had them, and to no colleague.
/// Where the shares don't tell, since older versions struck locked columns out, the main teacher gets them.
void returnColumns(const QList<MarkLock>& opened);

}  // namespace grades
