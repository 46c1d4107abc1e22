#include "system/settingsfile.h"

#include <QFile>
#include <QFileInfo>
#include <QLockFile>
#include <optional>
#include <stdexcept>

#include "system/savefile.h"

namespace sys {
namespace {

/// A text as it stands in the file. Plain ones stay as they are, so that people can edit paths and names; one
/// that a line could not carry is put in quotes, with `\n`, `\r`, `\"` and `\\` for what has no place there.
QString quoted(const QString& text, QStringView reserved) {
  const auto odd = [&](QChar sign) { return sign == u'\n' || sign == u'\r' || reserved.contains(sign); };
  const bool plain =
      text.trimmed() == text && !text.startsWith(u'"') && std::none_of(text.begin(), text.end(), odd);
  if (plain) return text;
  QString escaped = text;
  escaped.replace(u'\\', "\\\\").replace(u'"', "\\\"").replace(u'\n', "\\n").replace(u'\r', "\\r");
  return u'"' + escaped + u'"';
}

/// Takes a text from the start of `line`, up to `end` or, in quotes, up to the closing quote.
QString takeText(QStringView& line, QChar end) {
  line = line.trimmed();
  if (!line.startsWith(u'"')) {
    qsizetype length = end.isNull() ? -1 : line.indexOf(end);
    if (length < 0) length = line.size();
    const QString text = line.first(length).trimmed().toString();
    line = line.sliced(length);
    return text;
  }
  QString text;
  qsizetype place = 1;
  for (; place < line.size() && line[place] != u'"'; ++place) {
    QChar sign = line[place];
    if (sign == u'\\' && place + 1 < line.size()) {
      sign = line[++place];
      if (sign == u'n') sign = u'\n';
      if (sign == u'r') sign = u'\r';
    }
    text += sign;
  }
  line = line.sliced(std::min(place + 1, line.size())).trimmed();
  return text;
}

struct Line {
  enum { Section, Value, Other } kind = Other;
  QString name, value;
};

Line parse(const QString& text) {
  QStringView rest = QStringView(text).trimmed();
  if (rest.isEmpty() || rest.startsWith(u';') || rest.startsWith(u'#')) return {};
  if (rest.startsWith(u'[')) {
    rest = rest.sliced(1);
    const QString name = takeText(rest, u']');
    return {rest.startsWith(u']') ? Line::Section : Line::Other, name, {}};
  }
  const QString name = takeText(rest, u'=');
  if (!rest.startsWith(u'=')) return {};
  rest = rest.sliced(1);
  return {Line::Value, name, takeText(rest, QChar())};
}

QString place(const QString& section, const QString& key) {
  return section.toLower() + u'\n' + key.toLower();
}

/// The lines of the file; none when there is no file yet. Nothing at all when it cannot be read.
std::optional<QStringList> readLines(const QString& path) {
  QFile file(path);
  if (!file.exists()) return QStringList();
  if (!file.open(QIODevice::ReadOnly)) return {};
  QString text = QString::fromUtf8(file.readAll());
  if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
  text.remove(u'\r');
  if (text.endsWith(u'\n')) text.chop(1);
  return text.isEmpty() ? QStringList() : text.split(u'\n');
}

}  // namespace

SettingsFile::SettingsFile(QString path) : path_(std::move(path)) {}

void SettingsFile::load() const {
  const QFileInfo file(path_);
  if (file.lastModified() == loadedAt_ && file.size() == loadedSize_) return;
  loadedAt_ = file.lastModified();
  loadedSize_ = file.size();
  values_.clear();
  QString section;
  // A file that cannot be read gives the presets; the next write says so.
  for (const QString& text : readLines(path_).value_or(QStringList())) {
    const Line line = parse(text);
    if (line.kind == Line::Section) section = line.name;
    if (line.kind == Line::Value) values_.insert(place(section, line.name), line.value);
  }
}

QString SettingsFile::read(const QString& section, const QString& key, const QString& preset) const {
  load();
  return values_.value(place(section, key), preset);
}

void SettingsFile::write(const QString& section, const QString& key, const QString& value) {
  const auto fail = [this](const QString& why) {
    throw std::runtime_error(("Không ghi được tệp thiết lập " + path_ + ": " + why).toStdString());
  };
  QLockFile lock(path_ + ".lock");  // two programs may write at the same moment
  if (!lock.tryLock(10000))
    fail(lock.error() == QLockFile::LockFailedError ? "chương trình khác đang ghi"
                                                    : "không có quyền ghi vào thư mục");

  const std::optional<QStringList> before = readLines(path_);
  if (!before) fail("không đọc được nội dung đang có");
  QStringList lines = *before;
  const QString wanted = place(section, key);
  const QString text = quoted(key, u"=;#[") + u'=' + quoted(value, {});
  QString current;
  qsizetype found = -1, sectionEnd = -1;
  for (qsizetype i = 0; i < lines.size(); ++i) {
    const Line line = parse(lines[i]);
    if (line.kind == Line::Section) current = line.name;
    if (line.kind == Line::Value && place(current, line.name) == wanted) found = i;  // the last one counts
    if (line.kind != Line::Other && current.compare(section, Qt::CaseInsensitive) == 0) sectionEnd = i + 1;
  }
  if (found >= 0) {
    if (lines[found] == text) return;  // a disk takes its time for each file
    lines[found] = text;
  } else if (sectionEnd >= 0) {
    lines.insert(sectionEnd, text);
  } else {
    if (!lines.isEmpty()) lines.append(QString());
    lines << u'[' + quoted(section, u"]") + u']' << text;
  }

  saveFile(path_, [&](QIODevice& file) { file.write((lines.join(u'\n') + u'\n').toUtf8()); });
  loadedSize_ = -1;  // read again, also when the clock has not moved on
}

}  // namespace sys
