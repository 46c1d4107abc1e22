#include "report/report.h"

#include <QCache>
#include <QFileInfo>

#include "report/layout.h"
#include "system/picture.h"

namespace report {

QSize PageSetup::size() const {
  double wide = width, high = height;
  switch (paper) {
    case Paper::A3:
      wide = 297, high = 420;
      break;
    case Paper::A4:
      wide = 210, high = 297;
      break;
    case Paper::A5:
      wide = 148, high = 210;
      break;
    case Paper::Custom:
      return {millimetres(wide), millimetres(high)};
  }
  return landscape ? QSize(millimetres(high), millimetres(wide))
                   : QSize(millimetres(wide), millimetres(high));
}

Report::Report() = default;
Report::~Report() = default;

Section& Report::section(SectionKind kind, int group) {
  for (const auto& section : sections_)
    if (section->kind == kind && section->group == group) return *section;
  sections_.push_back(std::make_unique<Section>(kind, group));
  return *sections_.back();
}

Control& Report::control(const QString& name) {
  for (const auto& section : sections_)
    if (Control* control = section->find(name)) return *control;
  throw std::out_of_range("Báo cáo không có ô \"" + name.toStdString() + "\".");
}

void Report::setRecords(QList<Record> records) { records_ = std::move(records); }

void Report::setBlankRecords(int count) {
  records_.emplace();
  for (int i = 1; i <= count; ++i) records_->append({{"tt", i}});
}

bool Report::fetch() {
  if (!records_) return recordNumber_ == 0;
  if (recordNumber_ >= records_->size()) return false;
  record_.clear();
  const Record& next = records_->at(recordNumber_);
  for (auto value = next.cbegin(); value != next.cend(); ++value) setField(value.key(), value.value());
  return true;
}

Document Report::run() { return Layout(*this).run(); }

QImage loadPicture(const QString& path) {
  const QFileInfo file(path);
  if (path.isEmpty() || !file.isFile()) return {};
  static QCache<QString, QImage> latest(32);  // a logo is read once, not for every student
  const QString key =
      path + u'\n' + file.lastModified().toString(Qt::ISODateWithMs) + QString::number(file.size());
  if (const QImage* known = latest.object(key)) return *known;
  constexpr QSize kSharpOnA3(5000, 5000);
  QString problem;
  const QImage image = sys::readPicture(path, kSharpOnA3, &problem);
  if (image.isNull()) {
    qWarning("Không đọc được ảnh %s: %s", qUtf8Printable(path), qUtf8Printable(problem));
    return {};
  }
  latest.insert(key, new QImage(image));
  return image;
}

}  // namespace report
