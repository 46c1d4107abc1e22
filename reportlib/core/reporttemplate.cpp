#include "reportlib/core/reporttemplate.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <cmath>
#include <stdexcept>

#include "rules/common/database.h"
#include "system/savefile.h"

namespace {

constexpr QLatin1String kKind("report template");
constexpr qint64 kLargestFile = 1 << 20;
constexpr double kLargestNumber = 2000;  // millimetres or pixels

/// Every value of a template under its key. File and database hold all of them as texts.
template <class Template, class Visit>
void eachValue(Template& t, Visit visit) {
  const auto signature = [&](const QString& key, auto& block) {
    visit(key, block.shown);
    visit(key + "1", block.title);
    visit(key + "2", block.name);
    visit(key + "Cao", block.gap);
    visit(key + "CaoT", block.raised);
  };
  visit("Font_tenBC", t.Font_tenBC);
  visit("Font_Tieude", t.Font_Tieude);
  visit("Font_noidung", t.Font_noidung);
  visit("Font_CuoiBC", t.Font_CuoiBC);
  visit("layRep_SautenBC", t.layRep_SautenBC);
  visit("Rep_TruocBC", t.Rep_TruocBC);
  visit("Rep_tenBC", t.Rep_tenBC);
  visit("Rep_SauBC", t.Rep_SauBC);
  visit("layRep_ThongKe", t.layRep_ThongKe);
  visit("layRep_VuaTrang", t.layRep_VuaTrang);
  visit("layRep_NhieuTrang", t.layRep_NhieuTrang);
  visit("layRep_TyLe", t.layRep_TyLe);
  visit("layRep_SoCot", t.layRep_SoCot);
  visit("layRep_SoDong", t.layRep_SoDong);
  signature("Rep_NguoiLap", t.Rep_NguoiLap);
  signature("Rep_TruongPhong", t.Rep_TruongPhong);
  signature("Rep_TruongKhoa", t.Rep_TruongKhoa);
  signature("Rep_Giamdoc", t.Rep_Giamdoc);
  visit("Rep_Kythay", t.Rep_Kythay);
  visit("Rep_InSoTrang", t.Rep_InSoTrang);
  visit("layRep_InGio", t.layRep_InGio);
  visit("Rep_InngayThang", t.Rep_InngayThang);
  visit("Rep_InGiua", t.Rep_InGiua);
  visit("Rep_TieuDeVNI", t.Rep_TieuDeVNI);
  visit("Rep_GhiChu", t.Rep_GhiChu);
  visit("layRep_KyHoTen", t.layRep_KyHoTen);
  visit("Rep_GhiChuText", t.Rep_GhiChuText);
  visit("Rep_GhiChuRong", t.Rep_GhiChuRong);
  visit("layRep_mauTieuDe", t.layRep_mauTieuDe);
  visit("layRep_maunoidung", t.layRep_maunoidung);
  visit("layRep_InlapTieuDe", t.layRep_InlapTieuDe);
  visit("layRep_InTenKhoa", t.layRep_InTenKhoa);
  visit("layRep_KoInCongHoc", t.layRep_KoInCongHoc);
  visit("layRep_KoInNganhLopHe", t.layRep_KoInNganhLopHe);
  visit("Giay_loai", t.Giay_loai);
  visit("Giay_Trai", t.Giay_Trai);
  visit("Giay_Phai", t.Giay_Phai);
  visit("Giay_Tren", t.Giay_Tren);
  visit("Giay_Duoi", t.Giay_Duoi);
  visit("Rep_RowHight", t.Rep_RowHight);
  visit("Rep_TDeHight", t.Rep_TDeHight);
}

QString written(const QString& text) { return text; }
QString written(bool on) { return on ? "1" : "0"; }
QString written(double number) { return QString::number(number); }
QString written(const report::Font& font) {
  return QString("%1,%2,%3,%4,%5")
      .arg(QString::fromUtf8(font.face))
      .arg(font.size)
      .arg(int(font.bold))
      .arg(int(font.italic))
      .arg(int(font.underline));
}

// Each leaves the value as it is and answers false when the text is none of its kind.

bool read(const QString& text, QString& value) {
  value = text;
  return true;
}
bool read(const QString& text, bool& value) {
  if (text != "0" && text != "1") return false;
  value = text == "1";
  return true;
}
bool read(const QString& text, double& value) {
  bool isNumber = false;
  const double number = text.toDouble(&isNumber);
  if (!isNumber || !std::isfinite(number) || number < 0 || number > kLargestNumber) return false;
  value = number;
  return true;
}
bool read(const QString& text, report::Font& font) {
  const QStringList parts = text.split(u',');
  double size = 0;
  report::Font stored;
  if (parts.size() != 5 || parts[0].trimmed().isEmpty() || !read(parts[1], size) || size < 1 || size > 200 ||
      !read(parts[2], stored.bold) || !read(parts[3], stored.italic) || !read(parts[4], stored.underline))
    return false;
  stored.face = report::faceNamed(parts[0].trimmed());
  stored.size = size;
  font = stored;
  return true;
}

using Texts = QHash<QString, QString>;  // by key in lower case

/// Nothing when there is no file; an error for one that no template was written to.
std::optional<Texts> readFile(const QString& path) {
  QFile file(path);
  if (!file.exists() || file.size() == 0) return std::nullopt;
  if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error(file.errorString().toStdString());
  const QJsonObject stored =
      file.size() > kLargestFile ? QJsonObject() : QJsonDocument::fromJson(file.readAll()).object();
  if (stored["kind"].toString() != kKind) throw std::runtime_error("không phải tệp mẫu báo cáo");
  Texts texts;
  for (auto entry = stored.begin(); entry != stored.end(); ++entry)
    texts[entry.key().toLower()] = entry.value().toString();
  return texts;
}

Texts readDatabase(const QString& layoutName) {
  Texts texts;
  for (const sql::Row row : db().query("select ma, GiaTri from udeGridOpt where TenGrid = ?", {layoutName}))
    texts[row.text(0).trimmed().toLower()] = row.text(1);
  return texts;
}

void writeDatabase(const QString& layoutName, const ReportTemplate& layout) {
  QList<sql::Params> values;
  eachValue(layout, [&](const QString& key, const auto& value) {
    values << sql::Params{layoutName, key, written(value)};
  });
  sql::Transaction transaction(db());
  db().exec("delete from udeGridOpt where TenGrid = ?", {layoutName});
  db().execMany("insert into udeGridOpt (TenGrid, ma, GiaTri) values (?, ?, ?)", values);
  transaction.commit();
}

}  // namespace

