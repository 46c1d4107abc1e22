-- Examinations.

-- Exam rounds and exams of one class.
create table udeKhoaThi (
  ID          int identity(1,1) not null,  -- exam round or exam of a class; maKT of its candidates
  ma          nvarchar(50),                -- mark column that a class exam fills, category KD
  TotNghiep   bit,                         -- 1 graduation exam, 0 course-unit exam, null rooms only
  hoanthanh   bit,                         -- 1 = completed, leaves the working lists
  ten         nvarchar(500),               -- name; class exams: class - course unit (mark column)
  mahp        nvarchar(14),                -- null = exam round; else course unit or course-unit group
  Lop         nvarchar(1000),              -- comma list of class codes, searched as text
  manganh     nvarchar(1000),              -- exam round: comma list of 5-character major codes
  ngaythi     datetime,                    -- exam date
  GioThi      nvarchar(50),                -- start time as typed
  ThoiGianThi nvarchar(50),                -- duration as typed
  tcThi       bit,                         -- 1 = held: rooms, candidate numbers and anonymisation codes are final
  thiTuyen    bit,                         -- 1 = entrance exam
  [view]        bit,                         -- 1 = schedule published on the web portal
  Nhom        nvarchar(250),               -- exam group of the exam plan, name typed by the user
  stt         int,                         -- order within the exam group
  Ghichu      nvarchar(250),               -- note, printed under the title
  Ngaythi1    nvarchar(50)                 -- exam date as text in old databases; unused
)
GO
create clustered index idclu on udeKhoaThi (ma, TotNghiep, hoanthanh)
GO
create unique index idid on udeKhoaThi (ID)
GO

-- Candidates of an exam and subject.
create table udeKhoaThiCT (
  ID       int identity(1,1) not null,  -- row number
  maKT     int,                         -- exam, udeKhoaThi.ID
  mahs     nvarchar(12),                -- student code; applicants begin with 2
  mahp     nvarchar(14),                -- course unit, course-unit group, graduation component, or entrance-score column such as Diem1
  SBD      nvarchar(20),                -- candidate number
  phong    nvarchar(50),                -- room name; empty or null = not placed
  sttPhong int,                         -- order of the room within the exam
  Phach    int,                         -- anonymisation code; 0 or null none
  tui      int,                         -- envelope number
  MaGV     nvarchar(7),                 -- teacher who enters the candidate's mark
  SoDiem   int,                         -- marks that the student had in the subject when he got the seat
  Ghichu   nvarchar(250)                -- note
)
GO
create clustered index idclu on udeKhoaThiCT (maKT, mahs, mahp)
GO
create unique index idid on udeKhoaThiCT (ID)
GO
create index ix_mahs on udeKhoaThiCT (mahs)
GO
create index ix_mahp on udeKhoaThiCT (mahp)
GO
