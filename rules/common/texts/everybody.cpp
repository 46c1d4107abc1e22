#include "rules/common/texts/everybody.h"

#include "rules/common/codes.h"
#include "rules/common/database.h"
#include "rules/common/lookups/catalogue.h"
#include "rules/common/texts/classtexts.h"

Everybody::Everybody(const QStringList& codes, const QString& unit, const QString& owner)
    : owner_(owner.trimmed()) {
  for (const QString& code : codes) classes_ += code.trimmed().left(kClassCode);
  classes_.removeAll(QString());
  classes_.removeDuplicates();
  if (isGroup(owner)) {
    const QString plan =
        db().value("select idcode from udeLopHocPhan where malopHP = ?", {owner_}).text().trimmed();
    if (!plan.isEmpty()) when_ = {planYear(plan), planTerm(plan) == "1" ? 1 : 2};
    return;
  }
  if (unit.size() != kCourseUnitCode) return;
  QStringList planned = owner_.isEmpty() ? classes_ : QStringList{owner_};
  for (const QString& code : QStringList(planned)) planned += code.left(kMajorCode);
  planned.removeDuplicates();
  for (const sql::InList& some : sql::inLists(planned))
    for (const sql::Row row : db().query("select Malop, lanhb from udeHocBong where mahp = ? and Malop in " +
                                             some.sql + " order by ID desc",
                                         sql::Params{unit} + some.values))
      terms_[row.text(0).trimmed()] = row.integer(1);
  if (!owner_.isEmpty()) when_ = plannedFor(owner_);
}

QString Everybody::className() const {
  return owner_.isEmpty() ? shared([](const QString& code) { return GetThongTinLop(code).name; })
                          : GetLopHPInfo(owner_);
}

QString Everybody::major() const {
  return shared([](const QString& code) { return GetTenNganh(code); });
}

QString Everybody::level() const { return shared(GetTenCapDT); }
QString Everybody::mode() const { return shared(GetTenHeDT); }

QString Everybody::faculty() const {
  return shared([](const QString& code) { return majorOf(code).faculty; });
}

bool Everybody::allLearnTrade() const { return shared(learnsTrade); }

RegulationLabels Everybody::labels() const {
  // A major alone follows no regulation; its classes do.
  const QStringList words = shared([](const QString& code) {
    const RegulationLabels own = GetNhanDonViHocTrinh(regulationOf(code));
    return code.size() < kClassCode ? QStringList()
                                    : QStringList{own.credits, own.major, own.level, own.unit};
  });
  if (!words.isEmpty()) return GetNhanDonViHocTrinh(regulationOf(classes_.first()));
  RegulationLabels all = GetNhanDonViHocTrinh({.isNew = true});
  if (!allLearnTrade()) all.unit = "Học phần";
  return all;
}

SchoolTerm Everybody::plannedFor(const QString& code) const {
  const int term = terms_.value(code.left(kClassCode), terms_.value(code.left(kMajorCode)));
  return term > 0 ? GetNamHocTuHocKy(term, code) : SchoolTerm();
}

int Everybody::termOf(const QString& student) const {
  const SchoolTerm when = owner_.isEmpty() ? plannedFor(student) : when_;
  return GetHocKyLop(when.year + QString::number(when.term), student);
}

QString Everybody::term() const {
  return shared([this](const QString& code) {
    const int term = termOf(code);
    return term > 0 ? GetHocKyNamHocText(term, code) : QString();
  });
}
