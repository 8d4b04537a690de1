// Sends a command to the main unit and does what all commands have in common with its answer: reports of units, counts,
// traces, marks for the status.
#pragma once

#include <atomic>
#include <mutex>
#include <vector>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/host.h"
#include "device-control/recycler/link/command_table.h"
#include "device-control/recycler/link/command_watcher.h"
#include "device-control/recycler/link/device_link.h"
#include "device-control/recycler/rules/note_places.h"
#include "device-control/recycler/units/cash_units.h"
#include "device-control/recycler/units/logical_utc.h"
#include "platform/local_time.h"

struct Answer {
  int code = 0;          // 0 or an XFS code
  bool arrived = false;  // the device has answered, if with an error, and `reply` is whole
  LocalTime sent;
  DEV_RESP response;
  std::size_t replyAt = 0;
  ReplyForm form;

  OperationReply reply() const { return {from(replyAt), form}; }
  std::span<const Byte> from(std::size_t place) const {
    const std::span<const Byte> all(response.data);
    return all.subspan(std::min(place, all.size()));
  }
};

class CommandRunner {
 public:
  CommandRunner(Host& host, CQelDevCommWrapper& link, const DeviceFacts& device, CashUnits& units);

  // Before the first command. Watchers are told in this order, and must stay until the last one.
  void watch(CommandWatcher& watcher) { watchers_.push_back(&watcher); }

  // `list` goes behind the body. A row without marks and without an operation reply may be run by any thread.
  template <class Body>
  Answer run(const RowOf<Body>& row, const Body& body, std::span<const Byte> list = {}) {
    return send(row, commandData(row.mi, bytesOf(body), list), false);
  }
  // Past the secure channel, before its kind is known.
  Answer runPlain(const SystemInfoBody& body) {
    return send(commands::kSystemInfo, commandData(commands::kSystemInfo.mi, bytesOf(body)), true);
  }
  // As long as one lives, a device that has let a whole time-out pass is sent nothing more: the rest fails as if it
  // were away. A start of twenty commands would else take an hour to find out that nobody answers.
  class OneSilence {
   public:
    explicit OneSilence(CommandRunner& runner) : runner_(runner) { runner.silence_ = Silence::Awaited; }
    ~OneSilence() { runner_.silence_ = Silence::Unlimited; }
    bool isOver() const { return runner_.silence_ == Silence::Over; }
    OneSilence(const OneSilence&) = delete;
    OneSilence& operator=(const OneSilence&) = delete;

   private:
    CommandRunner& runner_;
  };
  Motion motion() const;             // as the settings have it
  bool poll(SensorRecord& sensors);  // false: no answer

  ReplyWords lastWords() const;      // of the last operation reply
  SensorRecord lastSensors() const;  // of that reply, or of a look since
  NotePlaces notePlaces() const;     // by both
  void expectNotesInEscrow();        // until the next one: an answer has counted some, whatever its signs say
  bool hasLeftNotes() const;         // for a command that has failed: notes wait for a reject

  std::uint8_t statusFlags() const { return statusFlags_; }
  void addStatusFlags(std::uint8_t bits) { statusFlags_ |= bits; }
  void clearStatusFlags(std::uint8_t bits) { statusFlags_ &= static_cast<std::uint8_t>(~bits); }
  bool linkLost() const { return linkLost_; }
  void setLinkLost(bool lost) { linkLost_ = lost; }

 private:
  enum class Silence { Unlimited, Awaited, Over };

  Answer send(const CommandRow& row, std::span<const Byte> data, bool plainSystemInfo);
  int execute(const DEV_CMD& command, DEV_RESP& response, bool plainSystemInfo);
  LocalTime timeOf(const CommandRow& row);
  void take(const CommandRow& row, const Answer& answer);
  void follow(LogicalUtc::Verdict verdict);
  void noteWords(const OperationReply& reply);
  unsigned replies() const;
  void noteSensors(const SensorRecord& sensors, unsigned since);
  void noteErrorPath(const OperationReply& reply);
  int fail(const CommandRow& row, const Answer& answer, int returned);

  Host& host_;
  CQelDevCommWrapper& link_;
  const DeviceFacts& device_;
  CashUnits& units_;
  LogicalUtc utc_{host_};
  std::vector<CommandWatcher*> watchers_;
  std::chrono::sys_seconds lastMovement_{};  // when notes were last sent on their way; such commands never overlap

  std::atomic<std::uint8_t> statusFlags_ = 0;
  std::atomic<bool> linkLost_ = false;
  std::atomic<Silence> silence_ = Silence::Unlimited;
  mutable std::mutex mutex_;       // guards what follows
  NoteSigns signs_;                // without the status flags
  unsigned replies_ = 0;           // operation replies so far
  std::pair<int, int> errorPath_;  // failing part and path
};
