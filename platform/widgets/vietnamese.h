#pragma once

namespace ui {

/// The toolkit's own texts (buttons of boxes, the menu of a text box, choosing files, fonts, colours and
/// printers) in Vietnamese from now on.
void speakVietnamese();

}  // namespace ui
