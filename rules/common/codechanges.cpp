#include "rules/common/codechanges.h"

#include <QMap>

#include "rules/common/audit.h"
#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/marktablenames.h"
#include "rules/common/messages.h"
#include "rules/common/onlinetestlogin.h"
#include "rules/common/portallogin.h"
#include "rules/common/texts/texts.h"
#include "sql/columntexts.h"

namespace {

using Site = CodePlace::Site;
using Form = CodePlace::Form;
using Deletion = CodePlace::Deletion;

constexpr struct {
  const char* table;
  const char* hanging;  ///< and its column with the row's number
} kHanging[] = {{"udeTKB", "udeTKBCT where TkbID"},
                {"udeTKB", "udeTKB_GV where makh"},
                {"udeKhoaThi", "udeKhoaThiCT where maKT"}};

/// Records whose codes go to others when they are given up.
constexpr struct {
  CodeOf owner;
  const char* table;
  const char* column;
  int length;  ///< of the code
} kRecords[] = {{CodeOf::Student, "udeHoSoSV", "mahs", kStudentCode},
                {CodeOf::Staff, "udeHosoGV", "mahs", kStaffCode},
                {CodeOf::Group, "udeLopHocPhan", "malopHP", kCourseUnitCode + 4}};
constexpr char kRestingCodes[] = "udeMaCu";

/// One statement has room for so many.
constexpr int kMostCounts = 400;

/// What an entry outside stands under when its owner is gone; codes of the school begin with a digit.
constexpr char kNobody = 'x';

/// A place in one of its tables, in the words of statements.
class Spot {
 public:
  Spot(const CodePlace& place, const QString& table) : place_(place), table_(table), text_(place.column) {
    if (place.form == Form::Listed || place.form == Form::Within)
      text_ = "cast(" + text_ + " as nvarchar(max))";
    if (place.form == Form::Listed) text_ = "',' + replace(" + text_ + ", ', ', ',') + ','";
  }

  QString from() const { return " from " + table_ + " where " + holds(); }

  /// With one "?", for `wanted`.
  QString holds(const QString& whole = "= ?") const {
    const QString test = place_.form == Form::Whole    ? text_ + ' ' + whole
                         : place_.form == Form::Begins ? text_ + " like ?"
                                                       : "charindex(?, " + text_ + ") > 0";
    return place_.only.isEmpty() ? test : test + " and " + place_.only;
  }
  QString wanted(const QString& code) const {
    if (place_.form == Form::Begins) return place_.text.arg(LiteralPattern(code)) + '%';
    const QString text = place_.text.arg(code);
    return place_.form == Form::Listed ? ',' + text + ',' : text;
  }

  void takeOut(sql::Connection& connection, const QStringList& codes) const {
    if (place_.form != Form::Whole) {
      QList<CodeChange> changes;
      for (const QString& code : codes) changes += {code, {}};
      return replace(connection, changes);
    }
    // One statement for many: nothing finds the students that a member of staff entered but looking at all.
    QStringList texts;
    for (const QString& code : codes) texts += wanted(code);
    for (const sql::InList& some : sql::inLists(texts))
      connection.exec(
          "update " + table_ + " set " + place_.column + " = null where " + holds("in " + some.sql),
          some.values);
  }

  /// Where there is no new code, the old one is taken out.
  void replace(sql::Connection& connection, const QList<CodeChange>& changes) const {
    QList<sql::Params> rows;
    for (const auto& [from, to] : changes) {
      const QString old = wanted(from);
      if (place_.form == Form::Whole) {
        rows += {to.isEmpty() ? sql::Value() : sql::Value(wanted(to)), old};
      } else if (place_.form == Form::Within) {
        rows += {old, wanted(to), old};
      } else {
        const QString entry = to.isEmpty() ? "," : wanted(to);
        rows += {old, entry, entry, old};
      }
    }
    connection.execMany(
        "update " + table_ + " set " + place_.column + " = " + replaced() + " where " + holds(), rows);
  }

