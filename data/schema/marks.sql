-- What belongs to marks, conduct, attendance and diplomas beside the mark tables.

-- Study-process register. One row has exemption, deferral or exam ban and the absence totals; beside it stand
-- those for a re-study, with the totals of the studies before, and for a retake.
create table udeMienThi (
  ID        int identity(1,1) not null,  -- row number
  mahs      nvarchar(12),                -- student code
  mahp      nvarchar(14),                -- unit, group, "TN" + graduation component, or unit + class that he left
  Loai      int,                         -- 0 exempt, 1 deferred, 2 exam ban, 3 re-study, 4 retake; null none, with TN exempt
  vangLT    int,                         -- theory periods missed with permission
  vangLTK   int,                         -- theory periods missed without permission
  vangTH    int,                         -- practice periods missed with permission
  vangTHK   int,                         -- practice periods missed without permission
  solan     int,                         -- attempt number of a retake or re-study, from 1
  LePhi     float,                       -- fee of the retake or re-study
  NgayBDNop smalldatetime,               -- first day for paying the fee
  NgayKTNop smalldatetime,               -- last day for paying the fee
  Ghichu    nvarchar(250),               -- note shown in lists
  GhiChuIn  nvarchar(250),               -- note for printed documents
  lydo      nvarchar(255)                -- of a re-study: the kind, 0 to 2, that the study before had
)
GO
create clustered index idclu on udeMienThi (mahs, mahp, Loai)
GO
create unique index idid on udeMienThi (ID)
GO
create index ix_mahp on udeMienThi (mahp, mahs, Loai)
GO

-- Re-study registrations.
create table udeHocLai (
  ID     int identity(1,1) not null constraint PK_udeHocLai primary key,  -- row number
  mahs   nvarchar(12),  -- student code
  Malop  nvarchar(10),  -- class that the student re-studies with
  mahp   nvarchar(7),   -- course unit
  NgayDK datetime,      -- day on which this list also registered the re-study; null: the office had
  Ghichu nvarchar(250)  -- note; not written
)
GO

-- Locked mark columns.
create table udeDiemLock (
  ID       int identity(1,1) not null constraint PK_udeDiemLock primary key,  -- row number
  Malop    nvarchar(13),   -- class or course-unit group code
  mahp     nvarchar(13),   -- course unit
  MaDiem   nvarchar(100),  -- component code, or 5-character key of an added test column
  MaGV     nvarchar(7),    -- teacher; empty unless locks are per teacher
  idcode   nvarchar(7),    -- plan code
  Loai     int,            -- 1 first study, 2 re-study
  lock     bit,            -- 1 = closed for entry, 0 open
  NGAYLOCK datetime,       -- time of the last change
  USERS    nvarchar(50),   -- account that wrote the row
  Ghichu   nvarchar(250)   -- note
)
GO
create index idclu on udeDiemLock (Malop, mahp, MaDiem, MaGV, idcode)
GO

-- Locked conduct and graduation marks.
create table udeLockRL (
  ID     int identity(1,1) not null constraint PK_udeLockRL primary key,  -- row number
  Malop  nvarchar(10),  -- class code
  ListHK nvarchar(50),  -- locked terms between commas, such as ",1,3,"; "TN" = graduation marks
  Ghichu nvarchar(250)  -- note
)
GO
create index ix_Malop on udeLockRL (Malop)
GO

-- End dates of online conduct entry.
create table udeDiemLock_RL (
  ID       int identity(1,1) not null constraint PK_udeDiemLock_RL primary key,  -- row number
  Malop    nvarchar(13),  -- class code
  HocKy    int,           -- term of the class, 1 to 10
  NGAYLOCK datetime       -- date after which online entry is closed; null = none
)
GO
create index ix_Malop on udeDiemLock_RL (Malop)
GO

-- Stored results of a period.
create table udeKetQua (
  ID            int identity(1,1) not null constraint PK_udeKetQua primary key,  -- row number
  mahs          nvarchar(12),   -- student code
  HocKy         int,            -- term or school-year number; 0 whole course
  Loai          nvarchar(10),   -- HK term, NH school year, TK whole course
  xeploai       nvarchar(20),   -- classification name
  xepLoaiso     int,            -- classification code: 0 none, 1 Kém ... 7 Xuất sắc, 9 Không, 10 not admitted
  xeploai1      nvarchar(6),    -- classification of the first attempts, item of category HA; prices tuition in mode 0
  DiemTB        float,          -- average, or graduation mark of the whole course
  ketqua        nvarchar(50),   -- study status, up to 24 characters: "Tiếp tục học năm thứ hai"
  khenthuong    nvarchar(20),   -- title
  khenthuongxet nvarchar(50),   -- reward as reviewed by the user
  kyLuatxet     nvarchar(50),   -- discipline as reviewed by the user
  Ghichu        nvarchar(250),  -- note
  nhaptay       nvarchar(50),   -- which of the five columns above the office decided otherwise than marks and record
  idcode        nvarchar(7),    -- school-year-and-term code; unused
  Nam           int,            -- study year; unused
  xeploaiTL     nvarchar(6),    -- cumulative classification; unused
  ketquaHD      nvarchar(1)     -- result code 1, 2 or 3; unused
)
GO
create index ix_mahs on udeKetQua (mahs, Loai, HocKy)
GO

