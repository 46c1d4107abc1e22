#pragma once
#include <QObject>
#include <QStringList>

/// Tells open lists that one record was changed in another window, so that they read that row again:
///
///     connect(&recordNews(), &RecordNews::studentChanged, this, &udeListHosoSV::UpdateMotHoso);
class RecordNews : public QObject {
  Q_OBJECT

 signals:
  void studentChanged(const QString& code);
  void studentsChanged(const QStringList& codes);  ///< were moved, archived, brought back, or joined a group
  void staffChanged(const QString& code);
  void placesChanged();  ///< the catalogue of provinces, districts, communes and schools
};
RecordNews& recordNews();
