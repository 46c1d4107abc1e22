#pragma once
#include "sql/driver.h"

namespace bench {

/// The embedded file, for benches that watch what is sent to it.
class FileDriver : public sql::Driver {
 public:
  explicit FileDriver(const sql::Login& login) : file_(sql::openEmbedded(login)) {}
  sql::Effect run(const sql::Command& command, sql::RowBuffer* result) override {
    return file_->run(command, result);
  }
  std::vector<sql::Effect> runTrip(std::span<const sql::Command> trip) override {
    return file_->runTrip(trip);
  }
  void begin() override { file_->begin(); }
  void commit() override { file_->commit(); }
  void rollback() override { file_->rollback(); }
  bool inTransaction() override { return file_->inTransaction(); }
  QStringList tables() override { return file_->tables(); }
  QList<sql::ColumnInfo> columns(const QString& table) override { return file_->columns(table); }
  int schemaVersion() const override { return file_->schemaVersion(); }
  void forgetSchema() override { file_->forgetSchema(); }
  void copyTo(const QString& path) override { file_->copyTo(path); }

 private:
  const std::unique_ptr<sql::Driver> file_;
};

}  // namespace bench