-- Reasons behind conduct marks.
create table udeRenluyen (
  ID        int identity(1,1) not null constraint PK_udeRenluyen primary key,  -- row number
  mahs      nvarchar(12),   -- student code
  HocKy     int,            -- term of the class
  MaTieuChi nvarchar(10),   -- criterion code, or KT reward, KL discipline; one row per student, term and code
  lydo      nvarchar(1000)  -- reason
)
GO
create index ix_mahs on udeRenluyen (mahs, HocKy)
GO

-- Conduct criteria.
create table udeTieuChi (
  ID        int identity(1,1) not null constraint PK_udeTieuChi primary key,  -- row number
  maloai    nvarchar(6),     -- criteria set: R101 five criteria, R102 four (new regulation)
  MaTieuChi nvarchar(10),    -- criterion code TC1 to TC5
  Tieuchi   nvarchar(1000),  -- heading
  TieuchiCT nvarchar(1000),  -- details under the heading
  diem      float,           -- highest points
  stt       int              -- position; D1 to D5 of the marks refer to 1 to 5
)
GO

-- Sub-criteria of the conduct sheet.
create table udetieuChiCT (
  ID        int identity(1,1) not null constraint PK_udetieuChiCT primary key,  -- row number
  MaTieuChi nvarchar(10),    -- criteria set that the row belongs to
  NoiDung   nvarchar(1000),  -- text
  diem      float,           -- highest points
  stt       int              -- order
)
GO

-- Absences.
create table udeDiemdanh (
  ID         int identity(1,1) not null constraint PK_udeDiemdanh primary key,  -- row number
  mahs       varchar(12),   -- student code
  mahp       nvarchar(14),  -- course unit or group; unit + class without faculty of one that he left
  ngay       datetime,      -- date of the lesson, without time
  Ca         int,           -- part of day: 1 morning, 2 afternoon, 3 evening
  Loai       nvarchar(3),   -- PLT, KLT, PTH, KTH: with (P) or without (K) permission, theory or practice
  SoTietVang int,           -- periods missed; 0 = note only
  HPChiTiet  int,           -- number of the lesson, udeHocPhanCT.stt
  IDTKB      varchar(20),   -- timetable lesson; not written
  Ghichu     nvarchar(250)  -- reason or note
)
GO
create index ix_mahs on udeDiemdanh (mahs, mahp)
GO
create index ix_mahp on udeDiemdanh (mahp, mahs)
GO

-- Calendar of attendance entry.
create table udeDiemDanh_lock (
  ID       int identity(1,1) not null constraint PK_udeDiemDanh_Khoa primary key,  -- row number
  ngay     datetime,  -- date
  KhoaNhap bit,       -- 1 = entry locked on that date
  viewWeb  bit        -- unused
)
GO

-- The diploma register.
create table udeVanBang (
  ID        int identity(1,1) not null,  -- row number
  mahs      nvarchar(12),                -- student code, one row each
  namTN     nvarchar(50),                -- graduation year
  xeploai   nvarchar(50),                -- classification; a text beginning "KHÔNG" = not recognised
  XeploaiE  nvarchar(50),                -- classification in English
  nhaptay   nvarchar(50),                -- "xeploai": the office refused him though his marks sufficed; null: unknown
  DiemTN    float,                       -- graduation mark
  DanhHieu  nvarchar(6),                 -- honour title, category DH
  SoQD      nvarchar(250),               -- decision number; empty: setting SoQD
  sohieu    nvarchar(50),                -- serial number on the diploma
  SoVaoSo   nvarchar(50),                -- number in the register book; empty: setting CNTNM3
  ngayVaoSo datetime,                    -- date of entry in the register book
  NgayCap   datetime,                    -- date of issue
  lanCap    smallint,                    -- issue count; above 1 prints "Bản sao"
  NguoiKy1  nvarchar(50),                -- signer, Vietnamese form
  NguoiKy2  nvarchar(50),                -- signer, English form
  CvNguoiKy nvarchar(100),               -- signer's office
  KyNhan    bit                          -- 1 = graduate has signed for the diploma
)
GO
create clustered index idclu on udeVanBang (mahs)
GO
create unique index idid on udeVanBang (ID)
GO

-- Graduation records kept by older releases; statistics read them.
create table udeTotNghiep (
  ID       int identity(1,1) not null constraint PK_udeTotNghiep primary key,  -- row number
  mahs     nvarchar(12),   -- student code
  namTN    int,            -- graduation year
  Loai     int,            -- 1 regular, 2 physical education, 3 defence education, 4 certificate
  SoQD     nvarchar(250),  -- decision number
  xeploai  nvarchar(6),    -- classification, category HA
  DanhHieu nvarchar(6)     -- title, category item
)
GO
create index ix_mahs on udeTotNghiep (mahs)
GO
