#include "rules/common/gridsettings.h"

#include "rules/common/database.h"
#include "rules/common/texts/texts.h"

QList<GridSetting> gridSettings(const QStringList& starts) {
  QStringList tests;
  sql::Params values;
  for (const QString& start : starts) {
    tests += "VarName like ?";
    values += LiteralPattern(start) + '%';
  }
  QList<GridSetting> settings;
  if (starts.isEmpty()) return settings;
  for (const sql::Row row :
       db().query("select VarName, VarValue from udeConfig where " + tests.join(" or "), values))
    settings.append({row.text("VarName"), row.text("VarValue")});
  return settings;
}

void saveGridSettings(const QList<GridSetting>& settings) {
  if (settings.isEmpty()) return;
  sql::Params names;
  QList<sql::Params> rows;
  for (const GridSetting& setting : settings) {
    names += setting.name;
    rows += sql::Params{setting.name, setting.value};
  }
  sql::Transaction transaction(db());
  db().exec("delete from udeConfig where VarName in (" + sql::placeholders(names.size()) + ")", names);
  db().execMany("insert into udeConfig (VarName, VarValue) values (?, ?)", rows);
  transaction.commit();
}

QList<SharedColumn> sharedLayout(const QString& layout) {
  QList<SharedColumn> columns;
  for (const sql::Row row :
       db().query("select MaCot, TenCot, Rong from udeGridRong where Tenmau = ? order by ID", {layout}))
    columns.append({row.text("MaCot"), row.text("TenCot"), row.integer("Rong")});
  return columns;
}

void saveSharedLayout(const QString& layout, const QList<SharedColumn>& columns) {
  QList<sql::Params> rows;
  for (const SharedColumn& column : columns)
    rows += sql::Params{layout, column.key, column.caption.left(50), column.width};
  sql::Transaction transaction(db());
  db().exec("delete from udeGridRong where Tenmau = ?", {layout});
  db().execMany("insert into udeGridRong (Tenmau, MaCot, TenCot, Rong) values (?, ?, ?, ?)", rows);
  transaction.commit();
}
