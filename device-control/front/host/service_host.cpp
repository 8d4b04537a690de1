#include "device-control/front/host/service_host.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <limits>
#include <ranges>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

using std::chrono::milliseconds;

namespace {

// A parsed value takes some thirty times the bytes of "[" or "{},", and nobody else is heard meanwhile. So a line is
// measured first; whether it is JSON at all is left to the parser.
const char* excessOf(std::string_view line) {
  std::size_t depth = 0, values = 0;
  bool inText = false, escaped = false;
  for (const char c : line) {
    if (inText) {
      inText = escaped || c != '"';
      escaped = !escaped && c == '\\';
      continue;
    }
    inText = c == '"';
    const bool opens = c == '[' || c == '{';
    if (opens && ++depth > ServiceHost::kMostDepth) return "nested too deeply";
    if ((opens || c == ',') && ++values > ServiceHost::kMostValues) return "too many values";
    if ((c == ']' || c == '}') && depth != 0) --depth;
  }
  return nullptr;
}

}  // namespace

struct ServiceHost::Request {
  enum class Kind { Open, Info, Execute, Cancel, Close };

  Client client = 0;
  std::optional<std::int64_t> id;
  Kind kind = Kind::Open;
  std::uint32_t code = 0;  // category or command
  std::uint32_t timeout = 0;
  std::int64_t other = 0;  // the request to cancel
  std::optional<JsonIn> in;

  std::size_t bytes = 0;  // of its line
  std::uint64_t arrival = 0;
  const Lane* lane = nullptr;
  RequestPtr behind;  // the open of its client that a question waits for

  Clock::time_point begun;
  bool running = false;
  std::atomic<bool> cancelled = false, abandoned = false;

  // What is wrong with it, or nothing.
  std::string readFrom(JsonIn& line);
  Key key() const { return {client, *id}; }
  const JsonIn* input() const { return in ? &*in : nullptr; }
};

std::string ServiceHost::Request::readFrom(JsonIn& line) {
  if (!line.is_object()) return "no JSON object";
  if (const auto input = line.find("in"); input != line.end()) {
    if (!input->is_null()) in = std::move(*input);
    line.erase(input);
  }
  struct Words {
    std::optional<std::int64_t>& id;
    std::optional<std::int64_t> request{};
    std::string what{};
    std::optional<std::uint32_t> category{}, command{};
    std::uint32_t timeout = 0;
    void fields(JsonFields& json) {
      json("id", id), json("do", what), json("category", category), json("command", command);
      json("timeout", timeout), json("request", request);
    }
  } words{id};
  const auto wrong = readJson(line, words);
  if (!wrong.empty()) return "wrong: " + wrong;
  if (!id) return "no id";
  timeout = words.timeout;

  const auto is = [&](const char* word, Kind meant, const auto& needed, auto& target) {
    if (words.what != word || !needed) return false;
    kind = meant, target = *needed;
    return true;
  };
  const std::optional<std::uint32_t> nothing = 0;
  if (is("open", Kind::Open, nothing, code) || is("close", Kind::Close, nothing, code) ||
      is("info", Kind::Info, words.category, code) || is("execute", Kind::Execute, words.command, code) ||
      is("cancel", Kind::Cancel, words.request, other))
    return "";
  for (const auto& [word, needed] : {std::pair("info", "category"), {"execute", "command"}, {"cancel", "request"}})
    if (words.what == word) return words.what + " needs " + needed;
  return "do must be open, info, execute, cancel or close";
}

bool ServiceHost::isName(std::string_view name) {
  const auto allowed = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || std::strchr(" -_.", c);
  };
  const auto atEnd = [](char c) { return c == '.' || c == ' '; };
  return !name.empty() && name.size() <= 64 && std::ranges::all_of(name, allowed) && !atEnd(name.front()) &&
         !atEnd(name.back());
}

ServiceHost::ServiceHost(std::string name, std::size_t mostBytes)
    : name_(std::move(name)), lock_("service " + name_), server_(mostBytes) {}

bool ServiceHost::claimName(std::string& why) {
  if (!isName(name_)) {
    why = "\"" + name_ + "\" can't be the name of a service";
    return false;
  }
  claimed_ = claimed_ || lock_.lock(milliseconds(0));
  if (!claimed_) why = lock_.whyNot().empty() ? "The service \"" + name_ + "\" runs already" : lock_.whyNot();
  return claimed_;
}

bool ServiceHost::start(ServedDevice& device, std::string& why) {
  if (!claimName(why)) return false;
  device_ = &device;
  ending_ = false;
  for (Lane* lane : {&commands_, &questions_, &slowQuestions_}) *lane = {std::make_unique<Worker>()};
  const auto path = installationRoot() / "run" / (name_ + ".sock");
  std::error_code error;
  std::filesystem::create_directories(path.parent_path(), error);
  if (!error && server_.start(path, *this)) return true;
  why = "Can't serve at " + path.string() + ": " + (error ? error.message() : std::strerror(errno));
  device_ = nullptr;
  return false;
}

