// SQLite files. Values from outside reach a statement as bound parameters only: ?1, ?2 and so on.
#pragma once

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

struct sqlite3;
struct sqlite3_stmt;

// One connection, for one thread at a time.
class Database {
 public:
  enum class Access { kRead, kWrite };
  class Statement;

  Database() = default;
  // Never makes a file. That a file is no database shows only with the first statement.
  Database(const std::filesystem::path& file, Access access);

  explicit operator bool() const { return connection_ && open_; }
  // From now on nobody who reads waits for a writer, nor the other way round. The log that this takes stays beside the
  // file when it is closed, since who may only read couldn't make it. It is empty then: a database that takes the place
  // of this one must not find old rows.
  void keepLog();
  // Whether the file was deleted, or bears another name. SQLite still takes rows, and nobody will find them.
  bool hasLostItsFile() const;
  int errorCode() const;      // of the last failure, as SQLite numbers them: 14 no such file, 26 no database
  std::string error() const;  // the same in words

  Statement prepare(std::string_view sql);  // a faulty one has failed already
  template <class... Values>
  bool run(std::string_view sql, const Values&... values);  // without a look at its rows

 private:
  struct Close {
    void operator()(sqlite3* connection) const;
  };
  std::unique_ptr<sqlite3, Close> connection_;
  bool open_ = false;
};

// Lives no longer than its database.
class Database::Statement {
 public:
  // Sets all parameters and starts from the first row.
  template <class... Values>
  Statement& bind(const Values&... values) {
    restart();
    int place = 0;
    (set(++place, values), ...);
    return *this;
  }
  bool next();  // the next row; false at the end and after a failure
  bool failed() const { return failed_; }

  int columns() const;
  std::string_view name(int column) const;
  std::int64_t number(int column) const;  // a text gives its leading digits
  std::string text(int column) const;     // up to a zero byte; a real number as "%f"

 private:
  friend class Database;
  struct Finalize {
    void operator()(sqlite3_stmt* statement) const;
  };

  Statement(sqlite3_stmt* statement, bool failed) : statement_(statement), failed_(failed) {}
  void restart();
  void set(int place, std::string_view text);
  void set(int place, std::integral auto number) { setNumber(place, static_cast<std::int64_t>(number)); }
  void setNumber(int place, std::int64_t number);

  std::unique_ptr<sqlite3_stmt, Finalize> statement_;
  bool failed_;
};

template <class... Values>
bool Database::run(std::string_view sql, const Values&... values) {
  Statement statement = prepare(sql);
  statement.bind(values...);
  while (statement.next()) continue;
  return !statement.failed();
}

// All changes until `commit`, or none.
class Transaction {
 public:
  explicit Transaction(Database& database) : database_(database), open_(database.run("BEGIN IMMEDIATE")) {}
  ~Transaction() {
    if (open_) database_.run("ROLLBACK");
  }
  Transaction(const Transaction&) = delete;
  Transaction& operator=(const Transaction&) = delete;

  explicit operator bool() const { return open_; }  // false: somebody else writes, and didn't end in time
  bool commit() {
    const bool done = open_ && database_.run("COMMIT");
    if (done) open_ = false;
    return done;
  }

 private:
  Database& database_;
  bool open_;
};
