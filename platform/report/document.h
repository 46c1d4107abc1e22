#pragma once
#include <QImage>
#include <QString>
#include <memory>
#include <vector>

class QPainter;
class QPrinter;

namespace report {

/// Finished pages. Cheap to copy; drawn, printed and exported as often as needed. The savers throw
/// std::runtime_error with a readable message when a file cannot be written, and leave no half file behind.
class Document {
 public:
  struct Page;

  Document();
  Document(const Document&);
  Document(Document&&) noexcept;
  Document& operator=(const Document&);
  Document& operator=(Document&&) noexcept;
  ~Document();

  int pageCount() const;
  QSize pageSize(int page) const;  ///< twips; pages count from 0
  QString title() const;
  const Page& page(int page) const;  ///< what stands on it, see page.h
  /// All texts of a page from top to bottom, left to right, a line each: for searching and tests.
  QString pageText(int page) const;
  struct Place {
    int page;
    QRect rect;  ///< on its sheet, in twips
  };
  /// The texts that hold what somebody typed, in reading order: "nguyen anh" finds "Nguyễn Thị Ánh".
  std::vector<Place> find(const QString& typed) const;

  void paint(QPainter& painter, int page) const;  ///< one unit of the painter is one twip
  QImage image(int page, int dotsPerInch = 96) const;
  void print(QPrinter& printer) const;
  void append(const Document& other);

  void savePdf(const QString& path) const;  ///< real text, embedded fonts
  /// One sheet: texts that stand under each other share a column, numbers are numbers, what is repeated on
  /// every page comes once. Pictures stay out.
  void saveXlsx(const QString& path) const;
  /// Page by page, with the texts in tables that a user can go on typing in.
  void saveDocx(const QString& path) const;

 private:
  friend class Layout;
  struct Data;
  std::shared_ptr<Data> d;
};

}  // namespace report
