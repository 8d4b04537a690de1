// The simulated recycler: five cassettes, a reject, a retract and a forgery unit, and the way between them and the
// customer. It obeys the host's commands and the hands of a test or an operator.
//
// Notes are conserved: after each command all of them lie in a unit, on the way, or outside.
#pragma once

#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "simulator/ferow/ferow.h"
#include "simulator/machine.h"
#include "simulator/marsk/answers.h"
#include "simulator/units/module_memory.h"

class SimulatedMarsk : public Machine {
 public:
  // Lists of 40 or of 128 note codes. Each cassette holds 1,000 notes of a kind of its own: 100, 50, 20, 10 and 5 USD.
  explicit SimulatedMarsk(int codesInList = 128);

  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override;
  std::vector<Byte> sensors() override;

  // From now on that one is its bill checker: it tells that one's versions and databases, and shows it its notes. The
  // checker outlives the last command.
  void holdChecker(SimulatedFerow& checker);

  std::vector<Byte> image(Byte mi);  // the last firmware for the main board ('D') or the recycling unit ('d')

  // Hands and faults. A cassette is 0 to 4.
  int takeNotes(std::size_t most = SIZE_MAX);  // the customer takes what lies within reach; how many
  std::vector<marsk::MovingNote> lastTaken();
  struct Bundle {
    std::uint32_t value;  // 0: a note that no database knows
    int notes;
    Byte level = marsk::kGenuineNote;
  };
  int insertNotes(const std::vector<Bundle>& bundles);  // into an open slot, all at once; how many went in
  int insertNotes(std::uint32_t value, int notes) { return insertNotes({{value, notes}}); }
  // For the next notes that leave a cassette or are put in; an empty one can't be read. All others get "AB00000001"
  // and so on.
  void giveSerials(const std::vector<std::string>& serials);
  void refuseNext(std::uint32_t value, int count);  // in the next count
  void miscount(int notes);                         // the summary of the next count is off by so many
  int clearEscrow(std::size_t most = SIZE_MAX);     // an operator takes out what lies there; how many
  void dropNote();                                  // one of them falls back into the slot when the shutter closes next
  void holdNotes(int notes);                        // he holds so many fast when a retract empties the slot
  // He grabs so many when they come within reach next, also if the shutter falls shut again at once.
  void grabNotes(int notes);
  void openForAMoment();  // an outer shutter does, over whatever the inner one lets through
  void rejectNext(int notes, int cassette = 0);
  // The next payout, count, store or roll-back stops; with a code it is a device error.
  void jamAfter(int notes, const std::string& code = "");
  void failNext(Byte mi, const std::string& code);                           // the next such command does nothing
  enum class Shutter { Works, StaysShut, FallsShut, StaysOpen, WontClose };  // each but the first gives a device error
  void setShutter(Shutter shutter);
  void mend();  // none of these faults waits any more
  void removeCassette(int cassette) { setMissing(cassette, true); }
  void insertCassette(int cassette) { setMissing(cassette, false); }
  void swapCassette(int cassette, const std::string& serial);
  void load(int unit, int notes);  // of the unit's own kind, in place of what it held; the books stay
  void fill(int unit, int notes);  // the same, and the books say so
  // Everything else: a missing cassette, a new serial number, a hand in the slot. Runs with the machine at rest and
  // must not move notes.
  template <class Change>
  auto with(Change change) {
    const std::lock_guard lock(mutex_);
    return change(state_);
  }

 private:
  struct Body;
  using Action = MachineAnswer (SimulatedMarsk::*)(const Body&);
  static Action actionOf(Byte mi);

