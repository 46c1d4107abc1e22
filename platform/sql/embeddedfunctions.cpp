#include <sqlite3.h>

#include <charconv>
#include <cmath>
#include <limits>

#include "sql/embeddedcollation.h"
#include "sql/embeddeddates.h"
#include "sql/embeddedlike.h"
#include "sql/tsql.h"
#include "system/clock.h"

using namespace Qt::StringLiterals;

// The functions that translations call where SQLite has none that answers as the server does. A conversion
// that the server refuses is an error here as well.

namespace sql {
namespace {

using Context = sqlite3_context*;
using Args = sqlite3_value**;

std::string_view textOf(sqlite3_value* value) {
  const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
  return {text ? text : "", size_t(sqlite3_value_bytes(value))};
}

void give(Context context, std::string_view text) {
  sqlite3_result_text64(context, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
}

void refuse(Context context, const QString& why) {
  const QByteArray text = why.toUtf8();
  sqlite3_result_error(context, text.data(), int(text.size()));
}

void refuseText(Context context, const QString& what, sqlite3_value* value) {
  const std::string_view text = textOf(value);
  refuse(context,
         u"\"%1\" không phải là %2"_s.arg(QString::fromUtf8(text.data(), qsizetype(text.size())), what));
}

bool isText(sqlite3_value* value) { return sqlite3_value_type(value) == SQLITE_TEXT; }

bool anyNull(int count, Args args) {
  return std::any_of(args, args + count,
                     [](sqlite3_value* value) { return sqlite3_value_type(value) == SQLITE_NULL; });
}

std::string_view trimmed(std::string_view text) {
  const size_t first = text.find_first_not_of(' ');
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(' ') - first + 1);
}

// Numbers

using Number = std::variant<qint64, double>;

/// The number that a text is as a whole; an empty one is 0.
std::optional<Number> readNumber(std::string_view text) {
  text = trimmed(text);
  if (text.empty()) return 0;
  if (text.front() == '+') text.remove_prefix(1);
  const char* const end = text.data() + text.size();
  qint64 whole = 0;
  if (const auto [stop, error] = std::from_chars(text.data(), end, whole);
      error == std::errc() && stop == end)
    return whole;
  double number = 0;
  if (const auto [stop, error] = std::from_chars(text.data(), end, number);
      error == std::errc() && stop == end && std::isfinite(number))
    return number;
  if (compareTexts(text, "true") == 0) return 1;
  if (compareTexts(text, "false") == 0) return 0;
  return std::nullopt;
}

/// The number behind a value that isn't Null; reports a text that is none.
std::optional<Number> numberIn(Context context, sqlite3_value* value) {
  switch (sqlite3_value_type(value)) {
    case SQLITE_INTEGER:
      return sqlite3_value_int64(value);
    case SQLITE_FLOAT:
      return sqlite3_value_double(value);
    default:
      break;
  }
  const std::optional<Number> number = readNumber(textOf(value));
  if (!number) refuseText(context, u"số"_s, value);
  return number;
}

double asDouble(const Number& number) {
  return std::visit([](auto value) { return double(value); }, number);
}

void give(Context context, const Number& number) {
  if (const qint64* whole = std::get_if<qint64>(&number))
    sqlite3_result_int64(context, *whole);
  else
    sqlite3_result_double(context, std::get<double>(number));
}

void numberOf(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  if (const auto number = numberIn(context, args[0])) give(context, *number);
}

/// integer_of(x, type): cut to a whole number that the type holds.
void integerOf(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  const auto number = numberIn(context, args[0]);
  if (!number) return;
  if (isText(args[0]) && !std::holds_alternative<qint64>(*number))
    return refuseText(context, u"số nguyên"_s, args[0]);
  struct Range {
    std::string_view type;
    qint64 low, high;
  };
  static constexpr Range kRanges[] = {
      {"tinyint", 0, 255},
      {"smallint", -32'768, 32'767},
      {"int", std::numeric_limits<int>::min(), std::numeric_limits<int>::max()},
      {"bigint", std::numeric_limits<qint64>::min(), std::numeric_limits<qint64>::max()}};
  const std::string_view type = textOf(args[1]);
  if (type == "bit") return sqlite3_result_int(context, asDouble(*number) != 0);
  for (const Range& range : kRanges) {
    if (range.type != type) continue;
    if (std::abs(asDouble(*number)) < 9.2e18) {
      const qint64 whole = std::visit([](auto value) { return qint64(value); }, *number);
      if (whole >= range.low && whole <= range.high) return sqlite3_result_int64(context, whole);
    }
  }
  refuse(context, u"Số %1 quá lớn"_s.arg(asDouble(*number)));
}

/// number_beside(x, type): a text that meets a whole number takes its type; a number stays what it is.
void numberBeside(Context context, int count, Args args) {
  if (isText(args[0])) return integerOf(context, count, args);
  sqlite3_result_value(context, args[0]);
}

/// A `real` that meets a `float` shows its error: 0.1 is 0.10000000149.
void widened(Context context, int count, Args args) {
  if (!anyNull(count, args)) sqlite3_result_double(context, float(sqlite3_value_double(args[0])));
}

/// Single precision, kept as the shortest decimal number that stands for it: 0.1 is 0.1.
void realOf(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  const auto number = numberIn(context, args[0]);
  if (!number) return;
  char text[32];
  const auto end = std::to_chars(text, text + sizeof text, float(asDouble(*number))).ptr;
  double single = 0;
  std::from_chars(text, end, single);
  sqlite3_result_double(context, single);
}

/// Halves go away from zero. What binary fractions add or take in the last place doesn't count: 2.675 has a
/// half.
double rounded(double number, int digits, bool cut = false) {
  const double scale = std::pow(10.0, std::abs(digits));
  const double whole = digits < 0 ? number / scale : number * scale;
  const double nudged =
      whole + std::copysign(std::abs(whole) * 4 * std::numeric_limits<double>::epsilon(), whole);
  if (!std::isfinite(whole)) return number;
  const double done = cut ? std::trunc(nudged) : std::round(nudged);
  return digits < 0 ? done * scale : done / scale;
}

/// decimal_of(x, digits after the point)
void decimalOf(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  if (const auto number = numberIn(context, args[0]))
    sqlite3_result_double(context, rounded(asDouble(*number), sqlite3_value_int(args[1])));
}

/// round_to(x, digits, cut)
void roundTo(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL || sqlite3_value_type(args[1]) == SQLITE_NULL) return;
  const double done =
      rounded(sqlite3_value_double(args[0]), sqlite3_value_int(args[1]), sqlite3_value_int(args[2]));
  if (sqlite3_value_type(args[0]) == SQLITE_INTEGER)
    sqlite3_result_int64(context, qint64(done));
  else
    sqlite3_result_double(context, done);
}

void divisor(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) != SQLITE_NULL && sqlite3_value_double(args[0]) == 0)
    return refuse(context, u"Phép chia cho số 0"_s);
  sqlite3_result_value(context, args[0]);
}

