// The session with one device: commands wait in a queue, and what happens to them becomes records for the client.
//
// A command leaves when two things hold: the line's exchange is over, and the client has read the record that ended it.
// Neither is enough alone, since records are also read late, and a failure may be followed by a reply.
#pragma once

#include <atomic>
#include <deque>
#include <mutex>
#include <optional>
#include <string>

#include "QelTestModule/serial/link_exchange.h"
#include "QelTestModule/serial/serial_crypto.h"

// Records in their order; for any threads.
class CQelSerialDataManager {
 public:
  void Init();
  int SetSerialData(const QelSERIAL_DLL_DATA* record);
  int GetSerialData(QelSERIAL_DLL_DATA* record);  // 0: there is none

 private:
  std::mutex mutex_;
  std::deque<QelSERIAL_DLL_DATA> records_;
};

class CQelSerialDevice final : public LinkExchange {
 public:
  static constexpr std::uint32_t kUsualTimeOut = 3000;  // ms

  CQelSerialDevice();
  ~CQelSerialDevice() { stop(); }

  long GetDeviceHandle() const { return handle_; }
  void SetDeviceHandle(long handle) { handle_ = handle; }
  int GetNotifyWindow() const { return window_; }
  void SetNotifyWindow(int window) { window_ = window; }
  std::string GetDeviceName() const;
  void SetDeviceName(const std::string& name);  // some models have a link of their own
  std::string GetSerialNumber() const;
  void SetSerialNumber(const std::string& number);
  void SetDeviceTimeout(std::uint32_t milliseconds) { set(rules_.timeOut, milliseconds); }

  int Initialize();  // from now on commands leave
  int Finalize();    // stops the threads and closes the port, without a record
  int DeviceOpen(int port, std::uint32_t rate);
  int DeviceClose();

  int SetWriteData(const QelSERIAL_DLL_DATA& command);  // a status command is dropped while another is in flight
  int SetSessionStatus();                               // the client has read the end of the exchange
  // Begins an exchange at once, past the queue. 0: the frame is too long.
  int WriteData(std::vector<Byte> frame, Byte command, const std::array<Byte, 3>& header);
  void ErrorNotify(int code, int value);

  int SerialCryptoSession();  // queues a handshake, if the settings ask for one; always 0
  int InitializeCrypto();
  int FinalizeCrypto();

  CQelSerialDataManager results;

 private:
  struct Waiting : QelSERIAL_DLL_DATA {
    bool isHandshake = false;
  };

  std::optional<Waiting> takeNext();
  void announce();
  bool travelsSealed() const;
  std::optional<std::vector<Byte>> sealed(std::span<const Byte> plain);

  void SetCryptoC1Data();
  void SetCryptoC2Data(std::span<const Byte> reply);
  void SetCryptoAuth(std::span<const Byte> reply);
  void beginHandshakeStep(Byte command, const CQelSerialCrypto::Message& message, const std::string& whyNot);
  void giveUpHandshake(const std::string& why);

  void idle() override;
  void again() override;
  void written() override;
  void replied(std::vector<Byte> reply) override;
  void failed(QelSerialError error, int systemError) override;

  QelSERIAL_DLL_DATA ofExchange(QelSerialNotify type, std::vector<Byte> data = {}) const;
  void push(QelSERIAL_DLL_DATA record);

  std::atomic<long> handle_ = 0;
  std::atomic<int> window_ = 0;

  // Guarded by `mutex_`.
  CQelSerialCrypto crypto_;
  bool secured_ = false;      // a handshake has been begun once: nothing that moves notes goes plain any more
  bool unannounced_ = false;  // the first write of a handshake frame leaves no record
  std::vector<Byte> plain_;   // the present command as the client gave it

  mutable std::mutex queueMutex_;  // guards the rest, and is never held while the line works
  std::string name_, serialNumber_;
  std::deque<Waiting> waiting_;
  bool inFlight_ = false;
};