 private:
  QString replaced() const {
    if (place_.form == Form::Whole) return "?";
    if (place_.form == Form::Within) return "replace(" + text_ + ", ?, ?)";
    // What is in the list already comes in no second time. The brackets tell the added commas from its own.
    return "replace(replace(replace(replace('[' + " + text_ + " + ']', ?, case when charindex(?, " + text_ +
           ") > 0 then ',' else ? end), '[,]', ''), '[,', ''), ',]', '')";
  }

  const CodePlace& place_;
  const QString table_;
  QString text_;  ///< what the tests look at
};

/// Before a place changes: codes rest when it is their owners' own records that leave them.
void letRest(const CodePlace& place, const QStringList& codes) {
  if (!db().tableExists(kRestingCodes)) return;
  for (const auto& [owner, table, column, length] : kRecords)
    if (place.form == Form::Whole && place.table == table && place.column == column)
      for (const sql::InList& some : sql::inLists(codes))
        db().exec(QString("insert into %1 (Ma, IDHoSo, Ngay) select rtrim(%2), ID, getdate() from %3 "
                          "where %2 in %4")
                      .arg(kRestingCodes, column, table, some.sql),
                  some.values);
}

/// The tables of a place with those of the codes that they can hold.
QMap<QString, QStringList> tablesOf(CodeOf owner, const CodePlace& place, const QStringList& codes) {
  if (place.table != kMarkTables) return {{place.table, codes}};
  QMap<QString, QStringList> tables;
  for (const QString& table : markTables())
    for (const QString& code : codes)
      if (owner == CodeOf::Group || table.endsWith(code.left(kMajorCode), Qt::CaseInsensitive))
        tables[table] += code;
  return tables;
}

/// The codes under which others' rows stay when the owners of these go.
QList<CodeChange> detached(CodeOf owner, const CodePlace& record, const QStringList& codes) {
  QList<CodeChange> changes;
  const auto detach = [&](const QString& code, const QString& mark) {
    changes += {code, mark.rightJustified(code.size(), kNobody)};
  };
  if (owner == CodeOf::Major)  // its record has no number
    for (const QString& code : codes) detach(code, code.mid(1));
  else
    for (const sql::InList& some : sql::inLists(codes))
      for (const sql::Row row : db().query(QString("select %1, max(ID) from %2 where %1 in %3 group by %1")
                                               .arg(record.column, record.table, some.sql),
                                           some.values))
        detach(row.text(0).trimmed(), row.text(1));
  return changes;
}

/// Null when the school has no such database.
sql::Connection* connectionTo(Site site) {
  switch (site) {
    case Site::School:
      return &db();
    case Site::Admissions:
      return gDataTuyenSinh.isEmpty() ? nullptr : &dbTuyenSinh();
    case Site::Portal:
      readPortalLogin();
      return gSqlLoginDK.server.isEmpty() ? nullptr : &dbDangKy();
    case Site::OnlineTests:
      readOnlineTestLogin();
      return gSqlLoginTN.server.isEmpty() ? nullptr : &dbTracNghiem();
  }
  return nullptr;
}

QString nameOf(Site site) {
  return site == Site::Admissions ? "Dữ liệu tuyển sinh trực tuyến"
         : site == Site::Portal   ? "Dữ liệu đăng ký qua mạng"
                                  : "Dữ liệu thi trắc nghiệm";
}

bool isBeside(const CodePlace& place) {
  return place.site != Site::School && place.deletion != Deletion::WithRow;
}

/// Does something in each place outside the school's database. Gives what to tell the user.
QStringList eachBeside(const QList<CodePlace>& places,
                       const std::function<void(sql::Connection&, const CodePlace&)>& work) {
  QStringList problems;
  for (const Site site : {Site::Admissions, Site::Portal, Site::OnlineTests}) {
    const auto isThere = [&](const CodePlace& place) { return place.site == site && isBeside(place); };
    if (std::ranges::none_of(places, isThere)) continue;
    try {
      sql::Connection* connection = connectionTo(site);
      if (!connection) continue;
      sql::Transaction transaction(*connection);
      for (const CodePlace& place : places)
        if (isThere(place) && isPlaceOf(*connection, place)) work(*connection, place);
      transaction.commit();
    } catch (const std::exception& error) {
      problems += nameOf(site) + " chưa theo kịp thay đổi này: " + QString::fromUtf8(error.what());
    }
  }
  return problems;
}

void tell(const QStringList& problems) {
  if (!problems.isEmpty()) db().afterCommit([problems] { ShowInfoMsg(problems.join('\n')); });
}

void followBeside(const QList<CodePlace>& places, const QList<CodeChange>& changes) {
  if (std::ranges::any_of(places, isBeside))
    db().afterCommit([places, changes] { tell(changeCodesBeside(places, changes)); });
}

}  // namespace

