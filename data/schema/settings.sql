-- Options, rights, the audit trail and the field dictionary.

-- School-wide options, upgrade markers, notices and per-user choices: one row a key.
create table udeConfig (
  VarName    nvarchar(250) not null,  -- setting key; per-user keys begin with the staff code; also markers of upgrade steps
  VarValue   nvarchar(max),           -- value as text; "|" breaks printed lines; upgrade marker "1" = done
  VarCapTion nvarchar(250),           -- second text: label, time, item number, or font,size,bold,italic,alignment of a notice line
  constraint PK_udeConfig primary key (VarName)
)
GO

-- What a staff member may do with a command. No row means no right.
create table udeRights (
  mahs    nvarchar(10) not null,  -- staff code; timetable rights: staff code + "TKB"
  menukey nvarchar(50) not null,  -- command key, or mark-entry right: nhapdiem, nhapdiemTN, nhapdiemDaKhoa, nhapdiemVPK, nhapdiemPDT, nhapdiemKHOA
  quyen   int,                    -- bits: 2 edit, 4 delete, 8 print and export; mark-entry rights hold 1
  constraint PK_udeRights primary key (mahs, menukey)
)
GO

-- The audit trail.
create table udeGiamSat (
  ID        int identity(1,1) not null constraint PK_udeGiamSat primary key,  -- row number
  ngay      nvarchar(20),    -- server time as text dd/MM/yyyy HH:mm:ss; searched by its beginning
  NoiDung   nvarchar(4000),  -- window caption, " -> ", action; or a longer account of what changed
  Nguoidung nvarchar(50),    -- login account
  maytinh   nvarchar(50),    -- computer name, "/Ver: ", program version; "QELTKB" marks the timetable program
  IP        nvarchar(50)     -- network address of the workstation
)
GO
create index ix_ngay on udeGiamSat (ngay)
GO
create index ix_Nguoidung on udeGiamSat (Nguoidung)
GO

-- Codes that students, staff and study groups gave up by moving or going. They rest: somebody else gets one only
-- when no other is left. A line stays when the code is given out again. Students who changed their major have one, too:
-- an archived record keeps the old code, and IDHoSo is that of the new one.
create table udeMaCu (
  ID     int identity(1,1) not null constraint PK_udeMaCu primary key,  -- row number; the higher, the later
  Ma     nvarchar(13) not null,  -- the code; its length tells whose it was: 12 a student, 7 staff, 11 a group
  IDHoSo int not null,           -- ID of the record that had it, which may have another code now
  Ngay   datetime                -- when it was given up
)
GO
create index ix_Ma on udeMaCu (Ma)
GO
create index ix_IDHoSo on udeMaCu (IDHoSo)
GO

-- The field dictionary: how the columns of the record tables are captioned, shown and edited.
create table udeSysFields (
  ID        int identity(1,1) not null constraint PK_udeSysFields primary key,  -- row number
  tab       nvarchar(50),   -- table of the field: udeHoSoSV, udeHosoGV or a record-page table
  TenField  nvarchar(50),   -- column name; also key of the grid column
  TenGoi    nvarchar(250),  -- caption
  Kieu      nvarchar(10),   -- 202/203 text, 3 int, 4 float, 11 bit, 135 date, MNG, MDP, MTR, MDQ, category group
  Kichthuoc int,            -- text length
  stt       int,            -- order
  Nhom      int,            -- group number
  BoSung    nvarchar(250),  -- note
  hidden    bit,            -- 1 = not used anywhere
  ViewList  bit,            -- 1 = shown in record lists
  Tuyensinh bit,            -- 1 = shown in admissions lists
  HocPhi    bit,            -- 1 = shown in fee lists
  KiemTra   bit,            -- 1 = mandatory; empty values are marked
  trich     bit,            -- 1 = every user may edit the field
  listacc   nvarchar(max)   -- staff codes that may edit, between commas; code + "TS" for admissions lists
)
GO

-- Further pages of the personal record window.
create table udeSysTabs (
  tabname nvarchar(50) not null,  -- table shown as a page of the personal record
  Loai    int,                    -- 0 student pages, 1 staff pages
  TenGoi  nvarchar(250),          -- caption
  stt     int,                    -- order
  constraint PK_udeSysTabs primary key (tabname)
)
GO
