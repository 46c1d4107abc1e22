#include "grid/column.h"

namespace grid {

void Column::apply(const Trait& trait) {
  const auto colour = [&] { return QColor::fromRgb(QRgb(trait.number)); };
  switch (trait.kind) {
    case Trait::Kind::Locked:
      locked = true;
      break;
    case Trait::Kind::Hidden:
      hidden = true;
      break;
    case Trait::Kind::Align:
      align = grid::Align(trait.number);
      break;
    case Trait::Kind::MaxLength:
      maxLength = trait.number;
      break;
    case Trait::Kind::Format:
      format = QString::fromUtf8(trait.text);
      break;
    case Trait::Kind::Back:
      back = colour();
      break;
    case Trait::Kind::Fore:
      fore = colour();
      break;
    case Trait::Kind::Group:
      group = QString::fromUtf8(trait.text);
      break;
    case Trait::Kind::Tag:
      tag = QString::fromUtf8(trait.text);
      break;
    case Trait::Kind::Formula:
      formula = QString::fromUtf8(trait.text);
      break;
    case Trait::Kind::Names:
      names = RowName(trait.number);
      break;
    case Trait::Kind::Words:
      words = QString::fromUtf8(trait.text);
      break;
    case Trait::Kind::HandedOut:
      handedOut = true;
      break;
    case Trait::Kind::Usually:
      usual = QString::fromUtf8(trait.text);
      break;
  }
}

}  // namespace grid
