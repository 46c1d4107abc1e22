-- Student records and what hangs on them.

-- Students and applicants.
create table udeHoSoSV (
  ID               int identity(1,1) not null,  -- record number, above 0
  mahs             nvarchar(12),    -- student code: class code 10 + 2 characters; first character 1 official, 2 applicant
  luu              bit,             -- 1 = archived; 0 or null studying
  lydoluu          nvarchar(6),     -- archive reason, category LD; empty while studying
  masv             nvarchar(50),    -- student number for cards and web; "_C" appended after a move to another major
  Hoten            nvarchar(100),   -- full name
  tenviet          nvarchar(250),   -- sort key of the name
  ngaySinh         nvarchar(20),    -- birth date as text dd/MM/yyyy; may be a year or month/year
  GioiTinh         bit,             -- 1 male; 0 or null female
  NoiSinh          nvarchar(10),    -- birthplace, place code
  QueQuan          nvarchar(10),    -- home place, place code
  stt              int,             -- order within the class
  manganh          nvarchar(7),     -- major code, first 5 characters of mahs
  khoa             nvarchar(50),    -- cohort copied from the class
  btvh             bit,             -- 1 = follows the supplementary general-education programme
  MaChucvu         nvarchar(6),     -- office held in class, category CO; weight 1 = monitor
  ChucVu           nvarchar(6),     -- position, category item
  CodeSV           int,             -- promotion state of old databases; unused, saved results count
  Doituong         nvarchar(6),     -- priority group, category DO
  diaChi           nvarchar(250),   -- permanent address as text; last parts district, province
  DiaChiMa         nvarchar(10),    -- place code of diaChi: province, district or empty
  LIENLAC          nvarchar(250),   -- contact address
  LienLacMa        nvarchar(10),    -- place code of LIENLAC
  DiaChi1          nvarchar(250),   -- contact address on the official record form
  lienhe           nvarchar(250),   -- temporary address in the student file
  tamtru           nvarchar(250),   -- temporary residence
  DienThoai        nvarchar(50),    -- telephone
  Mobile           nvarchar(50),    -- mobile telephone
  Email            nvarchar(100),   -- e-mail
  facebook         nvarchar(200),   -- Facebook address
  account          nvarchar(50),    -- web account: student number without accents
  matkhau          nvarchar(250),   -- web password, encoded
  Pass             nvarchar(250),   -- second web password; a default is set when empty
  CMND             nvarchar(50),    -- identity card number
  NgayCap          nvarchar(20),    -- identity card, date of issue as text
  NoiCap           nvarchar(250),   -- identity card, place of issue
  DanToc           nvarchar(6),     -- ethnic group, category DT
  TonGiao          nvarchar(6),     -- religion, category item
  QuocTich         nvarchar(6),     -- nationality, category QT; empty prints "Việt Nam"
  TPGiaDinh        nvarchar(6),     -- family's social group, category item
  tdhv             nvarchar(6),     -- school education before enrolment, category item
  NgayDoan         nvarchar(20),    -- date of joining the youth union, as text
  noiDoan          nvarchar(255),   -- place of joining the youth union
  NgayDang         nvarchar(20),    -- date of joining the Party, as text
  noiDang          nvarchar(255),   -- place of joining the Party
  Ngaychinhthuc    nvarchar(20),    -- date of full Party membership, as text
  tenba            nvarchar(100),   -- father's name
  namsinhba        nvarchar(10),    -- father's birth year
  NNBa             nvarchar(255),   -- father's occupation
  LienLacBa        nvarchar(250),   -- father's contact
  tenme            nvarchar(100),   -- mother's name
  namsinhMe        nvarchar(10),    -- mother's birth year
  NNMe             nvarchar(255),   -- mother's occupation
  LienLacMe        nvarchar(250),   -- mother's contact
  quanhechuho      nvarchar(7),     -- relation to the head of household, category GD
  TenGiaDinh       nvarchar(255),   -- spouse's name
  NNGiaDinh        nvarchar(255),   -- spouse's occupation
  DCGiaDinh        nvarchar(255),   -- spouse's address
  TenThuonggoi     nvarchar(255),   -- everyday name
  NgayVaoTruong    nvarchar(20),    -- date of entering the school, as text
  QTCTTruoc        nvarchar(255),   -- occupation before enrolment
  QTCTsau          nvarchar(255),   -- wish for work after the course
  NoiCongtac       nvarchar(255),   -- place of work after the course
  DVCT             nvarchar(255),   -- work unit on trainee cards
  anh              image,           -- photo bytes
  Noitru           bit,             -- 1 = boarder
  TienVay          int,             -- student loan amount
  GhichuVay        nvarchar(255),   -- loan note
  sobhyt           nvarchar(50),    -- health-insurance number
  sobhxh           nvarchar(50),    -- social-insurance book number
  noicapBHYT       nvarchar(20),    -- place of issue of the health insurance
  BenhVien         nvarchar(6),     -- hospital, category BV
  ChuyenNganhChinh nvarchar(6),     -- main specialisation, category CN
  ctyThucTap2      nvarchar(6),     -- second internship company, category CT
  ctyThucTap3      nvarchar(6),     -- third internship company, category CT
  LoaiThucTap      nvarchar(6),     -- internship kind, category L1
  HDhocnghe        nvarchar(250),   -- vocational-training contract
  ngayluu          datetime,        -- archive date
  namLB            nvarchar(10),    -- archive year: "2019-2020" or "2020"; "0" after a return
  GhiChuluu        nvarchar(1000),  -- archive notes, new text appended after "; "
  Ghichu           nvarchar(250),   -- note
  ghichuTN         nvarchar(255),   -- graduation-exam remark
  MaNganhDT        nvarchar(50),    -- official code of the major, copied for statistics
  KhoaQuanly       nvarchar(50),    -- managing faculty, copied for statistics
  HocPhi           nvarchar(50),    -- text "1" tuition paid, "0" not; filled for statistics
  LePhi            nvarchar(50),    -- text "1" other fees paid, "0" not; filled for statistics
  sohs             float,           -- applicant's file number, shown 00000; 0 or null none; unique per intake year
  NopHS            bit,             -- 1 = application file handed in
  ngaynopHS        smalldatetime,   -- when the file was handed in
  TrungTuyen       bit,             -- 1 = admitted
  NhapHoc          bit,             -- 1 = enrolled
  TuyenThang       bit,             -- 1 = admitted directly, without selection
  lydoTT           nvarchar(6),     -- reason for direct admission, category LT
  SBD              nvarchar(20),    -- last candidate number, with prefix and leading zeros
  Diem1            float,           -- entrance score 1
  Diem2            float,           -- entrance score 2
  Diem3            float,           -- entrance score 3
  Diem4            float,           -- entrance score 4
  Diem5            float,           -- entrance score 5
  Diem6            float,           -- entrance score 6
  DiemTong         float,           -- total entrance score by the school's formula
  SoGiayBao        int,             -- admission-notice number; 0 or null none
  NhomSoGB         nvarchar(7),     -- book that numbered the admission notice, category N9
  TNPTTH           nvarchar(7),     -- upper-secondary school, place code of kind TR
  namTN            nvarchar(10),    -- year of leaving school
  DVQD             nvarchar(7),     -- military unit, place code of kind DQ
  NguonTin         nvarchar(6),     -- source of information, category NT; empty none
  NguyenVong1      nvarchar(250),   -- first wish
  NguyenVong2      nvarchar(250),   -- second wish
  CSKH             nvarchar(1000),  -- customer-care notes
  hsxt_PDK         bit,             -- paper handed in: registration form
  hsxt_PTTCN       bit,             -- paper handed in: personal data sheet
  hsxt_GKS         bit,             -- paper handed in: birth certificate
  hsxt_ANH         bit,             -- paper handed in: photos
  hsxt_GKSK        bit,             -- paper handed in: health certificate
  hsxt_HOCBA       bit,             -- paper handed in: school record
  hsxt_BangTN      bit,             -- paper handed in: diploma
  hsxt_CNTN        bit,             -- paper handed in: graduation certificate
  hsxt_QDXN        bit,             -- paper handed in: military discharge
  hsxt_CMND        bit,             -- paper handed in: identity card
  hsxt_PQN         bit,             -- paper handed in: military card
  hsxt_HoKhau      bit,             -- paper handed in: household book
  hsxt_SoThe       nvarchar(50),    -- vocational card number (text, not a tick)
  hsxt_GiayKhac    nvarchar(250),   -- other papers (text, not a tick)
  NGUOITAO         nvarchar(50),    -- creator, staff code
  Ngaytao          smalldatetime,   -- creation time
  NGUOISUA         nvarchar(50),    -- last editor, staff code
  NGAYSUA          smalldatetime    -- time of the last edit
)
GO
create clustered index idclu on udeHoSoSV (mahs, luu, lydoluu)
GO
create unique index idid on udeHoSoSV (ID)
GO
create index ix_masv on udeHoSoSV (masv)
GO
create index ix_NGUOITAO on udeHoSoSV (NGUOITAO, mahs)
GO
create index ix_NhomSoGB on udeHoSoSV (NhomSoGB, SoGiayBao)
GO

