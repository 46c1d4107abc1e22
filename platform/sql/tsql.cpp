#include "sql/tsql.h"

#include "sql/embeddedschema.h"
#include "sql/tsqlparser.h"
#include "sql/tsqlwriter.h"

using namespace Qt::StringLiterals;

// Statements: what each comes to in SQLite. Values and queries are the writer's.

namespace sql {
namespace tsql {
namespace {

class Translator {
 public:
  Translator(const SourceText& source, Schema& schema) : source_(source), schema_(schema) {}

  Translation run() {
    for (const Statement& statement : Parser(source_).statements()) add(statement);
    return std::move(result_);
  }

 private:
  void add(const Statement& statement) {
    std::visit([this](const auto& each) { write(each); }, statement);
  }

  EmbeddedStatement& push(const QString& sql, int params = 0) {
    EmbeddedStatement& made = result_.statements.emplace_back();
    made.text = sql.toUtf8();
    for (int i = 0; i < params; ++i) made.params << i;
    return made;
  }

  void pushSchema(const QString& sql) {
    push(sql);
    result_.changesSchema = true;
  }

  void pushSchema(std::function<void(sqlite3*)> action) {
    push({}).action = std::move(action);
    result_.changesSchema = true;
  }

  [[noreturn]] void refuse(int at, const QString& why) const { source_.fail(at, why, Error::Kind::Failed); }

  Writer writer() const {
    Writer made(source_, schema_);
    for (auto each = variables_.cbegin(); each != variables_.cend(); ++each)
      made.setVariable(each.key(), each.value());
    return made;
  }
  int paramsOf(const Writer& writer) const { return std::max(writer.paramCount(), variableParams_); }

  ColumnInfo columnNamed(const QList<ColumnInfo>& columns, const QString& name, int at) const {
    for (const ColumnInfo& column : columns)
      if (sameName(column.name, name)) return column;
    refuse(at, u"Không có cột \"%1\""_s.arg(name));
  }

  // Rows

  void write(const QueryPtr& query) {
    Writer writer = this->writer();
    const Writer::Result made = writer.query(*query);
    const QString& into = query->parts.front().into;
    if (!into.isEmpty()) return selectInto(into, made, paramsOf(writer), query->parts.front().at);
    EmbeddedStatement& statement = push(made.sql, paramsOf(writer));
    statement.returnsRows = true;
    statement.columns = made.columns;
  }

  void selectInto(const QString& table, const Writer::Result& rows, int params, int at) {
    StoredTable made{table};
    for (const ColumnInfo& column : rows.columns) {
      if (column.name.isEmpty()) refuse(at, u"Cột của bảng mới phải có tên"_s);
      const Type type = typeOf(column);
      made.columns.push_back({column.name, type.isUnknown() ? kInt : type});
    }
    create(made, at);
    push(u"INSERT INTO "_s + quotedName(table) + u' ' + rows.sql, params);
  }

  /// The columns that the values go to: all but the one that numbers itself when none are named.
  QList<ColumnInfo> targets(const Insert& insert, const QList<ColumnInfo>& columns, size_t values) const {
    QList<ColumnInfo> found;
    if (insert.columns.isEmpty()) {
      for (const ColumnInfo& column : columns)
        if (!column.identity || values == size_t(columns.size())) found << column;
    }
    for (const QString& name : insert.columns) found << columnNamed(columns, name, insert.at);
    if (size_t(found.size()) != values)
      refuse(insert.at, u"Có %1 giá trị cho %2 cột"_s.arg(values).arg(found.size()));
    return found;
  }

  static QString filled(Written value, const ColumnInfo& column, const QString& table) {
    const QString made = assigned(std::move(value), column);
    return column.identity ? called("own_identity", {made, quoted(table)}) : made;
  }

  void write(const Insert& insert) {
    Writer writer = this->writer();
    const QList<ColumnInfo> columns = writer.columnsOf(insert.table, insert.at);
    const QString start = u"INSERT INTO "_s + quotedName(insert.table);
    if (insert.query) return insertRows(insert, columns, start, writer);
    QStringList names, rows;
    Writer::Scope scope(writer);
    for (const auto& row : insert.rows) {
      if (row.empty()) continue;  // DEFAULT VALUES
      const QList<ColumnInfo> targets = this->targets(insert, columns, row.size());
      QStringList values;
      names.clear();
      for (size_t i = 0; i < row.size(); ++i) {
        const ColumnInfo& target = targets[qsizetype(i)];
        if (!row[i] && insert.rows.size() > 1)
          source_.fail(insert.at, u"DEFAULT chỉ dùng được khi thêm một dòng"_s);
        if (!row[i]) continue;
        names << quotedName(target.name);
        values << filled(writer.value(*row[i]), target, insert.table);
      }
      rows << u'(' + values.join(u", ") + u')';
    }
    push(start + (names.isEmpty() ? u" DEFAULT VALUES"_s
                                  : u" ("_s + names.join(u", ") + u") VALUES "_s + rows.join(u", ")),
         paramsOf(writer));
  }

