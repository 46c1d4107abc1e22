#pragma once
#include "rules/records/students.h"
#include "windows/lists/listwindow.h"

class FieldEditors;

/// What the lists of students, applicants and staff share: columns from the field dictionary, a row for each
/// record with its code as the key, the photo of the current row, and rows that follow the record window.
class PersonList : public ListWindow {
  Q_OBJECT
 public:
  /// Shows what was stored in another window; what is being edited here stays.
  void UpdateMotHoso(const QString& code);

 protected:
  /// Which fields of the dictionary the list has, and whose rights on them hold.
  enum class Fields : quint8 { OfLists, OfAdmissions, None };
  PersonList(const QString& caption, int rights, const QString& table, Fields fields = Fields::OfLists);

  /// The list's own columns, with those of the dictionary for which `isListed` holds between them. Up to the
  /// name they stay in view; `behindName` leaves the others more room.
  void layOut(const QString& owner, const QList<grid::Column>& first, const QList<grid::Column>& last = {},
              const QList<grid::Column>& behindName = {});
  virtual bool isListed(const RecordField& field) const = 0;
  virtual void storeEdits(const records::Edits& edits) = 0;
  void dress(int row, const sql::Row& record) override;
  bool isLeftOut(int row) const override;
  bool save() override;
  /// Somebody would have got another one's name, and the user didn't want it: nothing was stored.
  bool isGivenUp() const { return !decided().kept.isEmpty(); }
  /// After a save: shows what these rows lack of the mandatory fields.
  virtual void markMissing(const QList<int>& rows);
  const QList<RecordField>& fields() const { return fields_; }
  void hideEvent(QHideEvent* event) override;

  QString auditSubject() const override { return currentCode(); }
  /// Of stored records; empty for a new row.
  QString currentCode() const;
  /// Without rows that wait for a name.
  QStringList selectedCodes() const;
  /// The stored record, or the selected ones, on which a tool is to work. Throws a `Refusal` without any.
  QString chosenCode() const;
  QStringList chosenCodes() const;
  QStringList shownCodes() const;
  /// What the rows that are not saved yet hold as their codes.
  QStringList unsavedCodes() const;
  /// A row with a code, ready for the name.
  void addPerson(const QString& code);
  /// Opens the import after everybody was read: whom a filter hides, it would enter once more.
  void importPeople(const std::function<void()>& readAll);
  /// Takes rows, named from the top down, out of the list.
  void dropRows(const QList<int>& rows);
  /// Deletes the selected students or applicants, and tells why some had to stay. The other rows stay as they
  /// are, with what was typed in them.
  QStringList deleteSelectedStudents();
  void sortByName();
  void openRecord();
  /// For the student or applicant of the current row.
  void openPrintCentre();

 private:
  void store(sql::Recordset& edited, const Lines& lines) final;
  void showPhotoOf(int row);
  QStringList codesOf(QList<int> rows) const;

  const QString table_;
  const Fields which_;
  FieldEditors* editors_;
  QList<RecordField> fields_;
  QSet<QString> notMeant_;  ///< whom the save that runs leaves out
  QList<int> edited_;       ///< the records that the last save changed
  QString photoShown_;
};
