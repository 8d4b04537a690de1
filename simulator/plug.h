// Plugs a device into the simulated bus: a local socket under its name, and a link for each further name. The port on
// the host's side is platform/simulated_usb; docs/simulated-usb.md tells what travels between them.
#pragma once

#include <atomic>
#include <filesystem>
#include <list>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "platform/event.h"
#include "platform/local_socket.h"
#include "simulator/usb_endpoint.h"

class Plug {
 public:
  // Hosts can connect as soon as this returns. Throws when the folder can't take the socket.
  Plug(UsbEndpoint& endpoint, const std::filesystem::path& folder, std::vector<std::string> names);
  ~Plug();

 private:
  struct Connection {
    LocalSocket socket;
    std::atomic<bool> ended = false;
    std::jthread thread;
  };

  void watch();
  bool listen();
  void cut();
  void accept();
  void serve(Connection& connection);
  std::optional<UsbEndpoint::Reply> ask(Byte pipe, const Connection& connection, std::vector<Byte> question);
  std::optional<UsbEndpoint::Reply> read(const Connection& connection, std::span<const Byte> question);
  std::optional<UsbEndpoint::Reply> askBus(const Connection& connection, Byte request);

  UsbEndpoint& endpoint_;
  const std::filesystem::path folder_;
  const std::vector<std::string> names_;
  std::mutex mutex_;  // guards listener and connections; the endpoint is never called with it
  LocalSocket listener_;
  bool listens_ = false;  // not since the device left, though the socket may still be open
  std::list<Connection> connections_;
  std::atomic<const Connection*> owner_ = nullptr;  // who claimed the bulk pipes
  Event ends_, hungUp_;
  std::jthread thread_;  // last: it uses all the others
};
