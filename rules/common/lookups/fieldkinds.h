#pragma once
#include "rules/common/condition.h"
#include "widgets/comboitem.h"

// The fields of the field dictionary (`udeSysFields`), and what their kinds (`Kieu`) mean to everything that
// shows or edits a record.

enum class FieldKind : quint8 {
  Tick,    ///< "11"
  Number,  ///< "2" to "7"
  Date,    ///< "135"
  Text,    ///< "202", and any other number
  Memo,    ///< "203"
  // These store a code and show a name.
  Major,         ///< "MNG"
  Place,         ///< "MDP"
  School,        ///< "MTR"
  MilitaryUnit,  ///< "MDQ"
  PayScale,      ///< "MBL", "MPC"
  State,         ///< "COD"
  Category,      ///< any other text names a group of the category dictionary
};
FieldKind fieldKind(const QString& kind);
inline bool isCoded(FieldKind kind) { return kind >= FieldKind::Major; }

struct RecordField {
  QString name;  ///< column of the table
  QString caption;
  QString kind;
  int size = 0;  ///< characters of a text
  bool mandatory = false;
};
/// The fields of a record table or of one of its pages that are in use and meet the condition ("ViewList =
/// 1"), in their order. Names that the table has no column for are left out.
QList<RecordField> recordFields(const QString& table, const Condition& which = {});

/// Whether a field has one of these names, in any letter case.
bool isField(const QString& field, std::initializer_list<const char*> names);
/// Whether the field tells who made the record or changed it last, or when: nobody types these.
bool isStampField(const QString& field);
/// Whether the field holds a password. It is never shown: `kSecretShown` stands for it.
bool isSecretField(const QString& field);
inline constexpr char kSecretShown[] = "*****";
/// Whether the field holds an address, for which the address picker opens.
bool isAddressField(const QString& field);
/// Whether the field holds an amount of money, whose thousands stand apart.
bool isMoneyField(const QString& field);
/// Whether the school enters addresses through that picker only (setting "nhapdiachicodinh").
bool picksAddresses();

/// A stored value as people read it: names for codes, also in the stamps, "1" or "0" for a tick, nothing for
/// a number 0.
QString fieldText(const QString& field, const QString& kind, const sql::Value& value);
/// What a coded field can hold, named as `fieldText` does. Majors are those of `faculty`, or all.
ui::ComboItems fieldItems(const QString& kind, const QString& faculty = {});
