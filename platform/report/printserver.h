#pragma once
#include <QString>

namespace report {

/// Why the print server didn't take the job that has just been sent to it; empty when it did. The toolkit
/// sends the jobs and drops the answer.
QString refusalOfServer();

}  // namespace report
