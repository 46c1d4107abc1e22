#pragma once
#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <concepts>
#include <initializer_list>
#include <variant>

namespace sql {

/// One value on its way to or from the database. Null is a state of its own, not an empty text; the readers
/// below turn it into "", 0, false or an invalid date, which is what windows show for it.
class Value {
 public:
  enum class Type : quint8 { Null, Integer, Real, Text, DateTime, Blob };

  Value() = default;
  Value(std::nullptr_t) {}
  Value(std::integral auto v) : data_(qint64(v)) {}
  Value(double v) : data_(v) {}
  Value(QString v) : data_(std::move(v)) {}
  Value(const char* utf8) : data_(QString::fromUtf8(utf8)) {}
  Value(QDateTime v) {
    if (v.isValid()) data_ = std::move(v);
  }
  Value(QDate v) : Value(QDateTime(v, QTime(0, 0))) {}
  Value(QByteArray v) : data_(std::move(v)) {}

  Type type() const { return Type(data_.index()); }
  bool isNull() const { return type() == Type::Null; }

  /// Numbers in their shortest exact form, dates as "yyyy-MM-dd" with " HH:mm:ss" when there is a time.
  QString text() const;
  /// The leading number of a text ("12 tiết" gives 12), as the forms of old data need it.
  qint64 integer() const;
  double number() const;
  bool flag() const { return number() != 0; }
  /// Texts are read in every form the database takes ("2024-03-05", "3/5/26", "03/15/2024 08:00").
  QDateTime dateTime() const;
  QDate date() const { return dateTime().date(); }
  QByteArray blob() const;

  /// Same state and same content; for "is it the same to the database" ask the database.
  friend bool operator==(const Value&, const Value&) = default;

 private:
  std::variant<std::monostate, qint64, double, QString, QDateTime, QByteArray> data_;
};

/// The values of a statement's question marks, in order.
using Params = QList<Value>;

}  // namespace sql
