#pragma once
#include <QImage>

// Photos of students and staff are files in the school's photo folder (`GetHinhPath`). Where there is no such
// folder, or a student has no number yet to name the file by, the photo lies in the record itself.

namespace records {

/// The file's, else the record's; a null picture when there is none.
QImage photoOf(const QString& code);

/// A file that the user chose, upright and no larger than cards need it. Refuses what is no picture.
QImage readPhoto(const QString& path);
/// A file that it replaces is kept beside it as ".bak". Throws when it could not be stored.
void storePhoto(const QString& code, const QImage& photo);
/// Takes the photo out of the record; files are never deleted.
void removePhoto(const QString& code);

}  // namespace records
