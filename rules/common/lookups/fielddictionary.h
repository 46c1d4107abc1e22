#pragma once
#include <optional>

#include "rules/common/joining.h"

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

/// Stores how fields show themselves, in one transaction. The rights to edit them stay.
void saveFields(QList<Edited<Field>>& fields, Records records);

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
