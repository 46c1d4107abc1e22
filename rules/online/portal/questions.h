#pragma once
#include "rules/common/joining.h"
#include "rules/common/replacing.h"

// The bank of questions that students answer on the school's web portal.

namespace surveys {

/// Makes the survey tables and columns that the portal's database lacks, and the two lists of the category
/// dictionary. Does nothing for who may only read.
void UpdateKhaoSatSchema();

enum class Kind : quint8 { One = 1, Several, Opinion };

struct Answer {
  int number = 0;  ///< 0 until it is stored
  QString text;
  bool isRight = false;
  bool isOther = false;  ///< the respondent types a text under it
};

struct Question {
  int number = 0;  ///< 0 until it is stored
  QString text, details;
  Kind kind = Kind::One;
  QString group;  ///< category "KS"
  QList<Answer> answers;
};

/// The questions of a group of the bank.
QList<Question> LoadNganHangCauHoi(const QString& group);
/// In this order; numbers that name no question are passed over.
QList<Question> questionsNumbered(const QList<int>& numbers);

/// Gives the question's number. An answer without a text is deleted, unless somebody has given it; answers
/// that aren't named stay, and so do all of an opinion question. Once somebody has answered, other words
/// change what the results say: the user decides.
int SaveCauHoi(Edited<Question>& question, const Replacing& decided = {});
/// Refuses one that somebody has answered.
void DeleteCauHoi(int number);

}  // namespace surveys