  void insertRows(const Insert& insert, const QList<ColumnInfo>& columns, const QString& start,
                  Writer& writer) {
    const Writer::Result rows = writer.query(*insert.query);
    const QList<ColumnInfo> targets = this->targets(insert, columns, size_t(rows.columns.size()));
    QStringList names, inner, values;
    for (qsizetype i = 0; i < targets.size(); ++i) {
      names << quotedName(targets[i].name);
      inner << u"\"%1\""_s.arg(i);
      values << filled({inner.back(), typeOf(rows.columns[i])}, targets[i], insert.table);
    }
    const QString into = start + u" ("_s + names.join(u", ") + u") "_s;
    if (values == inner) {
      push(into + rows.sql, paramsOf(writer));
    } else {
      push(into + u"WITH \"~rows\"("_s + inner.join(u", ") + u") AS ("_s + rows.sql + u") SELECT "_s +
               values.join(u", ") + u" FROM \"~rows\""_s,
           paramsOf(writer));
    }
  }

  /// The table that an UPDATE or DELETE changes, and all that it reads to find the rows.
  struct Concerned {
    QString table;    ///< stored name
    QString written;  ///< as the sources call it
    QString sources;
  };
  Concerned concerned(Writer& writer, Writer::Scope& scope, const QString& target, int at,
                      const std::vector<std::unique_ptr<Source>>& from) const {
    Concerned made;
    made.sources = writer.from(from);
    for (const Writer::Table& table : scope.tables)
      if (sameName(table.name, target) && !table.stored.isEmpty())
        made = {table.stored, table.written, made.sources};
    if (!made.table.isEmpty()) return made;
    made = {target, quotedName(target), made.sources.isEmpty() ? QString() : u", "_s + made.sources};
    made.sources.prepend(made.written);
    scope.tables.push_back({target, target, made.written, writer.columnsOf(target, at)});
    return made;
  }

  void write(const Update& update) {
    Writer writer = this->writer();
    Writer::Scope scope(writer);
    const Concerned rows = concerned(writer, scope, update.table, update.at, update.from);
    const QList<ColumnInfo> columns = writer.columnsOf(rows.table, update.at);
    const bool direct = update.from.empty() && !update.top.count;
    QStringList set, found;
    for (const SetTerm& term : update.set) {
      const ColumnInfo column = columnNamed(columns, term.column, term.at);
      if (column.identity) refuse(term.at, u"Không sửa được cột tự đánh số \"%1\""_s.arg(column.name));
      const QString value = assigned(writer.value(*term.value), column);
      const QString name = u"\"%1\""_s.arg(found.size());
      set << quotedName(column.name) + u" = "_s + (direct ? value : u"\"~found\"."_s + name);
      found << value + u" AS "_s + name;
    }
    const QString where = update.where ? u" WHERE "_s + writer.condition(*update.where) : QString();
    const QString table = quotedName(rows.table);
    QString sql = u"UPDATE "_s + table + u" SET "_s + set.join(u", ");
    if (direct) {
      sql += where;
    } else {
      sql += u" FROM (SELECT "_s + rows.written + u".rowid AS \"row\", "_s + found.join(u", ") + u" FROM "_s +
             rows.sources + where + writer.limit(update.top) + u") AS \"~found\" WHERE "_s + table +
             u".rowid = \"~found\".\"row\""_s;
    }
    push(sql, paramsOf(writer));
  }

  void write(const Delete& deletion) {
    Writer writer = this->writer();
    Writer::Scope scope(writer);
    const Concerned rows = concerned(writer, scope, deletion.table, deletion.at, deletion.from);
    const QString where = deletion.where ? u" WHERE "_s + writer.condition(*deletion.where) : QString();
    QString sql = u"DELETE FROM "_s + quotedName(rows.table);
    if (deletion.from.empty() && !deletion.top.count) {
      sql += where;
    } else {
      sql += u" WHERE rowid IN (SELECT "_s + rows.written + u".rowid FROM "_s + rows.sources + where +
             writer.limit(deletion.top) + u')';
    }
    push(sql, paramsOf(writer));
  }

