#include "system/clock.h"

#include <atomic>

namespace sys {
namespace {
std::atomic<qint64> daysAhead = 0;
}

QDateTime now() { return QDateTime::currentDateTime().addDays(daysAhead); }

void setToday(QDate day) { daysAhead = QDate::currentDate().daysTo(day); }

}  // namespace sys
