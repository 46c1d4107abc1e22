#pragma once
#include <QFileDevice>
#include <functional>

namespace sys {

/// Writes a file as a whole or not at all: an older one stays as it was until the new one is complete. Throws
/// std::runtime_error with a readable message when it cannot be written; what `write` throws for another
/// reason goes on to the caller.
void saveFile(const QString& path, const std::function<void(QIODevice&)>& write);

/// Brings what was written to a file onto its disk, and says why it isn't there: a stick that was pulled out,
/// or a share without room, tells so only now. `QSaveFile::commit` doesn't listen, so this comes before it.
QString syncFile(QFileDevice& file);

}  // namespace sys