void isNumeric(Context context, int, Args args) {
  const bool text = isText(args[0]);
  sqlite3_result_int(context,
                     text ? !trimmed(textOf(args[0])).empty() && readNumber(textOf(args[0])).has_value()
                          : sqlite3_value_type(args[0]) != SQLITE_NULL);
}

// Texts

/// A number as the server writes it: six digits at most, "1.23457e+006".
std::string writtenNumber(double number) {
  char text[40];
  std::snprintf(text, sizeof text, "%.6g", number + 0.0);
  std::string written = text;
  if (const size_t exponent = written.find('e'); exponent != written.npos && written.size() - exponent == 4)
    written.insert(exponent + 2, 1, '0');
  return written;
}

/// number_text(x, width, digits after the point)
void numberText(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const int digits = std::clamp(sqlite3_value_int(args[2]), 0, 16);
  char text[400];
  const int length = std::snprintf(text, sizeof text, "%*.*f", std::clamp(sqlite3_value_int(args[1]), 0, 50),
                                   digits, rounded(sqlite3_value_double(args[0]), digits));
  give(context, {text, size_t(length)});
}

void textOfValue(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_FLOAT)
    return give(context, writtenNumber(sqlite3_value_double(args[0])));
  if (sqlite3_value_type(args[0]) != SQLITE_NULL) give(context, textOf(args[0]));
}

/// code_of(x, column): a text, never a number.
void codeOf(Context context, int count, Args args) {
  const int type = sqlite3_value_type(args[0]);
  if (type != SQLITE_INTEGER && type != SQLITE_FLOAT) return textOfValue(context, count, args);
  refuse(context, u"Cột \"%1\" là chuỗi, không so sánh được với số %2"_s.arg(
                      QString::fromUtf8(textOf(args[1]).data()), QString::fromUtf8(textOf(args[0]).data())));
}