void ServiceHost::stop() {
  if (device_) {
    {
      const std::lock_guard lock(mutex_);
      ending_ = true;
      for (auto& [key, request] : asked_) abandon(*request);
      std::erase_if(asked_, [](const auto& entry) { return !entry.second->running; });
    }
    commands_.worker->post([this](const std::stop_token&) { leave({}); });
    commands_.worker->waitForJobs(std::chrono::hours(24));
    server_.stop();
    for (Lane* lane : {&commands_, &questions_, &slowQuestions_}) lane->worker.reset();
    device_ = nullptr;
  }
  if (std::exchange(claimed_, false)) lock_.unlock();
}

void ServiceHost::received(Client client, std::string_view line) {
  const auto request = std::make_shared<Request>();
  request->client = client;
  request->bytes = line.size();
  if (const char* excess = excessOf(line)) return refuse(*request, excess);
  JsonIn json = JsonIn::parse(line, nullptr, false);
  if (const auto wrong = request->readFrom(json); !wrong.empty()) return refuse(*request, wrong);
  if (request->kind == Request::Kind::Cancel) return cancel(*request);
  std::unique_lock lock(mutex_);
  if (ending_) return;
  if (const auto wrong = admit(request); !wrong.empty()) return refuse(*request, wrong);
  const bool isItsTurn = !questions_.called && nextOf(questions_) == request;
  if (!isItsTurn || device_->paceOf(request->code) != ServedDevice::Pace::Instant) return callLanes();
  questions_.called = true;
  lock.unlock();
  runNext(questions_);
}

auto ServiceHost::requestsOf(Client client) {
  constexpr auto kFirst = std::numeric_limits<std::int64_t>::min();
  return std::ranges::subrange(asked_.lower_bound({client, kFirst}), asked_.lower_bound({client + 1, kFirst}));
}

std::string ServiceHost::admit(const RequestPtr& request) {
  using Kind = Request::Kind;
  if (asked_.contains(request->key())) return "a request of this id isn't answered yet";
  if (request->kind == Kind::Close) dropRequests(request->client);

  const bool question = request->kind == Kind::Info;
  std::size_t count = 1, bytes = request->bytes;
  for (const auto& [key, earlier] : requestsOf(request->client)) {
    ++count, bytes += earlier->bytes;
    if (question && earlier->kind == Kind::Open && !open_.contains(request->client)) request->behind = earlier;
  }
  if (request->kind != Kind::Close && (count > kMostRequests || bytes > server_.mostBytes()))
    return "too many requests aren't answered yet";
  request->arrival = ++arrivals_;
  const bool slow = question && device_->paceOf(request->code) == ServedDevice::Pace::Slow;
  request->lane = slow ? &slowQuestions_ : question ? &questions_ : &commands_;
  asked_.emplace(request->key(), request);
  return "";
}

ServiceHost::RequestPtr ServiceHost::nextOf(const Lane& lane) const {
  const auto isUnanswered = [&](const RequestPtr& request) {
    const auto found = asked_.find(request->key());
    return found != asked_.end() && found->second == request;
  };
  RequestPtr next;
  for (const auto& [key, request] : asked_) {
    if (request->lane != &lane || (request->behind && isUnanswered(request->behind))) continue;
    if (!next || request->arrival < next->arrival) next = request;
  }
  return next;
}

void ServiceHost::callLanes() {
  if (ending_) return;
  for (Lane* lane : {&commands_, &questions_, &slowQuestions_}) {
    if (lane->called || !nextOf(*lane)) continue;
    lane->called = true;
    lane->worker->post([this, lane](const std::stop_token&) { runNext(*lane); });
  }
}

void ServiceHost::left(Client client) {
  const std::lock_guard lock(mutex_);
  dropRequests(client);
  commands_.worker->post([this, client](const std::stop_token&) { leave(client); });
}

// One that waits is answered at once, one that runs answers for itself.
void ServiceHost::abandon(Request& request) {
  request.cancelled = request.abandoned = true;
  if (!request.running) tell(request, xfs::kCancelled);
}

void ServiceHost::dropRequests(Client client) {
  std::erase_if(asked_, [&](const auto& entry) {
    if (entry.first.first != client) return false;
    abandon(*entry.second);
    return !entry.second->running;
  });
}

void ServiceHost::cancel(const Request& by) {
  const std::lock_guard lock(mutex_);
  const auto found = asked_.find({by.client, by.other});
  if (found == asked_.end()) return refuse(by, "no such request waits");
  tell(by, 0);
  found->second->cancelled = true;
  if (found->second->running) return;
  tell(*found->second, xfs::kCancelled);
  asked_.erase(found);
  callLanes();  // questions may have waited behind it
}

