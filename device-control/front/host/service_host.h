// Serves one device object to the programs of the terminal: one socket, run/NAME.sock under the installation root,
// one JSON object a line. docs/service-protocol.md describes what is said there.
//
// Requests to open, execute and close run in turn on one thread, information requests beside them on a second, and
// slow ones on a third. The thread that reads the sockets only sorts and tells the status, so a cancel is never late. A
// request that waits lies in one table and nowhere else, and each client has only so much room there.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "device-control/front/host/json_fields.h"
#include "device-control/front/host/line_server.h"
#include "platform/named_lock.h"
#include "platform/worker.h"

// What a request answers: a result code, and data also when the code is an error.
struct ServiceReply {
  ServiceReply(int code = 0, std::optional<JsonOut> data = {}) : result(code), out(std::move(data)) {}

  int result;
  std::optional<JsonOut> out;
};

// The device object behind the service.
class ServedDevice {
 public:
  virtual ~ServedDevice() = default;
  virtual int Open() = 0;
  virtual int Close() = 0;
  // Beside a command, and several at once. `in` is null when the request has none.
  virtual ServiceReply GetInfo(std::uint32_t category, const JsonIn* in) = 0;
  virtual ServiceReply Execute(std::uint32_t command, const JsonIn* in) = 0;

  enum class Pace {
    Instant,  // a few values from memory: told faster than another thread could be woken
    Plain,
    Slow,  // no other question waits behind it
  };
  virtual Pace paceOf([[maybe_unused]] std::uint32_t category) const { return Pace::Plain; }
};

class ServiceHost : LineServer::Receiver {
 public:
  enum class EventKind { Service, User, Execute };

  // Letters, digits, blanks, '-', '_' and '.', at most 64, no dot or blank first or last.
  static bool isName(std::string_view name);

  // Unanswered requests of one connection. Together they have no more bytes than one line may have.
  static constexpr std::size_t kMostRequests = 64;
  // Of one request: lists and objects within each other, and the elements and members of all of them.
  static constexpr std::size_t kMostDepth = 16, kMostValues = 300'000;

  explicit ServiceHost(std::string name, std::size_t mostBytes = LineServer::kMostBytes);
  ~ServiceHost() override { stop(); }

  // Takes the name for this process, before it changes anything that belongs to a service which runs already.
  // False, here and below: `why` says what is in the way.
  bool claimName(std::string& why);
  // Claims the name unless that is done. The device must live until `stop`.
  bool start(ServedDevice& device, std::string& why);
  // Cancels what runs, waits for it, closes the device.
  void stop();

  // Told to the programs. Execute events go to the one whose command runs, all others to everybody.
  void postEvent(EventKind kind, int code, const std::optional<JsonOut>& data);
  void setDeviceState(int state);
  void postSystemEvent(int kind, int action, const std::string& text);

  // About the command that runs, for its handler.
  std::chrono::milliseconds commandTimeout() const;  // 0: none
  std::chrono::milliseconds timeLeft() const;        // without a time-out far more than anybody waits
  bool isTimedOut() const { return timeLeft() == std::chrono::milliseconds(0); }
  bool isCancelRequested() const;
  bool isAbandoned() const;  // its program has gone or the service ends: nobody waits for the answer

 private:
  using Client = LineServer::Client;
  using Key = std::pair<Client, std::int64_t>;  // ids belong to their client
  using Clock = std::chrono::steady_clock;
  struct Request;
  using RequestPtr = std::shared_ptr<Request>;
  struct Lane {  // runs its requests one after another, the oldest first
    std::unique_ptr<Worker> worker;
    bool called = false;  // somebody has a request to fetch, or runs one
  };

  void received(Client client, std::string_view line) override;
  void left(Client client) override;

  void cancel(const Request& by);
  void runNext(Lane& lane);
  ServiceReply perform(const Request& request, std::string& wrong);
  int enter(Client client);
  int leave(std::optional<Client> client);  // without a client: all of them
  bool isOpen(Client client) const;
  RequestPtr running() const;

  // Under the lock.
  auto requestsOf(Client client);
  std::string admit(const RequestPtr& request);  // why it isn't taken, or nothing
  void dropRequests(Client client);
  void abandon(Request& request);
  RequestPtr nextOf(const Lane& lane) const;
  void callLanes();

  std::string answerLine(const Request& request, ServiceReply answer) const;
  void tell(const Request& request, int result);
  void refuse(const Request& request, const std::string& why);

  const std::string name_;
  NamedLock lock_;
  bool claimed_ = false;
  ServedDevice* device_ = nullptr;

  mutable std::mutex mutex_;  // for the five below, and for whether a lane is called
  bool ending_ = false;
  std::uint64_t arrivals_ = 0;
  std::map<Key, RequestPtr> asked_;  // not answered yet
  RequestPtr running_;               // open, execute or close
  std::set<Client> open_;            // changed on the thread of the commands only

  LineServer server_;
  Lane commands_, questions_, slowQuestions_;
};
