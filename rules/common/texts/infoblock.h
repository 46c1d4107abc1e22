#pragma once
#include "rules/common/texts/everybody.h"

// The information block that printed lists and sheets open with: the major, the class, the course unit, the
// exam, two pairs on a line.

struct InfoPair {
  QString label;
  QString value;
};

/// What a list or sheet is about; what is empty is not known.
struct InfoSubject {
  Everybody whom;
  QString unit;                      ///< course unit or study group
  QString subject;                   ///< name of what is examined, where it is no course unit
  QString period, room, date, time;  ///< of an exam
  bool levelAndMode = true;          ///< name the training level and the study mode
  QString student;                   ///< whose sheet it is alone
};

/// The pairs in reading order, each with a value; an empty one ends a line early.
QList<InfoPair> InPhieuCaNhan(const InfoSubject& about);
