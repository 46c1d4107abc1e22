#pragma once
#include <QString>

/// A whole number as it is read out, in small letters: 1 005 021 is "một triệu không trăm lẻ năm nghìn không
/// trăm hai mươi mốt".
QString numberInWords(qint64 number);

/// Money as receipts spell it, rounded to whole đồng: "Một triệu năm trăm nghìn đồng".
QString amountInWords(double amount);
