#pragma once
#include "reportlib/certificates/certificate.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/transcripts/figures.h"

namespace certificates {

inline const QString kGraduationTitle = QStringLiteral("GIẤY CHỨNG NHẬN TỐT NGHIỆP");

/// A certificate with marks. They are the transcripts' figures, so that the two never disagree.
class GraduationCertificate : public Certificate {
 protected:
  using Certificate::Certificate;

  results::Case caseOf(const kit::Student& student) const { return {request_, student, notes_}; }

  static bool byRegulation22(const results::Case& one) {
    return one.marks.regulation().number == RegulationNumber::Decision22;
  }
  /// The graduation exam's mean, where there is one that the user may see.
  static std::optional<double> examResult(const results::Case& one) {
    return one.student.showsGraduation ? grades::examMean(one.marks) : std::nullopt;
  }

  const results::Request request_{{}, false, {}};

 private:
  const results::Notes notes_ = {};
};

}  // namespace certificates