  void write(const Truncate& truncate) {
    push(u"DELETE FROM "_s + quotedName(truncate.table));
    const QList<ColumnInfo> columns = schema_.columns(truncate.table);
    if (std::any_of(columns.begin(), columns.end(), [](const ColumnInfo& column) { return column.identity; }))
      push(u"DELETE FROM sqlite_sequence WHERE name = "_s + quoted(truncate.table) + u" COLLATE NOCASE"_s);
  }

  void write(const IdentityInsert& option) {
    push(u"SELECT "_s + called("allow_identity", {quoted(option.table), option.on ? u"1"_s : u"0"_s}));
  }

  // Tables and views

  StoredColumn stored(const ColumnDefinition& definition) const {
    StoredColumn column{definition.name, definition.type, definition.notNull,
                        definition.identity.has_value()};
    if (definition.initial)
      column.initial = initial(*definition.initial, columnOf(definition.name, definition.type));
    column.initialName = definition.initialName;
    return column;
  }

  QString initial(const Expr& value, const ColumnInfo& column) const {
    Writer writer(source_, schema_);
    const QString made = assigned(writer.value(value), column);
    if (writer.paramCount()) source_.fail(value.at, u"Giá trị mặc định không thể là tham số"_s);
    return made;
  }

  static Key named(Key key, const QString& table) {
    if (key.name.isEmpty())
      key.name = key.primary ? u"PK_"_s + table : u"UQ_"_s + table + u'_' + key.columns.front().name;
    return key;
  }

  void create(const StoredTable& table, int at) {
    if (table.name.startsWith(u'#')) source_.fail(at, u"Tệp dữ liệu không có bảng tạm"_s);
    pushSchema(createTable(table));
    QList<ColumnInfo> columns;
    for (const StoredColumn& column : table.columns) {
      columns << columnOf(column.name, column.type);
      columns.back().identity = column.identity;
    }
    schema_.made(table.name, columns);
  }

  void write(const CreateTable& definition) {
    StoredTable table{definition.table};
    std::vector<Key> keys;
    for (const Key& key : definition.keys) keys.push_back(named(key, table.name));
    for (const ColumnDefinition& column : definition.columns) {
      table.columns.push_back(stored(column));
      if (column.key) keys.push_back(named(*column.key, table.name));
    }
    for (const Key& key : keys)
      for (const KeyColumn& part : key.columns)
        for (StoredColumn& column : table.columns)
          if (key.primary && sameName(column.name, part.name)) column.notNull = true;
    for (const Key& key : keys) addKey(table, key);
    create(table, definition.at);
    for (const Key& key : table.keys) pushSchema(createIndex(table.name, key));
    for (const ColumnDefinition& column : definition.columns)
      if (column.identity.value_or(1) != 1)
        push(u"INSERT INTO sqlite_sequence (name, seq) VALUES (%1, %2)"_s.arg(
            quoted(table.name), QString::number(*column.identity - 1)));
  }

  void write(const AlterTable& alter) {
    TableChange change{alter.table};
    for (const ColumnDefinition& column : alter.add) {
      change.add.push_back(stored(column));
      if (column.key) change.addKeys.push_back(named(*column.key, alter.table));
    }
    for (const ColumnDefinition& column : alter.change) change.change.push_back(stored(column));
    for (const Key& key : alter.addKeys) change.addKeys.push_back(named(key, alter.table));
    for (const AlterTable::NewDefault& value : alter.addDefaults) {
      const ColumnInfo column = columnNamed(schema_.columns(alter.table), value.column, alter.at);
      change.defaults.push_back({column.name, value.name, initial(*value.value, column)});
    }
    change.dropColumns = alter.dropColumns;
    change.dropConstraints = alter.dropConstraints;
    pushSchema([change](sqlite3* file) { alterTable(file, change); });
  }

  void write(const Rename& rename) {
    TableChange change{rename.table};
    change.renamedColumn = rename.column;
    change.newName = rename.newName;
    pushSchema([change](sqlite3* file) { alterTable(file, change); });
  }

  void write(const CreateIndex& index) { pushSchema(createIndex(index.table, index.key)); }

  void write(const DropIndex& drop) {
    pushSchema((drop.ifExists ? u"DROP INDEX IF EXISTS "_s : u"DROP INDEX "_s) +
               quotedName(indexName(drop.table, drop.name)));
  }

