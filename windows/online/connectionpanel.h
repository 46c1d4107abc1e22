#pragma once
#include <QGroupBox>
#include <functional>

#include "rules/online/sites.h"

/// The login of an outside database. Only the administrator gets the password, and may try another login.
class ConnectionPanel : public QGroupBox {
 public:
  ConnectionPanel(online::Site site, const QString& heading,
                  std::function<void(const sql::Login&)> connectWith);
};

/// Panels below each other at the top left of a tab, no wider than is good to read.
QWidget* stackPanels(std::initializer_list<QWidget*> panels);
