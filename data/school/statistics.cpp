#include "data/school/sample.h"
#include "rules/statistics/classes.h"

namespace school {
namespace {

constexpr int kFirstCertificate = 2, kLastCertificate = 4;  ///< physical and defence education, and others

}  // namespace

void addStatistics(Sample& sample) {
  const QList<Category> labels = statistics::classificationLabels();
  Bulk certificates(sample.db, "udeTotNghiep", "mahs, namTN, Loai, SoQD, xeploai");
  for (const Class& one : sample.classes) {
    if (one.termsBegun() <= 2) continue;
    for (int i = 0; i < one.studentCount; ++i) {
      const Student& student = sample.students[one.firstStudent + i];
      for (int type = kFirstCertificate; type <= kLastCertificate; ++type) {
        const double mark = sample.around(student.talent, 0.6);
        if (mark < 5) continue;
        const auto label =
            std::ranges::find_if(labels, [&](const Category& band) { return band.weight <= mark; });
        certificates.add({student.code, one.cohort + 1, type,
                          QString("%1/QĐ-%2").arg(120 + type).arg(one.cohort + 1), label->code});
      }
    }
  }
  certificates.finish();
}

}  // namespace school
