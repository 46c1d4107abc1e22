#pragma once

namespace sql {

/// The locks of the engine belong to the process by default, which loses all those on a file as soon as
/// anything in it closes that file, such as a file box that has looked into it. From now on they belong to
/// the open file. Call it before the first file is opened.
void keepLocksByFile();

}  // namespace sql
