-- The part of a Moodle installation that the online tests read and write.

create table mdl_config (
  ID    bigint identity(1,1) not null primary key,  -- row number
  name  nvarchar(255),  -- setting; "release" names the release
  value ntext           -- value; a release beginning with 2 selects the newer row forms
)
GO

create table mdl_user (
  ID         bigint identity(1,1) not null primary key,  -- account
  username   nvarchar(100),  -- student number or code without accents, lower case
  password   nvarchar(255),  -- stored password value
  firstname  nvarchar(100),  -- given name
  LastName   nvarchar(100),  -- family part of the name
  Email      nvarchar(100),  -- e-mail
  confirmed  int,            -- 1
  deleted    int not null default 0,  -- 1 for an account that is gone but for its name
  mnethostid bigint,         -- 1
  city       nvarchar(120),  -- text "TP"
  country    nvarchar(2),    -- text "VN"
  lang       nvarchar(30),   -- text "vi_utf8"
  lastip     nvarchar(45),   -- last network address
  mahs       nvarchar(12),   -- student code; column added by this system
  Malop      nvarchar(10),   -- class code; column added by this system
  stt        int             -- order in the class; column added by this system
)
GO

create table mdl_course_categories (
  ID                bigint identity(1,1) not null primary key,  -- category of a major
  name              nvarchar(255),  -- major code + "-" + name
  idnumber          nvarchar(100),  -- major code; release 2
  description       ntext,          -- empty
  descriptionformat int,            -- 1; release 2
  parent            bigint,         -- 0
  sortorder         bigint,         -- 10000; older form 999
  coursecount       bigint,         -- 1
  visible           int,            -- 1
  visibleold        int,            -- 1; release 2
  timemodified      bigint,         -- seconds since 1970
  depth             bigint,         -- 1
  path              nvarchar(255),  -- text "/" + own ID
  manganh           nvarchar(5)     -- major code; column added by this system
)
GO

create table mdl_course (
  ID                bigint identity(1,1) not null primary key,  -- course of a course unit
  category          bigint,         -- mdl_course_categories.ID
  sortorder         bigint,         -- 10000; older form 100
  fullname          nvarchar(255),  -- unit code + "-" + name
  shortname         nvarchar(255),  -- unit's short name
  idnumber          nvarchar(100),  -- unit code; older form empty
  summary           ntext,          -- major code + "-" + major name
  summaryformat     int,            -- 1; release 2
  format            nvarchar(21),   -- text "weeks"
  showgrades        int,            -- 1
  newsitems         int,            -- 5; older form 1
  startdate         bigint,         -- seconds since 1970; older form 0
  marker            bigint,         -- 0
  maxbytes          bigint,         -- 8388608
  showreports       int,            -- 0
  visible           int,            -- 1
  groupmode         int,            -- 0
  groupmodeforce    int,            -- 0
  defaultgroupingid bigint,         -- 0
  lang              nvarchar(30),   -- text "vi_utf8"
  theme             nvarchar(50),   -- empty
  requested         int,            -- 0
  timecreated       bigint,         -- seconds since 1970; older form 0
  timemodified      bigint,         -- seconds since 1970; older form 0
  mahp              nvarchar(11),   -- unit code, or "T" + major + graduation component; column added by this system
  manganh           nvarchar(5),    -- major code; null = adopted by the first major; column added by this system
  idcode            nvarchar(7),    -- column added by this system; unused
  password          nvarchar(50),   -- older form only: empty
  modinfo           ntext,          -- older form only: "a:0:{}"
  teacher           nvarchar(100),  -- older form only: "Teacher"
  teachers          nvarchar(100),  -- older form only: "Giáo viên"
  student           nvarchar(100),  -- older form only: "Student"
  students          nvarchar(100),  -- older form only: "Học viên"
  guest             int,            -- older form only: 0
  enrolperiod       bigint,         -- older form only: 0
  numsections       int,            -- older form only: 1
  hiddensections    int,            -- older form only: 0
  cost              nvarchar(10),   -- older form only: empty
  currency          nvarchar(3),    -- older form only: "USD"
  metacourse        int,            -- older form only: 0
  restrictmodules   int,            -- older form only: 0
  expirynotify      int,            -- older form only: 0
  expirythreshold   bigint,         -- older form only: 864000
  notifystudents    int,            -- older form only: 0
  enrollable        int,            -- older form only: 0
  enrolstartdate    bigint,         -- older form only: 0
  enrolenddate      bigint,         -- older form only: 0
  enrol             nvarchar(20),   -- older form only: empty
  defaultrole       bigint          -- older form only: 0
)
GO

