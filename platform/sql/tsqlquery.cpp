#include <QScopedValueRollback>
#include <QSet>

#include "sql/tsqlcatalog.h"
#include "sql/tsqlwriter.h"

using namespace Qt::StringLiterals;

// Queries: SELECT, what it reads from, and its order.

namespace sql::tsql {

Writer::Result Writer::query(const Query& query) {
  if (query.with.empty()) return body(query);
  const auto outside = named_;
  QStringList parts;
  for (const NamedQuery& each : query.with) {
    Result made = inner(*each.query);
    if (!each.columns.isEmpty() && each.columns.size() != made.columns.size())
      source_.fail(query.parts.front().at, u"\"%1\" có số cột khác"_s.arg(each.name), Error::Kind::Failed);
    QStringList names;
    for (qsizetype i = 0; i < each.columns.size(); ++i) {
      made.columns[i].name = each.columns[i];
      names << quotedName(each.columns[i]);
    }
    requireNames(made.columns, each.query->parts.front().at);
    parts << quotedName(each.name) + (names.isEmpty() ? QString() : u'(' + names.join(u", ") + u')') +
                 u" AS ("_s + made.sql + u')';
    named_.insert(each.name.toLower(), made.columns);
  }
  Result made = body(query);
  made.sql = u"WITH "_s + parts.join(u", ") + u' ' + made.sql;
  named_ = outside;
  return made;
}

Writer::Result Writer::inner(const Query& query) {
  if (!query.order.empty() && !query.parts.front().top.count && !query.offset && !query.oneText)
    source_.refuse(query.order.front().value->at, u"Trong truy vấn con và khung nhìn, ORDER BY cần TOP"_s);
  return this->query(query);
}

void Writer::requireNames(const QList<ColumnInfo>& columns, int at) const {
  QSet<QString> names;
  for (const ColumnInfo& column : columns) {
    if (column.name.isEmpty() || names.contains(column.name.toLower()))
      source_.refuse(at, u"Cột thứ %1 của truy vấn phải có tên riêng"_s.arg(names.size() + 1));
    names << column.name.toLower();
  }
}

Writer::Result Writer::body(const Query& query) {
  Result made;
  if (query.parts.size() == 1) {
    Scope scope(*this);
    made = select(query.parts.front(), query.order);
  } else {
    made = united(query);
  }
  if (query.offset) {
    made.sql += u" LIMIT "_s + (query.fetch ? asNumber(value(*query.fetch)).sql : u"-1"_s);
    made.sql += u" OFFSET "_s + asNumber(value(*query.offset)).sql;
  }
  return query.oneText ? oneText(query, std::move(made)) : made;
}

/// UNION and the like
Writer::Result Writer::united(const Query& query) {
  Result all;
  for (size_t i = 0; i < query.parts.size(); ++i) {
    const Select& part = query.parts[i];
    if (part.top.count) source_.fail(part.at, u"Trong UNION, TOP phải nằm trong truy vấn con"_s);
    Scope scope(*this);
    const Result made = select(part, {});
    if (i == 0) {
      all = {made.sql, made.columns};
      continue;
    }
    if (made.columns.size() != all.columns.size())
      source_.fail(part.at, u"Các phần của UNION phải có cùng số cột"_s, Error::Kind::Failed);
    for (qsizetype c = 0; c < made.columns.size(); ++c) {
      const Type left = typeOf(all.columns[c]), right = typeOf(made.columns[c]);
      const Type common = commonType(left, right);
      if (!left.isUnknown() && !right.isUnknown() &&
          (left.isText() != right.isText() || left.isDate() != right.isDate()))
        source_.fail(part.at, u"Các phần của UNION phải có cùng kiểu cột, hãy dùng CAST"_s);
      if (query.joints[i - 1] != u"UNION ALL") requireComparable(common, part.at);
      all.columns[c] = columnOf(all.columns[c].name, common);
    }
    all.sql += u' ' + query.joints[i - 1] + u' ' + made.sql;
  }
  Scope scope(*this);  // nothing but the names of the result can be ordered by
  all.sql += order(query.order, all.columns);
  return all;
}

Writer::Result Writer::oneText(const Query& query, Result rows) const {
  if (rows.columns.size() != 1 || !rows.columns.front().name.isEmpty())
    source_.fail(query.parts.front().at, u"FOR XML PATH('') cần đúng một cột không tên"_s);
  return {
      u"WITH \"~rows\"(\"text\") AS ("_s + rows.sql + u") SELECT group_concat(\"text\", '') FROM \"~rows\""_s,
      {columnOf({}, kAnyText)},
      true};
}

Writer::Result Writer::select(const Select& select, const std::vector<OrderTerm>& terms) {
  Result made;
  Scope& scope = *scope_;
  const QString sources = select.from.empty() ? QString() : u" FROM "_s + from(select.from);
  const QString where = select.where ? u" WHERE "_s + condition(*select.where) : QString();

  QStringList groups;
  for (const ExprPtr& each : select.groupBy) {
    const QScopedValueRollback summing(summing_, true);
    const Written group = operand(*each);
    scope.groups_ << group.sql;
    groups << collated(group);
  }
  scope.strays_.clear();
  scope.aggregated_ = !groups.isEmpty();

  QStringList items, selected;
  const auto add = [&](const Written& item, const QString& alias) {
    const bool bare = alias.isEmpty() && !item.column.isEmpty();  // SQLite names it as its table does
    const QString name = bare ? item.column : alias;
    if (select.distinct) requireComparable(item.type, select.at);
    selected << item.sql;
    made.columns << columnOf(name, item.type);
    items << collated(item) + (bare ? QString() : u" AS "_s + quotedName(name));
  };
  for (const SelectItem& item : select.items) {
    if (!item.star) {
      add(value(*item.value), item.alias);
      continue;
    }
    bool found = false;
    for (const Table& table : scope.tables) {
      if (!item.qualifier.isEmpty() && !sameName(table.name, item.qualifier)) continue;
      found = true;
      for (const ColumnInfo& column : table.columns) add(written(table, column), {});
    }
    if (!found) source_.fail(item.at, u"Không có bảng \"%1\""_s.arg(item.qualifier), Error::Kind::Failed);
  }

  QString having;
  if (select.having) having = u" HAVING "_s + condition(*select.having);
  const QString ordered = order(terms, made.columns, select.distinct ? &selected : nullptr);
  if (scope.aggregated_ && !scope.strays_.empty()) {
    const Expr& stray = *scope.strays_.front();
    source_.fail(stray.at,
                 u"Cột \"%1\" phải nằm trong GROUP BY hoặc trong một hàm tổng hợp"_s.arg(stray.name),
                 Error::Kind::Failed);
  }
  made.sql =
      u"SELECT "_s + (select.distinct ? u"DISTINCT "_s : QString()) + items.join(u", ") + sources + where;
  if (!groups.isEmpty()) made.sql += u" GROUP BY "_s + groups.join(u", ");
  made.sql += having + ordered + limit(select.top);
  const bool first = select.top.count && !select.top.percent && select.top.count->name == u"1";
  made.oneRow = first || select.from.empty() || (scope.aggregated_ && groups.isEmpty());
  return made;
}

/// A name that the result has once means that column of it, any other a column of the tables.
QString Writer::order(const std::vector<OrderTerm>& terms, const QList<ColumnInfo>& result,
                      const QStringList* only) {
  QStringList all;
  for (const OrderTerm& term : terms) {
    const Expr& by = *term.value;
    QList<qsizetype> positions;
    const bool plain =
        term.collation == OrderTerm::Collation::None;  // else it is a value computed from the tables
    if (plain && by.form == Expr::Form::Column && by.qualifier.isEmpty())
      for (qsizetype i = 0; i < result.size(); ++i)
        if (sameName(result[i].name, by.name)) positions << i + 1;
    QString each;
    if (positions.size() == 1) {
      requireComparable(typeOf(result[positions.front() - 1]), by.at);
      each = QString::number(positions.front());
    } else if (by.form == Expr::Form::Number) {
      each = by.name;
    } else {
      const Written key = operand(by);
      if (only && !(plain && only->contains(key.sql)))
        source_.refuse(by.at, u"Với DISTINCT, chỉ sắp xếp được theo các cột đã chọn"_s);
      each = term.collation == OrderTerm::Collation::Binary ? key.sql + u" COLLATE BINARY"_s : collated(key);
    }
    all << each + (term.descending ? u" DESC"_s : QString());
  }
  return all.isEmpty() ? QString() : u" ORDER BY "_s + all.join(u", ");
}

QString Writer::limit(const Top& top) {
  if (!top.count) return {};
  if (!top.percent) return u" LIMIT "_s + asNumber(value(*top.count)).sql;
  if (top.count->form != Expr::Form::Number || top.count->name.toDouble() != 100)
    source_.fail(top.count->at, u"Tệp dữ liệu chỉ hiểu TOP 100 PERCENT"_s);
  return {};
}

QString Writer::from(const std::vector<std::unique_ptr<Source>>& sources) {
  QStringList all;
  for (const auto& each : sources) all << source(*each);
  return all.join(u", ");
}

QString Writer::source(const Source& source) {
  if (source.join != Source::Join::None) {
    static constexpr const char* kWords[] = {
        "", " JOIN ", " LEFT JOIN ", " RIGHT JOIN ", " FULL JOIN ", " CROSS JOIN "};
    const QString left = this->source(*source.left);
    QString right = this->source(*source.right);
    if (source.right->join != Source::Join::None) right = u'(' + right + u')';
    const QString on = source.on ? u" ON "_s + condition(*source.on) : QString();
    return left + QLatin1String(kWords[int(source.join)]) + right + on;
  }
  Table table;
  table.name = source.alias.isEmpty() ? source.table.section(u'.', -1) : source.alias;
  table.written = quotedName(aliasPrefix_ + table.name);
  QString sql;
  bool bare = false;
  if (source.query) {
    // What is inside can't see its neighbours.
    Scope* const outer = std::exchange(scope_, scope_->outer_);
    const Result rows = inner(*source.query);
    scope_ = outer;
    requireNames(rows.columns, source.at);
    table.columns = rows.columns;
    sql = u'(' + rows.sql + u')';
  } else if (const CatalogView* catalog = catalogView(source.table)) {
    table.columns = catalog->columns;
    const bool more = sameName(catalog->name, u"sysobjects"_s) && schema_.hasRoutines();
    sql = u'(' + catalog->sql + (more ? routineObjects() : QString()) + u')';
  } else if (const auto named = named_.constFind(source.table.toLower()); named != named_.cend()) {
    table.columns = *named;
    sql = quotedName(source.table);
  } else {
    table.columns = columnsOf(source.table, source.at);
    table.stored = source.table;
    sql = quotedName(source.table);
    bare = source.alias.isEmpty() && aliasPrefix_.isEmpty();
  }
  for (const Table& other : scope_->tables)
    if (sameName(other.name, table.name))
      source_.fail(source.at, u"Bảng \"%1\" có hai lần, hãy đặt tên khác cho một bảng"_s.arg(table.name),
                   Error::Kind::Failed);
  scope_->tables.push_back(table);
  return bare ? sql : sql + u" AS "_s + table.written;
}

QList<ColumnInfo> Writer::columnsOf(const QString& table, int at) {
  QList<ColumnInfo> columns = schema_.columns(table);
  if (columns.isEmpty())
    source_.fail(at, u"Không có bảng \"%1\""_s.arg(table), Error::Kind::Failed, kNoTable);
  return columns;
}

}  // namespace sql::tsql
