#include "rules/common/persons/staffsettings.h"

#include <QRegularExpression>

#include "rules/common/codes.h"
#include "rules/common/database.h"

namespace {

struct Setting {
  QString name;
  QString owner;
  qsizetype at = 0;  ///< of the owner's code in the name
};

/// A key has the code at its start, behind "clip", or at its end. The digits around it tell it from the code
/// of a class; the name of a box before it may end with a number. The calendar's weeks belong to nobody.
QList<Setting> settingsOf(const QStringList& staff) {
  static const QRegularExpression begins(R"(^(?:clip)?(\d\w{6})\D)"),
      ends(R"(^(?!Tuan\d)\D(?:.*\D)?\d{0,2}(\d\w{6})$)");
  QList<Setting> settings;
  for (const sql::Row row : db().query("select distinct VarName from udeConfig")) {
    const QString name = row.text(0);
    QRegularExpressionMatch code = begins.match(name);
    if (!code.hasMatch()) code = ends.match(name);
    if (code.hasMatch() && staff.contains(code.captured(1)))
      settings.append({name, code.captured(1), code.capturedStart(1)});
  }
  return settings;
}

}  // namespace

void moveStaffSettings(const QList<CodeChange>& changes) {
  QHash<QString, QString> newCodes;
  QList<sql::Params> renamed, relisted, texts;
  for (const auto& [from, to] : changes) {
    newCodes.insert(from, to);
    texts += {to, from};
  }
  sql::Transaction transaction(db());
  deleteStaffSettings(newCodes.values());
  for (const auto& [name, owner, at] : settingsOf(newCodes.keys())) {
    const QString code = newCodes.value(owner);
    QString newName = QString(name).replace(at, kStaffCode, code);
    // The requests that somebody follows: the code stands at both ends, and before each entry.
    if (newName.endsWith(owner)) {
      newName = newName.chopped(kStaffCode) + code;
      relisted += {owner, code, newName};
    }
    renamed += {newName, name};
  }
  db().execMany("update udeConfig set VarName = ? where VarName = ?", renamed);
  db().execMany("update udeConfig set VarValue = replace(VarValue, ?, ?) where VarName = ?", relisted);
  db().execMany(
      "update udeBaoCao set TieuDe = ? + substring(TieuDe, 8, 255) where Loai = 5 and left(TieuDe, 7) = ?",
      texts);
  transaction.commit();
}

void deleteStaffSettings(const QStringList& staff) {
  QList<sql::Params> names, owners;
  for (const QString& code : staff) owners += sql::Params{code};
  sql::Transaction transaction(db());
  for (const Setting& setting : settingsOf(staff)) names += sql::Params{setting.name};
  db().execMany("delete from udeConfig where VarName = ?", names);
  db().execMany("delete from udeBaoCao where Loai = 5 and left(TieuDe, 7) = ?", owners);
  transaction.commit();
}
