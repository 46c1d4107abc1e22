-- Staff records and the teaching-hour ledger.

-- Staff, and the accounts they log in with.
create table udeHosoGV (
  ID            int identity(1,1) not null,  -- record number
  mahs          nvarchar(7),                 -- staff code: unit 3 + 4; "0000000" is left out of lists
  Hoten         nvarchar(100),               -- full name
  tenviet       nvarchar(250),               -- sort key of the name
  VietTat       nvarchar(50),                -- short name
  account       nvarchar(50),                -- login account in capitals; ADMIN is the administrator
  matkhau       nvarchar(250),               -- program password, encoded or hashed
  Pass          nvarchar(255),               -- web password, encoded
  accountRight  nvarchar(100),               -- scope: 9999 whole school, 8888 own teaching, else comma list of unit or cohort codes
  TKB           bit,                         -- 1 = may sign in to the timetable program
  MaChucvu      nvarchar(6),                 -- position, category item
  GioChuan      float,                       -- teaching-hour norm
  Maso          nvarchar(50),                -- staff number on the card
  GioiTinh      bit,                         -- 1 male; 0 or null female
  ngaySinh      nvarchar(20),                -- birth date as text, day first; may be no date
  ngayvaoCQ     datetime,                    -- date of joining
  Email         nvarchar(255),               -- e-mail
  nick          nvarchar(255),               -- chat name
  MST           nvarchar(20),                -- tax number
  DonViCT       nvarchar(255),               -- place of work
  SoHD          nvarchar(200),               -- contract number
  NhomGV        nvarchar(6),                 -- staff group, category NH
  Trinhdotinhoc nvarchar(6),                 -- computer skills, category TL
  anh           image,                       -- photo bytes
  luu           bit,                         -- 1 = archived; 0 or null active
  lydo          nvarchar(6),                 -- archive reason, category LD
  koHienweb     bit,                         -- 1 = not shown on the web
  vweb          bit constraint DF_udeHosoGV_vWeb default 0,  -- 1 = shown on the web portal; default 0
  stt           int,                         -- order within the unit
  NGUOITAO      nvarchar(50),                -- creator, staff code
  Ngaytao       smalldatetime,               -- creation time
  NGUOISUA      nvarchar(50),                -- last editor, staff code
  NGAYSUA       smalldatetime                -- time of the last edit
)
GO
create clustered index idclu on udeHosoGV (mahs)
GO
create unique index idid on udeHosoGV (ID)
GO

-- Studies of staff.
create table udeQTHT_GV (
  ID          int identity(1,1) not null constraint PK_udeQTHT_GV primary key,  -- row number
  mahs        nvarchar(7),    -- staff code
  stt         int,            -- order in the record page
  TuNgay      nvarchar(20),   -- from, as text
  DenNgay     nvarchar(20),   -- until, as text
  NoiHocTap   nvarchar(250),  -- school
  ChuyenNganh nvarchar(250),  -- field of study
  VanBang     nvarchar(250),  -- diploma
  Ghichu      nvarchar(250)   -- note
)
GO

-- Foreign languages of staff.
create table udeNgoaiNgu_GV (
  ID       int identity(1,1) not null constraint PK_udeNgoaiNgu_GV primary key,  -- row number
  mahs     nvarchar(7),    -- staff code
  stt      int,            -- order in the record page
  NgoaiNgu nvarchar(100),  -- language
  TrinhDo  nvarchar(100),  -- certificate or level
  NoiCap   nvarchar(250),  -- issued by
  NgayCap  nvarchar(20),   -- date of issue as text
  Ghichu   nvarchar(250)   -- note
)
GO

-- Career of staff.
create table udeQTCT_GV (
  ID      int identity(1,1) not null constraint PK_udeQTCT_GV primary key,  -- row number
  mahs    nvarchar(7),    -- staff code
  stt     int,            -- order in the record page
  TuNgay  nvarchar(20),   -- from, as text
  DenNgay nvarchar(20),   -- until, as text
  DonVi   nvarchar(250),  -- place of work
  ChucVu  nvarchar(250),  -- position
  Ghichu  nvarchar(250)   -- note
)
GO

-- Rewards of staff.
create table udeKhenthuong_GV (
  ID        int identity(1,1) not null constraint PK_udeKhenthuong_GV primary key,  -- row number
  mahs      nvarchar(7),    -- staff code
  stt       int,            -- order in the record page
  Nam       int,            -- year
  MaLydo    nvarchar(6),    -- reason, category KK
  NgayKt    nvarchar(20),   -- date as text
  NoiDungKT nvarchar(250),  -- what the reward is for
  Ghichu    nvarchar(250)   -- note
)
GO

-- Discipline of staff.
create table udeKyluat_GV (
  ID         int identity(1,1) not null constraint PK_udeKyluat_GV primary key,  -- row number
  mahs       nvarchar(7),    -- staff code
  stt        int,            -- order in the record page
  Nam        int,            -- year
  MaHinhThuc nvarchar(6),    -- form, category KL
  NgayKL     nvarchar(20),   -- date as text
  noidungkl  nvarchar(250),  -- what happened
  Ghichu     nvarchar(250)   -- note
)
GO

-- Family of staff.
create table udeGiadinh_GV (
  ID         int identity(1,1) not null constraint PK_udeGiadinh_GV primary key,  -- row number
  mahs       nvarchar(7),    -- staff code
  stt        int,            -- order in the record page
  Hoten      nvarchar(100),  -- full name
  QuanHe     nvarchar(7),    -- relation, category GD
  ngaySinh   nvarchar(20),   -- birth date as text
  NgheNghiep nvarchar(250),  -- occupation
  Ghichu     nvarchar(250)   -- note
)
GO

-- Teaching-hour ledger.
create table udeGioGiang (
  ID      int identity(1,1) not null,  -- row number
  MaGV    nvarchar(7),                 -- teacher
  mahp    nvarchar(7),                 -- course unit
  idcode  nvarchar(7),                 -- plan code
  maloai  nvarchar(6),                 -- kind
  soluong float,                       -- quantity
  Tamung  float,                       -- advance paid
  TNCN    float,                       -- income tax
  KyNhan  bit                          -- 1 = received
)
GO
create clustered index idclu on udeGioGiang (MaGV, mahp, idcode)
GO
create unique index idid on udeGioGiang (ID)
GO

-- Details of the teaching-hour ledger.
create table udeGioGiangCT (
  ID      int identity(1,1) not null,  -- row number
  idGG    int,                         -- ledger row, udeGioGiang.ID
  machuan nvarchar(10)                 -- standard-hour rule
)
GO
create clustered index idclu on udeGioGiangCT (idGG)
GO
create unique index idid on udeGioGiangCT (ID)
GO
