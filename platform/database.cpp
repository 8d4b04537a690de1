#include "platform/database.h"

#include <sqlite3.h>

#include "platform/text.h"

namespace {

constexpr int kBusyLimit = 1000;  // ms to wait for another writer

}  // namespace

Database::Database(const std::filesystem::path& file, Access access) {
  sqlite3* connection = nullptr;
  const int flags = access == Access::kRead ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE;
  open_ = sqlite3_open_v2(file.c_str(), &connection, flags, nullptr) == SQLITE_OK;
  connection_.reset(connection);  // after a failure it still tells why
  if (open_) sqlite3_busy_timeout(connection, kBusyLimit);
}

void Database::Close::operator()(sqlite3* connection) const { sqlite3_close_v2(connection); }

void Database::keepLog() {
  int stays = 1;
  if (*this) sqlite3_file_control(connection_.get(), nullptr, SQLITE_FCNTL_PERSIST_WAL, &stays);
  run("PRAGMA journal_size_limit = 0");
  run("PRAGMA journal_mode = WAL");
}

bool Database::hasLostItsFile() const {
  int moved = 0;
  return *this && sqlite3_file_control(connection_.get(), nullptr, SQLITE_FCNTL_HAS_MOVED, &moved) == SQLITE_OK &&
         moved;
}

int Database::errorCode() const { return sqlite3_errcode(connection_.get()); }
std::string Database::error() const { return sqlite3_errmsg(connection_.get()); }

Database::Statement Database::prepare(std::string_view sql) {
  sqlite3_stmt* statement = nullptr;
  const bool good = *this && sqlite3_prepare_v2(connection_.get(), sql.data(), static_cast<int>(sql.size()), &statement,
                                                nullptr) == SQLITE_OK;
  return {statement, !good};
}

void Database::Statement::Finalize::operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }

void Database::Statement::restart() {
  if (!statement_) return;
  sqlite3_reset(statement_.get());
  sqlite3_clear_bindings(statement_.get());
  failed_ = false;
}

void Database::Statement::set(int place, std::string_view text) {
  if (sqlite3_bind_text64(statement_.get(), place, text.data(), text.size(), SQLITE_TRANSIENT, SQLITE_UTF8) !=
      SQLITE_OK)
    failed_ = true;
}

void Database::Statement::setNumber(int place, std::int64_t number) {
  if (sqlite3_bind_int64(statement_.get(), place, number) != SQLITE_OK) failed_ = true;
}

bool Database::Statement::next() {
  if (failed_) return false;
  const int result = sqlite3_step(statement_.get());
  failed_ = result != SQLITE_ROW && result != SQLITE_DONE;
  return result == SQLITE_ROW;
}

int Database::Statement::columns() const { return sqlite3_column_count(statement_.get()); }

std::string_view Database::Statement::name(int column) const {
  const char* name = sqlite3_column_name(statement_.get(), column);
  return name ? name : "";
}

std::int64_t Database::Statement::number(int column) const { return sqlite3_column_int64(statement_.get(), column); }

std::string Database::Statement::text(int column) const {
  if (sqlite3_column_type(statement_.get(), column) == SQLITE_FLOAT)
    return formatted("%f", sqlite3_column_double(statement_.get(), column));
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_.get(), column));
  return text ? text : "";
}
