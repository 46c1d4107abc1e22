#pragma once
#include <functional>

#include "rules/common/messages.h"
#include "rules/printcentre/catalogue.h"

namespace printcentre {

// Names of the boxes that aren't options.
inline constexpr char kUnitBox[] = "cboMon", kStoredTextBox[] = "cboBC";

/// What is chosen in the window when the user asks for a paper.
struct Job {
  const Item& item;
  Target target;
  QString unit;   ///< course unit
  qint64 stored;  ///< the designed list or the stored text to print
  std::function<QString(const QString& name)> option;
};

/// Something has to be chosen in a box first.
class MissingChoice : public Refusal {
 public:
  MissingChoice(const QString& text, const char* box, bool isHint = false)
      : Refusal(text), box(box), isHint(isHint) {}
  const char* box;
  bool isHint;  ///< it is told as information, not as an error
};

/// Opens the item's preview; false when the user cancelled. Refuses an item that isn't offered to the user
/// for this target. The options must have been saved.
bool printItem(const Job& job);

}  // namespace printcentre