  void write(const CreateView& view) {
    Writer writer(source_, schema_);
    Writer::Result made = writer.inner(*view.query);
    if (writer.paramCount()) source_.fail(view.at, u"Khung nhìn không thể có tham số"_s);
    if (!view.columns.isEmpty() && view.columns.size() != made.columns.size())
      refuse(view.at, u"Khung nhìn có %1 tên cho %2 cột"_s.arg(view.columns.size()).arg(made.columns.size()));
    for (qsizetype i = 0; i < view.columns.size(); ++i) made.columns[i].name = view.columns[i];
    writer.requireNames(made.columns, view.at);
    QString list;
    if (!view.columns.isEmpty()) {
      QStringList quotedNames;
      for (const QString& name : view.columns) quotedNames << quotedName(name);
      list = u" ("_s + quotedNames.join(u", ") + u')';
    }
    if (view.replace) pushSchema(u"DROP VIEW "_s + quotedName(view.name));
    pushSchema(u"CREATE VIEW "_s + quotedName(view.name) + list + u" AS "_s + viewTypes(made.columns) + u' ' +
               made.sql);
    schema_.made(view.name, made.columns);
  }

  void write(const Drop& drop) {
    for (const QString& name : drop.names) {
      if (drop.what == Drop::What::Routine) {
        pushSchema([name, ifExists = drop.ifExists](sqlite3* file) { dropRoutine(file, name, ifExists); });
      } else {
        pushSchema((drop.what == Drop::What::Table ? u"DROP TABLE "_s : u"DROP VIEW "_s) +
                   (drop.ifExists ? u"IF EXISTS "_s : QString()) + quotedName(name));
      }
    }
  }

  // Others

  void write(const DefineRoutine& routine) {
    if (routine.replace) pushSchema([name = routine.name](sqlite3* file) { dropRoutine(file, name); });
    for (const QString& statement : keepRoutine(routine.name, routine.text)) pushSchema(statement);
  }

  void write(const Execute& call) {
    const SourceText text(schema_.routine(call.procedure));
    if (text.text().isEmpty()) refuse(call.at, u"Không có thủ tục \"%1\""_s.arg(call.procedure));
    const Routine routine = Parser(text).routine();
    if (routine.value || routine.params.size() != call.args.size())
      refuse(call.at, u"Thủ tục \"%1\" nhận số tham số khác"_s.arg(call.procedure));
    Translator inside(text, schema_);
    Writer writer = this->writer();
    for (size_t i = 0; i < call.args.size(); ++i) {
      const std::optional<Written> value = converted(writer.value(*call.args[i]), routine.params[i].type);
      if (!value) source_.fail(call.args[i]->at, u"Tham số có kiểu khác"_s);
      inside.variables_.insert(routine.params[i].name, *value);
    }
    inside.variableParams_ = paramsOf(writer);
    for (const Statement& statement : routine.body) inside.add(statement);
    result_.statements << inside.result_.statements;
    result_.changesSchema |= inside.result_.changesSchema;
  }

  void write(const std::unique_ptr<If>& choice) {
    Writer writer = this->writer();
    {
      Writer::Scope scope(writer);
      push(u"SELECT "_s + writer.condition(*choice->condition), paramsOf(writer));
    }
    const qsizetype condition = result_.statements.size() - 1;
    for (const Statement& statement : choice->then) addBranch(statement);
    if (!choice->otherwise.empty()) push(u"SELECT 0"_s);
    const qsizetype end = result_.statements.size() - 1;
    result_.statements[condition].passOver = int(end - condition);
    for (const Statement& statement : choice->otherwise) addBranch(statement);
    if (!choice->otherwise.empty())
      result_.statements[end].passOver = int(result_.statements.size() - 1 - end);
  }

  /// A table may be missing that the branch needs: that matters only when the branch is taken.
  void addBranch(const Statement& statement) {
    const qsizetype before = result_.statements.size();
    try {
      add(statement);
    } catch (const Error& error) {
      if (error.number() != kNoTable) throw;
      result_.statements.resize(before);
      push({}).action = [error](sqlite3*) { throw error; };
    }
  }

  void write(const Backup& backup) {
    result_.backupPath = backup.path;
    result_.backupParam = backup.param;
  }

  void write(const Shrink&) { push(u"VACUUM"_s); }
  void write(const Nothing&) {}

  const SourceText& source_;
  Schema& schema_;
  QHash<QString, Written> variables_;
  int variableParams_ = 0;
  Translation result_;
};

}  // namespace
}  // namespace tsql

Translation translate(const QString& tsql, sqlite3* database) {
  const tsql::SourceText source(tsql);
  tsql::Schema schema(database);
  return tsql::Translator(source, schema).run();
}

}  // namespace sql