-- English twins of the student records.
create table udeHoSoSVe (
  mahs      nvarchar(12) not null,  -- student code; one English twin per student
  HoTenE    nvarchar(250),          -- name in English form
  ngaySinhE nvarchar(50),           -- birth date as English text
  NoiSinhE  nvarchar(250),          -- birthplace
  DiaChiE   nvarchar(250),          -- address
  ngayCapE  nvarchar(50),           -- identity card, date of issue as English text
  NoiCapE   nvarchar(250),          -- identity card, place of issue
  ThoiGianE nvarchar(250),          -- training duration
  constraint PK_udeHoSoSVe primary key (mahs)
)
GO

-- Study history of students.
create table udeQTHT (
  ID         int identity(1,1) not null constraint PK_udeQTHT primary key,  -- row number
  mahs       nvarchar(12),   -- student code
  stt        int,            -- order in the record page
  ThoiGian   nvarchar(50),   -- time as text dd/MM/yyyy HH:mm:ss, or dd/MM/yyyy
  NoiHocTap  nvarchar(250),  -- class name
  noidunghoc nvarchar(250),  -- what happened, such as "Xếp lớp" or "Chuyển lớp"
  Ghichu     nvarchar(500)   -- old class, old code and who moved the student
)
GO
create index ix_mahs on udeQTHT (mahs)
GO