size_t lengthOf(std::string_view text) {
  return size_t(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

/// The part of a text from a character on; `count` characters of it.
std::string_view part(std::string_view text, size_t from, size_t count) {
  size_t at = 0;
  const auto skip = [&](size_t characters) {
    while (at < text.size() && characters > 0) {
      ++at;
      while (at < text.size() && (text[at] & 0xC0) == 0x80) ++at;
      --characters;
    }
  };
  skip(from);
  const size_t start = at;
  skip(count);
  return text.substr(start, at - start);
}

/// The text that a column of so many characters takes; trailing blanks may be cut, anything else is an error
/// that names the column.
std::optional<std::string> fitted(Context context, Args args) {
  std::string text = sqlite3_value_type(args[0]) == SQLITE_FLOAT
                         ? writtenNumber(sqlite3_value_double(args[0]))
                         : std::string(textOf(args[0]));
  const size_t room = size_t(sqlite3_value_int64(args[1]));
  if (text.size() <= room) return text;
  const size_t length = lengthOf(text);
  if (length <= room) return text;
  const std::string_view kept = part(text, 0, room);
  if (std::string_view(text).find_first_not_of(' ', kept.size()) == std::string_view::npos)
    return std::string(kept);
  const std::string_view column = textOf(args[2]);
  refuse(context, u"Cột \"%1\" chỉ nhận %2 ký tự, giá trị có %3 ký tự: \"%4\""_s
                      .arg(QString::fromUtf8(column.data(), qsizetype(column.size())))
                      .arg(room)
                      .arg(length)
                      .arg(QString::fromStdString(text).left(60)));
  return std::nullopt;
}

/// fit(x, characters, column)
void fit(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  if (const auto text = fitted(context, args)) give(context, *text);
}

/// pad(x, characters, column): the same, filled up with blanks.
void pad(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  std::optional<std::string> text = fitted(context, args);
  if (!text) return;
  text->append(size_t(sqlite3_value_int64(args[1])) - lengthOf(*text), ' ');
  give(context, *text);
}

void refuseLength(Context context) { refuse(context, u"Độ dài không được âm"_s); }

void leftPart(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const qint64 length = sqlite3_value_int64(args[1]);
  if (length < 0) return refuseLength(context);
  give(context, part(textOf(args[0]), 0, size_t(length)));
}

void rightPart(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const qint64 length = sqlite3_value_int64(args[1]);
  if (length < 0) return refuseLength(context);
  const std::string_view text = textOf(args[0]);
  const size_t whole = lengthOf(text);
  give(context, part(text, whole - std::min(whole, size_t(length)), whole));
}

/// Characters before the first are counted as well: middle_part('abc', 0, 2) is "a".
void middlePart(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const qint64 start = sqlite3_value_int64(args[1]), length = sqlite3_value_int64(args[2]);
  if (length < 0) return refuseLength(context);
  const qint64 from = std::max<qint64>(start, 1);
  give(context, part(textOf(args[0]), size_t(from - 1), size_t(std::max<qint64>(start + length - from, 0))));
}

/// repeated(text, times)
void repeated(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  std::string all;
  for (qint64 left = sqlite3_value_int64(args[1]); left > 0; --left) all += textOf(args[0]);
  give(context, all);
}

void upper(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  const std::string_view text = textOf(args[0]);
  give(context, QString::fromUtf8(text.data(), qsizetype(text.size())).toUpper().toStdString());
}

void lower(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) == SQLITE_NULL) return;
  const std::string_view text = textOf(args[0]);
  give(context, QString::fromUtf8(text.data(), qsizetype(text.size())).toLower().toStdString());
}

/// Where `wanted` first begins in `text`, in bytes, with the end of what matched; npos when nowhere.
std::pair<size_t, size_t> findText(std::string_view text, std::string_view wanted, size_t from) {
  for (std::string_view rest = text.substr(from); !rest.empty(); takeCharacter(rest)) {
    std::string_view here = rest, left = wanted;
    while (!left.empty() && !here.empty() && weightOf(takeCharacter(left)) == weightOf(takeCharacter(here)))
      if (left.empty()) return {text.size() - rest.size(), text.size() - here.size()};
  }
  return {std::string_view::npos, 0};
}

/// char_index(wanted, text, first character)
void charIndex(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const std::string_view wanted = textOf(args[0]), text = textOf(args[1]);
  const size_t from = size_t(std::max<qint64>(sqlite3_value_int64(args[2]), 1) - 1);
  if (wanted.empty()) return sqlite3_result_int(context, 0);
  const size_t found = findText(text, wanted, part(text, 0, from).size()).first;
  sqlite3_result_int64(context, found == text.npos ? 0 : qint64(lengthOf(text.substr(0, found))) + 1);
}

