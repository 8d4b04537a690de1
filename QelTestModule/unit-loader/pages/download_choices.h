// What the window offers for a model: one row for each word. No other file of the window compares such a word.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

enum class DatabaseForm {
  Deletable,  // the databases of the bill checker, with boxes
  Listed,     // the same without
  NoteTable,  // the notes that a dispenser knows
};

struct DownloadChoices {
  struct Board {
    std::string_view name;
    std::string_view types;  // parted by blanks; without any a file keeps the type that its name tells
  };

  std::string_view word;
  std::array<Board, 4> boards = {};  // those without a name are none
  std::string_view fileFilter = {};  // a description and its patterns in brackets; ";;" stands before the next one
  DatabaseForm databases = DatabaseForm::Deletable;
  bool typeless = false;  // its files have no EP type, whatever their board

  std::vector<std::string> boardNames() const;
  std::vector<std::string> typesOf(std::string_view board) const;  // "Unknown" alone for a board that it lacks
  // The EP type that a file for this board is listed with, when its name tells `told`.
  std::string typeFor(std::string_view board, std::string_view told) const;
};

std::span<const DownloadChoices> allDownloadChoices();
const DownloadChoices& downloadChoicesOf(std::string_view word);  // without boards for another word
