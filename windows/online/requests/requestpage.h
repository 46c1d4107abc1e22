#pragma once
#include "rules/online/portal/requests.h"
#include "windows/online/sitewindow.h"

/// "Quản lý yêu cầu": students' requests with their history, and who handles which kind.
class RequestPage : public SitePage {
  Q_OBJECT
 public:
  RequestPage();
  void start() override;
  void enter() override;
  bool mayLeave() override { return mayLeaveKinds() && SitePage::mayLeave(); }

 private:
  static const ToolOf<RequestPage> kTools[];
  void loadHandlers();
  void showKinds();
  requests::Kinds tickedKinds() const;
  void saveKinds();
  bool mayLeaveKinds();
  void refresh();
  void loadRequests();
  void showHistory(int row);
  requests::Handling handlingIn(int row) const;
  void saveAll();
  bool save() override;
  void sendMail();

  grid::Grid *handlers_, *kinds_, *requests_, *history_;
  ui::ComboList* statuses_;
  QString handler_;      ///< whose kinds are shown
  QString kind_;         ///< whose requests are shown
  sql::Recordset read_;  ///< the id of a request's row is its `ID` here
  QDateTime savedFrom_;  ///< what was saved since stays listed until the user reads or filters the list
  requests::Kinds readKinds_;
};
