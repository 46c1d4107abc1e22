#pragma once
#include <QString>

// Notices from the administrator to everybody.

namespace administration {

struct Notice {
  QString text;
  QString update;  ///< path or web address of an installer; may be empty
  QString sent;    ///< when; tells one notice from the next
};
Notice readNotice();
/// Whether one was sent that the current user hasn't read.
bool CheckThongBao();
void sendNotice(const QString& text, const QString& update);
/// The current user has read this notice; one that was sent meanwhile still waits.
void acknowledge(const Notice& notice);

}  // namespace administration
