#pragma once
#include "grid/grid.h"
#include "reportlib/core/gridtexts.h"
#include "reportlib/core/member.h"
#include "rules/common/condition.h"

/// The school as its papers name it, from what the login handed over.
struct PaperNames {
  QString DonViCapTren;  ///< parent body; many schools have none
  QString DonVi, diaChi;
  QString cPhone, cWebSite;
  QString TruongDaydu;  ///< in capitals
  QString TruongXD;     ///< in capitals, "|" where a title of two lines breaks
  QString CuoiBC;       ///< place and date above the signatures

  // The two lines at the head: parent body over school, or school over address.
  QString upperLine() const { return DonViCapTren.isEmpty() ? DonVi : DonViCapTren; }
  QString lowerLine() const { return DonViCapTren.isEmpty() ? diaChi : DonVi; }
};

/// The report library. Its members are the program's printed forms:
///
///     const Printout letters = gReport().InBaoCao("101012315A01,101012315A02", 7);
///
/// A new form is one line in the table below and one file, which holds the page and says that it makes the
/// member:
///
///     const bool built = gReport().InBaoCao.isMadeBy([](QString VstrCode, int mau) -> Printout {
///       return {rpt_TuTao(VstrCode, mau).run()};
///     });
///
/// Users find it once the print centre offers it: a line each in rules/printcentre/catalogue.cpp and in
/// windows/printcentre/printswitch.cpp.
///
/// Database, user and catalogues are the program's own (`db()`, `gMaHs`, `GetHocPhanInfo` ...), so nothing of
/// them is handed over.
class clsReport {
 public:
  // Set after each login.
  void DonViCapTren(const QString& name) { names_.DonViCapTren = name; }
  void DonVi(const QString& name) { names_.DonVi = name; }
  void diaChi(const QString& address) { names_.diaChi = address; }
  void cPhone(const QString& phone) { names_.cPhone = phone; }
  void cWebSite(const QString& address) { names_.cWebSite = address; }
  void TruongDaydu(const QString& name) { names_.TruongDaydu = name.toUpper(); }
  void TruongXD(const QString& name) { names_.TruongXD = name.toUpper(); }
  void CuoiBC(const QString& placeAndDate) { names_.CuoiBC = placeAndDate; }
  const PaperNames& names() const { return names_; }

  // `VstrCode` is a comma list of student codes, or one class code for papers of a class. A term selector
  // (`HocKy`, `KyNam`, `HocKyNam`) is an operator character and a two-digit number.

  Member<Printout(QString rptKey, const grid::Grid& grid, GridTexts texts)> GetTemplateReport{"Danh sách"};
  Member<Printout(QString VstrCode, int IDmau, QString mahp, QString vThongtinThi, QString VstrSBD,
                  QString VstrPhach, bool view, QString Malop)>
      GetDanhSachTuTao{"Danh sách tự tạo"};
  Member<Printout(QString VstrCode, int mau)> InBaoCao{"Báo cáo tự tạo"};

  // Lists and sheets.
  Member<Printout(QString VstrCode, bool TotNghiep, QString MonThi, bool Defa, int mau, QString TieuDe)>
      GetDanhSach{"Danh sách lớp, danh sách thi"};
  Member<Printout(QString VstrCode, bool TotNghiep, QString MonThi, QString TieuDe)> GetDanhSachTH{
      "Danh sách thi thực hành"};
  Member<Printout(QString VstrCode, QString TieuDe, QString HocKyNam, bool TotNghiep, QString MonThi,
                  QString heso)>
      GetThucHanh{"Bảng điểm thi thực hành"};
  Member<Printout(QString VstrCode, QString TieuDe, QString HocKyNam, bool TotNghiep, int SoDongTrong,
                  int DongCao, QString MonThi, QString heso, QString tenMonThi)>
      InDiemDanh{"Danh sách điểm danh, ký tên"};
  Member<Printout(int KhoaThi, QString phong, QString Mon)> InDSThiTN{"Danh sách phòng thi"};
  Member<Printout(int KhoaThi, QString phong, QString Mon)> InDSThiTN_diem{"Danh sách phòng thi có cột điểm"};
  Member<Printout(int KhoaThi, QString phong, QString Mon)> InDSThiTN_kyten{"Danh sách phòng thi ký tên"};
  Member<Printout(int maKhoa, QString mahp, QString phong)> InDanPhong{"Danh sách dán phòng thi"};
  Member<Printout(int maKhoa, QString mahp, QString phong, int Tui, QString sMahs)> InPhach{
      "Bảng đối chiếu phách"};
  Member<Printout(int maKhoa, QString mahp, QString phong, int Tui, QString sMahs)> InPhachDiem{
      "Bảng điểm theo phách"};
  // `Mon` is the subject's code, then blanks and its name.
  Member<Printout(QString VstrCode, int KhoaThi, QString phong, QString Mon)> TheDuthi{"Thẻ dự thi"};
  Member<Printout(QString VstrCode, int KhoaThi, QString phong, QString Mon)> DoiChieuHinh{
      "Danh sách đối chiếu hình"};
  Member<Printout(QString Malop, int DongCao)> InBangTN{"Sổ cấp bằng tốt nghiệp"};
  Member<Printout(QString Malop, int DongCao)> InLuuThe{"Sổ cấp thẻ sinh viên"};
  Member<Printout(int ID)> InPhieuThu{"Phiếu thu"};

