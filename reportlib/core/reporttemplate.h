#pragma once
#include <QStringList>

#include "report/control.h"

/// A block to sign in below a printed grid.
struct SignatureBlock {
  bool shown = false;
  QString title;      ///< "|" separates lines, here and in the name
  QString name = {};  ///< under the room to sign in
  double gap = 30;    ///< of that room, in mm
  double raised = 0;  ///< how far the title stands above the others, in mm
};

/// How a grid is printed: the file "<layout name>.brt" beside the grid's layout file. The fields carry the
/// names of its keys. Lengths are millimetres.
struct ReportTemplate {
  report::Font Font_tenBC{.size = 14, .bold = true};   ///< title
  report::Font Font_Tieude{.size = 10, .bold = true};  ///< column headings
  report::Font Font_noidung{.size = 10};               ///< without effect: rows have the letters of the grid
  report::Font Font_CuoiBC{.size = 11, .italic = true};  ///< texts under the table

  // Texts; "|" separates lines.
  QString Rep_tenBC;        ///< title
  QString layRep_SautenBC;  ///< under the title
  QString Rep_TruocBC;      ///< above the table
  QString Rep_SauBC;        ///< below it
  QString layRep_ThongKe;   ///< below it: "[H]" counts the rows shown, "[A]" the hidden ones, "[H]+[A]" all

  SignatureBlock Rep_NguoiLap{true, "Người lập"};
  SignatureBlock Rep_TruongPhong{false, "Trưởng phòng"};
  SignatureBlock Rep_TruongKhoa{false, "Trưởng khoa"};
  SignatureBlock Rep_Giamdoc{false, "Hiệu trưởng"};
  QString Rep_Kythay;           ///< who signs for the principal, under that block's title
  bool layRep_KyHoTen = false;  ///< "(Ký, ghi rõ họ tên)" under each title

  bool Rep_InSoTrang = true;    ///< page numbers
  bool layRep_InGio = false;    ///< day and time of printing, at the foot of each page
  bool Rep_InngayThang = true;  ///< place and date

  // The school's head of the paper.
  bool layRep_InTenKhoa = false;       ///< school over faculty, without the national title
  bool layRep_KoInCongHoc = false;     ///< neither school nor national title
  bool layRep_KoInNganhLopHe = false;  ///< no texts between title and table

  // The table.
  bool layRep_VuaTrang = true;      ///< as wide as the paper; else the paper as wide as the table
  bool layRep_NhieuTrang = false;   ///< in its own size: columns without room go on further pages
  double layRep_TyLe = 100;         ///< that size in percent
  double layRep_SoCot = 3;          ///< first columns that stand on these pages again
  double layRep_SoDong = 0;         ///< first rows that stand on every page again, under the headings
  bool Rep_InGiua = true;           ///< in the middle, where it is narrower than the paper
  bool Rep_TieuDeVNI = false;       ///< without effect: upright headings need no 8-bit font
  bool layRep_InlapTieuDe = false;  ///< column headings on the first page only
  bool layRep_mauTieuDe = false;    ///< headings on white
  bool layRep_maunoidung = false;   ///< rows on white
  double Rep_RowHight = 5;          ///< of a row with one line
  double Rep_TDeHight = 0;          ///< of the headings; 0: what they need
  bool Rep_GhiChu = false;          ///< an empty column at the right, for notes
  QString Rep_GhiChuText = "Ghi chú";
  double Rep_GhiChuRong = 100;  ///< its width in pixels, as grids count

  QString Giay_loai = "90";  ///< 90 A4, 91 A4 landscape, 80 A3, 81 A3 landscape
  double Giay_Trai = 10, Giay_Phai = 10, Giay_Tren = 10, Giay_Duoi = 10;  ///< margins
};

/// The layout whose template is kept in the database, for the whole school, instead of in a file.
inline constexpr const char* kLayoutInDatabase = "InbangdiemThanhPhan";

struct LoadedTemplate {
  ReportTemplate layout;
  QStringList remarks;  ///< what the user should know: a damaged file was answered with the usual layout
};
/// A grid that was never set up has no file and gets the usual layout, too. `path` ends in ".brt".
LoadedTemplate LoadReportLayout(const QString& path, const QString& layoutName,
                                const ReportTemplate& usual = {});
/// Throws when it could not be kept; what was there stays then.
void SaveReportLayout(const ReportTemplate& layout, const QString& path, const QString& layoutName);
