#pragma once
#include <QList>
#include <QString>
#include <QStringList>
#include <optional>

namespace lookups {

inline constexpr char kFormatCommand[] = "sys_format";

enum class Records : quint8 { Students, Staff };

/// One field of a record, as lists and record windows show it.
struct Field {
  qint64 id = 0;
  QString name;  ///< column of the table
  QString caption;
  QString note;
  QString kind;  ///< see `GetKieuDuLieuText`
  int group = 0;
  int order = 0;
  bool inLists = false;
  bool inAdmissions = false;
  bool inFees = false;
  bool mandatory = false;  ///< empty values are marked
  QStringList editors;     ///< staff codes; followed by "TS" for the admissions lists
};

/// A table of the records: the record itself, or a page of further rows.
struct FieldPage {
  QString table;
  QString caption;
  QList<Field> fields;
};

/// The record first, in the order of its groups, then its pages.
QList<FieldPage> loadFields(Records records);

/// Stores how fields show themselves, in one transaction: only what differs from the fields as they were
/// `seen` (by their ids), so that what others stored meanwhile stays. The rights to edit them stay, too.
void saveFields(const QList<Field>& fields, const QHash<qint64, Field>& seen, Records records);

/// Who may edit a field in the record window and in the admissions lists. Nothing leaves the right as it is.
struct FieldRight {
  qint64 id = 0;
  std::optional<bool> inRecord;
  std::optional<bool> inAdmissions;
};
/// Stores the rights of these people in one transaction; those of others stay.
void saveFieldRights(const QList<FieldRight>& fields, const QStringList& staff);

/// A field's kind in words.
QString GetKieuDuLieuText(const QString& kind);

}  // namespace lookups
