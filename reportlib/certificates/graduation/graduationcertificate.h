#pragma once
#include "reportlib/certificates/certificate.h"
#include "reportlib/core/kit/marktexts.h"
#include "reportlib/transcripts/figures.h"
#include "rules/grades/results/graduationresult.h"
#include "rules/graduation/diplomas.h"

namespace certificates {

inline const QString kGraduationTitle = QStringLiteral("GIẤY CHỨNG NHẬN TỐT NGHIỆP");

/// A certificate with marks. They are the transcripts' figures, so that the two never disagree.
class GraduationCertificate : public Certificate {
 protected:
  using Certificate::Certificate;

  results::Case caseOf(const kit::Student& student) const { return {request_, student, notes_}; }

  /// The graduation exam's mean, where there is one that the user may see.
  static std::optional<double> examResult(const results::Case& one) {
    return one.student.showsGraduation ? grades::examMean(one.marks) : std::nullopt;
  }

  /// His own, or the school's present one, since who has passed gets a certificate before he stands in the
  /// register; nothing for the others.
  QString decisionOf(const kit::Student& student) const {
    if (!grades::hasGraduated(student.marks)) return {};
    const QString own = diplomas_.value(student.code).SoQD;
    return own.isEmpty() ? request_.SoQD : own;
  }

  const results::Request request_{{}, false, {}};

 private:
  void read(const QStringList& students) override { diplomas_ = graduation::diplomasOf(students); }
  QString whyLeftOut(const grades::StudentMarks& marks) const override {
    return grades::hasGraduated(marks) ? QString() : grades::kNotGraduated;
  }

  const results::Notes notes_ = {};
  QHash<QString, graduation::Diploma> diplomas_;
};

}  // namespace certificates
