#include "device-control/front/host/line_server.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <vector>

namespace {

constexpr std::size_t kMostClients = 64;  // more wait in the socket's queue

bool wouldBlock() { return errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR; }

}  // namespace

void LineServer::Connection::put(std::string_view line, std::size_t mostBytes) {
  if (dropped) return;
  if (sent >= out.size() - sent) out.erase(0, sent), sent = 0;  // never moves more than has been sent
  out += line;
  flush();
  if (out.size() - sent > mostBytes) dropped = true;
}

void LineServer::Connection::flush() {
  while (waiting()) {
    const ssize_t written =
        ::send(socket.descriptor(), out.data() + sent, out.size() - sent, MSG_NOSIGNAL | MSG_DONTWAIT);
    if (written < 0) {
      dropped = dropped || !wouldBlock();
      return;
    }
    sent += static_cast<std::size_t>(written);
  }
}

bool LineServer::start(const std::filesystem::path& path, Receiver& receiver) {
  path_ = path, receiver_ = &receiver;
  listener_ = LocalSocket::listen(path);
  if (!listener_) return false;
  thread_ = std::jthread([this](const std::stop_token& stop) { run(stop); });
  return true;
}

void LineServer::stop() {
  if (!listener_) return;
  thread_.request_stop();
  wake_.set();
  thread_.join();
  {
    const std::lock_guard lock(mutex_);  // the device may still have something to say
    connections_.clear();
  }
  listener_.close();
  std::error_code ignored;
  std::filesystem::remove(path_, ignored);
}

void LineServer::send(Client client, std::string_view line) {
  const std::lock_guard lock(mutex_);
  const auto found = connections_.find(client);
  if (found == connections_.end()) return;
  found->second.put(line, mostBytes_);
  if (found->second.waiting() || found->second.dropped) wake_.set();
}

void LineServer::sendToAll(std::string_view line) {
  const std::lock_guard lock(mutex_);
  bool busy = false;
  for (auto& [client, connection] : connections_) {
    connection.put(line, mostBytes_);
    busy = busy || connection.waiting() || connection.dropped;
  }
  if (busy) wake_.set();
}

void LineServer::run(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    std::vector<pollfd> waits{{wake_.descriptor(), POLLIN, 0}};
    std::vector<Client> clients;
    {
      const std::lock_guard lock(mutex_);
      for (const auto& [client, connection] : connections_) {
        const short out = connection.waiting() ? POLLOUT : 0;
        waits.push_back({connection.socket.descriptor(), static_cast<short>(POLLIN | out), 0});
        clients.push_back(client);
      }
    }
    if (clients.size() < kMostClients) waits.push_back({listener_.descriptor(), POLLIN, 0});
    ::poll(waits.data(), waits.size(), -1);

    if (waits.front().revents) wake_.reset();
    for (std::size_t i = 0; i < clients.size() && !stop.stop_requested(); ++i) {
      const short ready = waits[i + 1].revents;
      Connection& connection = connections_.at(clients[i]);
      if (ready & POLLOUT) {
        const std::lock_guard lock(mutex_);
        connection.flush();
      }
      if (ready & (POLLIN | POLLHUP | POLLERR)) read(clients[i], connection);
    }
    removeDropped();
    if (clients.size() < kMostClients && waits.back().revents) accept();
  }
}

void LineServer::accept() {
  LocalSocket socket = listener_.accept();
  if (!socket) return;
  const std::lock_guard lock(mutex_);
  connections_[++last_].socket = std::move(socket);
}

void LineServer::read(Client client, Connection& connection) {
  std::array<char, 4096> bytes;  // a client's turn: with more, a flood of short lines would hold up the others
  const ssize_t got = ::recv(connection.socket.descriptor(), bytes.data(), bytes.size(), MSG_DONTWAIT);
  if (got <= 0) {
    if (got < 0 && wouldBlock()) return;
    const std::lock_guard lock(mutex_);
    connection.dropped = true;
    return;
  }
  std::string& in = connection.in;
  in.append(bytes.data(), static_cast<std::size_t>(got));
  std::size_t begin = 0;
  for (std::size_t end = in.find('\n', connection.searched); end != in.npos; end = in.find('\n', begin)) {
    receiver_->received(client, std::string_view(in).substr(begin, end - begin));
    begin = end + 1;
  }
  in.erase(0, begin);
  connection.searched = in.size();
  if (in.size() <= mostBytes_) return;
  const std::lock_guard lock(mutex_);
  connection.dropped = true;
}

void LineServer::removeDropped() {
  std::vector<Client> gone;
  {
    const std::lock_guard lock(mutex_);
    std::erase_if(connections_, [&](const auto& entry) {
      if (entry.second.dropped) gone.push_back(entry.first);
      return entry.second.dropped;
    });
  }
  for (const Client client : gone) receiver_->left(client);
}