-- Foreign languages of students.
create table udeNgoaiNgu (
  ID       int identity(1,1) not null constraint PK_udeNgoaiNgu primary key,  -- row number
  mahs     nvarchar(12),   -- student code
  stt      int,            -- order in the record page
  NgoaiNgu nvarchar(100),  -- language
  TrinhDo  nvarchar(100),  -- certificate or level
  NoiCap   nvarchar(250),  -- issued by
  NgayCap  nvarchar(20),   -- date of issue as text
  Ghichu   nvarchar(250)   -- note
)
GO
create index ix_mahs on udeNgoaiNgu (mahs)
GO

-- Loans of students.
create table udeVayVon (
  ID       int identity(1,1) not null constraint PK_udeVayVon primary key,  -- row number
  mahs     nvarchar(12),   -- student code
  stt      int,            -- order in the record page
  NganHang nvarchar(250),  -- bank
  SoTien   float,          -- amount
  NgayVay  nvarchar(20),   -- date as text
  HocKy    int,            -- term of the student
  Ghichu   nvarchar(250)   -- note
)
GO
create index ix_mahs on udeVayVon (mahs)
GO

-- Family members of students.
create table udeGiaDinh (
  ID           int identity(1,1) not null constraint PK_udeGiaDinh primary key,  -- row number
  mahs         nvarchar(12),   -- student code
  Hoten        nvarchar(100),  -- full name
  QuanHe       nvarchar(7),    -- relation to the student, category GD
  stt          int,            -- order in the record page
  MaNNghiep    nvarchar(250),  -- occupation
  ngaySinh     nvarchar(20),   -- birth date as text
  GioiTinh     bit,            -- 1 male
  CMND         nvarchar(20),   -- identity card number
  NgayCMND     nvarchar(20),   -- identity card, date of issue as text
  NoiCMND      nvarchar(20),   -- identity card, place of issue
  BHYT         nvarchar(20),   -- health-insurance number
  noicapBHYT   nvarchar(20),   -- place of issue of the health insurance
  BHXH         nvarchar(20),   -- social-insurance number
  TNCN         nvarchar(20),   -- income-tax number
  LoaiHokhau   nvarchar(20),   -- kind of household paper
  SoHoKhau     nvarchar(20),   -- household book number
  diachiHoKhau nvarchar(20),   -- address in the household book
  xet          bit,            -- 1 = considered for health insurance
  Ghichu       nvarchar(250)   -- note
)
GO
create index ix_mahs on udeGiaDinh (mahs)
GO

