#include "sql/batch.h"

#include "sql/tsqllexer.h"

namespace sql {
namespace {

constexpr size_t kMostCommands = 1000;

/// A "?" of a statement.
struct Place {
  int at = 0;
  bool standsAlone = false;  ///< a whole value, not part of a formula, which may need its type
};

std::vector<Place> placesIn(const QString& sql) {
  const QLatin1String open("("), close(")"), comma(","), equals("="), select("select"), values("values");
  std::vector<Place> places;
  std::vector<bool> holdsValues{true};  // the statement, and each bracket that is open
  tsql::Token before;
  for (const tsql::Token& token : tsql::tokens(tsql::SourceText(sql))) {
    const bool begins =
        before.isSymbol(equals) || before.isSymbol(comma) || before.isSymbol(open) || before.isWord(select);
    if (token.kind == tsql::Token::Kind::Param) places.push_back({token.at, begins && holdsValues.back()});
    if (token.isSymbol(open)) holdsValues.push_back(before.isWord(values));
    if (token.isSymbol(close) && holdsValues.size() > 1) holdsValues.pop_back();
    before = token;
  }
  return places;
}

/// With just the values that it asks for: one too many or too few would shift those of later commands.
Command fitted(const Command& command, const std::vector<Place>& places) {
  if (command.params.size() < std::ssize(places))
    throw Error(
        Error::Kind::Failed,
        QString("Lệnh cần %1 giá trị nhưng chỉ nhận %2.").arg(places.size()).arg(command.params.size()));
  Command fit{command.sql, command.params.first(std::ssize(places)), command.givesIdentity};
  for (qsizetype i = std::ssize(places) - 1; i >= 0; --i)
    if (const Place& place = places[size_t(i)]; place.standsAlone && fit.params[i].isNull()) {
      fit.sql.replace(place.at, 1, "null");
      fit.params.removeAt(i);
    }
  return fit;
}

}  // namespace

std::vector<std::span<const Command>> tripsOf(std::span<const Command> commands) {
  std::vector<std::span<const Command>> trips;
  while (!commands.empty()) {
    size_t count = 1;
    qsizetype params = commands.front().params.size();
    while (count < std::min(commands.size(), kMostCommands) &&
           (params += commands[count].params.size()) <= kMostParams)
      ++count;
    trips.push_back(commands.first(count));
    commands = commands.subspan(count);
  }
  return trips;
}

Command withNullsWritten(const Command& command) {
  return command.params.contains(Value()) ? fitted(command, placesIn(command.sql)) : command;
}

Command scriptOf(std::span<const Command> trip) {
  Command script;
  QHash<QString, std::vector<Place>> known;
  for (const Command& given : trip) {
    auto places = known.find(given.sql);
    if (places == known.end()) places = known.insert(given.sql, placesIn(given.sql));
    const Command command = fitted(given, *places);
    script.params += command.params;
    script.sql += command.sql + "\n;select @@rowcount, " +
                  (command.givesIdentity ? "cast(scope_identity() as bigint);\n" : "0;\n");
  }
  return script;
}

}  // namespace sql