void replaceText(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const std::string_view text = textOf(args[0]), wanted = textOf(args[1]), other = textOf(args[2]);
  if (wanted.empty()) return give(context, text);
  std::string done;
  size_t at = 0;
  for (;;) {
    const auto [found, end] = findText(text, wanted, at);
    done += text.substr(at, found == text.npos ? found : found - at);
    if (found == text.npos) return give(context, done);
    done += other;
    at = end;
  }
}

/// like_text(text, pattern, escape)
void likeText(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  auto* pattern = static_cast<LikePattern*>(sqlite3_get_auxdata(context, 1));
  std::unique_ptr<LikePattern> made;
  if (!pattern) {
    made = std::make_unique<LikePattern>(textOf(args[1]), count > 2 ? textOf(args[2]) : std::string_view());
    pattern = made.get();
  }
  sqlite3_result_int(context, pattern->matches(textOf(args[0])));
  if (made)
    sqlite3_set_auxdata(context, 1, made.release(),
                        [](void* kept) { delete static_cast<LikePattern*>(kept); });
}

/// like_start(pattern): the letters that every match begins with.
void likeStart(Context context, int, Args args) {
  if (sqlite3_value_type(args[0]) != SQLITE_NULL) give(context, LikePattern::start(textOf(args[0])));
}

// Dates

std::optional<Moment> momentIn(Context context, sqlite3_value* value, int style = 0) {
  if (!isText(value)) {
    const double days = sqlite3_value_double(value);
    const double whole = std::floor(days);
    return Moment{QDate(1900, 1, 1).addDays(qint64(whole)),
                  int(std::lround((days - whole) * 86'400'000)) % 86'400'000};
  }
  std::optional<Moment> moment = readMoment(textOf(value), style);
  if (!moment) refuseText(context, u"ngày"_s, value);
  return moment;
}

/// date_of(x, style)
void dateOf(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  if (const auto moment = momentIn(context, args[0], count > 1 ? sqlite3_value_int(args[1]) : 0))
    give(context, stored(*moment));
}

