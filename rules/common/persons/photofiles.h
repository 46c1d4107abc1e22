#pragma once
#include <QHash>
#include <QStringList>

/// Whether somebody else's file number leads to a photo, too. Records with one student's number are one
/// person's.
bool isPhotoOfOthers(const QString& person, const QString& folder, const QString& file);

/// The photos of some people in the school's folder. Made before their codes or numbers change, or before
/// they are deleted, so that afterwards nobody gets a face with a code. What comes back is to be told to the
/// user: files that stayed, and a folder that this workstation doesn't reach.
class PhotoFiles {
 public:
  explicit PhotoFiles(const QStringList& people);

  /// Once the change is stored, takes the files along. `newCodes` by the old ones; whoever got only another
  /// number has the same code twice.
  QStringList follow(const QHash<QString, QString>& newCodes) const;
  /// Once their records are gone, gives the files names by which nobody finds them, but for those that lead
  /// to their `heirs`.
  QStringList setAside(const QStringList& heirs = {}) const;

 private:
  struct Photo {
    QString person, folder, file;
  };
  QString unreached() const;
  /// The files that other people have, too, whose file numbers lead there.
  QSet<QString> sharedFiles(const QStringList& owners) const;

  QHash<QString, QStringList> places_;  ///< by person, of those who may have files
  QList<Photo> photos_;
  QString outOfReach_;  ///< the folder, when it is
};
