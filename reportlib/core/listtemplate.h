#pragma once
#include <array>

#include "rules/common/joining.h"

/// A list that the school designed for itself: the named values of one template in `udeMauInDanhSach`. In
/// texts "|" separates lines.
struct ListTemplate {
  QString Tieude;                 ///< title
  QString HocKy;                  ///< term, under the title
  QString ThongtinTruoc;          ///< lines above the table
  QString ThongtinSau;            ///< lines below it
  QString txtDiem;                ///< caption over the mark columns, in place of "Điểm"
  bool AnCotDiem = false;         ///< no such caption
  bool TotNghiep = false;         ///< for a graduation exam
  bool KhongInCapdaotao = false;  ///< without training level and study mode
  bool InTenKhoa = false;         ///< the faculty at the head instead of the parent body
  bool inTenlop = false;
  QString LoaiGiay = "90";  ///< 91: A4 landscape; else upright
  int CaoTren = 0;          ///< top margin in twips
  int CaoDong = 300;        ///< of a row, in twips
  int TieuDeCao = 0;        ///< of the headings, in points
  int DongTrong = 0;        ///< empty numbered rows at the end

  struct Signature {
    QString title, name;
  };
  std::array<std::array<Signature, 3>, 2> signatures;  ///< "Cot11" to "Cot23", names "Cot11a" to "Cot23a"

  struct Column {
    QString code;  ///< what its cells show
    QString caption;
    int width = 0;  ///< in pixels
    bool printed = false;
  };
  std::array<Column, 30> columns;
  static constexpr int kFirstMark = 14, kLastMark = 19;  ///< columns under the common caption
};

/// Throws when there is no such template.
ListTemplate LoadMauDS(int id);
void SaveMauDS(int id, Edited<ListTemplate>& list);
