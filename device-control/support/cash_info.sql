-- Makes the cash-information database: one row for each note that passed through a transaction.
--
--   sqlite3 /var/lib/qel/Oscavel/Exe/VornCashInfoDetails.mdb < cash_info.sql
--
-- The device-control process writes it when the setting dwUseSnMdb is 1. It never makes the file itself.

PRAGMA journal_mode = WAL;  -- searches and bookings don't wait for each other

CREATE TABLE CrmCashInfoDetails (
  SNDate        TEXT NOT NULL,     -- local time, YYYYMMDDhhmmssmmm
  wDayOfWeek    INTEGER NOT NULL,  -- 0 is Sunday
  JournalNo     TEXT NOT NULL,
  AccountNo     TEXT NOT NULL,
  Validation    INTEGER NOT NULL,  -- 0 for a valid note, else 1
  wDenomination INTEGER NOT NULL,  -- note ID
  ImageFileName TEXT NOT NULL,
  SerialNo      TEXT NOT NULL,
  "Transaction" INTEGER NOT NULL   -- 1 cash-in, 2 its end, 3 payout, 4 retract, 0 other
);
