#pragma once
#include <QString>
#include <functional>

namespace sys {

/// Loads an http or https address into a file, following redirections. The file is written beside and renamed
/// when it is whole, so neither a failure nor a cancelled download touches what was there. Throws
/// std::runtime_error with a message that a user understands.
///
/// `progress` is called some times a second with the bytes loaded and all bytes (0: unknown); it cancels with
/// false. Answers false when it was cancelled.
bool download(const QString& address, const QString& file,
              const std::function<bool(qint64 done, qint64 total)>& progress = {});

}  // namespace sys