/// To the nearest minute, as a smalldatetime is kept.
void minuteOf(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const auto moment = momentIn(context, args[0]);
  if (!moment) return;
  Moment nearest = *plus("ms", 30'001, *moment);
  nearest.milliseconds -= nearest.milliseconds % 60'000;
  give(context, stored(nearest));
}

/// date_text(x, style)
void dateText(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const auto moment = momentIn(context, args[0]);
  if (!moment) return;
  const int style = sqlite3_value_int(args[1]);
  if (const auto text = writtenMoment(*moment, style))
    give(context, *text);
  else
    refuse(context, u"Không có kiểu ngày %1"_s.arg(style));
}

void datePart(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  if (const auto moment = momentIn(context, args[1]))
    if (const auto number = partOf(*moment, textOf(args[0]))) sqlite3_result_int64(context, *number);
}

void dateDifference(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const auto from = momentIn(context, args[1]), to = momentIn(context, args[2]);
  if (!from || !to) return;
  if (const auto number = difference(textOf(args[0]), *from, *to)) sqlite3_result_int64(context, *number);
}

void datePlus(Context context, int count, Args args) {
  if (anyNull(count, args)) return;
  const auto moment = momentIn(context, args[2]);
  if (!moment) return;
  if (const auto later = plus(textOf(args[0]), sqlite3_value_int64(args[1]), *moment))
    give(context, stored(*later));
}

void isDate(Context context, int, Args args) {
  sqlite3_result_int(context,
                     isText(args[0]) && !trimmed(textOf(args[0])).empty() && readMoment(textOf(args[0])));
}

/// To the second.
void present(Context context, int, Args) {
  const QDateTime now = sys::now();
  give(context, stored({now.date(), now.time().msecsSinceStartOfDay() / 1000 * 1000}));
}

// only_value(x): the value of a query that may give one row at the most.

void takeOnlyValue(Context context, int, Args args) {
  auto* kept = static_cast<sqlite3_value**>(sqlite3_aggregate_context(context, sizeof(sqlite3_value*)));
  if (!kept) return sqlite3_result_error_nomem(context);
  if (*kept) return refuse(context, u"Truy vấn con cho nhiều hơn một giá trị"_s);
  *kept = sqlite3_value_dup(args[0]);
}

void giveOnlyValue(Context context) {
  auto* kept = static_cast<sqlite3_value**>(sqlite3_aggregate_context(context, 0));
  if (!kept || !*kept) return;
  sqlite3_result_value(context, *kept);
  sqlite3_value_free(*kept);
}

// Identities

/// The table that SET IDENTITY_INSERT was last turned on for; one for each connection, as on a server.
struct IdentityState {
  std::string table;
};

/// allow_identity(table, on)
void allowIdentity(Context context, int, Args args) {
  auto& state = *static_cast<IdentityState*>(sqlite3_user_data(context));
  if (sqlite3_value_int(args[1]))
    state.table = textOf(args[0]);
  else if (compareTexts(state.table, textOf(args[0])) == 0)
    state.table.clear();
}

/// own_identity(value, table): the value, where the table takes a number of the caller's.
void ownIdentity(Context context, int, Args args) {
  const auto& state = *static_cast<IdentityState*>(sqlite3_user_data(context));
  if (compareTexts(state.table, textOf(args[1])) == 0) return sqlite3_result_value(context, args[0]);
  const std::string_view table = textOf(args[1]);
  refuse(context, u"Bảng \"%1\" tự đánh số, không nhận số cho sẵn khi IDENTITY_INSERT đang tắt"_s.arg(
                      QString::fromUtf8(table.data(), qsizetype(table.size()))));
}

struct Function {
  const char* name;
  int args;  ///< -1 for any number
  void (*run)(Context, int, Args);
};

constexpr Function kFunctions[] = {
    {"number_of", 1, numberOf},
    {"integer_of", 2, integerOf},
    {"number_beside", 2, numberBeside},
    {"real_of", 1, realOf},
    {"widened", 1, widened},
    {"code_of", 2, codeOf},
    {"decimal_of", 2, decimalOf},
    {"round_to", 3, roundTo},
    {"divisor", 1, divisor},
    {"is_numeric", 1, isNumeric},
    {"text_of", 1, textOfValue},
    {"number_text", 3, numberText},
    {"fit", 3, fit},
    {"pad", 3, pad},
    {"left_part", 2, leftPart},
    {"right_part", 2, rightPart},
    {"middle_part", 3, middlePart},
    {"upper_text", 1, upper},
    {"lower_text", 1, lower},
    {"char_index", 3, charIndex},
    {"replace_text", 3, replaceText},
    {"like_text", -1, likeText},
    {"like_start", 1, likeStart},
    {"repeated", 2, repeated},
    {"date_of", -1, dateOf},
    {"minute_of", 1, minuteOf},
    {"date_text", 2, dateText},
    {"date_part", 2, datePart},
    {"date_difference", 3, dateDifference},
    {"date_plus", 3, datePlus},
    {"is_date", 1, isDate},
};

void check(sqlite3* database, int code) {
  if (code != SQLITE_OK) throw Error(Error::Kind::Failed, QString::fromUtf8(sqlite3_errmsg(database)), code);
}

}  // namespace

void prepareEmbedded(sqlite3* database) {
  constexpr int kPure = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS;
  for (const Function& function : kFunctions)
    check(database, sqlite3_create_function_v2(database, function.name, function.args, kPure, nullptr,
                                               function.run, nullptr, nullptr, nullptr));
  check(database, sqlite3_create_function_v2(database, "present", 0, SQLITE_UTF8 | SQLITE_INNOCUOUS, nullptr,
                                             present, nullptr, nullptr, nullptr));
  check(database, sqlite3_create_function_v2(database, "only_value", 1, kPure, nullptr, nullptr,
                                             takeOnlyValue, giveOnlyValue, nullptr));
  check(database, sqlite3_create_collation_v2(
                      database, "vietnamese", SQLITE_UTF8, nullptr,
                      [](void*, int sizeA, const void* a, int sizeB, const void* b) {
                        return compareTexts({static_cast<const char*>(a), size_t(sizeA)},
                                            {static_cast<const char*>(b), size_t(sizeB)});
                      },
                      nullptr));

  // The state goes with the function that is registered last.
  auto* state = new IdentityState;
  check(database, sqlite3_create_function_v2(database, "allow_identity", 2, SQLITE_UTF8, state, allowIdentity,
                                             nullptr, nullptr, nullptr));
  check(database,
        sqlite3_create_function_v2(database, "own_identity", 2, SQLITE_UTF8, state, ownIdentity, nullptr,
                                   nullptr, [](void* kept) { delete static_cast<IdentityState*>(kept); }));
  // A word in double quotes is a name, and a mistyped one an error, not a text.
  sqlite3_db_config(database, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
  sqlite3_db_config(database, SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
}

}  // namespace sql
