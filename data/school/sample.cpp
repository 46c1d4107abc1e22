#include "data/school/sample.h"

#include <QDate>

#include "rules/common/borrowedconnection.h"
#include "system/clock.h"

namespace school {
namespace {

const QStringList kFamilies = QString(
                                  "Nguyễn,Nguyễn,Nguyễn,Trần,Trần,Lê,Lê,Phạm,Phạm,Huỳnh,Hoàng,Phan,Vũ,Võ,"
                                  "Đặng,Bùi,Đỗ,Hồ,Ngô,Dương,Lý,Đinh")
                                  .split(',');
const QStringList kMiddlesMale =
    QString("Văn,Hữu,Đức,Minh,Quốc,Thanh,Công,Gia,Anh,Hoàng,Xuân,Nguyễn Hoàng Minh").split(',');
const QStringList kMiddlesFemale =
    QString("Thị,Thị,Nguyễn Hoàng Thu,Ngọc,Thị Kim,Thanh,Thị Mỹ,Bảo,Phương,Khánh,Ngọc Hoàng Phương,Hồng")
        .split(',');
const QStringList kGivenMale = QString(
                                   "An,Anh,Bảo,Bình,Cường,Dũng,Duy,Đạt,Đức,Hải,Hào,Hiếu,Hoàng,Hùng,Huy,Khang,"
                                   "Khoa,Kiên,Lâm,Long,Lộc,Minh,Nam,"
                                   "Nghĩa,Nhân,Phát,Phong,Phúc,Quân,Quang,Sơn,Tài,Tâm,Thành,Thắng,Thiện,"
                                   "Thịnh,Tiến,Toàn,Trí,Trung,Tuấn,Tùng,Việt,Vinh")
                                   .split(',');
const QStringList kGivenFemale = QString(
                                     "An,Anh,Ánh,Châu,Chi,Diễm,Dung,Duyên,Giang,Hà,Hạnh,Hằng,Hiền,Hoa,Hồng,"
                                     "Huệ,Hương,Lan,Linh,Loan,Ly,Mai,My,Nga,"
                                     "Ngân,Ngọc,Nhi,Như,Nhung,Oanh,Phương,Quỳnh,Tâm,Thảo,Thoa,Thu,Thúy,Thư,"
                                     "Tiên,Trang,Trâm,Trinh,Tuyết,Uyên,Vân,Vy,Yến")
                                     .split(',');
constexpr int kPortion = 20000;

/// Each may lean on those before it.
// clang-format off
constexpr std::pair<const char*, void (*)(Sample&)> kSubjects[] = {
    {"curricula",         addCurricula},
    {"classes",           addClasses},
    {"plans",             addPlans},
    {"lessons",           addLessons},
    {"timetable",         addTimetable},
    {"marks",             addMarks},
    {"conduct",           addConduct},
    {"study groups",      addStudyGroups},
    {"mark entry",        addMarkEntry},
    {"register",          addRegister},
    {"attendance",        addAttendance},
    {"unit results",      addUnitResults},
    {"records",           addRecords},
    {"fees",              addFees},
    {"results",           addResults},
    {"diplomas",          addDiplomas},
    {"applicants",        addApplicants},
    {"exams",             addExams},
    {"print templates",   addPrintTemplates},
    {"statistics",        addStatistics},
    {"stored reports",    addStoredReports},
    {"audit trail",       addAuditTrail},
};
// clang-format on

}  // namespace

int schoolYear() { return sys::today().addMonths(-8).year(); }

int termOfYear() { return sys::today() < QDate(schoolYear() + 1, 1, 20) ? 1 : 2; }

void Sample::begin(QByteArrayView subject) { random_.seed(seed_ << 16 | qChecksum(subject)); }

Person Sample::person() {
  const bool male = chance(55);
  return {oneOf(kFamilies) + ' ' + oneOf(male ? kMiddlesMale : kMiddlesFemale) + ' ' +
              oneOf(male ? kGivenMale : kGivenFemale),
          male};
}

QString Sample::date(int firstYear, int years) {
  return QDate(firstYear, 1, 1).addDays(number(365 * years)).toString("dd/MM/yyyy");
}

Bulk::Bulk(sql::Connection& connection, const QString& table, const QString& columns)
    : connection_(connection),
      statement_("insert into " + table + " (" + columns + ") values (" +
                 sql::placeholders(columns.count(',') + 1) + ")") {}

void Bulk::add(sql::Params row) {
  rows_ += std::move(row);
  if (rows_.size() == kPortion) finish();
}

void Bulk::finish() {
  if (!rows_.isEmpty()) connection_.execMany(statement_, rows_);
  rows_.clear();
}

schema::Rows sampleRows(const QString& file, const QString& table) {
  return schema::readRows(":/sample/" + file, table);
}

QList<Account> fillSample(sql::Connection& connection, int students, quint32 seed) {
  const BorrowedConnection borrowed(connection);
  Sample sample(connection, students, seed);
  sql::Transaction transaction(connection);
  sample.begin("organisation");
  addOrganisation(sample);
  sample.begin("staff");
  const QList<Account> accounts = addStaff(sample);
  for (const auto& [name, add] : kSubjects) {
    sample.begin(name);
    add(sample);
  }
  transaction.commit();
  return accounts;
}

}  // namespace school
