#pragma once
#include <QVariant>
#include <functional>

#include "report/control.h"
#include "report/document.h"

namespace report {

enum class Paper : quint8 { A3, A4, A5, Custom };

struct PageSetup {
  Paper paper = Paper::A4;
  bool landscape = false;
  double width = 210, height = 297;  ///< millimetres, of `Paper::Custom`
  int left = 567, top = 567, right = 567, bottom = 567;

  QSize size() const;  ///< of the sheet as it lies, in twips
  int printableWidth() const { return size().width() - left - right; }
  int printableHeight() const { return size().height() - top - bottom; }
};

/// A report: sections with controls, and a few events that fill them. `run` makes the pages and sends, in
/// this order: `reportStart`; for each page `pageStart`; for each record `fetch`, then for each section it
/// prints `format` (texts, places and heights may still change), the growing of its texts, and `beforePrint`
/// (the final height is known); at the end `reportEnd`. A report without records prints its page once.
///
/// Small reports are written as a class of their own that overrides the events; a failure in one is thrown on
/// to the caller of `run`, so half a certificate never looks finished.
class Report {
 public:
  Report();
  virtual ~Report();
  Report(const Report&) = delete;

  PageSetup page;
  QString title;  ///< of the preview window and the exported file

  /// Made at the first call.
  Section& section(SectionKind kind, int group = 0);
  Section& detail() { return section(SectionKind::Detail); }
  /// By name in any section; an unknown name throws std::out_of_range.
  Control& control(const QString& name);

  /// Records to print when `fetch` is not overridden; a record's values go to the fields of the same name.
  using Record = QVariantHash;
  void setRecords(QList<Record> records);
  void setBlankRecords(int count);  ///< numbered rows to fill in by hand: only the field "tt" has a value
  void setField(const QString& name, const QVariant& value) { record_[name.toLower()] = value; }
  QVariant field(const QString& name) const { return record_.value(name.toLower()); }

  Document run();

 protected:
  virtual void reportStart() {}
  virtual void pageStart() {}
  /// Sets the next record's fields; false when there is none.
  virtual bool fetch();
  /// A group ends where this value changes.
  virtual QString groupValue(int group) {
    Q_UNUSED(group);
    return {};
  }
  virtual void format(Section& section) { Q_UNUSED(section); }
  virtual void beforePrint(Section& section) { Q_UNUSED(section); }
  virtual void reportEnd() {}

  int pageNumber() const { return pageNumber_; }
  int recordNumber() const { return recordNumber_; }  ///< from 1

 private:
  friend class Layout;
  std::vector<std::unique_ptr<Section>> sections_;
  QList<Record> records_;
  Record record_;
  int pageNumber_ = 0, recordNumber_ = 0;
};

/// Reads a picture file for a control; an empty picture when there is none.
QImage loadPicture(const QString& path);

}  // namespace report
