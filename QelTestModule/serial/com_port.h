// A serial port that one owner has for itself, and a thread that moves all that comes into a ring.
//
// The owner waits for two events and resets each before it looks at the ring. When the port fails under the reader,
// that ends without a word; the next write tells.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <string>
#include <thread>

#include "platform/bytes.h"
#include "platform/event.h"
#include "platform/serial_port.h"

// Bytes in their order; for any threads.
class CQueue {
 public:
  static constexpr int kRoom = 0x300000;  // one place always stays free

  void Clear();
  int GetSize() const;
  int PutByte(Byte byte) { return put({&byte, 1}); }  // 0: full
  bool put(std::span<const Byte> bytes);              // all of them or none
  int GetByte(Byte* byte) { return GetByte(byte, 1); }
  int GetByte(Byte* bytes, int count);  // how many there were

 private:
  int size() const { return (end_ - begin_ + kRoom) % kRoom; }

  mutable std::mutex mutex_;
  const std::unique_ptr<Byte[]> bytes_ = std::make_unique_for_overwrite<Byte[]>(kRoom);
  int begin_ = 0, end_ = 0;
};

class CQelSerial_Thread {
 public:
  ~CQelSerial_Thread() { ClosePort(); }

  // 8 data bits, no parity, one stop bit. 0: errno tells why; EBUSY for a port that another owner has.
  int OpenPort(const std::string& name, std::uint32_t rate);
  void ClosePort();  // ends a write that is stuck
  bool IsOnline() const { return online_; }

  int WriteComm(std::span<const Byte> bytes);  // their number, or 0 and errno tells why

  CQueue ring;
  Event arrived;     // there are new bytes in the ring
  Event burstEnded;  // and no more have followed them for 50 ms

 private:
  void receive();
  int ReadComm(std::span<Byte> room);  // -1: the port has failed

  std::mutex switching_;  // one open or close at a time
  std::mutex writing_;    // the port isn't closed under a write
  SerialPort port_;
  std::uint32_t rate_ = 0;
  std::atomic<bool> online_ = false;
  Event closing_;
  std::jthread reader_;
};
