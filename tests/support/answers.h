#pragma once
#include <QQueue>
#include <QStringList>
#include <QVariant>

#include "widgets/dialogs.h"

/// Answers the program's boxes in place of the user, and records what they showed. It stands in for the real
/// ones while it lives:
///
///     Answers answers;
///     answers.give(true);                         // "Yes" to the next question
///     window.DoToolBar("delete");
///     QCOMPARE(answers.shown, QStringList{"Xóa phòng A101 ?"});
///
/// A question without a prepared answer fails the test, and so does an error box that `expectError` didn't
/// announce. What was prepared and never asked for fails it at the end.
class Answers : public ui::Dialogs {
 public:
  Answers();
  ~Answers() override;

  /// The next answer: true or false to a question and a modal window, a text, path, font or colour to the
  /// others. An invalid QVariant cancels.
  void give(const QVariant& answer) { answers_.enqueue(answer); }
  /// The next error box must hold this text.
  void expectError(const QString& part) { errors_.enqueue(part); }
  /// Called with the next modal window in place of showing it; true accepts it.
  void giveDialog(std::function<bool(QDialog&)> use) { uses_.enqueue(std::move(use)); }

  /// Texts of all boxes in their order; titles of files, folders, fonts, colours and windows.
  QStringList shown;
  QString lastTitle;

  void error(const QString& title, const QString& text) override;
  void information(const QString& title, const QString& text) override;
  bool question(const QString& title, const QString& text) override;
  std::optional<bool> decision(const QString& title, const QString& text) override;
  std::optional<QString> input(const QString& title, const QString& prompt, const QString& preset) override;
  QString openFile(const QString& title, const QString& filter, const QString& folder) override;
  QString saveFile(const QString& title, const QString& filter, const QString& preset) override;
  QString chooseFolder(const QString& title, const QString& folder) override;
  std::optional<QFont> chooseFont(const QFont& preset) override;
  std::optional<QColor> chooseColour(const QColor& preset) override;
  bool run(QDialog& dialog) override;

 private:
  QVariant next(const QString& title, const QString& text);

  QQueue<QVariant> answers_;
  QQueue<QString> errors_;
  QQueue<std::function<bool(QDialog&)>> uses_;
};