create table mdl_context (
  ID           bigint identity(1,1) not null primary key,  -- context
  contextlevel bigint,         -- 40 category, 50 course, 70 quiz module, 80 block
  instanceid   bigint,         -- ID of that object
  path         nvarchar(255),  -- parent's path + "/" + own ID
  depth        int             -- 2 category, 3 course, 4 module and block
)
GO

create table mdl_course_sections (
  ID            bigint identity(1,1) not null primary key,  -- section
  course        bigint,         -- mdl_course.ID
  section       bigint,         -- 0 general, 1 to 10
  name          nvarchar(255),  -- empty
  summary       ntext,          -- empty
  summaryformat int,            -- 1
  sequence      ntext,          -- comma list of mdl_course_modules.ID
  visible       int,            -- 1
  availability  ntext           -- condition for students to see it; Null when there is none
)
GO

create table mdl_course_format_options (
  ID        bigint identity(1,1) not null primary key,  -- row number
  courseid  bigint,         -- mdl_course.ID
  format    nvarchar(21),   -- text "weeks"
  sectionid bigint,         -- 0
  name      nvarchar(100),  -- numsections, hiddensections, coursedisplay
  value     ntext           -- text "0"
)
GO

create table mdl_enrol (
  ID              bigint identity(1,1) not null primary key,  -- enrolment method of a course
  enrol           nvarchar(20),  -- manual, guest, self
  status          bigint,        -- 0 manual, 1 guest and self
  courseid        bigint,        -- mdl_course.ID
  sortorder       bigint,        -- 0 manual, 1 guest, 2 self
  expirythreshold bigint,        -- 86400; guest 0
  roleid          bigint,        -- 5 student; guest 0
  timecreated     bigint,        -- seconds since 1970
  timemodified    bigint         -- seconds since 1970
)
GO

create table mdl_user_enrolments (
  ID           bigint identity(1,1) not null primary key,  -- enrolment of an account
  enrolid      bigint,  -- the course's manual method, mdl_enrol.ID
  userid       bigint,  -- mdl_user.ID
  timestart    bigint,  -- seconds since 1970
  timeend      bigint,  -- 0
  modifierid   bigint,  -- 2
  timecreated  bigint,  -- seconds since 1970
  timemodified bigint   -- seconds since 1970
)
GO

create table mdl_role_assignments (
  ID           bigint identity(1,1) not null primary key,  -- role of an account in a context
  roleid       bigint,  -- 5 student
  contextid    bigint,  -- course context, mdl_context.ID
  userid       bigint,  -- mdl_user.ID
  timemodified bigint,  -- seconds since 1970
  modifierid   bigint   -- 2
)
GO

create table mdl_cache_flags (
  ID           bigint identity(1,1) not null primary key,  -- row number
  flagtype     nvarchar(255),  -- text "accesslib/dirtycontexts"
  name         nvarchar(255),  -- context path
  timemodified bigint,         -- seconds since 1970
  value        ntext,          -- text "1"
  expiry       bigint          -- seconds since 1970
)
GO

create table mdl_block_instances (
  ID                bigint identity(1,1) not null primary key,  -- block on a course page
  blockname         nvarchar(40),  -- search_forums, news_items, calendar_upcoming, recent_activity
  parentcontextid   bigint,        -- course context, mdl_context.ID
  showinsubcontexts int,           -- 0
  pagetypepattern   nvarchar(64),  -- text "course-view-*"
  defaultregion     nvarchar(16),  -- text "side-post"
  defaultweight     bigint         -- 0 to 3
)
GO