  // Cards. `Matsau` asks for the sheet's other side, which only the student models 10 and 11 have. `mau` is
  // 1 to 13 for students, "M1" or "M2" for staff. The document's title names the model.
  Member<Printout(QString VstrCode, int mau, bool Matsau)> InTheSV{"Thẻ sinh viên"};
  Member<Printout(QString VstrCode, QString mau, bool Matsau)> InTheGV{"Thẻ giảng viên"};

  // Certificates, letters and notices.
  Member<Printout(QString VstrCode, int HocKy)> InVayVon{"Giấy xác nhận vay vốn"};
  Member<Printout(QString VstrCode, int HocKy)> InDeNghi{"Đơn đề nghị miễn giảm học phí"};
  Member<Printout(QString VstrCode, int cao)> InCNDangHoc{"Giấy chứng nhận đang học"};
  Member<Printout(QString VstrCode)> InDangHocA5{"Giấy chứng nhận đang học (A5)"};
  Member<Printout(QString VstrCode)> InGioiThieu{"Giấy giới thiệu thực tập"};
  Member<Printout(QString VstrCode, int cao)> InCNQS{"Giấy xác nhận tạm hoãn nghĩa vụ quân sự"};
  Member<Printout(QString VstrCode, int cao)> InCNSongNgu{"Giấy chứng nhận song ngữ"};
  Member<Printout(QString VstrCode, int cao)> InTrungTuyen{"Thông báo kết quả trúng tuyển"};
  Member<Printout(QString VstrCode, QString maThongBao)> InThongbao{"Thông báo theo mẫu thiết kế"};
  Member<Printout(QString maHS, QString mathe, bool KhongView)> InGiayBaoTrungTuyen{"Giấy báo trúng tuyển"};
  Member<Printout(QString VstrCode)> InCNTN_TC{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu 1"};
  Member<Printout(QString VstrCode)> InCNTN_TC2{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu 2"};
  Member<Printout(QString VstrCode)> InCNTN_TC3{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu 3"};
  Member<Printout(QString VstrCode)> InCNTN_TC4{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu 4"};
  Member<Printout(QString VstrCode)> InCNTN_TC5{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu 5"};
  Member<Printout(QString VstrCode)> InCNTN_VU{"Giấy chứng nhận tốt nghiệp tạm thời, mẫu khác"};
  Member<Printout(QString VstrCode)> InCNTN_DHCD{"Giấy chứng nhận tốt nghiệp tạm thời, cao đẳng"};
  /// Each student's certificate is that of his level.
  Member<Printout(QString VstrCode)> InCNTN_M1{"Giấy chứng nhận tốt nghiệp tạm thời, theo cấp"};

  // Transcripts and conduct marks.
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHT{"Phiếu kết quả học tập"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaNghe{
      "Phiếu kết quả học tập, mẫu nghề"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaMau2{"Phiếu kết quả học tập, mẫu 2"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaMau3{"Phiếu kết quả học tập, mẫu 3"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTM4{"Phiếu kết quả học tập, mẫu 4"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTM6{"Phiếu kết quả học tập, mẫu 6"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTM8{"Phiếu kết quả học tập, mẫu 8"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaMau9{"Phiếu kết quả học tập, mẫu 9"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTDHCD{"Bảng điểm cao đẳng"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaDHCDMau2{"Bảng điểm cao đẳng, mẫu 2"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTDHCDM4{"Bảng điểm cao đẳng, mẫu 4"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTDHCDM6{"Bảng điểm cao đẳng, mẫu 6"};
  Member<Printout(QString VstrCode, QString HocKy, bool InRL)> InKetQuaHTDHCDM7{"Bảng điểm cao đẳng, mẫu 7"};
  Member<Printout(QString VstrCode, QString Nam)> InKetChiTiet{"Bảng điểm chi tiết"};
  Member<Printout(QString VstrCode, int cao, double diem)> InKetQuaSongNgu{"Bảng điểm song ngữ"};
  Member<Printout(QString VstrCode, bool Eng)> InKetQuarenLuyen{"Kết quả rèn luyện"};
  Member<Printout(QString VstrCode, int HocKy, bool inTrong)> InKetQuarenLuyenHK{"Phiếu rèn luyện học kỳ"};
  Member<Printout(QString VstrCode, int HocKy, bool inTrong)> InKetQuarenLuyenHK17{
      "Phiếu rèn luyện học kỳ, mẫu 2017"};

  // Student files and record books of a student.
  Member<Printout(QString VstrCode)> InlyLich{"Lý lịch sinh viên"};
  Member<Printout(QString VstrCode, int Nam)> InSo{"Sổ học tập theo năm"};
  Member<Printout(QString VstrCode)> InSoHoso{"Sổ quản lý sinh viên: hồ sơ"};
  Member<Printout(QString VstrCode, QString HocKyNam)> InM15_DiemHocKy{"Sổ quản lý sinh viên: điểm học kỳ"};
  Member<Printout(QString VstrCode)> InM15_TotNghiep{"Sổ quản lý sinh viên: điểm tốt nghiệp"};
  Member<Printout(QString VstrCode)> InSYLL{"Sổ kết quả học tập"};
  Member<Printout(QString VstrCode)> InSYLL2{"Sổ kết quả học tập, mẫu 4"};
  Member<Printout(QString VstrCode, QString HocKy, QString vNamhoc)> HSSV_inbia{"Hồ sơ sinh viên: bìa A4"};
  Member<Printout(QString VstrCode)> HSSV_Hoso{"Hồ sơ sinh viên: lý lịch"};
  Member<Printout(QString VstrCode, QString KyNam)> HSSV_diem{"Hồ sơ sinh viên: điểm học kỳ"};

  // Record book of a class. `DieuKienCodeSV` chooses among its students.
  Member<Printout(QString VstrCode)> InSLL_Bia{"Sổ lên lớp: bìa"};
  Member<Printout(QString VstrCode, QString HocKy, QString Namhoc)> InSLLA4_Bia{"Sổ lên lớp A4: bìa"};
  Member<Printout()> InSLL_TKB{"Sổ lên lớp: thời khóa biểu"};
  Member<Printout(QString VstrCode)> InSLL_GV{"Sổ lên lớp: giảng viên"};
  Member<Printout(QString VstrCode, QString Namhoc, bool Qd23)> InSLL_GVA4{"Sổ lên lớp A4: giảng viên"};
  Member<Printout(QString VstrCode)> InSLL_NDung{"Sổ lên lớp: nội dung"};
  Member<Printout(QString mahp, QString Malop)> InSLL_NDungCo{"Sổ lên lớp: nội dung giảng dạy"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV)> InSLL_DiemDanh{"Sổ lên lớp: điểm danh"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV)> InSLLA4_DiemDanh{"Sổ lên lớp A4: điểm danh"};
  Member<Printout(QString VstrCode, QString vmaHP, Condition DieuKienCodeSV)> InSLL_DiemHP{
      "Sổ lên lớp: điểm học phần"};
  Member<Printout(QString VstrCode, QString vmaHP, Condition DieuKienCodeSV)> InSLLA4_DiemHP{
      "Sổ lên lớp A4: điểm học phần"};
  Member<Printout(QString VstrCode, bool Isnam, Condition DieuKienCodeSV)> InSLL_DiemNam{
      "Sổ lên lớp: tổng kết năm, khóa"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV, int ky)> InSLL_RL{"Sổ lên lớp: rèn luyện"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV, int ky)> InSLLA4_RL23{
      "Sổ lên lớp A4: rèn luyện"};

  // Teacher's handbook.
  Member<Printout(QString VstrCode, QString vmaHP, QString HocKy, QString vNamhoc)> Inbia_SotayGV{
      "Sổ tay giảng viên: bìa"};
  Member<Printout(QString VstrCode, QString vmaHP, Condition DieuKienCodeSV)> Indiem_SotayGV{
      "Sổ tay giảng viên: điểm học tập"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV)> InsoTay_Diem{"Sổ tay giảng viên: điểm"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV, QString mahp)> InSoTay_diemTP{
      "Sổ tay giảng viên: điểm thành phần"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV, QString mahp, QString sKey)> InSoTay_diemTP1{
      "Sổ tay giảng viên: điểm thành phần theo loại"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV)> InsoTay_DiemDanh{
      "Sổ tay giảng viên: điểm danh"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV, QString mahp)> InsoTay_DiemDanh23{
      "Sổ tay giảng viên: điểm danh học phần"};
  Member<Printout(QString VstrCode, Condition DieuKienCodeSV)> InsoTay_DiemDanhThang{
      "Sổ tay giảng viên: điểm danh tháng"};
  Member<Printout(QString VstrCode, QString mahp)> InsoTay_NhanXet{"Sổ tay giảng viên: nhận xét, đánh giá"};
  Member<Printout(QString mahp, QString Malop)> InSoTay_BaiGiang{"Sổ tay giảng viên: nhật ký giảng dạy"};

 private:
  PaperNames names_;
};

/// The one library of the program.
clsReport& gReport();
