#pragma once
#include <QList>
#include <QString>

// The information block that printed lists, sheets and exported grids open with: the major, the class, the
// course unit, the exam ..., two pairs on a line.

struct InfoPair {
  QString label;
  QString value;
};

/// What a list or sheet is about; what is empty is not known.
struct InfoSubject {
  QString code;                      ///< student, class or major
  QString unit;                      ///< course unit, study group, or graduation component of the major
  QString period, room, date, time;  ///< of an exam
  bool levelAndMode = true;          ///< name the training level and the study mode
  QString student;                   ///< names level and mode where `code` is only a major
  QString major;                     ///< printed in place of the major's name
};

/// The pairs in reading order. A value that a blank form leaves to be written by hand is a row of dots.
QList<InfoPair> InPhieuCaNhan(const InfoSubject& about);
