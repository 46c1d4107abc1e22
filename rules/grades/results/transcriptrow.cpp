#include "rules/grades/results/transcriptrow.h"

#include "rules/common/texts/celltexts.h"
#include "rules/grades/standing/averages.h"
#include "system/numberformat.h"

namespace grades {
namespace {

constexpr QColor kRestudiedText(0, 128, 0);

bool isUnit(const TranscriptColumn& column) { return column.order > 0; }

bool readsBelow5(const TranscriptCell& cell) { return GetDiemLonNhat(cell.text) < kPass; }

/// Exempt and deferred units show a letter in place of a mark.
bool showProcess(TranscriptRow& row, TranscriptCell& cell, Process state) {
  if (counts(state)) return false;
  const bool deferred = state == Process::Deferred;
  row.deferred |= deferred;
  cell = {true, deferred ? "C" : "M", state, {}, kProcess, {}};
  return true;
}

/// Credits and count of failures: "9 / 03".
struct Failures {
  int count = 0;
  double credits = 0;
  void add(double unitCredits) {
    ++count;
    credits += unitCredits;
  }
  QString text() const {
    if (count == 0) return {};
    return sys::formatNumber(credits, {}) + " / " + QString::number(count).rightJustified(2, '0');
  }
};

}  // namespace

TranscriptRow GetDiemCaoNhat(const StudentMarks& student, const QList<TranscriptColumn>& columns,
                             const TranscriptView& view, bool checkSittings) {
  const Regulation& rules = student.regulation();
  const QString pattern = rules.formats.unit;
  const bool byFirstAttempt = view.marks == TranscriptMarks::FirstAttempt;
  TranscriptRow row;
  row.cells.resize(columns.size());
  Failures failed, failedFirstAverage, failedFirstSitting;
  QStringList restudiedUnits;

  for (qsizetype i = 0; i < columns.size(); ++i) {
    const TranscriptColumn& column = columns[i];
    TranscriptCell& cell = row.cells[i];
    if (!isUnit(column)) continue;
    const Process state = GetLoaiMienThi(student, column.unit);
    if (showProcess(row, cell, state)) continue;
    const bool restudied = isRestudied(student, column.unit);
    const auto read = [&](MarkKind kind, bool aside = false) {
      return GetDiemMon(student, column.unit, kind, aside);
    };

    const Mark sitting =
        read(MarkKind::FirstSitting, restudied && rules.number != RegulationNumber::Vocational);
    if (sitting.value && *sitting.value < kPass) failedFirstSitting.add(column.credits);
    cell = {true, " ", state, sitting.text(), {}, {}};
    if (column.supplementary && !view.everyColumn) continue;

    const Mark first = read(MarkKind::FirstAverage);
    const Mark final = read(MarkKind::Final);
    const bool awaited = final.number() < kPass && !restudied && awaitsExam(student, column.unit);
    const bool retaken = read(MarkKind::BestRetake).value.has_value();
    if (!first.passes() && !awaited) failedFirstAverage.add(column.credits);
    if (!final.passes() && !awaited) failed.add(column.credits);
    row.credits += column.credits;
    row.sum += column.credits * (byFirstAttempt ? first : final).number();

    // The unit's mark or, of who sat its exam again, what it was before and after that.
    const auto inDetail = [&](bool aside) {
      const std::optional<double> before = read(MarkKind::FirstAverage, aside).value,
                                  after = read(MarkKind::AfterRetake, aside).value,
                                  mark = read(MarkKind::Final, aside).value;
      if (!before || !read(MarkKind::BestRetake, aside).value)
        return shownMark(mark ? mark : before, pattern);
      return shownMark(before, pattern) + '/' + shownMark(after ? after : mark, pattern);
    };
    if (view.retakeDetail && !byFirstAttempt) {
      cell.text = inDetail(false);
      row.twoMarks |= retaken;
    } else if (byFirstAttempt && !restudied) {
      cell.text = shownMark(first.value, pattern);
    } else {
      cell.text =
          shownMark(restudied && !final.value ? read(MarkKind::Final, true).value : final.value, pattern);
    }

    if (restudied) {
      restudiedUnits.append(QString::number(column.order));
      cell.back = kProcess;
    }
    if (awaited) continue;
    if (checkSittings && rules.mode == StudyMode::Trade) {
      const Mark best = read(MarkKind::BestSitting);
      if (!best.value && final.number() < kPass) cell.back = kLow;
      if (best.value && *best.value < kPass) {
        cell.back = kSittingBelow5;
        ++row.sittingsBelow5;
      }
    }
    if (restudied && view.retakeDetail && i + 1 < columns.size()) {
      TranscriptCell& current = row.cells[i + 1];
      current = cell;
      current.back = readsBelow5(cell) ? kBelow5 : QColor();
      cell.text = inDetail(true);
    }
    if (readsBelow5(cell) || cell.text.isEmpty()) {  // without a mark, too: it counts as 0 in the averages
      cell.back = kBelow5;
      if (restudied && !view.retakeDetail) cell.fore = kRestudiedText;
    } else if (!isPass(final.result)) {
      cell.back = kNoPass;
    }
  }
  row.failed = failed.text();
  row.failedFirstAverage = failedFirstAverage.text();
  row.failedFirstSitting = failedFirstSitting.text();
  if (!restudiedUnits.isEmpty())
    row.restudied = QString("%1(%2)").arg(restudiedUnits.size()).arg(restudiedUnits.join(','));
  return row;
}

TranscriptRow TinhDiemTB(const StudentMarks& student, const QList<TranscriptColumn>& columns, int lan,
                         const TranscriptView& view) {
  const Regulation& rules = student.regulation();
  const QString pattern = rules.formats.unit;
  const PassMarks pass = passMarks(rules, rules.isNew);
  const bool withAside = student.options().dvhthoclai;
  TranscriptRow row;
  row.cells.resize(columns.size());

  const auto colour = [&](TranscriptCell& cell, const SittingMarks& marks) {
    if (cell.text.isEmpty()) return;
    if (readsBelow5(cell))
      cell.back = kBelow5;
    else if (marks.failsTests(pass.process) || marks.bestSitting() < pass.exam)
      cell.back = kPassMarkMissed;
    else if (!isPass(marks.result))
      cell.back = kNoPass;
  };
  const auto attempt = [&](const SittingMarks& marks) {
    const QString final = shownMark(marks.mark(Lan::Final), pattern);
    return marks.mark(Lan::Second) ? shownMark(marks.mark(Lan::FirstAverage), pattern) + '/' + final : final;
  };

  for (qsizetype i = 0; i < columns.size(); ++i) {
    const TranscriptColumn& column = columns[i];
    TranscriptCell& cell = row.cells[i];
    if (!isUnit(column)) continue;
    if (column.supplementary && !view.everyColumn) {
      cell = {true, " ", Process::Normal, {}, {}, {}};
      continue;
    }
    const Process state = GetLoaiMienThi(student, column.unit);
    if (showProcess(row, cell, state)) continue;

    const bool restudied = isRestudied(student, column.unit);
    const SittingMarks current = LayDiemMon22(student, column.unit);
    SittingMarks marks = current;
    SittingMarks aside;
    if (restudied) {
      aside = LayDiemMon22(student, column.unit, true);
      if (withAside && aside.worth() > current.worth()) marks = aside;
    }
    cell = {true, shownMark(marks.mark(lan), pattern), state, numberText(marks.mark(Lan::First), {}), {}, {}};

    if (view.retakeDetail && restudied) {
      if (i + 1 < columns.size()) {
        TranscriptCell& next = row.cells[i + 1];
        next = {true, attempt(current), state, cell.firstSitting, {}, {}};
        if (next.text.isEmpty()) next.back = kProcess;
        colour(next, current);
      }
      if (aside.mark(Lan::Second) || aside.mark(Lan::Final)) {
        cell.text = attempt(aside);
        marks = aside;
      }
    } else if (view.retakeDetail && current.mark(Lan::Second)) {
      cell.text = attempt(current);
    }
    if (restudied && !view.retakeDetail) cell.back = kProcess;
    colour(cell, marks);
    if (restudied && !view.retakeDetail && cell.back == kBelow5) cell.fore = kRestudiedText;
  }
  return row;
}

}  // namespace grades
