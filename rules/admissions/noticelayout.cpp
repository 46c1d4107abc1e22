#include "rules/admissions/noticelayout.h"

#include <QRegularExpression>

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "rules/common/settings.h"
#include "sql/columntexts.h"
#include "sql/lock.h"

namespace admissions {
namespace {

constexpr int kNoticeKind = 9;
constexpr int kLongestName = 250;
constexpr int kGroupsNamed = 10;
constexpr char kLetterKey[] = "giaybao";

// The names of the page settings, which the template's id follows.
constexpr std::pair<const char*, int NoticePage::*> kLengths[] = {
    {"thongbaologogiandong", &NoticePage::lineSpacing},
    {"inthongbaoCaoTren", &NoticePage::topMargin},
};
constexpr std::pair<const char*, bool NoticePage::*> kSwitches[] = {
    {"inthongbaologo", &NoticePage::withLogo},
    {"inthongbaokhunghinh", &NoticePage::withFrame},
    {"inthongbaokhongintentruong", &NoticePage::withoutSchool},
};
/// With 1 to 4 for left, top, width and height.
constexpr std::pair<const char*, QRect NoticePage::*> kPlaces[] = {
    {"thongbaologo", &NoticePage::logo},
    {"thongbaokhunghinh", &NoticePage::frame},
};

struct Setting {
  QString value, caption = {};
  bool operator==(const Setting&) const = default;
};
using Settings = QMap<QString, Setting>;

Setting settingOf(const NoticeLine& line) {
  if (!line.format) return {line.text};
  const LineFormat& format = *line.format;
  return {line.text, QString(format.font).remove(u',') + QString(",%1,%2,%3,%4")
                                                             .arg(format.size)
                                                             .arg(int(format.bold))
                                                             .arg(int(format.italic))
                                                             .arg(int(format.align))};
}

NoticeLine lineOf(const Setting& setting) {
  if (setting.caption.trimmed().isEmpty()) return {setting.value, {}};
  const auto field = [&](int place) { return setting.caption.section(u',', place, place).trimmed(); };
  LineFormat format{.font = field(0), .bold = field(2) == "1", .italic = field(3) == "1"};
  if (field(1).toDouble() > 0) format.size = field(1).toDouble();
  if (QStringList{"0", "1", "2"}.contains(field(4))) format.align = LineFormat::Align(field(4).toInt());
  return {setting.value, format};
}

QString lineKey(const QString& key, int number) { return key + u'_' + QString::number(number); }
QString sideKey(const char* place, int side, int id) { return place + QString("%1%2").arg(side).arg(id); }

Settings settingsOf(const NoticeLayout& layout, const QString& key) {
  Settings settings;
  for (int number = 1; number <= NoticePlace::LastExtra; ++number)
    settings[lineKey(key, number)] = settingOf(layout.line(number));
  const QString id = QString::number(layout.id);
  for (const auto& [name, length] : kLengths) settings[name + id] = {QString::number(layout.page.*length)};
  for (const auto& [name, on] : kSwitches) settings[name + id] = {layout.page.*on ? "1" : "0"};
  for (const auto& [name, place] : kPlaces) {
    const QRect& rect = layout.page.*place;
    int side = 0;
    for (const int twips : {rect.x(), rect.y(), rect.width(), rect.height()})
      settings[sideKey(name, ++side, layout.id)] = {QString::number(twips)};
  }
  return settings;
}

Settings settingsOf(const LetterLayout& layout) {
  Settings settings;
  for (size_t i = 0; i < layout.lines.size(); ++i)
    settings[QString(kLetterKey) + kLetterPlaces[i].key] = settingOf(layout.lines[i]);
  return settings;
}

/// Those of the settings that have no row keep the value given.
Settings stored(Settings settings) {
  QHash<QString, QString> keys;  // the database finds them in any letter case
  for (const QString& key : settings.keys()) keys[key.toLower()] = key;
  for (const sql::InList& some : sql::inLists(settings.keys()))
    for (const sql::Row row : db().query(
             "select VarName, VarValue, VarCapTion from udeConfig where VarName in " + some.sql, some.values))
      settings[keys.value(row.text(0).trimmed().toLower())] = {row.text(1), row.text(2)};
  return settings;
}

void remove(const QStringList& keys) {
  for (const sql::InList& some : sql::inLists(keys))
    db().exec("delete from udeConfig where VarName in " + some.sql, some.values);
}

/// To be called inside a `Change`.
void store(const Settings& settings, const Settings& seen) {
  QStringList changed;
  QList<sql::Params> rows;
  for (const auto [key, setting] : settings.asKeyValueRange()) {
    if (setting == seen.value(key)) continue;
    if (setting.value.size() > kLongestSetting)
      throw Refusal(QString("Mỗi dòng chỉ được dài tối đa %1 ký tự: ").arg(kLongestSetting) +
                    setting.value.left(40) + "...");
    changed << key;
    rows.append({key, setting.value, setting.caption});
  }
  remove(changed);
  db().execMany("insert into udeConfig (VarName, VarValue, VarCapTion) values (?, ?, ?)", rows);
}

class Change : public sql::Transaction {
 public:
  explicit Change(int right = Right::Edit) : sql::Transaction(db()) {
    requireRight(kNoticeCommand, right);
    const sql::Lock lock(db(), "notice layouts");
  }
};

QList<NoticeTemplate> templatesWhere(const QString& condition, const sql::Params& values) {
  QList<NoticeTemplate> templates;
  for (const sql::Row row : db().query("select ID, tenThe, Rong, dai from udemauIn where " + condition +
                                           " order by tenThe collate Vietnamese_CI_AS, ID",
                                       values))
    templates.append({row.integer("ID"), row.text("tenThe"), NoticePaper(row.integer("Rong")),
                      row.integer("dai") == 1 ? NoticeModel::Training : NoticeModel::Admissions});
  return templates;
}

std::optional<NoticeTemplate> findTemplate(int id) {
  const QList<NoticeTemplate> found = templatesWhere("Loai = ? and ID = ?", {kNoticeKind, id});
  return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

QString nameOf(const NoticeTemplate& one) {
  const QString name = one.name.trimmed();
  if (name.isEmpty()) throw Refusal("Nhập tên Mẫu in");
  if (name.size() > kLongestName)
    throw Refusal(QString("Tên Mẫu in chỉ được dài tối đa %1 ký tự.").arg(kLongestName));
  return name;
}

/// A line without a format has that of its place on the paper.
void lay(Joining& joining, NoticeLine& seen, NoticeLine& now, const NoticeLine& stored,
         const QString& caption) {
  const LineFormat none{.font = {}};
  Edited<LineFormat> format{seen.format.value_or(none), now.format.value_or(none)};
  joining.lay(seen.text, now.text, stored.text, caption);
  joining.lay(format, stored.format.value_or(none), caption, Part{"Font", &LineFormat::font},
              Part{"Size", &LineFormat::size}, Part{"Bold", &LineFormat::bold},
              Part{"Italic", &LineFormat::italic}, Part{"Alignment", &LineFormat::align});
  seen.format = stored.format;
  now.format = format.now == none ? std::nullopt : std::optional(format.now);
}

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<NoticeLayout>& layout, const NoticeLayout& stored) {
  Joining joining;
  joining.lay(layout, stored, "Mẫu in", Part{"Tên", &NoticeTemplate::name},
              Part{"Giấy", &NoticeTemplate::paper}, Part{"Mẫu", &NoticeTemplate::model});
  for (int number = 1; number <= NoticePlace::LastExtra; ++number)
    lay(joining, layout.seen.line(number), layout.now.line(number), stored.line(number),
        QString("Dòng %1").arg(number));
  const auto layAll = [&](const auto& settings) {
    for (const auto& [key, part] : settings)
      joining.lay(layout.seen.page.*part, layout.now.page.*part, stored.page.*part, "Trang in");
  };
  layAll(kLengths);
  layAll(kSwitches);
  layAll(kPlaces);
  joining.finish();
}

}  // namespace

QList<NoticeTemplate> noticeTemplates() { return templatesWhere("Loai = ?", {kNoticeKind}); }

QString noticeKey(int id) { return QString("thongbao%1").arg(id); }

NoticeLayout loadNoticeLayout(const QString& asked) {
  static const QRegularExpression form(R"(^(?:giaybao|thongbao(\d{0,9}))$)");
  const QString key = asked.trimmed().isEmpty() ? kLetterKey : asked.trimmed();
  const QRegularExpressionMatch parts = form.match(key);
  if (!parts.hasMatch()) throw Refusal("Không có mẫu thông báo: " + key);

  NoticeLayout layout;
  layout.id = parts.captured(1).toInt();
  if (const auto known = findTemplate(layout.id)) static_cast<NoticeTemplate&>(layout) = *known;
  const Settings settings = stored(settingsOf(layout, key));
  for (int number = 1; number <= NoticePlace::LastExtra; ++number)
    layout.line(number) = lineOf(settings[lineKey(key, number)]);
  const auto number = [&](const QString& name) {
    return int(std::clamp(settings[name].value.toDouble(), -1e5, 1e5));
  };
  const QString id = QString::number(layout.id);
  for (const auto& [name, length] : kLengths) layout.page.*length = number(name + id);
  for (const auto& [name, on] : kSwitches) layout.page.*on = number(name + id) == 1;
  for (const auto& place : kPlaces) {
    const auto side = [&](int which) { return number(sideKey(place.first, which, layout.id)); };
    layout.page.*place.second = {side(1), side(2), side(3), side(4)};
  }
  return layout;
}

bool isLetterOfAdmission(int id) {
  return db().value("select count(*) from udeLop where Malop like '2%' and MauGiayBao = ?",
                    {QString::number(id)})
             .integer() > 0;
}

int addNoticeTemplate(const NoticeLayout& layout) {
  Change change;
  NoticeLayout added = layout;
  added.id = int(db().insert("insert into udemauIn (tenThe, Rong, dai, Loai) values (?, ?, ?, ?)",
                             {nameOf(layout), int(layout.paper), int(layout.model), kNoticeKind}));
  store(settingsOf(added, noticeKey(added.id)), {});
  change.commit();
  return added.id;
}

void saveNoticeLayout(Edited<NoticeLayout>& edit) {
  Change change;
  const NoticeLayout& layout = edit.now;
  const NoticeLayout stored = loadNoticeLayout(noticeKey(layout.id));
  if (layout.id != 0 && !findTemplate(layout.id)) throw Refusal("Mẫu in này đã bị xóa.");
  join(edit, stored);
  if (layout.id != 0) {
    if (static_cast<const NoticeTemplate&>(layout) != stored)
      db().exec("update udemauIn set tenThe = ?, Rong = ?, dai = ? where ID = ?",
                {nameOf(layout), int(layout.paper), int(layout.model), layout.id});
  }
  const QString key = noticeKey(layout.id);
  store(settingsOf(layout, key), settingsOf(stored, key));
  change.commit();
}

void deleteNoticeTemplate(int id) {
  Change change(Right::Delete);
  QStringList groups = sql::textsIn(db().query(
      "select tenLop from udeLop where MauGiayBao = ? order by Malop desc", {QString::number(id)}));
  if (groups.size() > kGroupsNamed) groups = groups.first(kGroupsNamed) << "...";
  if (!groups.isEmpty())
    throw Refusal("Các nhóm này in giấy báo theo mẫu, hãy chọn mẫu khác cho họ trước: " + groups.join(", "));
  NoticeLayout gone;
  gone.id = id;
  if (db().exec("delete from udemauIn where ID = ? and Loai = ?", {id, kNoticeKind}) > 0)
    remove(settingsOf(gone, noticeKey(id)).keys());
  change.commit();
}

const NoticeLine& LetterLayout::line(const QString& key) const {
  const auto place =
      std::ranges::find_if(kLetterPlaces, [&](const LetterPlace& one) { return key == one.key; });
  return lines.at(size_t(place - std::begin(kLetterPlaces)));
}

LetterLayout loadLetterLayout() {
  LetterLayout layout;
  const Settings settings = stored(settingsOf(layout));
  for (size_t i = 0; i < layout.lines.size(); ++i)
    layout.lines[i] = lineOf(settings[QString(kLetterKey) + kLetterPlaces[i].key]);
  return layout;
}

void saveLetterLayout(Edited<LetterLayout>& layout) {
  Change change;
  const LetterLayout stored = loadLetterLayout();
  Joining joining;
  for (size_t i = 0; i < stored.lines.size(); ++i)
    lay(joining, layout.seen.lines[i], layout.now.lines[i], stored.lines[i], kLetterPlaces[i].label);
  joining.finish();
  store(settingsOf(layout.now), settingsOf(stored));
  change.commit();
}

}  // namespace admissions
