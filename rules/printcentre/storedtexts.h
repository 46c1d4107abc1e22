#pragma once
#include <optional>

#include "rules/common/joining.h"
#include "widgets/comboitem.h"

// Notices and letters in the school's own words (`udeBaoCao`), which are printed for each student.

namespace printcentre {

struct StoredText {
  qint64 id = 0;  ///< 0 while it is new
  QString TieuDe, VeViec, VeViec2, KinhGui;
  QString NoiDung;               ///< may be stored with its letters' styles
  QString CuoiBC;                ///< place and date of writing; the paper has those of printing
  QString NguoiKy, KyThay, ten;  ///< the signer's title, a deputy's, and the name
  bool bold = false;             ///< the body

  bool operator==(const StoredText&) const = default;
};

/// The number is the text's.
ui::ComboItems LoadCboBC();
/// What a new text begins with.
StoredText SetNoticeDefaults();
/// Nothing when it is gone.
std::optional<StoredText> findStoredText(qint64 id);
/// Gives its number; nothing, with nothing written, when somebody has deleted it.
std::optional<qint64> SaveBaoCao(Edited<StoredText>& text);

}  // namespace printcentre