void ServiceHost::runNext(Lane& lane) {
  const bool question = &lane != &commands_;
  RequestPtr request;
  {
    const std::lock_guard lock(mutex_);
    request = nextOf(lane);
    lane.called = request != nullptr;
    if (!request) return;  // it was cancelled meanwhile
    request->running = true;
    request->begun = Clock::now();
    if (!question) running_ = request;
  }
  ServiceReply answer;
  std::string wrong;
  try {
    answer = perform(*request, wrong);
  } catch (const std::exception& error) {
    TraceError("ServiceHost", "Request %d failed: %s", request->code, error.what());
    answer.result = xfs::kInternalError;
  }
  const auto line = answerLine(*request, std::move(answer));  // a long one takes its time: not under the lock
  const std::lock_guard lock(mutex_);
  if (wrong.empty())
    server_.send(request->client, line);
  else
    refuse(*request, wrong);
  asked_.erase(request->key());
  if (!question) running_.reset();
  lane.called = false;
  callLanes();
}

ServiceReply ServiceHost::perform(const Request& request, std::string& wrong) {
  const bool open = isOpen(request.client);
  if (open == (request.kind == Request::Kind::Open)) {
    wrong = open ? "open already" : "not open";
    return {};
  }
  switch (request.kind) {
    case Request::Kind::Open: return {enter(request.client), {}};
    case Request::Kind::Close: return {leave(request.client), {}};
    case Request::Kind::Info: return device_->GetInfo(request.code, request.input());
    default: return device_->Execute(request.code, request.input());
  }
}

bool ServiceHost::isOpen(Client client) const {
  const std::lock_guard lock(mutex_);
  return open_.contains(client);
}

int ServiceHost::enter(Client client) {
  if (open_.empty())
    if (const int result = device_->Open(); result != 0) return result;
  const std::lock_guard lock(mutex_);
  open_.insert(client);
  return 0;
}

int ServiceHost::leave(std::optional<Client> client) {
  {
    const std::lock_guard lock(mutex_);
    const bool any = !open_.empty();
    if (client)
      open_.erase(*client);
    else
      open_.clear();
    if (!any || !open_.empty()) return 0;
  }
  return device_->Close();
}

std::string ServiceHost::answerLine(const Request& request, ServiceReply answer) const {
  JsonOut line;
  line["id"] = *request.id;
  line["result"] = answer.result;
  if (answer.out) line["out"] = std::move(*answer.out);
  auto text = lineOf(line);
  if (!answer.out || text.size() <= server_.mostBytes()) return text;
  TraceError("ServiceHost", "The answer to request %d has %d bytes: too many for a line", request.code, text.size());
  return answerLine(request, xfs::kInternalError);
}

void ServiceHost::tell(const Request& request, int result) {
  server_.send(request.client, answerLine(request, result));
}

void ServiceHost::refuse(const Request& request, const std::string& why) {
  JsonOut line{{"id", nullptr}, {"error", why}};
  if (request.id) line["id"] = *request.id;
  server_.send(request.client, lineOf(line));
}

void ServiceHost::postEvent(EventKind kind, int code, const std::optional<JsonOut>& data) {
  constexpr const char* kWords[] = {"service", "user", "execute"};
  JsonOut line{{"event", code}, {"kind", kWords[static_cast<int>(kind)]}};
  if (kind != EventKind::Execute) {
    if (data) line["data"] = *data;
    return server_.sendToAll(lineOf(line));
  }
  const RequestPtr request = running();
  if (!request) return;
  line["request"] = *request->id;
  if (data) line["data"] = *data;
  server_.send(request->client, lineOf(line));
}

void ServiceHost::setDeviceState(int state) { server_.sendToAll(lineOf({{"event", "state"}, {"state", state}})); }

void ServiceHost::postSystemEvent(int kind, int action, const std::string& text) {
  server_.sendToAll(lineOf({{"event", "system"}, {"kind", kind}, {"action", action}, {"text", text}}));
}

ServiceHost::RequestPtr ServiceHost::running() const {
  const std::lock_guard lock(mutex_);
  return running_;
}

milliseconds ServiceHost::commandTimeout() const {
  const auto request = running();
  return milliseconds(request ? request->timeout : 0);
}

milliseconds ServiceHost::timeLeft() const {
  const auto request = running();
  if (!request || request->timeout == 0) return std::chrono::hours(24);
  const auto left = request->begun + milliseconds(request->timeout) - Clock::now();
  return std::max(milliseconds(0), std::chrono::ceil<milliseconds>(left));
}

bool ServiceHost::isCancelRequested() const {
  const auto request = running();
  return request && request->cancelled;
}

bool ServiceHost::isAbandoned() const {
  const auto request = running();
  return request && request->abandoned;
}
