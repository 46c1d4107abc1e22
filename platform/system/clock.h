#pragma once
#include <QDateTime>

namespace sys {

/// The workstation's time. Everything asks here, the embedded file's `getdate()` too, so that tests can live
/// on a day of their choice.
QDateTime now();
inline QDate today() { return now().date(); }

/// Moves the clock to another day, where it goes on running.
void setToday(QDate day);

}  // namespace sys