bool isNobody(const QString& code) { return code.startsWith(kNobody); }

void deleteCodes(CodeOf owner, const QStringList& codes) {
  if (codes.isEmpty()) return;
  sql::Transaction transaction(db());
  const QList<CodePlace> places = placesOf(owner);
  if (std::ranges::any_of(places, isBeside)) followBeside(places, detached(owner, places.first(), codes));
  for (const CodePlace& place : places) {
    if (place.site != Site::School) continue;
    if (place.deletion != Deletion::Row && place.deletion != Deletion::Code) continue;
    letRest(place, codes);
    for (const auto& [table, some] : tablesOf(owner, place, codes).asKeyValueRange()) {
      const Spot spot(place, table);
      if (place.deletion == Deletion::Code) {
        spot.takeOut(db(), some);
        continue;
      }
      QList<sql::Params> rows;
      for (const QString& code : some) rows += sql::Params{spot.wanted(code)};
      deleteRows(db(), table, spot.holds(), rows);
    }
  }
  transaction.commit();
}

void changeCodes(const QList<CodePlace>& places, const QList<CodeChange>& changes) {
  QList<CodeChange> ends = changes;
  QStringList old;
  for (CodeChange& end : ends) {
    end.to.clear();
    old += end.from;
  }
  sql::Transaction transaction(db());
  for (const CodePlace& place : places) {
    if (place.site != Site::School || place.table == kMarkTables) continue;
    letRest(place, old);
    Spot(place, place.table).replace(db(), place.move == CodePlace::Move::Ends ? ends : changes);
  }
  followBeside(places, changes);
  transaction.commit();
}

QStringList changeCodesBeside(const QList<CodePlace>& places, const QList<CodeChange>& changes) {
  if (changes.isEmpty()) return {};
  QStringList audit;
  const QStringList problems = eachBeside(places, [&](sql::Connection& connection, const CodePlace& place) {
    Spot(place, place.table).replace(connection, changes);
    if (place.table != "mdl_user") return;
    QList<sql::Params> classes;  // an account names the student's, too
    for (const auto& [from, to] : changes) {
      classes += {isNobody(to) ? sql::Value() : sql::Value(to.left(kClassCode)), to};
      audit += "Mooodle: " + from + " -> " + to;
    }
    connection.execMany("update mdl_user set Malop = ? where MaHS = ?", classes);
  });
  if (problems.isEmpty() && !audit.isEmpty()) WriteAudit(audit);
  return problems;
}

