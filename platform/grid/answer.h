#pragma once
#include <QScopedValueRollback>
#include <QWidget>

#include "grid/rows.h"

namespace grid {

/// Why a cell doesn't take a value.
enum class Refusal : quint8 { None, Locked, BadText, TooLong, Ambiguous, ByWindow };

/// The standard words for it.
QString complaint(Refusal refusal, const Column& column);

/// What the window says to what the user gives a cell: it refuses, remarks something or fails.
struct Answer {
  const QWidget* grid;
  Row* row = nullptr;  ///< as long as it stands
  int column = 0;
  Refusal refusal = Refusal::None;
  std::optional<QString> word = {};  ///< empty where he himself decided for the old value
  QString written = {};              ///< what the cell then held
  bool shown = false;                ///< since it refused, the window has written there what it found

  /// Runs what asks the window, and hears what it says meanwhile.
  template <class Work>
  auto hear(Work work) {
    const QScopedValueRollback listening(awaited_, this);
    return work();
  }
  /// Where that fails, the window refuses in the words of the failure.
  template <class Work>
  static auto failingInWords(Work work) -> decltype(work()) try {
    return work();
  } catch (const std::exception& failure) {
    qWarning("%s", failure.what());
    if (!say(QString::fromUtf8(failure.what()), true)) throw;
    return {};
  }

  // What becomes of the answer that is awaited now, if there is one.
  static bool isAwaited() { return awaited_; }
  static bool isRefusal() { return awaited_ && awaited_->row && awaited_->refusal != Refusal::None; }
  static bool say(const QString& word, bool refuses);  ///< false where nobody hears it
  static void userWrites(const Row& row, int column, const QString& text);
  static void windowWrites(const Row& row, int column);
  static void rowGoes(const Row& row);

 private:
  inline static Answer* awaited_ = nullptr;
};

}  // namespace grid
