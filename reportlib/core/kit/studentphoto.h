#pragma once
#include "reportlib/core/kit/studentpaper.h"
#include "rules/common/lookups/people.h"

namespace kit {

/// The student's file in the folder of photos, else the picture in the record; a null one without either.
inline QImage photoIn(const QString& folder, const Student& student) {
  const QString file = GetHinhPath(student.code, folder);
  return file.isEmpty() ? QImage::fromData(student.record["anh"].blob()) : report::loadPicture(file);
}

}  // namespace kit
