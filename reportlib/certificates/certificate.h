#pragma once
#include "reportlib/certificates/form.h"
#include "reportlib/core/clsreport.h"
#include "reportlib/core/kit/studentpaper.h"
#include "reportlib/core/leftout.h"
#include "rules/common/settings.h"
#include "rules/common/texts/celltexts.h"

namespace certificates {

/// A paper that the school signs for one student, with the settings that most of them read.
class Certificate : public kit::StudentPaper {
 protected:
  explicit Certificate(const report::PageSetup& setup, const QString& name);

  bool tellsRecognised() const override { return true; }

  /// The letterhead with a line under the school's name; `dated` puts place and date under the motto.
  Letterhead letterhead(bool dated, const QString& number = {}) const;
  void addTitle(Form& form, int top) const;
  /// The school's signer, with the scanned signature. `dated` puts place and date above.
  Signing signing(int left, int top, int nameTop, bool dated) const;
  /// A null picture when there is none.
  QImage photoOf(const kit::Student& student) const;

  const kit::Stationery stationery_;
  const kit::Signers signers_;
  const QString school_ = GetConfig("tengoitruong").toUpper();
  const QString footnote_;  ///< empty unless the user wants it

 private:
  const QString photoFolder_ = GetConfig("pathanh");
  const QImage signature_;
};

/// For the table of members: `InCNQS.isMadeBy(printAs<rptCNNVQS, int>)`.
template <class Paper, class... Arguments>
Printout printAs(QString VstrCode, Arguments... arguments) {
  return kit::printStudents(VstrCode, Paper(arguments...));
}
/// The same for a paper on which the school says that somebody studies there.
template <class Paper, class... Arguments>
Printout printForStudying(QString VstrCode, Arguments... arguments) {
  return printFor(Purpose::Enrolment, VstrCode,
                  [=](const QString& codes) { return printAs<Paper>(codes, arguments...); });
}

/// A top margin with the room that a user keeps free for a printed head.
inline int lowered(int margin, int cao) { return margin + std::clamp(cao, 0, 8000); }

/// The picture that a user has named in an option; a null one without.
QImage pictureOption(const QString& key);

/// `Letterhead::letterWidth` of short letters and notices, whatever the settings say.
inline constexpr double kShortPaperLetters = 160;

inline bool isMale(const kit::Student& student) { return student.record.flag("GioiTinh"); }
/// Blanks between thousands; nothing for 0.
QString moneyText(double amount);

}  // namespace certificates
