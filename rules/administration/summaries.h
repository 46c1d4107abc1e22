#pragma once
#include <QList>
#include <QString>

// The two summaries in the main window's right panel.

namespace administration {

struct SummaryRow {
  enum class Kind : quint8 { Heading, Data, Total } kind = Kind::Data;
  QString first, second, third;
};

/// Records by year of intake and state, then the staff by unit.
QList<SummaryRow> recordSummary();
/// Accounts by scope, then who is signed in since when.
QList<SummaryRow> userSummary();

}  // namespace administration
