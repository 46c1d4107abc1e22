#pragma once
#include <QDate>
#include <QString>

// What students owe and have paid. Terms are counted from the class's first (terms.h); term 0 means all.
// Answers come from memory, read a class at a time (see cachedtable.h), so that a list of debts may ask for
// every student.

/// Tuition due, after the norm that held when the student first paid for a term. A class without a fee level
/// of its own has that of its major. Where tuition follows the classification of the term before (option
/// "ThuHocPhiTheoKy" 0), `note` tells it. A class code gives the class's own level of the first term.
double GetHocPhi(const QString& code, int term, QString* note = nullptr);
/// What the student's reduction groups take off; `group` gets the last of them, category "DO".
double GetMienGiam(const QString& student, int term, QString* group = nullptr);
/// What is still owed: the tuition due, less reductions and what was paid.
double GetHocPhiConLai(const QString& student, int term);

/// Money received for tuition.
double SumDaNopHocPhi(const QString& student, int term);

// For windows that collect fees, which this program hasn't. Only `DaNopKhoan` is called, for retakes.

/// Money received for everything but tuition.
double SumDaNopKhoanKhac(const QString& student, int term);
/// All lines of one fee item, also those without money received.
double SumDaNopTheoKhoan(const QString& student, const QString& item);
/// Whether a line exists for a fee item of 7 characters with its last digit: 1 retake, 2 re-study.
bool DaNopKhoan(const QString& student, const QString& item, int digit);

struct Payment {
  double received = 0;
  double reduction = 0;
};
/// Money received in a term for some items: of one code, of all that end with a digit ("2"), or everything.
Payment SumDaNopMienGiam(const QString& student, int term, const QString& item = {});

/// Which receipts of a book count; what is empty or 0 doesn't matter.
struct ReceiptChoice {
  QString item;
  QString collector;
  QString method;  ///< category "H1"
  QDate from, to;  ///< both included
  int batch = 0;
  int year = 0;
};
struct ReceiptBookUse {
  int first = 0, last = 0;  ///< numbers of the chosen receipts
  int count = 0;
  double total = 0;
  QString skipped;  ///< comma list of the numbers left out between the book's first and its last used one
};
/// The collector and the method don't matter for the skipped numbers: a number that somebody else used isn't
/// missing.
ReceiptBookUse SumQuyenThu(const QString& book, const ReceiptChoice& choice = {});
