#include <QCommandLineParser>
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFileInfo>
#include <iostream>

#include "data/school/school.h"
#include "system/secrets.h"

namespace {

constexpr char kHelp[] =
    "Makes a school's database, or sets a password in one.\n\n"
    "  velmoran-school empty school.db              a new school with only ADMIN\n"
    "  velmoran-school sample school.db             the same, filled with believable data\n"
    "  velmoran-school password ACCOUNT school.db   a new password for an account\n"
    "  velmoran-school portal portal.db             the tables of the school's web portal; also admissions, "
    "moodle\n\n"
    "On a server, name the database in place of the file and give --server. The database must be there and "
    "empty.\n"
    "Its password is read from the variable VELMORAN_PASSWORD.";

const QStringList kOutside = {"admissions", "portal", "moodle"};

void say(const QString& line) { std::cout << line.toStdString() << std::endl; }

void giveNewPassword(sql::Connection& connection, const QString& account, const QString& role = {}) {
  const QString password = sys::randomPassword();
  school::setPassword(connection, account, password);
  say("  " + account.leftJustified(12) + password + (role.isEmpty() ? QString() : "   " + role));
}

void adviseOwner(sql::Connection& connection) {
  if (connection.readersWait())
    say("On this server whoever reads waits for whoever saves. Run this there once, while nobody works:\n"
        "  alter database [" +
        connection.login().database + "] set read_committed_snapshot on with rollback immediate");
}

void run(const QCommandLineParser& options) {
  const QStringList words = options.positionalArguments();
  const QString command = words.value(0);
  const bool onePassword = command == "password";
  const bool outside = kOutside.contains(command);
  const bool known = outside || onePassword || command == "empty" || command == "sample";
  if (words.size() != (onePassword ? 3 : 2) || !known) throw std::runtime_error(kHelp);

  sql::Login login{.server = options.value("server"),
                   .database = words.last(),
                   .user = options.value("user"),
                   .password = qEnvironmentVariable("VELMORAN_PASSWORD")};
  if (login.isEmbedded() && !onePassword) sql::Connection::createFile(login.database);
  sql::Connection connection(login);
  adviseOwner(connection);
  if (onePassword) return giveNewPassword(connection, words[1].toUpper());
  if (outside) return school::createOutside(connection, command);

  QElapsedTimer timer;
  timer.start();
  sql::Transaction transaction(connection);  // a school is there whole or not at all
  school::createEmpty(connection);
  QList<school::Account> accounts{{"ADMIN", "quản trị"}};
  if (command == "sample")
    accounts =
        school::fillSample(connection, options.value("students").toInt(), options.value("seed").toUInt());
  transaction.commit();
  if (command == "sample" && login.isEmbedded())
    school::addSurroundings(connection, QFileInfo(login.database).absolutePath());
  say(QString("%1: ready after %2 s. Passwords, shown only now:")
          .arg(login.database)
          .arg(timer.elapsed() / 1000.0, 0, 'f', 1));
  for (const school::Account& account : accounts) giveNewPassword(connection, account.name, account.role);
}

}  // namespace

int main(int argc, char** argv) {
  const QCoreApplication application(argc, argv);
  QCommandLineParser options;
  options.setApplicationDescription(kHelp);
  options.addHelpOption();
  options.addOptions(
      {{"server", "Server: machine, machine\\instance or machine,port.", "server", sql::kEmbeddedServer},
       {"user", "Login of the server.", "user"},
       {"students", "Size of the sample.", "number", "400"},
       {"seed", "Another seed gives another school.", "number", "1"}});
  options.process(application);
  try {
    run(options);
    return 0;
  } catch (const std::exception& failure) {
    std::cerr << failure.what() << std::endl;
    return 1;
  }
}
