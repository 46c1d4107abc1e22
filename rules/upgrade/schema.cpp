#include "rules/upgrade/schema.h"

#include <QFile>
#include <QRegularExpression>

#include "sql/value.h"

namespace schema {
namespace {

constexpr char kMarkTable[] = "udediem";
const QStringList kSubjects = {"settings",  "catalogue", "students", "staff",   "marks",
                               "timetable", "exams",     "fees",     "printing"};

QString read(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error("cannot read " + path.toStdString());
  return QString::fromUtf8(file.readAll());
}

QStringList statements(const QString& file) {
  static const QRegularExpression separator("^GO\\s*$", QRegularExpression::MultilineOption);
  static const QRegularExpression comments("^--.*\\n", QRegularExpression::MultilineOption);
  QStringList all;
  for (QString text : read(":/schema/" + file + ".sql").split(separator))
    if (text = text.remove(comments).trimmed(); !text.isEmpty()) all += text;
  return all;
}

/// The files write each column on a line of its own: "  name  definition,  -- what it holds".
Table parseTable(const QString& statement) {
  static const QRegularExpression head("^create table (\\S+) \\("), comment(",?\\s*(--.*)?$"),
      line("^  \\[?(\\w+)\\]?\\s+(.+)$");
  Table table{.name = head.match(statement).captured(1), .create = statement};
  for (QString text : statement.split('\n')) {
    const QRegularExpressionMatch column = line.match(text.remove(comment));
    if (column.hasMatch() && column.captured(1) != "constraint")
      table.columns += Column{column.captured(1), column.captured(2)};
  }
  return table;
}

QList<Table> readTables(const QString& file) {
  QList<Table> all;
  for (const QString& statement : statements(file)) {
    if (statement.startsWith("create table "))
      all += parseTable(statement);
    else
      all.last().indexes += statement;
  }
  return all;
}

QList<Object> readObjects(const QString& file) {
  static const QRegularExpression head("^create (\\w+) (\\w+)");
  QList<Object> all;
  for (const QString& statement : statements(file)) {
    const QRegularExpressionMatch match = head.match(statement);
    all += Object{match.captured(1), match.captured(2), statement};
  }
  return all;
}

/// What a major's mark table is to be.
Table tableOfMajor(QString name) {
  static const QRegularExpression code("^" + QString(kMarkTable) + "\\w+$",
                                       QRegularExpression::CaseInsensitiveOption);
  if (!code.match(name).hasMatch())
    throw std::runtime_error("no table " + name.toStdString() + " in the school's schema");
  Table table = readTables("marktable").first();
  table.name = name;
  table.create.replace("{table}", name);
  table.indexes.replaceInStrings("{table}", name);
  return table;
}

}  // namespace

const Column& Table::column(QAnyStringView wanted) const {
  for (const Column& column : columns)
    if (QAnyStringView::compare(column.name, wanted, Qt::CaseInsensitive) == 0) return column;
  throw std::runtime_error("no column " + wanted.toString().toStdString() + " in " + name.toStdString());
}

const QList<Table>& tables() {
  static const QList<Table> all = [] {
    QList<Table> read;
    for (const QString& subject : kSubjects) read += readTables(subject);
    return read;
  }();
  return all;
}

Table table(const QString& name) {
  for (const Table& table : tables())
    if (table.name.compare(name, Qt::CaseInsensitive) == 0) return table;
  return tableOfMajor(name);
}

const QList<Object>& views() {
  static const QList<Object> all = readObjects("views");
  return all;
}

const QList<Object>& routines() {
  static const QList<Object> all = readObjects("functions");
  return all;
}

QList<Table> outsideTables(const QString& database) { return readTables(database); }

void create(sql::Connection& connection, const Table& table) {
  connection.exec(table.create);
  for (const QString& index : table.indexes) connection.exec(index);
}

int Rows::column(const QString& name) const {
  const auto found = std::ranges::find_if(
      columns, [&](const QString& column) { return column.compare(name, Qt::CaseInsensitive) == 0; });
  if (found == columns.end())
    throw std::runtime_error("no column " + name.toStdString() + " in " + table.toStdString());
  return int(found - columns.begin());
}

Rows seed(const QString& table) { return readRows(":/schema/" + table + ".tsv", table); }

Rows readRows(const QString& path, const QString& table) {
  const QStringList lines = read(path).split('\n', Qt::SkipEmptyParts);
  Rows seed{.table = table, .columns = lines.first().split('\t')};
  for (const QString& line : lines.mid(1)) seed.rows += line.split('\t');
  return seed;
}

void insert(sql::Connection& connection, const Rows& seed) {
  const Table& table = schema::table(seed.table);
  QList<bool> isText;
  for (const QString& name : seed.columns) isText += table.column(name).definition.startsWith('n');
  QList<sql::Params> params;
  for (const QStringList& row : seed.rows) {
    sql::Params values;
    for (int i = 0; i < row.size(); ++i)
      values += row[i].isEmpty() ? sql::Value()
                : isText[i]      ? sql::Value(row[i])
                                 : sql::Value(row[i].toDouble());
    params += values;
  }
  connection.execMany("insert into " + seed.table + " (" + seed.columns.join(", ") + ") values (" +
                          sql::placeholders(seed.columns.size()) + ")",
                      params);
}

}  // namespace schema
