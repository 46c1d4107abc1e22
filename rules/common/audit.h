#pragma once
#include <QStringList>

/// Leaves a row in the audit trail `udeGiamSat`. Never interrupts the user: a failure is only printed on the
/// console.
void WriteAudit(const QString& text);
/// The same for an account that nobody has signed in with yet.
void WriteAudit(const QString& text, const QString& account);
/// One row for each text, as one statement.
void WriteAudit(const QStringList& texts);
/// The server's date and time as "dd/MM/yyyy HH:mm:ss".
QString GetServerNowText();
