// Programs that are connected to a local socket and speak in lines. One thread reads and writes for all of them;
// nobody waits for a client: what it is told lies in a buffer until it reads.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>

#include "platform/event.h"
#include "platform/local_socket.h"

class LineServer {
 public:
  using Client = std::uint64_t;  // never given again

  // Called on the server's thread, which serves nobody else meanwhile.
  class Receiver {
   public:
    virtual ~Receiver() = default;
    virtual void received(Client client, std::string_view line) = 0;
    virtual void left(Client client) = 0;
  };

  static constexpr std::size_t kMostBytes = 32 << 20;  // signatures of notes and rows of the database need it

  // A client is dropped when it sends a longer line, or when more than this lies unread in its buffer.
  explicit LineServer(std::size_t mostBytes) : mostBytes_(mostBytes) {}
  ~LineServer() { stop(); }

  // False, and errno: the socket can't be made.
  bool start(const std::filesystem::path& path, Receiver& receiver);
  // Takes no more lines, hands out what the clients read at once, closes and removes the socket.
  void stop();

  std::size_t mostBytes() const { return mostBytes_; }
  void send(Client client, std::string_view line);
  void sendToAll(std::string_view line);

 private:
  struct Connection {
    LocalSocket socket;
    std::string in;
    std::size_t searched = 0;  // no line end before this place of `in`
    std::string out;
    std::size_t sent = 0;  // of `out`
    bool dropped = false;

    void put(std::string_view line, std::size_t mostBytes);
    void flush();
    bool waiting() const { return sent < out.size(); }
  };

  void run(const std::stop_token& stop);
  void accept();
  void read(Client client, Connection& connection);
  void removeDropped();

  const std::size_t mostBytes_;
  std::filesystem::path path_;
  Receiver* receiver_ = nullptr;
  LocalSocket listener_;
  Event wake_;
  std::mutex mutex_;  // for the map and the output side; connections come, go and read on the server's thread only
  std::map<Client, Connection> connections_;
  Client last_ = 0;
  std::jthread thread_;
};
