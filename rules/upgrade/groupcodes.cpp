#include "rules/upgrade/groupcodes.h"

#include <QMap>

#include "rules/common/cachedtable.h"
#include "rules/common/codechanges.h"
#include "rules/common/codes.h"
#include "rules/common/texts/texts.h"
#include "rules/upgrade/marktables.h"
#include "rules/upgrade/shape.h"
#include "sql/columntexts.h"

namespace upgrade {
namespace {

/// Whether this is what became of a unit's code: plain letters have stayed as they were.
bool isLeftOf(const QString& unit, const QString& stored) {
  return std::ranges::equal(unit, stored, [](QChar letter, QChar sign) {
    if (letter.unicode() <= 127) return letter.toLower() == sign.toLower();
    return sign == u'?' || StripAccents(letter).compare(StripAccents(sign), Qt::CaseInsensitive) == 0;
  });
}

/// The group's code with its unit's letters; empty where nothing is lost.
QString restored(const QString& code, const QStringList& units) {
  const QString unit = code.left(kCourseUnitCode);
  if (units.contains(unit, Qt::CaseInsensitive)) return {};
  for (const QString& one : units)
    if (isLeftOf(one, unit)) return one + code.mid(kCourseUnitCode);
  return {};
}

/// The code, or the next one of its unit and year that isn't taken.
QString ownCode(const QString& code, QSet<QString>& taken) {
  QString own = code;
  const QString start = code.left(kCourseUnitCode + 2);
  for (int number = 1; taken.contains(lookupKey(own)); ++number)
    own = start + QString::number(number).rightJustified(2, '0');
  taken += lookupKey(own);
  return own;
}

}  // namespace

void restoreGroupCodes(Run& run) {
  makeUnicode(run.db, "udeLopHocPhan", "malopHP");
  const QStringList units = sql::codesIn(run.db.query("select mahp from udeHocPhan"));
  QSet<QString> taken;
  QMap<QString, QString> codes;                  // by those that are stored
  QList<std::pair<sql::Value, QString>> others;  // that have the same as another group
  for (const sql::Row group : run.db.query("select ID, malopHP from udeLopHocPhan order by ID")) {
    const QString code = group.text(1).trimmed(), whole = restored(code, units);
    if (whole.isEmpty())
      taken += lookupKey(code);
    else if (codes.contains(code))
      others += {group[0], whole};
    else
      codes[code] = whole;
  }
  if (codes.isEmpty()) return;
  QList<CodeChange> changes;
  QList<sql::Params> marks, renumbered;
  for (const auto& [code, whole] : codes.asKeyValueRange()) {
    changes += {code, ownCode(whole, taken)};
    marks += sql::Params{changes.last().to, code};
  }
  for (const auto& [id, whole] : others) renumbered += sql::Params{ownCode(whole, taken), id};
  changeCodes(placesOf(CodeOf::Group), changes);
  for (const QString& table : markTables(run.db))  // tests that were added for a group
    run.db.execMany("update " + run.db.table(table) + " set mahs = ? where mahs = ?", marks);
  run.db.execMany("update udeLopHocPhan set malopHP = ? where ID = ?", renumbered);
}

}  // namespace upgrade