QMap<QString, QStringList> usesOf(QList<CodePlace> places, const QStringList& codes) {
  places.removeIf([](const CodePlace& place) { return place.caption.isEmpty(); });
  QStringList captions;
  for (const CodePlace& place : std::as_const(places))
    if (!captions.contains(place.caption)) captions += place.caption;
  QMap<QString, QMap<qsizetype, qint64>> found;  // by code and caption
  QStringList counts;
  sql::Params values;
  const auto read = [&](sql::Connection& connection) {
    if (counts.isEmpty()) return;
    const QString sql = std::exchange(counts, {}).join(" union all ");
    for (const sql::Row row : connection.query(sql, std::exchange(values, {})))
      if (const qint64 rows = row[2].integer()) found[codes[row.integer(0)]][row.integer(1)] += rows;
  };
  const auto count = [&](sql::Connection& connection, const CodePlace& place, const QString& table) {
    const Spot spot(place, table);
    for (qsizetype code = 0; code < codes.size(); ++code) {
      counts += QString("select %1 as code, %2 as place, count(*) as n")
                    .arg(code)
                    .arg(captions.indexOf(place.caption)) +
                spot.from();
      values += spot.wanted(codes[code]);
      if (counts.size() == kMostCounts) read(connection);
    }
  };
  for (const CodePlace& place : std::as_const(places))
    if (place.site == Site::School)
      for (const QString& table : place.table == kMarkTables ? markTables() : QStringList(place.table))
        count(db(), place, table);
  read(db());
  tell(eachBeside(places, [&](sql::Connection& connection, const CodePlace& place) {
    count(connection, place, place.table);
    read(connection);
  }));
  QMap<QString, QStringList> uses;
  for (const auto& [code, ofCode] : found.asKeyValueRange())
    for (const auto& [caption, rows] : ofCode.asKeyValueRange())
      uses[code] += QString("%1 (%2)").arg(captions[caption]).arg(rows);
  return uses;
}

QStringList usesOf(const QList<CodePlace>& places, const QString& code) {
  return usesOf(places, QStringList{code}).value(code);
}

QList<RestingCode> restingCodes(CodeOf owner, const QString& start) {
  const auto record = std::ranges::find(kRecords, owner, [](const auto& one) { return one.owner; });
  if (record == std::end(kRecords) || !db().tableExists(kRestingCodes)) return {};
  QList<RestingCode> codes;
  for (const sql::Row row :
       db().query(QString("select r.Ma, o.%1 from %2 r left join %3 o on o.ID = r.IDHoSo "
                          "where r.Ma like ? order by r.ID")
                      .arg(record->column, kRestingCodes, record->table),
                  {start.leftJustified(record->length, '_')}))
    codes += {row.text(0), row.text(1).trimmed()};
  return codes;
}

void restInArchive(const QList<CodeChange>& students) {
  if (!db().tableExists(kRestingCodes)) return;
  QList<sql::Params> rows;
  for (const auto& [from, to] : students) rows += {from, to};
  db().execMany(
      QString("insert into %1 (Ma, IDHoSo, Ngay) select ?, ID, getdate() from udeHoSoSV where mahs = ?")
          .arg(kRestingCodes),
      rows);
}

void forgetRest(const QStringList& students) {
  if (!db().tableExists(kRestingCodes)) return;
  for (const sql::InList& some : sql::inLists(students))
    db().exec(QString("delete from %1 where Ma in %2").arg(kRestingCodes, some.sql), some.values);
}

QStringList codesWhere(CodeOf owner, CodePlace::Deletion deletion, const QString& start) {
  QStringList selects;
  for (const CodePlace& place : placesOf(owner))
    if (place.deletion == deletion && place.form == Form::Whole && place.text == "%1" &&
        place.table != kMarkTables)
      selects += QString("select %1 from %2 where %1 like ?").arg(place.column, place.table);
  if (selects.isEmpty()) return {};
  return sql::codesIn(db().query(selects.join(" union "), sql::Params(selects.size(), start + '%')));
}

qint64 deleteRows(sql::Connection& connection, const QString& table, const QString& condition,
                  const QList<sql::Params>& values) {
  sql::Transaction transaction(connection);
  for (const auto& [owner, hanging] : kHanging)
    if (table.compare(owner, Qt::CaseInsensitive) == 0)
      connection.execMany(
          QString("delete from %1 in (select ID from %2 where ").arg(hanging, table) + condition + ')',
          values);
  const qint64 deleted =
      connection.execMany("delete from " + connection.table(table) + " where " + condition, values);
  transaction.commit();
  return deleted;
}
