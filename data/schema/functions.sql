-- Functions that statements and views of reports call.
-- A lesson reads "weekday-first period - last period, room ..."; the lessons of a cell follow each other.

-- The classification that a mark falls into: the band with the highest lower bound that the mark reaches.
create function GetXepLoai(@diem float) returns nvarchar(10) as
begin
  return (select top 1 ma from udeTieuthuc where left(ma, 2) = 'HA' and len(ma) > 2 and trongso <= cast(@diem as real) order by trongso desc)
end
GO

-- The week's lessons of a course unit in a class.
create function TKB(@Malop nvarchar(13), @MaHP nvarchar(7), @tuan int) returns nvarchar(1000) as
begin
  return (select convert(nvarchar(10), l.Thu) + '-' + convert(nvarchar(10), l.Tiet1) + ' - ' + convert(nvarchar(10), l.Tiet2)
                 + ', ' + isnull(l.Sophong, '') + '(' + isnull(l.Ghichu, '') + ') - ' + isnull(l.MaGV, '') + ' /'
          from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
          where w.Tuan = @tuan and w.Malop = @Malop and w.mahp = @MaHP
          order by l.Tiet1
          for xml path(''), type).value('.', 'nvarchar(1000)')
end
GO

-- A teacher's lessons of one course unit in a week of the school year.
create function TKBGV(@MaGV nvarchar(13), @MaHP nvarchar(7), @tuan int, @idcode nvarchar(7)) returns nvarchar(1000) as
begin
  return (select convert(nvarchar(10), Thu) + '-' + convert(nvarchar(10), Tiet1) + ' - ' + convert(nvarchar(10), Tiet2)
                 + ', ' + isnull(Sophong, '') + '(' + isnull(Ghichu, '') + ') - ' + isnull(Malop, '') + ' /'
          from (select distinct l.Thu, l.Tiet1, l.Tiet2, l.Sophong, l.Ghichu, w.Malop
                from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
                where w.Tuan = @tuan and l.MaGV = @MaGV and w.mahp = @MaHP and left(w.idcode, 4) = left(@idcode, 4)) lessons
          order by Tiet1
          for xml path(''), type).value('.', 'nvarchar(1000)')
end
GO

-- A class's lessons in one part of the day, through the week.
create function TKBLop(@Malop nvarchar(13), @Ca int, @tuan int, @Idcode nvarchar(7)) returns nvarchar(1000) as
begin
  return (select convert(nvarchar(10), l.Thu) + '-' + convert(nvarchar(10), l.Tiet1) + ' - ' + convert(nvarchar(10), l.Tiet2)
                 + ', ' + isnull(l.Sophong, '') + ' - ' + isnull(l.MaGV, '') + ' - ' + isnull(w.mahp, '') + '-(' + isnull(l.Ghichu, '') + ') /'
          from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
          where w.idcode = @Idcode and w.Tuan = @tuan and w.Malop = @Malop and l.Ca = @Ca
          order by l.Ca, l.Thu, l.Tiet1
          for xml path(''), type).value('.', 'nvarchar(1000)')
end
GO

-- A teacher's lessons in one part of the day, through the week.
create function TKBGiaoVIen(@MaGV nvarchar(13), @Ca int, @tuan int, @Idcode nvarchar(7)) returns nvarchar(1000) as
begin
  return (select convert(nvarchar(10), l.Thu) + '-' + convert(nvarchar(10), l.Tiet1) + ' - ' + convert(nvarchar(10), l.Tiet2)
                 + ', ' + isnull(l.Sophong, '') + ' - ' + isnull(w.Malop, '') + ' - ' + isnull(w.mahp, '') + '-(' + isnull(l.Ghichu, '') + ') /'
          from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
          where w.idcode = @Idcode and w.Tuan = @tuan and l.MaGV = @MaGV and l.Ca = @Ca
          order by l.Ca, l.Thu, l.Tiet1
          for xml path(''), type).value('.', 'nvarchar(1000)')
end
GO

-- The week's lessons of a class or course-unit group.
create function TKBLopHP(@Malop nvarchar(13), @tuan int, @Idcode nvarchar(7)) returns nvarchar(1000) as
begin
  return (select convert(nvarchar(10), l.Thu) + '-' + convert(nvarchar(10), l.Tiet1) + ' - ' + convert(nvarchar(10), l.Tiet2)
                 + ', ' + isnull(l.Sophong, '') + ' - ' + isnull(l.MaGV, '') + ' - ' + isnull(w.mahp, '') + '-(' + isnull(l.Ghichu, '') + ') /'
          from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
          where w.idcode = @Idcode and w.Tuan = @tuan and w.Malop = @Malop
          order by l.Ca, l.Thu, l.Tiet1
          for xml path(''), type).value('.', 'nvarchar(1000)')
end
GO

-- The classes that a teacher taught in a course unit between two dates: one code for each lesson, followed by ",".
create function GetlistLop(@MaGV nvarchar(7), @MaHP nvarchar(7), @Ngay1 nvarchar(10), @Ngay2 nvarchar(10)) returns nvarchar(max) as
begin
  return (select w.Malop + ','
          from udeTKBCT l inner join udeTKB w on l.TkbID = w.ID
          where l.MaGV = @MaGV and w.mahp = @MaHP and l.NgayHoc >= @Ngay1 and l.NgayHoc <= @Ngay2
          order by substring(w.Malop, 6, 2), w.Malop
          for xml path(''), type).value('.', 'nvarchar(max)')
end
GO

create procedure updateso @tongso bigint as
update countHit set SoTruyCap = @tongso
GO
