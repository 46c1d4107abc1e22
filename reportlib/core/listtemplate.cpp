#include "reportlib/core/listtemplate.h"

#include <stdexcept>

#include "rules/common/database.h"
#include "rules/common/messages.h"
#include "sql/lock.h"

namespace {

template <class Template, class Visit>
void eachValue(Template& t, Visit visit) {
  visit("Tieude", t.Tieude);
  visit("HocKy", t.HocKy);
  visit("ThongtinTruoc", t.ThongtinTruoc);
  visit("ThongtinSau", t.ThongtinSau);
  visit("txtDiem", t.txtDiem);
  visit("AnCotDiem", t.AnCotDiem);
  visit("TotNghiep", t.TotNghiep);
  visit("KhongInCapdaotao", t.KhongInCapdaotao);
  visit("InTenKhoa", t.InTenKhoa);
  visit("inTenlop", t.inTenlop);
  visit("LoaiGiay", t.LoaiGiay);
  visit("CaoTren", t.CaoTren);
  visit("CaoDong", t.CaoDong);
  visit("TieuDeCao", t.TieuDeCao);
  visit("DongTrong", t.DongTrong);
  for (size_t row = 0; row < t.signatures.size(); ++row)
    for (size_t column = 0; column < t.signatures[row].size(); ++column) {
      const QString key = QString("Cot%1%2").arg(row + 1).arg(column + 1);
      visit(key, t.signatures[row][column].title);
      visit(key + "a", t.signatures[row][column].name);
    }
  for (size_t i = 0; i < t.columns.size(); ++i) {
    const QString number = QString::number(i + 1);
    visit("arrMa" + number, t.columns[i].code);
    visit("arrTieude" + number, t.columns[i].caption);
    visit("arrRong" + number, t.columns[i].width);
    // The mark of a printed column is an "x", unlike the switches above.
    QString mark = t.columns[i].printed ? "x" : "";
    visit("arrCot" + number, mark);
    if constexpr (!std::is_const_v<Template>) t.columns[i].printed = mark == "x";
  }
}

QString written(const QString& text) { return text; }
QString written(bool on) { return on ? "1" : "0"; }
QString written(int number) { return QString::number(number); }
void read(const QString& text, QString& value) { value = text; }
void read(const QString& text, bool& value) { value = text == "1"; }
void read(const QString& text, int& value) { value = std::clamp(int(text.toDouble()), 0, 20000); }

sql::Recordset stored(int id) { return db().query("select * from udeMauInDanhSach where IDmau = ?", {id}); }

}  // namespace

ListTemplate LoadMauDS(int id) {
  const sql::Recordset rows = stored(id);
  if (rows.isEmpty()) throw Refusal(QString("Không có mẫu danh sách số %1.").arg(id));
  QHash<QString, QString> values;
  for (const sql::Row row : rows) values[row.text("Thongtin").trimmed().toLower()] = row.text("GiaTri");
  ListTemplate list;
  eachValue(list, [&](const QString& key, auto& value) {
    if (const auto found = values.constFind(key.toLower()); found != values.cend()) read(*found, value);
  });
  return list;
}

void SaveMauDS(int id, const ListTemplate& list) {
  sql::Transaction transaction(db());
  const sql::Lock lock(db(), QString("list template %1").arg(id));
  sql::Recordset rows = stored(id);
  QHash<QString, int> known;
  for (const sql::Row row : rows) known[row.text("Thongtin").trimmed().toLower()] = row.index();
  eachValue(list, [&](const QString& key, const auto& value) {
    int row = known.value(key.toLower(), -1);
    if (row < 0) {
      row = rows.addRow();
      rows.set(row, "IDmau", id);
      rows.set(row, "Thongtin", key);
    }
    rows.set(row, "GiaTri", written(value));
  });
  rows.update();
  transaction.commit();
}