  MachineAnswer tellSystemInformation(const Body& body);
  MachineAnswer tellRecord(const Body& body);
  MachineAnswer storeRecord(const Body& body);
  MachineAnswer resetCounts(const Body& body);
  MachineAnswer setCounts(const Body& body);
  MachineAnswer setCountsByCode(const Body& body);
  MachineAnswer initialise(const Body& body);
  MachineAnswer beReady(const Body& body);
  MachineAnswer doNothing(const Body& body);
  MachineAnswer closeShutter(const Body& body);
  MachineAnswer openShutter(const Body& body);
  MachineAnswer payOut(const Body& body);
  MachineAnswer payIntoEscrow(const Body& body);
  MachineAnswer returnToCassettes(const Body& body);
  MachineAnswer putRejectedAway(const Body& body);
  MachineAnswer takeBack(const Body& body);
  MachineAnswer putAway(const Body& body);
  MachineAnswer count(const Body& body);
  MachineAnswer storeDeposit(const Body& body);
  MachineAnswer rollBack(const Body& body);
  MachineAnswer tellSerials(const Body& body);
  MachineAnswer registerSerials(const Body& body);
  MachineAnswer tellSensorLevels(const Body& body);
  MachineAnswer tellHistory(const Body& body);
  MachineAnswer tellCounts(const Body& body);
  MachineAnswer tellLog(const Body& body);
  MachineAnswer useModuleMemory(const Body& body);
  MachineAnswer download(const Body& body);

  static MachineAnswer withHead(const Body& body, std::span<const Byte> content);
  MachineAnswer answer(const Body& body, std::size_t place, const marsk::OperationReport& report);
  MachineAnswer failure(const Body& body, std::size_t place, const marsk::OperationReport& report,
                        const std::string& code);
  void askChecker();
  void showChecker() const;
  void setMissing(int unit, bool missing);
  enum class Way { ToSlot, TakeUp, ToEscrow };
  MachineAnswer giveOut(const Body& body, Way way);
  bool givesFrom(int cassette, Way way) const;
  int helperOf(int cassette) const;
  int pick(int cassette, int wanted, Way way, marsk::OperationReport& report);
  bool passes();         // the next note, before a jam
  std::string endJam();  // the code of one that has struck
  void letGrab();
  marsk::NoteCode codeOf(std::uint32_t value) const;
  marsk::OperationReport::Picked checked(const marsk::MovingNote& moving) const;
  std::string nextSerial();
  bool takes(const Body& body, const marsk::MovingNote& moving);
  MachineAnswer countAnswer(const Body& body, marsk::OperationReport report, const std::string& error);
  void tellEscrow(marsk::OperationReport& report) const;
  template <class Move>
  MachineAnswer emptyEscrow(const Body& body, const Move& move);
  void putInto(int unit, const marsk::MovingNote& note, marsk::OperationReport& report);
  std::optional<int> cassetteFor(const marsk::Note& note) const;  // one that takes it in
  bool isWithinReach() const { return state_.shutterOpen && !state_.outerShutterShut; }
  void store(std::vector<marsk::MovingNote>& notes, int unit, marsk::OperationReport& report);
  int notesInside() const;

  std::mutex mutex_;
  marsk::State state_;
  int expected_ = 0;  // notes inside, as the commands and hands account for them

  std::vector<marsk::OperationReport::Picked> lastNotes_;  // of the last command that moves notes
  std::deque<std::string> givenSerials_;
  int serialsMade_ = 0;

  ModuleMemory memory_{kMarskMemory};
  std::map<Byte, std::vector<Byte>> images_;
  std::string lastCommands_;           // a letter each, for its logs
  SimulatedFerow* checker_ = nullptr;  // its lock is taken after ours

  struct Jam {
    int after;
    std::string code;
  };
  std::optional<Jam> jam_;
  std::array<int, marsk::kCassettes> toReject_{};
  std::map<marsk::NoteCode, int> toRefuse_;
  int miscount_ = 0;
  std::map<Byte, std::string> failures_;
  Shutter shutter_ = Shutter::Works;
  std::vector<marsk::MovingNote> taken_;  // last, by the customer
  int toHold_ = 0, toGrab_ = 0;
  bool dropsNote_ = false;
};
