#include "reportlib/core/listtemplate.h"

#include <stdexcept>

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "sql/lock.h"

namespace {

const QString kPrinted = "arrCot";

/// Each value with its name, or the values of several templates side by side.
template <class Visit, class... Templates>
void eachValue(const Visit& visit, Templates&... t) {
  visit("Tieude", t.Tieude...);
  visit("HocKy", t.HocKy...);
  visit("ThongtinTruoc", t.ThongtinTruoc...);
  visit("ThongtinSau", t.ThongtinSau...);
  visit("txtDiem", t.txtDiem...);
  visit("AnCotDiem", t.AnCotDiem...);
  visit("TotNghiep", t.TotNghiep...);
  visit("KhongInCapdaotao", t.KhongInCapdaotao...);
  visit("InTenKhoa", t.InTenKhoa...);
  visit("inTenlop", t.inTenlop...);
  visit("LoaiGiay", t.LoaiGiay...);
  visit("CaoTren", t.CaoTren...);
  visit("CaoDong", t.CaoDong...);
  visit("TieuDeCao", t.TieuDeCao...);
  visit("DongTrong", t.DongTrong...);
  const ListTemplate usual;
  for (size_t row = 0; row < usual.signatures.size(); ++row)
    for (size_t column = 0; column < usual.signatures[row].size(); ++column) {
      const QString key = QString("Cot%1%2").arg(row + 1).arg(column + 1);
      visit(key, t.signatures[row][column].title...);
      visit(key + "a", t.signatures[row][column].name...);
    }
  for (size_t i = 0; i < usual.columns.size(); ++i) {
    const QString number = QString::number(i + 1);
    visit("arrMa" + number, t.columns[i].code...);
    visit("arrTieude" + number, t.columns[i].caption...);
    visit("arrRong" + number, t.columns[i].width...);
    visit(kPrinted + number, t.columns[i].printed...);
  }
}

QString written(const QString&, const QString& text) { return text; }
/// A printed column has an "x", unlike the other switches.
QString written(const QString& key, bool on) {
  return key.startsWith(kPrinted) ? (on ? "x" : "") : (on ? "1" : "0");
}
QString written(const QString&, int number) { return QString::number(number); }
void read(const QString&, const QString& text, QString& value) { value = text; }
void read(const QString& key, const QString& text, bool& value) { value = text == written(key, true); }
void read(const QString&, const QString& text, int& value) {
  value = std::clamp(int(text.toDouble()), 0, 20000);
}

QString captionOf(const QString& key, const ListTemplate& list) {
  static const QRegularExpression ofColumn("^arr\\D+(\\d+)$");
  static const QHash<QString, QString> captions{{"Tieude", "Tiêu đề"},
                                                {"HocKy", "Học kỳ"},
                                                {"ThongtinTruoc", "Thông tin trước"},
                                                {"ThongtinSau", "Thông tin sau"},
                                                {"LoaiGiay", "Loại giấy"},
                                                {"CaoTren", "Độ cao trên"},
                                                {"CaoDong", "Độ cao dòng"},
                                                {"DongTrong", "Số dòng trống"}};
  if (const auto column = ofColumn.match(key); column.hasMatch())
    return "Cột " + list.columns[size_t(column.captured(1).toInt() - 1)].caption;
  return key.startsWith("Cot") ? "Thông tin cuối danh sách" : captions.value(key, "Tùy chọn");
}

/// Older templates have their columns in another order, or lack some.
void arrange(ListTemplate& stored, const ListTemplate& seen) {
  const auto columns = std::exchange(stored.columns, seen.columns);
  for (ListTemplate::Column& column : stored.columns)
    for (const ListTemplate::Column& own : columns)
      if (own.code.trimmed().compare(column.code.trimmed(), Qt::CaseInsensitive) == 0) column = own;
}

/// What colleagues have stored since stays, unless the user changed it.
void join(Edited<ListTemplate>& list, ListTemplate stored) {
  arrange(stored, list.seen);
  stored.TieuDeCao = list.seen.TieuDeCao = list.now.TieuDeCao;  // follows from the captions
  Joining joining;
  eachValue([&](const QString& key, auto& seen, auto& now,
                const auto& is) { joining.lay(seen, now, is, captionOf(key, stored)); },
            list.seen, list.now, std::as_const(stored));
  joining.finish();
}

sql::Recordset stored(int id) { return db().query("select * from udeMauInDanhSach where IDmau = ?", {id}); }

}  // namespace

ListTemplate LoadMauDS(int id) {
  const sql::Recordset rows = stored(id);
  if (rows.isEmpty()) throw Refusal(QString("Không có mẫu danh sách số %1.").arg(id));
  QHash<QString, QString> values;
  for (const sql::Row row : rows) values[row.text("Thongtin").trimmed().toLower()] = row.text("GiaTri");
  ListTemplate list;
  const auto take = [&](const QString& key, auto& value) {
    if (const auto found = values.constFind(key.toLower()); found != values.cend()) read(key, *found, value);
  };
  eachValue(take, list);
  return list;
}

void SaveMauDS(int id, Edited<ListTemplate>& edit) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), QString("list template %1").arg(id));
  sql::Recordset rows = stored(id);
  if (!rows.isEmpty()) join(edit, LoadMauDS(id));
  const ListTemplate& list = edit.now;
  QHash<QString, int> known;
  for (const sql::Row row : rows) known[row.text("Thongtin").trimmed().toLower()] = row.index();
  const auto store = [&](const QString& key, const auto& value) {
    int row = known.value(key.toLower(), -1);
    if (row < 0) {
      row = rows.addRow();
      rows.set(row, "IDmau", id);
      rows.set(row, "Thongtin", key);
    }
    rows.set(row, "GiaTri", written(key, value));
  };
  eachValue(store, list);
  rows.update();
  transaction.commit();
}