-- Rewards of students.
create table udeKhenthuong (
  ID        int identity(1,1) not null constraint PK_udeKhenthuong primary key,  -- row number
  mahs      nvarchar(12),   -- student code
  stt       int,            -- order in the record page
  Nam       int,            -- calendar year of the reward
  HocKy     int,            -- term of the class
  MaLydo    nvarchar(6),    -- reason, category KK
  NgayKt    nvarchar(20),   -- date as text
  NoiDungKT nvarchar(250),  -- what the reward is for
  diem      float,          -- points added to the conduct mark
  Ghichu    nvarchar(250),  -- note
  viewWeb   bit             -- 1 = shown on the web portal
)
GO
create index ix_mahs on udeKhenthuong (mahs)
GO

-- Discipline of students.
create table udeKyLuat (
  ID         int identity(1,1) not null constraint PK_udeKyLuat primary key,  -- row number
  mahs       nvarchar(12),   -- student code
  stt        int,            -- order in the record page
  Nam        int,            -- year
  HocKy      int,            -- term of the class; mandatory
  MaHinhThuc nvarchar(6),    -- form, category KL; its weight: 0.5 reprimand, 1 warning, 2 pause, 3 expulsion; mandatory
  NgayKL     nvarchar(20),   -- date as text
  noidungkl  nvarchar(250),  -- what happened
  xet        bit,            -- 1 = counts for results and conduct
  buocth     bit,            -- 1 = must leave the school, level 3
  diem       float,          -- points taken from the conduct mark
  Ghichu     nvarchar(250),  -- note
  viewWeb    bit             -- 1 = shown on the web portal
)
GO
create index ix_mahs on udeKyLuat (mahs)
GO

-- Fee reductions: one row per student and term.
create table udemiengiam (
  ID       int identity(1,1) not null,  -- row number
  mahs     nvarchar(12),                -- student code
  HocKy    int,                         -- term of the student; one row per student and term
  Doituong nvarchar(6),                 -- reduction group, category DO; names the fee level that gives the amount
  Ghichu   nvarchar(250)                -- note
)
GO
create clustered index idclu on udemiengiam (mahs)
GO
create unique index idid on udemiengiam (ID)
GO

-- Internships.
create table udeThucTap (
  ID      int identity(1,1) not null constraint PK_udeThucTap primary key,  -- row number
  mahs    nvarchar(12),   -- student code
  lan     int,            -- attempt 1 to 3
  Congty  nvarchar(250),  -- partner code, UdeDoiTac.MaDT; empty or null = not placed
  Nhom    nvarchar(50),   -- internship group
  NgayBD  datetime,       -- start
  NgayKt  datetime,       -- end
  NgayDK  datetime,       -- registered on
  NoiDung nvarchar(250),  -- content
  lock    bit,            -- 1 = registration locked
  Ghichu  nvarchar(250)   -- note
)
GO
create index ix_mahs on udeThucTap (mahs)
GO

-- Internship partner companies.
create table UdeDoiTac (
  ID        int identity(1,1) not null constraint PK_UdeDoiTac primary key,  -- row number
  MaDT      nvarchar(20),   -- partner code
  TenDT     nvarchar(150),  -- name
  diaChi    nvarchar(150),  -- address
  DienThoai nvarchar(50),   -- telephone
  DaiDien   nvarchar(100),  -- representative
  Mobile    nvarchar(20),   -- mobile telephone
  Ghichu    nvarchar(250),  -- note
  mahs      nvarchar(12),   -- student code; unused
  TuTuc     bit             -- 1 = found by the student; 0 or null placed by the school
)
GO

-- Who handles which web requests.
create table udeXulyOnline (
  ID      int identity(1,1) not null constraint PK_udeXulyOnline primary key,  -- row number
  maPhong nvarchar(7),   -- handler's staff code
  MaCV    nvarchar(7),   -- request kind, category N5; "0" = no longer assigned
  Ghichu  nvarchar(200)  -- unused
)
GO
