#include "report/control.h"

#include <QSet>
#include <cstring>

namespace report {

bool Font::operator==(const Font& other) const {
  return (face == other.face || std::strcmp(face, other.face) == 0) && size == other.size &&
         bold == other.bold && italic == other.italic && underline == other.underline;
}

const char* faceNamed(const QString& name) {
  static QSet<QByteArray> names;
  return names.insert(name.toUtf8())->constData();
}

Control& Section::add(Control control) {
  controls_.push_back(std::make_unique<Control>(std::move(control)));
  return *controls_.back();
}

void Section::add(std::span<const Control> controls) {
  controls_.reserve(controls_.size() + controls.size());
  for (const Control& control : controls) add(control);
}

void Section::addRow(const Control& pattern, std::initializer_list<Cell> cells) {
  int left = pattern.left;
  for (const Cell& cell : cells) {
    Control& control = add(pattern);
    control.name = cell.name;
    if (control.kind == Kind::Field) control.field = cell.name;
    control.text = cell.text;
    control.left = left;
    control.width = cell.width;
    control.align = cell.align.value_or(pattern.align);
    left += cell.width;
  }
}

void Section::clear() {
  byName_.clear();
  controls_.clear();
}

Control* Section::find(const QString& name) const {
  if (name.isEmpty()) return nullptr;
  const QString key = name.toLower();
  const auto known = byName_.constFind(key);
  if (known != byName_.cend() && (*known)->name.compare(name, Qt::CaseInsensitive) == 0) return *known;
  for (const auto& control : controls_)
    if (control->name.compare(name, Qt::CaseInsensitive) == 0) return byName_[key] = control.get();
  return nullptr;
}

}  // namespace report
