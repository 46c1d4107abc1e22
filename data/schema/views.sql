-- The views that reports, statistics and windows share. One that reads another stands after it.

create view V_Hoso as
select substring(mahs, 6, 2) as NamTS, substring(mahs, 9, 1) as CapDT, substring(mahs, 10, 1) as hinhThucDT,
       left(mahs, 5) as manganh, LePhi, HocPhi, khoa, left(DiaChiMa, 2) as DcTinh, left(DiaChiMa, 4) as DcHuyen, TNPTTH,
       left(TNPTTH, 2) as tnTinh, NopHS, ngaynopHS, Ngaytao, MaNganhDT, KhoaQuanly, NguonTin, mahs, Hoten, sohs, masv,
       ngaySinh, NoiSinh, diaChi, Mobile
from udeHoSoSV
GO

-- One row per candidate.
create view v_KhoaThi as
select s.mahs, s.Hoten, s.ngaySinh, s.GioiTinh, s.NoiSinh, s.QueQuan, s.diaChi, e.ma, e.ten, c.maKT, c.mahs as Expr1,
       c.mahp, c.phong, c.SBD, c.Ghichu, c.sttPhong, c.Phach, c.tui, s.sohs
from udeKhoaThi e
inner join udeKhoaThiCT c on e.ID = c.maKT
inner join udeHoSoSV s on c.mahs = s.mahs
GO

-- Lessons without their doubles: joined classes book one room and teacher several times.
create view v_TKB as
select w.lock, w.idcode, w.mahp, w.NgayBD, w.NgayKt, l.Sophong, l.Tiet2 - l.Tiet1 + 1 as Sotiet, l.NgayHoc, l.Ghichu,
       convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Thu) + l.Sophong + convert(nvarchar(10), l.Tiet1) + w.MaGV as Keytrung,
       w.Tuan, l.MaGV, substring(w.Malop, 9, 2) as CapHe
from udeTKBCT l
inner join udeTKB w on l.TkbID = w.ID
group by w.lock, w.idcode, w.mahp, w.NgayBD, w.NgayKt, l.Sophong, l.Tiet2 - l.Tiet1 + 1, l.NgayHoc, l.Ghichu,
         convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Thu) + l.Sophong + convert(nvarchar(10), l.Tiet1) + w.MaGV,
         w.Tuan, l.MaGV, substring(w.Malop, 9, 2), w.MaGV
GO

create view V_SoTiet_GV_Nam as
select sum(Sotiet) as Sotiet, MaGV, left(idcode, 4) as idcode, MaGV + left(idcode, 4) as magvIdcode
from v_TKB
group by MaGV, left(idcode, 4)
GO

-- Lessons that are paid.
create view v_ThanhToan as
select w.Malop, w.Tuan, w.mahp, l.DonGia, w.ID,
       convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Thu) + l.Sophong + convert(nvarchar(10), l.Tiet1) + w.MaGV + w.mahp + w.Malop as Keytrung
from udeTKBCT l
inner join udeTKB w on l.TkbID = w.ID
where l.DonGia is not null
GO

-- One row per lesson.
create view v_TKBChiTiet as
select w.mahp, w.MaGV, w.Malop, l.DiemDanh, l.Tiet2 - l.Tiet1 + 1 as sogio, l.MaGV as MaGVCT, l.NgayHoc, w.idcode,
       l.Sophong, l.Thu, l.IsLichThi, l.Ca, l.Tiet1, l.Tiet2, w.Tuan, l.TkbID, l.ID as TkbIDCT
from udeTKBCT l
inner join udeTKB w on l.TkbID = w.ID
GO

-- The mark components of every course unit.
create view v_diem_trongso as
select c.trongso, c.ma, c.ten, u.mahp, f.CongThuc
from udeCongThuc f
inner join udeHocPhan u on f.mact = u.macongthuc
inner join udeTieuthuc c on f.MaDiem = c.ma
GO

-- Fee items.
create view v_tieuthuc as
select ma, tenE
from udeTieuthuc
where left(ma, 2) in ('TO', 'T9') and len(ma) > 2 and tenE = '1'
GO

create view View_lich as
select w.Tuan, l.Sophong, l.Thu, w.idcode, l.Tiet1, count(*) as soluong,
       l.Sophong + convert(nvarchar(10), l.Thu) + w.idcode + convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Tiet1) as makey, l.MaGV
from udeTKBCT l
inner join udeTKB w on l.TkbID = w.ID
group by w.Tuan, l.Sophong, l.Thu, w.idcode, l.Tiet1,
         l.Sophong + convert(nvarchar(10), l.Thu) + w.idcode + convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Tiet1), l.MaGV
GO

-- Rooms booked for more than one teacher at the same time.
create view View_LichTrung as
select count(*) as soluong, makey, Sophong, Thu, idcode, Tuan, Tiet1
from View_lich
group by makey, Sophong, Thu, idcode, Tuan, Tiet1
having count(*) > 1
GO

create view View_lich_chitiet as
select l.Sophong + convert(nvarchar(10), l.Thu) + w.idcode + convert(nvarchar(10), w.Tuan) + convert(nvarchar(10), l.Tiet1) as makey,
       w.Tuan, c.tenLop, w.mahp, l.DonGia, l.NgayHoc, u.TenHP, t.Hoten, l.Tiet1, l.ID as IDTKBCT, l.TkbID as IDTKB, l.Sophong,
       l.MaGV, l.Thu, w.Malop
from udeTKB w
inner join udeTKBCT l on w.ID = l.TkbID
left join udeHocPhan u on w.mahp = u.mahp
left join udeLop c on w.Malop = c.Malop
left join udeHosoGV t on l.MaGV = t.mahs
GO

create view View_SoluongLich as
select w.idcode + convert(nvarchar(10), w.Tuan) as idcodeTuan, count(*) as soluong
from udeTKB w
inner join udeTKBCT l on w.ID = l.TkbID
group by w.idcode + convert(nvarchar(10), w.Tuan)
GO

-- Students of one company in one period.
create view View_NhomThucTap as
select NgayBD, NgayKt, count(*) as soSV, Congty + convert(nvarchar(20), max(ID)) as Nhom
from udeThucTap
where NgayBD is not null and NgayKt is not null
group by Congty, NgayBD, NgayKt
GO

-- Marks that teachers entered online.
create view v_nhaponline as
select w.Malop, w.mahp, s.NgayNhapDiem
from udeTKB w
inner join udeTKB_GV s on s.makh = w.ID
where len(s.NgayNhapDiem) > 0
GO
