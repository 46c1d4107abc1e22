#pragma once
#include <QColor>

namespace online {

inline const QColor kSetAside(224, 224, 224);  ///< a closed quiz, a student without a result
inline const QColor kMarked(128, 255, 128);    ///< registered, current, changed
inline const QColor kPink(240, 158, 159);

}  // namespace online
