#include "rules/printcentre/userreport.h"

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>

#include "rules/common/messages.h"
#include "rules/common/requireright.h"
#include "system/machine.h"
#include "system/savefile.h"

namespace printcentre {
namespace {

// In the order of `Sort`.
const QStringList kSortCodes{"0", "asc", "desc"};

constexpr qint64 kLargestFile = 1 << 20;

QJsonObject storedForm(const ReportColumn& column) {
  return {{"coltab", column.table},
          {"colfield", column.field},
          {"colcaption", column.caption},
          {"coldk1", column.conditionName},
          {"coldk2", statistics::storedForm(column.condition)},
          {"colsort2", kSortCodes[int(column.sort)]},
          {"colfont", column.font ? column.font->toString() : QString()},
          {"colvis", column.shown},
          {"colalig2", int(column.alignment)}};
}

std::optional<QFont> fontFrom(const QString& stored) {
  constexpr int kLargest = 72;
  QFont font;
  if (stored.isEmpty() || !font.fromString(stored)) return {};
  if (font.pointSize() > kLargest || font.pixelSize() > kLargest) font.setPointSize(kLargest);
  return font;
}

std::optional<ReportColumn> columnFrom(const QJsonObject& stored) {
  const auto condition = statistics::rowsFromStored(stored["coldk2"].toArray());
  const qsizetype sort = kSortCodes.indexOf(stored["colsort2"].toString("0"));
  if (!stored["coldk2"].isArray() || !condition || sort < 0) return {};
  return ReportColumn{
      .table = stored["coltab"].toString(),
      .field = stored["colfield"].toString(),
      .caption = stored["colcaption"].toString(),
      .conditionName = stored["coldk1"].toString(),
      .condition = *condition,
      .sort = Sort(sort),
      .font = fontFrom(stored["colfont"].toString()),
      .shown = stored["colvis"].toBool(true),
      .alignment = Alignment(std::clamp(stored["colalig2"].toInt(), 0, int(Alignment::Centre)))};
}

std::optional<UserReport> reportFrom(const QJsonObject& stored) {
  constexpr int kNarrowest = 10, kWidest = 2000;
  UserReport report{.title = stored["tenbc"].toString(),
                    .description = stored["description"].toString(),
                    .ofStudents = stored["sinhvien"].toBool(true),
                    .grouped = stored["bophan"].toBool(true),
                    .numbered = stored["stt"].toBool(true),
                    .withNotes = stored["ghichu"].toBool(true),
                    .header = stored["header"].toString(),
                    .footer = stored["footer"].toString()};
  for (const QJsonValue width : stored["rptcolwidth"].toArray())
    report.widths += std::clamp(width.toInt(), kNarrowest, kWidest);
  for (const QJsonValue one : stored["cols"].toArray()) {
    const std::optional<ReportColumn> column = columnFrom(one.toObject());
    if (!column) return {};
    report.columns += *column;
  }
  if (report.title.isEmpty() || report.columns.isEmpty()) return {};
  return report;
}

}  // namespace

QString reportFolder() { return sys::appFolder() + "baocao/"; }

QStringList reportFiles() {
  QStringList paths;
  for (const QString& name : QDir(reportFolder()).entryList({"*.bcr"}, QDir::Files))
    paths += reportFolder() + name;
  return paths;
}

UserReport LoadCustRep(const QString& path) {
  QFile file(path);
  if (!file.exists()) throw Refusal("Không tìm thấy tệp '" + path + "'");
  if (file.open(QIODevice::ReadOnly))
    if (const auto report = reportFrom(QJsonDocument::fromJson(file.read(kLargestFile)).object()))
      return *report;
  throw Refusal("Không đọc được tệp báo cáo '" + path + "'");
}

void checkReport(const UserReport& report) {
  if (report.columns.isEmpty()) throw Refusal("Không có cột dữ liệu");
  if (report.title.trimmed().isEmpty()) throw Refusal("Phải có tên báo cáo");
}

void SaveCustRep(const QString& path, const UserReport& report) {
  requireRight(kUserReports, Right::Edit);
  checkReport(report);
  QFileInfo(path).dir().mkpath(".");
  sys::saveFile(path, [&](QIODevice& file) { file.write(storedForm(report)); });
}

QByteArray storedForm(const UserReport& report) {
  QJsonArray widths, columns;
  for (const int width : report.widths) widths += width;
  for (const ReportColumn& column : report.columns) columns += storedForm(column);
  return QJsonDocument(QJsonObject{{"tenbc", report.title},
                                   {"description", report.description},
                                   {"sinhvien", report.ofStudents},
                                   {"bophan", report.grouped},
                                   {"stt", report.numbered},
                                   {"ghichu", report.withNotes},
                                   {"header", report.header},
                                   {"footer", report.footer},
                                   {"rptcolwidth", widths},
                                   {"cols", columns}})
      .toJson();
}

void deleteReport(const QString& path) {
  requireRight(kUserReports, Right::Delete);
  if (QFile::exists(path) && !QFile::remove(path)) throw Refusal("Không xóa được tệp '" + path + "'");
  QFile::remove(templateOf(path) + ".brt");
}

QString templateOf(const QString& path) {
  const QFileInfo file(path);
  return file.dir().filePath(file.completeBaseName());
}

}  // namespace printcentre
