#include "sql/recordset.h"

#include <map>

#include "sql/connection.h"
#include "sql/driver.h"
#include "sql/rowbuffer.h"

using namespace Qt::StringLiterals;

namespace sql {
namespace {

/// Letter case and non-ASCII letters don't count, so every encoding of a name gives the same number.
size_t nameHash(QAnyStringView name) {
  return name.visit([](auto text) {
    size_t hash = 0;
    for (const auto c : text) {
      const auto code = QChar(c).unicode();
      if (code < 128) hash = hash * 31 + (code | 0x20);
    }
    return hash;
  });
}

}  // namespace

ColumnNames::ColumnNames(QStringList names) : names_(std::move(names)) {
  slots_.assign(std::bit_ceil(size_t(names_.size()) * 2 + 1), -1);
  for (qint16 i = 0; i < names_.size(); ++i) {
    if (find(names_[i]) >= 0) continue;
    size_t slot = nameHash(names_[i]) & (slots_.size() - 1);
    while (slots_[slot] >= 0) slot = (slot + 1) & (slots_.size() - 1);
    slots_[slot] = i;
  }
}

int ColumnNames::find(QAnyStringView name) const {
  for (size_t slot = nameHash(name);; ++slot) {
    const int column = slots_[slot & (slots_.size() - 1)];
    if (column < 0 || QAnyStringView::compare(names_[column], name, Qt::CaseInsensitive) == 0) return column;
  }
}

Value RowBuffer::value(const Cell& cell) const {
  const auto text = [&] { return QByteArrayView(bytes.data() + cell.offset, cell.size); };
  switch (cell.type) {
    case Value::Type::Null:
      return {};
    case Value::Type::Integer:
      return cell.integer;
    case Value::Type::Real:
      return cell.real;
    case Value::Type::Text:
      return QString::fromUtf8(text());
    case Value::Type::Blob:
      return text().toByteArray();
    case Value::Type::DateTime:
      return QDateTime(QDate::fromJulianDay(cell.integer / kDayMilliseconds),
                       QTime::fromMSecsSinceStartOfDay(int(cell.integer % kDayMilliseconds)));
  }
  return {};
}

void RowBuffer::set(int row, int column, const Value& value) {
  switch (value.type()) {
    case Value::Type::Null:
      addNull();
      break;
    case Value::Type::Integer:
      addInteger(value.integer());
      break;
    case Value::Type::Real:
      addReal(value.number());
      break;
    case Value::Type::DateTime: {
      const QDateTime when = value.dateTime();
      addDateTime(when.date().toJulianDay() * kDayMilliseconds + when.time().msecsSinceStartOfDay());
      break;
    }
    case Value::Type::Text:
    case Value::Type::Blob: {
      const QByteArray data = value.blob();
      addBytes(value.type(), data.data(), size_t(data.size()));
      break;
    }
  }
  cells[size_t(row) * columnCount() + column] = cells.back();
  cells.pop_back();
}

struct Recordset::Data : QSharedData {
  /// What waits for `update` in one row: the changed columns with the values that the database has.
  struct Change {
    bool added = false;
    std::map<int, Value> before;
  };

