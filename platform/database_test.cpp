#include "platform/database.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

TEST(Database, BindsValuesAndKeepsAllOfATransactionOrNone) {
  TestRoot root;
  replaceFile(root / "notes.db", "");
  Database database(root / "notes.db", Database::Access::kWrite);
  ASSERT_TRUE(database.run("CREATE TABLE notes (name TEXT UNIQUE, value)"));
  {
    Transaction transaction(database);
    auto insert = database.prepare("INSERT INTO notes VALUES (?1, ?2)");
    insert.bind("O'Neil; DROP TABLE notes", 136).next();
    insert.bind("half", 1).next();
    EXPECT_TRUE(transaction.commit());
  }
  {
    Transaction transaction(database);
    EXPECT_TRUE(database.run("INSERT INTO notes VALUES ('lost', 1)"));
    EXPECT_FALSE(database.run("INSERT INTO notes VALUES ('half', 1)"));
    EXPECT_EQ(database.error(), "UNIQUE constraint failed: notes.name");
  }
  auto rows = database.prepare("SELECT name, value, value * 1.5 AS more FROM notes ORDER BY value DESC");
  ASSERT_TRUE(rows.next());
  EXPECT_EQ(rows.text(0), "O'Neil; DROP TABLE notes");
  EXPECT_EQ(rows.number(1), 136);
  EXPECT_EQ(rows.name(2), "more");
  EXPECT_EQ(rows.text(2), "204.000000");
  EXPECT_TRUE(rows.next());
  EXPECT_FALSE(rows.next());
  EXPECT_FALSE(rows.failed());
}

TEST(Database, FailuresHaveANumberAndAReason) {
  TestRoot root;
  Database missing(root / "none.db", Database::Access::kWrite);
  EXPECT_FALSE(missing);
  EXPECT_EQ(missing.errorCode(), 14);
  EXPECT_FALSE(missing.run("SELECT 1"));
  EXPECT_FALSE(std::filesystem::exists(root / "none.db"));

  replaceFile(root / "other.db", std::string(5000, 'x'));
  Database other(root / "other.db", Database::Access::kRead);
  EXPECT_FALSE(other.run("SELECT * FROM notes"));
  EXPECT_EQ(other.errorCode(), 26);
  EXPECT_FALSE(Database().run("SELECT 1"));
}

}  // namespace
