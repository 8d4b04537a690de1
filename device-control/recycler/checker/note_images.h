// Fetches the pictures of the last command's notes as the bill checker has them, one file each. A job ends with the
// first exchange that fails, or between two notes when it is stopped. One job at a time.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <stop_token>

#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/note_recognition.h"

// What the pictures of a command are asked for and named by.
struct ImageOrder {
  LocalTime time;  // of the command
  CheckerModel checker;
};

class NoteImages {
 public:
  using TextSink = std::function<void(const std::string& text)>;

  NoteImages(const CQelVornProperty& options, BillChecker& checker, Retention& files);

  bool recognises() const { return recognition_.has_value(); }
  // `recognised`, if there is one, is told the serial number of each note; an empty one when it couldn't be read.
  void fetchAll(const ImageOrder& order, const TextSink& recognised, const std::stop_token& stop);
  void fetchRejected(const ImageOrder& order, std::span<const int> positions, const std::stop_token& stop);

 private:
  bool fetch(const ImageOrder& order, ImageKind kind, int position, const TextSink& recognised = nullptr);
  std::string recognise(const std::filesystem::path& file, int position);

  const CQelVornProperty& options_;
  BillChecker& checker_;
  Retention& files_;
  const bool savesImages_;  // the bill checker is told to keep them as the recognition needs them
  std::optional<CA2iAWrapper> recognition_;
};
