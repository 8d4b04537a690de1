#include "QelTestModule/unit-loader/pages/download_list.h"

#include <algorithm>
#include <set>
#include <utility>

#include "QelTestModule/unit-loader/file_names.h"

std::vector<std::string> DownloadList::add(std::span<const std::string> paths) {
  std::vector<std::string> refused;
  std::size_t place = rows_.size() % kMostFiles;
  for (const std::string& path : paths) {
    ListedFile file = fileAt(path);
    if (place == kMostFiles || std::ranges::count(rows_, path, &ListedFile::path) != 0) {
      refused.push_back(file.name);
      continue;
    }
    rows_.resize(std::max(rows_.size(), place + 1));
    rows_[place++] = std::move(file);
  }
  return refused;
}

ListedFile DownloadList::fileAt(const std::string& path) const {
  const std::string name = path.substr(path.rfind('/') + 1);
  const std::string board(GetBoardTypeFromFileName(name));
  ListedFile file{.path = path,
                  .name = name,
                  .board = board,
                  .type = choices_->typeFor(board, GetEPTypeFromFileName(name)),
                  .fileVersion = versionInFileName(name)};
  file.unitVersion = versionOf_(file);
  return file;
}

void DownloadList::setBoard(int row, const std::string& board) {
  ListedFile* file = find(row);
  if (!file) return;
  file->board = board;
  file->type = choices_->typeFor(board, "");
  file->unitVersion.clear();
}

void DownloadList::setType(int row, const std::string& type) {
  ListedFile* file = find(row);
  if (!file) return;
  file->type = type;
  file->unitVersion = versionOf_(*file);
}

void DownloadList::readUnitVersions() {
  for (ListedFile& file : rows_) file.unitVersion = versionOf_(file);
}

void DownloadList::removeChecked() { std::erase_if(rows_, std::mem_fn(&ListedFile::checked)); }

int DownloadList::firstDuplicate() const {
  std::set<std::string> programs;
  int row = 0;
  for (const ListedFile& file : rows_) {
    ++row;
    if (file.type != "EPDB" && !programs.insert(file.board + file.type).second) return row;
  }
  return 0;
}

void DownloadList::clearResults() {
  for (ListedFile& file : rows_) file.result.clear();
}

void DownloadList::setResult(const std::string& path, std::string result) {
  const auto file = std::ranges::find(rows_, path, &ListedFile::path);
  if (file != rows_.end()) file->result = std::move(result);
}

bool DownloadList::rests(const std::string& path) {
  const auto file = std::ranges::find(rows_, path, &ListedFile::path);
  const auto now = FileState::of(path);
  return file != rows_.end() && std::exchange(file->state, now) == now;
}

void DownloadList::removeTaken() {
  std::erase_if(rows_, [](const ListedFile& file) { return file.result == ListedFile::kTaken; });
}