LoadedTemplate LoadReportLayout(const QString& path, const QString& layoutName, const ReportTemplate& usual) {
  LoadedTemplate loaded{usual, {}};
  const auto remark = [&](const QString& why) {
    loaded = {usual,
              {QString("Mẫu báo cáo %1 bị hỏng (%2), đã dùng mẫu mặc định. Lưu lại trong \"Tuỳ chọn báo "
                       "cáo\" sẽ thay mẫu đó.")
                   .arg(QFileInfo(path).fileName(), why)}};
  };
  std::optional<Texts> stored;
  if (layoutName == kLayoutInDatabase) {
    stored = readDatabase(layoutName);
    if (stored->isEmpty()) stored.reset();
  } else {
    try {
      stored = readFile(path);
    } catch (const std::exception& failure) {
      remark(failure.what());
    }
  }
  if (!stored) return loaded;
  loaded.layout = {};
  QString damaged;
  eachValue(loaded.layout, [&](const QString& key, auto& value) {
    const auto text = stored->constFind(key.toLower());
    if (text != stored->cend() && !read(*text, value) && damaged.isEmpty()) damaged = key;
  });
  if (!damaged.isEmpty()) remark("giá trị " + damaged);
  return loaded;
}

void SaveReportLayout(const ReportTemplate& layout, const QString& path, const QString& layoutName) {
  if (layoutName == kLayoutInDatabase) return writeDatabase(layoutName, layout);
  QJsonObject stored{{"kind", kKind}};
  eachValue(layout, [&](const QString& key, const auto& value) { stored[key] = written(value); });
  sys::saveFile(path, [&](QIODevice& file) { file.write(QJsonDocument(stored).toJson()); });
}
