#include "sql/batch.h"

#include "sql/tsqllexer.h"

namespace sql {
namespace {

constexpr size_t kMostCommands = 1000;

qsizetype paramsIn(const QString& sql) {
  return std::ranges::count(tsql::tokens(tsql::SourceText(sql)), tsql::Token::Kind::Param,
                            &tsql::Token::kind);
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

Command scriptOf(std::span<const Command> trip) {
  Command script;
  QHash<QString, qsizetype> wanted;
  for (const Command& command : trip) {
    auto count = wanted.find(command.sql);
    if (count == wanted.end()) count = wanted.insert(command.sql, paramsIn(command.sql));
    // A value too many or too few would shift those of all later commands.
    if (command.params.size() < *count)
      throw Error(Error::Kind::Failed,
                  QString("Lệnh cần %1 giá trị nhưng chỉ nhận %2.").arg(*count).arg(command.params.size()));
    script.params += command.params.first(*count);
    script.sql += command.sql + "\n;select @@rowcount, " +
                  (command.givesIdentity ? "cast(scope_identity() as bigint);\n" : "0;\n");
  }
  return script;
}

}  // namespace sql
