#pragma once
#include <QString>

/// Leaves a row in the audit trail `udeGiamSat`. Never interrupts the user: a failure goes to the program's
/// log.
void WriteAudit(const QString& text);
/// The server's date and time as "dd/MM/yyyy HH:mm:ss".
QString GetServerNowText();
