#pragma once
#include <QString>

// How staff cards are printed. Users keep their own choices; without any, the school's hold, else the
// workstation's.
namespace printcentre {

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

}  // namespace printcentre
