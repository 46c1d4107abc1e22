#pragma once
#include "rules/admissions/applicants.h"
#include "windows/shared/fields/personlist.h"

/// What the three lists of applicants share: code, package and file number in front, payments at the end, and
/// the same records until the list is read anew.
class ApplicantList : public PersonList {
  Q_OBJECT
 protected:
  ApplicantList(const QString& caption, int rights, const QString& layoutName, Fields fields,
                admissions::ListOrder order = admissions::ListOrder::AsEntered);

  static QList<grid::Column> firstColumns();
  /// These, the dictionary's and the payments.
  void layOutApplicants(const QString& group, const QList<grid::Column>& first);
  /// Shows these records. Whoever is later moved from under the code `within` leaves the list.
  void list(const admissions::RecordIds& ids, const QString& within = {});
  /// Lists these, too, when it is read the next time.
  void include(const admissions::RecordIds& ids) { ids_.unite({ids.begin(), ids.end()}); }
  /// Takes one more into the list, as its last row.
  void listToo(const records::StoredStudent& applicant);

  sql::Recordset read() override;
  bool isListed(const RecordField& field) const override;
  void dress(int row, const sql::Row& applicant) override;
  void markMissing(const QList<int>&) override {}
  void showPackage(int row);

  void clipSelected();
  void clipAll();
  void print();
  void printExamList();
  /// Into an applicant group; false when nobody was moved.
  bool moveClipboardInto(const QString& group, const QString& command);

 private:
  const admissions::ListOrder order_;
  QSet<qint64> ids_;
  QString within_;
  QHash<QString, admissions::Paid> paid_;
};
