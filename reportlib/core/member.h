#pragma once
#include <QStringList>
#include <functional>

#include "report/document.h"

/// What a report gives back.
struct Printout {
  report::Document document;
  /// For the user, beside the pages: a student code without a record, a damaged template.
  QStringList remarks;
};

/// To the workstation's usual printer, without asking.
void printAtOnce(const report::Document& document);

/// A report of the library, as its callers see it. A failure inside throws, and a report without a page is
/// refused: what comes back is always whole.
class ReportMember {
 public:
  explicit ReportMember(const char* caption) : caption(QString::fromUtf8(caption)) {}
  ReportMember(const ReportMember&) = delete;
  const QString caption;

 protected:
  Printout whole(Printout printout) const;
};

template <class Signature>
class Member;

template <class... Arguments>
class Member<Printout(Arguments...)> : public ReportMember {
 public:
  using ReportMember::ReportMember;
  using Maker = std::function<Printout(Arguments...)>;

  Printout operator()(Arguments... arguments) const {
    return whole(maker_(std::forward<Arguments>(arguments)...));
  }
  /// Said once, in the report's own file.
  bool isMadeBy(Maker maker) {
    maker_ = std::move(maker);
    return true;
  }

 private:
  Maker maker_;
};
