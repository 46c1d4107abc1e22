#pragma once
#include <QDate>
#include <QStringList>
#include <functional>

#include "rules/common/messages.h"
#include "sql/value.h"

// Several clerks have the same rows open. A rule that reads a row anew when it saves lays what its user
// changed over it, so that nobody's work is taken back. (`sql::Recordset::update` does so by itself.)

/// A row as a window has it.
template <class Row>
struct Edited {
  Row seen;  ///< as it was read
  Row now;   ///< as the user left it
};

/// A colleague was faster with the same field. The edits that the rule was given hold his values there, and
/// count as read anew; what else was typed still stands in them. A window shows them and can save again.
class Overtaken : public Refusal {
 public:
  using Refusal::Refusal;
};

/// A field with its caption on the screen, and its values in words where they aren't texts.
template <class Row, class Field>
struct Part {
  const char* caption;
  Field Row::*field;
  std::type_identity_t<std::function<QString(const Field&)>> inWords = {};
};

/// What one action lays over the stored rows:
///
///     Joining joining;
///     for (Edited<Exam>& edit : edits)
///       joining.lay(edit, stored[edit.seen.id], edit.seen.name, Part{"Giờ thi", &Exam::time}, ...);
///     joining.finish();  // now every `edit.now` can be judged, and stored
class Joining {
 public:
  template <class Edit, class Row, class... Parts>
    requires requires(Edit& edit) { edit.seen; }
  void lay(Edit& edit, const Row& stored, const QString& name, const Parts&... parts) {
    (lay(edit.seen.*parts.field, edit.now.*parts.field, stored.*parts.field, name + " - " + parts.caption,
         parts.inWords),
     ...);
  }

  /// `now` becomes what the field is to be, and `seen` what it is.
  template <class Field>
  void lay(Field& seen, Field& now, const Field& stored, const QString& caption,
           const std::function<QString(const Field&)>& inWords = {}) {
    if (now == seen)
      seen = now = stored;
    else
      layTyped(seen, now, stored, caption, inWords);
  }

  /// The same for a field that was typed in any case. Who types what he has read there means it, too.
  template <class Field>
  void layTyped(Field& seen, Field& now, const Field& stored, const QString& caption,
                const std::function<QString(const Field&)>& inWords = {}) {
    const bool overtaken = !isSame(seen, stored);
    if (now != stored && overtaken)
      lose(caption, inWords ? inWords(stored) : words(stored), inWords ? inWords(now) : words(now));
    if (overtaken) now = stored;
    seen = stored;
  }

  /// The same for a long text, which the message cuts: what was typed stands below the colleague's then.
  void layNote(QString& seen, QString& now, const QString& stored, const QString& caption);

  /// Where the edits themselves stay as they are: only finds what was typed over a colleague's entry.
  template <class Field>
  void refuse(Field seen, Field now, const Field& stored, const QString& caption,
              const std::function<QString(const Field&)>& inWords = {}) {
    layTyped(seen, now, stored, caption, inWords);
  }

  /// For what is no field: names what is stored in its place.
  void lose(const QString& caption, const QString& stored, const QString& typed);

  /// For a row that was read and has been deleted since: a change to one of its fields doesn't bring it back.
  /// The rule leaves in the edit what the window is to show without it.
  void loseRow(const QString& name);

  /// Throws `Overtaken` with both values of each field that colleagues have changed, too, and lost rows.
  void finish() const;

 private:
  /// Blanks around a text may go on the way to the table and back.
  template <class Field>
  static bool isSame(const Field& seen, const Field& stored) {
    if constexpr (std::is_same_v<Field, QString>)
      return seen.trimmed() == stored.trimmed();
    else
      return seen == stored;
  }

  template <class Field>
  static QString words(const Field& value) {
    if constexpr (std::is_same_v<Field, bool>)
      return value ? "có" : "không";
    else if constexpr (std::is_same_v<Field, QDate>)
      return value.toString("dd/MM/yyyy");
    else if constexpr (requires { value.has_value(); })
      return value ? words(*value) : QString();
    else if constexpr (requires { value.width(); })
      return QString("%1 x %2").arg(value.width()).arg(value.height());
    else if constexpr (requires { value.x(); })
      return QString("%1; %2").arg(value.x()).arg(value.y());
    else if constexpr (std::is_constructible_v<sql::Value, Field>)
      return sql::Value(value).text();
    else
      return {};  // the window shows it
  }
  QStringList lost_;
};

/// For windows: stores the edits, and then shows them one by one as they stand, also when a colleague was
/// faster. What `seen` holds there is to be kept for the next time.
template <class Edit>
void storeAndShow(QList<Edit>& edits, const std::function<void()>& store,
                  const std::function<void(qsizetype)>& show) {
  try {
    store();
  } catch (const Overtaken&) {
    for (qsizetype i = 0; i < edits.size(); ++i) show(i);
    throw;
  }
  for (qsizetype i = 0; i < edits.size(); ++i) {
    edits[i].seen = edits[i].now;
    show(i);
  }
}

template <class Row>
void storeAndShow(Edited<Row>& edit, const std::function<void()>& store, const std::function<void()>& show) {
  try {
    store();
  } catch (const Overtaken&) {
    show();
    throw;
  }
  edit.seen = edit.now;
  show();
}

/// Joins what is a set, such as the classes of an exam: it gets what the user added, and loses what he
/// took out.
template <class Set>
Set joinedSet(const Set& seen, const Set& now, Set stored) {
  for (const auto& one : seen)
    if (!now.contains(one)) stored.removeIf([&](const auto& other) { return other == one; });
  for (const auto& one : now)
    if (!seen.contains(one) && !stored.contains(one)) stored += one;
  return stored;
}
