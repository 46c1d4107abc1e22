#pragma once
#include <QString>

// How staff cards are printed. Each user keeps choices of his own; one who has none gets the school's, else
// the workstation's.
namespace cards {

struct StaffCardOptions {
  QString key;         ///< of the template, "M1" or "M2"
  QString background;  ///< path of a picture; empty for the template's own
  QString title;
};
StaffCardOptions loadStaffCardOptions(const QString& key);
/// The template becomes the chosen one, too.
void SaveCardOptions(const StaffCardOptions& options);
/// Empty before the first choice.
QString chosenStaffTemplate();

}  // namespace cards