create table mdl_course_modules (
  ID       bigint identity(1,1) not null primary key,  -- activity in a course
  course   bigint,  -- mdl_course.ID
  module   bigint,  -- kind; quiz is 16 in release 2, 12 in the older form
  instance bigint,  -- mdl_quiz.ID
  section  bigint,  -- mdl_course_sections.ID
  visible  int      -- 1 open, 0 closed
)
GO

create table mdl_quiz (
  ID               bigint identity(1,1) not null primary key,  -- quiz
  course           bigint,         -- mdl_course.ID
  name             nvarchar(255),  -- name
  intro            ntext,          -- description with mark-up
  timeopen         bigint,         -- opening time in seconds since 1970; 0 none
  timelimit        bigint,         -- seconds in release 2, minutes in the older form
  password         nvarchar(255),  -- quiz password
  sumgrades        float,          -- sum of the question marks; 10 in new quizzes
  grade            float,          -- maximum grade; 10 in new quizzes
  questions        ntext,          -- older form only: comma list of question numbers, 0 = page break
  attempts         int,            -- older form only: 1
  grademethod      int,            -- older form only: 1
  decimalpoints    int,            -- older form only: 2
  review           bigint,         -- older form only: 8322
  penaltyscheme    int,            -- older form only: 1
  questionsperpage int,            -- older form only: 10
  shufflequestions int,            -- older form only: 1
  shuffleanswers   int,            -- older form only: 1
  popup            int             -- older form only: 1
)
GO

create table mdl_quiz_slots (
  ID         bigint identity(1,1) not null primary key,  -- place of a question in a quiz
  quizid     bigint,  -- mdl_quiz.ID
  questionid bigint   -- mdl_question.ID
)
GO

create table mdl_quiz_grades (
  ID     bigint identity(1,1) not null primary key,  -- row number
  quiz   bigint,  -- mdl_quiz.ID
  userid bigint,  -- mdl_user.ID
  grade  float    -- final grade of the account
)
GO

create table mdl_quiz_attempts (
  ID        bigint identity(1,1) not null primary key,  -- attempt
  quiz      bigint,  -- mdl_quiz.ID
  userid    bigint,  -- mdl_user.ID
  sumgrades float    -- raw score
)
GO

create table mdl_question (
  ID           bigint identity(1,1) not null primary key,  -- question
  name         nvarchar(255),  -- name
  qtype        nvarchar(20),   -- kind; random = heading only
  questiontext ntext           -- text with mark-up
)
GO

create table mdl_question_answers (
  ID       bigint identity(1,1) not null primary key,  -- answer
  question bigint,  -- mdl_question.ID
  answer   ntext,   -- text with mark-up
  fraction float    -- above 0 = right answer
)
GO

create table mdl_block_recent_activity (
  ID          bigint identity(1,1) not null primary key,  -- row number
  courseid    bigint,       -- mdl_course.ID
  cmid        bigint,       -- mdl_course_modules.ID
  timecreated bigint,       -- seconds since 1970
  userid      bigint,       -- 2
  action      int,          -- 1 = updated
  modname     nvarchar(20)  -- empty
)
GO

create table mdl_user_lastaccess (
  ID         bigint identity(1,1) not null primary key,  -- row number
  userid     bigint,  -- 2
  courseid   bigint,  -- mdl_course.ID
  timeaccess bigint   -- seconds since 1970
)
GO

create table mdl_question_attempts (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO

create table mdl_question_attempt_step_data (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO

create table mdl_logstore_standard_log (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO

create table mdl_tool_customlang (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO

create table mdl_grade_items_history (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO

create table mdl_grade_grades_history (
  ID bigint identity(1,1) not null primary key  -- row number
)
GO
