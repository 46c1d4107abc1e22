#pragma once
#include <QString>
#include <functional>

// Packs the database's backup file into a zip archive.

using ZipProgress = std::function<void(qint64 bytes)>;

/// True when the archive holds the whole file and was read back without a fault; `ZipFiles::GetLastMessage`
/// tells why not.
bool ZipFile(const QString& archive, const QString& file, const ZipProgress& progress = {});

struct PackedBackup {
  bool zipped = false;
  QString path;     ///< where the backup lies now, packed or not; empty when there was none
  QString problem;  ///< why it is not packed, or not in the target folder
};

/// Brings the backup `baseName`.bak, which the server left in the shared folder or in the target folder, into
/// the target folder as `baseName`.zip; as it is when it cannot be packed. A backup file is deleted only
/// after its archive or its copy has proved whole.
/// Without `compress` it is only brought there.
PackedBackup ZipBackup(const QString& sharedFolder, const QString& targetFolder, const QString& baseName,
                       const ZipProgress& progress = {}, bool compress = true);
