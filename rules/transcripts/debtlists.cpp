#include "rules/transcripts/debtlists.h"

namespace transcripts {
namespace {

using namespace grades;

struct Finding {
  QString text;
  QColor back;
};

/// A student's marks in one unit, and how the sheet shows them.
struct Entry {
  const StudentMarks& student;
  const QString& unit;
  const TranscriptCell& cell;
  const TranscriptCell* again;  ///< the second column of the re-study sheet

  /// Of the last study. A missing mark is a debt too.
  QString shown() const {
    const QString& text = again && !again->text.isEmpty() ? again->text : cell.text;
    return text.isEmpty() ? "0" : text;
  }
  /// Of the exam that lies before him, also where the study before counts until then.
  Process state() const {
    return studiesAgain(student, unit) ? student.process.value(unit).state : cell.state;
  }
  /// Of the last study, what the mark sheet made of it.
  QString result() const { return GetDiemMon(student, unit, MarkKind::Final).result; }
  bool fails() const { return GetDiemLonNhat(shown()) < kPass || !isPass(result()); }
  bool fails(MarkKind kind) const { return GetDiemMon(student, unit, kind).value.value_or(kPass) < kPass; }

  /// The re-study sheet also tells of tests. Who lacks them may still get some before the exam.
  bool isBarred() const {
    if (hasBan(student.marks(unit))) return true;
    return again && !GetCamThiText(student, unit).isEmpty() &&
           (GetDiemMon(student, unit, MarkKind::Assessment).value || !awaitsExam(student, unit));
  }
};

std::optional<Finding> firstSittingOf(const Entry& entry) {
  const TranscriptCell& cell = entry.cell;
  if (cell.state == Process::Restudied || studiesAgain(entry.student, entry.unit))
    return Finding{"HL", kProcess};
  if (cell.text.isEmpty() || cell.firstSitting.toDouble() >= kPass) return {};
  return Finding{cell.firstSitting, kLow};
}

std::optional<Finding> findingOf(const Entry& entry, DebtList list) {
  const TranscriptCell& cell = entry.cell;
  const Process state = entry.state();
  if (state == Process::Exempt || cell.text == u" ") return {};
  const QColor registered = entry.again || list == DebtList::FirstSitting ? kProcess : kNoPass;
  if (state == Process::Banned) return Finding{"CT", registered};
  if (state == Process::Deferred)
    return list == DebtList::Bans ? std::nullopt : std::optional(Finding{"C", registered});
  if (list == DebtList::FirstSitting) return firstSittingOf(entry);
  if (studiesAgain(entry.student, entry.unit))
    return list == DebtList::Bans ? std::nullopt : std::optional(Finding{"HL", kProcess});
  const bool sitsAgain = list == DebtList::Restudy && entry.result().startsWith("Thi lại");
  if (state == Process::Restudied) {
    if (list == DebtList::Bans || sitsAgain || !entry.fails()) return {};
    return Finding{entry.again ? "HL" : entry.shown(), kProcess};
  }

  const bool trade = entry.student.regulation().mode == StudyMode::Trade;
  if (trade && entry.isBarred()) return Finding{"C.T", kProcess};
  if (list == DebtList::Bans || sitsAgain || awaitsExam(entry.student, entry.unit)) return {};
  if (trade && list == DebtList::Debts) {
    if (!entry.fails() && cell.back != kSittingBelow5) return {};
    return Finding{entry.shown(), cell.back.isValid() ? cell.back : kLow};
  }
  // The exam's own mark decides under the old regulation only.
  const bool failedAgain = trade && !entry.student.regulation().isNew && entry.fails(MarkKind::SecondSitting);
  return entry.fails() || failedAgain ? std::optional(Finding{entry.shown(), kLow}) : std::nullopt;
}

void show(TranscriptCell& cell, const std::optional<Finding>& finding) {
  cell.written = true;
  cell.text = finding ? finding->text : QString();
  cell.back = finding ? finding->back : QColor();
  cell.fore = {};
}

}  // namespace

bool keepDebts(TranscriptRow& line, const StudentMarks& student, const MarkColumns& columns, DebtList list) {
  bool any = false;
  if (list == DebtList::Retakes22) {
    for (TranscriptCell& cell : line.cells) {
      if (cell.back == kBelow5 || cell.back == kPassMarkMissed || cell.back == kNoPass)
        any = true;
      else
        show(cell, {});
    }
    return any;
  }
  for (qsizetype unit = 0; unit < columns.units().size(); ++unit) {
    TranscriptCell& cell = line.cells[unit * columns.step()];
    TranscriptCell* again = columns.step() == 2 ? &cell + 1 : nullptr;
    const std::optional<Finding> finding =
        findingOf({student, columns.units()[unit].course.code, cell, again}, list);
    any |= finding.has_value();
    show(cell, finding);
    if (again) show(*again, {});
  }
  return any;
}

}  // namespace transcripts
