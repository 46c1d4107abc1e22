#pragma once
#include <QDeadlineTimer>
#include <QHash>
#include <chrono>

#include "rules/common/codes.h"
#include "rules/common/database.h"

// Rows of the main database kept in memory. Lists look up names for every row; these ask the database once.
//
// Rows are read again after any statement of this program that may have written their table, and when they
// are too old. That takes five minutes for the catalogues, a few seconds for what belongs to students: so
// late may a change made at another workstation show. Nobody has to announce a change.
//
// Codes are found whatever their letter case and the blanks around them. `fold` puts a row into the item of
// its code, so an item can hold one row or gather several. What the look-ups hand out are copies: they stay
// as they are when the table is read again.

/// Grows when the user wants to see at once what changed at other workstations; every table is read again
/// then.
inline int gLookupReadings = 0;
inline void LoadLookupCaches() { ++gLookupReadings; }

/// How old rows that belong to students may become. Whoever counts statements makes it long, or their number
/// would depend on how fast the machine is.
inline std::chrono::seconds gStudentRowsAge{5};

inline QString lookupKey(const QString& code) { return code.trimmed().toLower(); }

/// For what gates remember: whoever writes is judged by what stands now, not by what stood some minutes ago.
class JudgedMemory {
 public:
  /// Once in each transaction; see `sql::Transaction::moment`.
  bool mustReadAnew() {
    const qint64 moment = sql::Transaction::moment();
    return moment != 0 && moment != std::exchange(moment_, moment);
  }

 private:
  qint64 moment_ = 0;
};

/// A small table, kept whole.
template <class Item>
class CachedTable {
 public:
  using Fold = void (*)(Item&, const sql::Row&);

  CachedTable(const char* table, const char* keyColumn, const char* select, Fold fold)
      : table_(table), select_(select), keyColumn_(keyColumn), fold_(fold) {}

  /// An empty item for an unknown code.
  Item operator[](const QString& code) { return all().value(lookupKey(code)); }

  /// The same for gates: in a transaction, as the table stands there.
  Item judged(const QString& code) {
    if (judged_.mustReadAnew()) forget();
    return (*this)[code];
  }

  /// Everything, in no order. Pointers into it stay good until the table was read again twice.
  const QHash<QString, Item>& all() {
    const qint64 write = db().lastWrite(table_);
    if (write == write_ && reading_ == gLookupReadings && !age_.hasExpired()) return items_;
    const sql::Recordset rows = db().query(select_);
    const int key = rows.column(keyColumn_);
    previous_ = std::exchange(items_, {});
    for (const sql::Row row : rows) fold_(items_[lookupKey(row.text(key))], row);
    write_ = write;
    reading_ = gLookupReadings;
    age_.setRemainingTime(std::chrono::minutes(5));
    return items_;
  }

  /// For a change that didn't go through `db()`.
  void forget() { write_ = 0; }

 private:
  const QString table_, select_;
  const char* const keyColumn_;
  const Fold fold_;
  QHash<QString, Item> items_, previous_;
  JudgedMemory judged_;
  qint64 write_ = 0;
  int reading_ = 0;
  QDeadlineTimer age_;
};

/// Rows that belong to students, read for a whole class when the first of its students is asked for. Who
/// goes on to a second class gets the whole major, so a list costs two statements for each major in it.
template <class Item>
class CachedStudents {
 public:
  using Fold = void (*)(Item&, const sql::Row&);

  /// `select` has one "?" for the students' codes, "... where mahs like ?", and gives the column `mahs`.
  CachedStudents(const char* table, const char* select, Fold fold)
      : table_(table), select_(select), fold_(fold) {}

  Item operator[](const QString& student) { return ofClass(student).value(lookupKey(student)); }

  /// The students of a class, in no order. Good until the next look-up.
  const QHash<QString, Item>& ofClass(const QString& code) {
    static const QHash<QString, Item> none;
    if (code.trimmed().size() < kClassCode) return none;
    const QString classCode = lookupKey(code).left(kClassCode);
    if (const qint64 write = db().lastWrite(table_); write != write_) {
      majors_.clear();
      write_ = write;
    }
    const QString majorCode = classCode.left(kMajorCode);
    auto major = majors_.find(majorCode);
    if (major == majors_.end() || major->age.hasExpired()) {
      erase_if(majors_, [](const auto& known) { return known.value().age.hasExpired(); });
      major = majors_.insert(majorCode, read(classCode));
    } else if (!classCode.startsWith(major->prefix)) {
      *major = read(majorCode);
    }
    const auto found = major->classes.constFind(classCode);
    return found == major->classes.cend() ? none : *found;
  }

 private:
  struct Reading {
    QString prefix;  ///< the class or the major that was read
    QHash<QString, QHash<QString, Item>> classes;
    QDeadlineTimer age;
  };

  Reading read(const QString& prefix) const {
    Reading reading{.prefix = prefix};
    for (const sql::Row row : db().query(select_, {prefix + '%'})) {
      const QString student = lookupKey(row.text("mahs"));
      fold_(reading.classes[student.left(kClassCode)][student], row);
    }
    reading.age.setRemainingTime(gStudentRowsAge);
    return reading;
  }

  const QString table_, select_;
  const Fold fold_;
  QHash<QString, Reading> majors_;
  qint64 write_ = 0;
};
