-- Marks: one such table for each major, named udediem and the major code. Conduct marks and stored results share it.
create table {table} (
  ID      int identity(1,1) not null primary key nonclustered,  -- row number
  mahs    nvarchar(12),  -- student code; class code (10) on rows that define an added test column
  mahp    nvarchar(7),   -- unit; TN graduation, LAN1 set-aside first study, LAN2 second, RLHK/RLLO/RLSV/RLXL/RLGC.. conduct, KQHK/KQNH/KQTK results
  maheso  nvarchar(20),  -- component KD..; test key; TN/T2-T4 + subject; TC, D1-D51, TDKT, TDKL; CAMTHI; 9999 retaken; name
  diem    float,         -- mark 0 to 10, conduct 0 to 100; null = cleared
  diemK   float,         -- second mark value
  ketqua  nvarchar(50),  -- result text on the row with lan 100, such as "Miễn"
  lan     int,           -- 1-3 attempts, 4 tests, 91/92/98 means, 97 retaken, 99 first, 100 final; conduct and results: term
  viewWeb bit,           -- 1 = shown on the web portal
  _Ngay   datetime,      -- date stamp; unused
  _Name   nvarchar(50)   -- name stamp; unused
)
GO
create clustered index idclu on {table} (mahs, mahp, maheso, lan)
GO