  RowBuffer rows;
  QString sql;
  std::weak_ptr<Connection*> connection;
  std::map<int, Change> changes;
};

namespace {

/// The table that a statement reads, when it reads the rows of just one.
QString onlyTable(const QString& sql) {
  static const QRegularExpression token(
      R"('(?:[^']|'')*'|\[[^\]]*\]|"[^"]*"|--[^\n]*|/\*.*?\*/|[\w#@$]+|\S)",
      QRegularExpression::DotMatchesEverythingOption | QRegularExpression::UseUnicodePropertiesOption);
  static const QSet<QString> combining{"join", "apply", "union", "group"};
  enum { BeforeFrom, Name, AfterName, Conditions } place = BeforeFrom;
  QString table;
  int depth = 0;
  for (auto match = token.globalMatch(sql); match.hasNext();) {
    const QString word = match.next().captured().toLower();
    if (word.startsWith(u"--") || word.startsWith(u"/*")) continue;
    if (word == u")") --depth;
    if (word == u"(" && place == Name) return {};
    if (word == u"(" && ++depth) continue;
    if (depth > 0 || word == u")") continue;
    if (combining.contains(word) || (word == u"," && place == AfterName)) return {};
    if (place == BeforeFrom && word == u"from") {
      place = Name;
    } else if (place == Name) {
      if (word == u".") continue;
      const bool qualifier = match.hasNext() && match.peekNext().captured() == u".";
      table = word;
      if (!qualifier) place = AfterName;
    } else if (place == AfterName && (word == u"where" || word == u"order")) {
      place = Conditions;
    }
  }
  if (table.startsWith(u'[') || table.startsWith(u'"')) table = table.sliced(1, table.size() - 2);
  return table;
}

/// Adds "column = old value" in the form that the column's type can be compared in.
void addCondition(QString& where, Params& params, const QString& column, const QString& type,
                  const Value& old) {
  static const QHash<QString, QString> forms{
      {"real", "%1 = cast(? as real)"},
      {"datetime", "%1 = cast(? as datetime)"},
      {"smalldatetime", "%1 = cast(? as smalldatetime)"},
      {"text", "cast(%1 as nvarchar(max)) = cast(? as nvarchar(max))"},
      {"ntext", "cast(%1 as nvarchar(max)) = cast(? as nvarchar(max))"},
      {"image", "cast(%1 as varbinary(max)) = cast(? as varbinary(max))"},
  };
  where += where.isEmpty() ? u" where " : u" and ";
  if (old.isNull()) {
    where += column + " is null";
  } else {
    where += forms.value(type, "%1 = ?").arg(column);
    params << old;
  }
}

/// The table behind a recordset.
struct Target {
  Target(const QString& sql, const std::weak_ptr<Connection*>& source, const Recordset& rows) {
    const auto alive = source.lock();
    if (!alive) throw Error(Error::Kind::Failed, "Kết nối của dữ liệu này đã đóng.");
    connection = *alive;
    const QString name = onlyTable(sql);
    if (name.isEmpty())
      throw Error(Error::Kind::Failed, "Dữ liệu này lấy từ nhiều bảng nên không sửa trực tiếp được.");
    table = connection->table(name);
    bool keyed = false;
    QList<int> key;
    for (const ColumnInfo& info : connection->columns(name)) {
      const int column = rows.column(info.name);
      if (info.identity && column >= 0) identity = column;
      if (info.key) {
        keyed = column >= 0 && (keyed || key.isEmpty());
        key << column;
      }
      if (column >= 0) fields.insert(column, info);
    }
    if (keyed) {
      this->key = key;
    } else if (identity >= 0) {
      this->key = {identity};
    }
  }

  QString column(int number) const {
    const auto field = fields.constFind(number);
    if (field == fields.cend())
      throw Error(Error::Kind::Failed, QString("Bảng %1 không có cột của dữ liệu đang sửa.").arg(table));
    return bracketed(field->name);
  }

  /// Finds one row again: by its key, without one by all values that were read, and by those of `changed`.
  template <typename Before>
  void addWhere(QString& where, Params& params, const QList<int>& changed, const Before& before) const {
    QList<int> columns = key.isEmpty() ? fields.keys() : key;
    for (const int column : changed)
      if (!columns.contains(column)) columns << column;
    std::sort(columns.begin(), columns.end());
    for (const int number : columns)
      addCondition(where, params, column(number), fields[number].type, before(number));
  }

  Connection* connection = nullptr;
  QString table;
  QList<int> key;
  int identity = -1;
  QHash<int, ColumnInfo> fields;  ///< by the recordset's column number
};

/// A changed row must be there exactly once.
void requireOne(qint64 affected) {
  if (affected == 0)
    throw Error(Error::Kind::Conflict, "Dữ liệu đã được người khác sửa hoặc xóa. Hãy mở lại rồi sửa tiếp.");
  if (affected > 1)
    throw Error(Error::Kind::Conflict, "Bảng có nhiều dòng giống hệt nhau nên không biết sửa dòng nào.");
}

}  // namespace

Recordset::Recordset() : d(new Data) {}
Recordset::Recordset(RowBuffer&& rows, const QString& sql, std::weak_ptr<Connection*> connection)
    : d(new Data) {
  d->rows = std::move(rows);
  d->sql = sql;
  d->connection = std::move(connection);
}
Recordset::Recordset(const Recordset&) = default;
Recordset::Recordset(Recordset&& other) noexcept = default;
Recordset& Recordset::operator=(const Recordset&) = default;
Recordset& Recordset::operator=(Recordset&&) noexcept = default;
Recordset::~Recordset() = default;

int Recordset::rowCount() const { return d ? d->rows.rowCount() : 0; }
int Recordset::columnCount() const { return d ? d->rows.columnCount() : 0; }
QStringList Recordset::columnNames() const { return columnCount() ? d->rows.columns->list() : QStringList(); }
int Recordset::column(QAnyStringView name) const { return columnCount() ? d->rows.columns->find(name) : -1; }

int Recordset::needColumn(QAnyStringView name) const {
  const int number = column(name);
  if (number < 0)
    throw Error(Error::Kind::Failed, QString("Dữ liệu không có cột \"%1\".").arg(name.toString()));
  return number;
}

int Recordset::find(QAnyStringView name, const Value& value, int from) const {
  using Type = Value::Type;
  const int number = needColumn(name);
  const auto trimmedEnd = [](QStringView text) {
    while (text.endsWith(u' ')) text.chop(1);
    return text;
  };
  const auto isNumber = [](Type type) { return type == Type::Integer || type == Type::Real; };
  const QString text = value.text();
  for (int i = std::max(from, 0); i < rowCount(); ++i) {
    const RowBuffer::Cell& cell = d->rows.cell(i, number);
    if (cell.type == Type::Null || value.isNull()) {
      if (cell.type == value.type()) return i;
    } else if (isNumber(cell.type) && isNumber(value.type())) {
      if (d->rows.value(cell).number() == value.number()) return i;
    } else if (trimmedEnd(d->rows.value(cell).text()).compare(trimmedEnd(text), Qt::CaseInsensitive) == 0) {
      return i;
    }
  }
  return -1;
}

int Recordset::addRow() {
  const int row = rowCount();
  d->rows.cells.resize(d->rows.cells.size() + size_t(columnCount()));
  d->changes[row].added = true;
  return row;
}

bool Recordset::isAdded(int row) const {
  const auto change = std::as_const(*d).changes.find(row);
  return change != std::as_const(*d).changes.end() && change->second.added;
}

void Recordset::set(int row, QAnyStringView name, const Value& value) {
  const int number = needColumn(name);
  const Value old = this->row(row)[number];
  Data::Change& change = d->changes[row];
  const auto before = change.before.try_emplace(number, old).first;
  if (!change.added && before->second == value) change.before.erase(before);
  if (!change.added && change.before.empty()) d->changes.erase(row);
  d->rows.set(row, number, value);
}

void Recordset::setAgain(int row, QAnyStringView name) {
  const int number = needColumn(name);
  d->changes[row].before.try_emplace(number, this->row(row)[number]);
}

void Recordset::update() {
  const Data& data = *std::as_const(d);
  if (data.changes.empty()) return;
  const Target target(data.sql, data.connection, *this);
  // Added rows come last in a recordset, so a changed row has freed its key before they want it.
  std::vector<Command> commands;
  for (const auto& [row, change] : data.changes) {
    const auto present = [&, row = row](int number) { return data.rows.value(data.rows.cell(row, number)); };
    Command& command = commands.emplace_back();
    QStringList columns, values;
    QList<int> changed;
    for (const auto& [number, old] : change.before) {
      const Value now = present(number);
      changed << number;
      columns << target.column(number);
      // Written out, a Null takes none of the values that a trip can carry.
      values << (now.isNull() ? u"null"_s : u"?"_s);
      if (!now.isNull()) command.params << now;
    }
    if (change.added) {
      command.sql = "insert into " + target.table +
                    (columns.isEmpty() ? u" default values"_s
                                       : u" (%1) values (%2)"_s.arg(columns.join(u", "), values.join(u", ")));
      command.givesIdentity = target.identity >= 0;
    } else {
      for (qsizetype i = 0; i < columns.size(); ++i) columns[i] += " = " + values[i];
      QString where;
      target.addWhere(where, command.params, changed, [&, &before = change.before](int number) {
        const auto old = before.find(number);
        return old == before.end() ? present(number) : old->second;
      });
      command.sql = "update " + target.table + " set " + columns.join(u", ") + where;
    }
  }

  Transaction transaction(*target.connection);
  const std::vector<Effect> effects = target.connection->runEach(commands);
  for (const Effect& effect : effects) requireOne(effect.affected);
  transaction.commit();

  auto effect = effects.begin();
  for (const auto& [row, change] : d->changes) {
    if (change.added && target.identity >= 0) d->rows.set(row, target.identity, effect->identity);
    ++effect;
  }
  d->changes.clear();
}

void Recordset::remove(int row) {
  const Data& data = *std::as_const(d);
  const auto change = data.changes.find(row);
  const bool waiting = change != data.changes.end();
  if (!waiting || !change->second.added) {
    const Target target(data.sql, data.connection, *this);
    QString where;
    Params params;
    target.addWhere(where, params, {}, [&](int number) {
      if (waiting && change->second.before.contains(number)) return change->second.before.at(number);
      return this->row(row)[number];
    });
    Transaction transaction(*target.connection);
    requireOne(target.connection->runEach({{"delete from " + target.table + where, params}})[0].affected);
    transaction.commit();
  }
  auto& cells = d->rows.cells;
  cells.erase(cells.begin() + row * columnCount(), cells.begin() + (row + 1) * columnCount());
  std::map<int, Data::Change> changes;
  for (auto& [number, kept] : d->changes)
    if (number != row) changes.emplace(number > row ? number - 1 : number, std::move(kept));
  d->changes = std::move(changes);
}

Value Row::operator[](int column) const {
  const RowBuffer& rows = set_->d->rows;
  if (index_ < 0 || index_ >= rows.rowCount() || column < 0 || column >= rows.columnCount())
    throw Error(Error::Kind::Failed,
                QString("Dữ liệu không có dòng %1, cột %2.").arg(index_ + 1).arg(column + 1));
  return rows.value(rows.cell(index_, column));
}

Value Row::operator[](QAnyStringView column) const { return (*this)[set_->needColumn(column)]; }
bool Row::has(QAnyStringView column) const { return set_->column(column) >= 0; }
QString Row::text(int column) const { return (*this)[column].text(); }
QString Row::text(QAnyStringView column) const { return (*this)[column].text(); }
int Row::integer(int column) const {
  return int(std::clamp<qint64>((*this)[column].integer(), std::numeric_limits<int>::min(),
                                std::numeric_limits<int>::max()));
}
int Row::integer(QAnyStringView column) const { return integer(set_->needColumn(column)); }
double Row::number(int column) const { return (*this)[column].number(); }
double Row::number(QAnyStringView column) const { return (*this)[column].number(); }

}  // namespace sql
