// The engine of the secure channel: handshake messages, session keys and sealed messages, without any transport.
//
// The host builds SP Out1 (`SPopen`), the device answers EP Out1 with a proof that it knows the base key; the host
// checks it and builds SP Out2 with its own proof (`SPdone`); the device's EP Out2 is the first sealed message
// (`recvMessage`). From then on `sendMessage` seals and `recvMessage` opens.
//
// All state is in the context: any two contexts work at once, one context serves one thread at a time. Functions
// without a context, or with a null one, use the default context of the process. An `out` vector is empty unless the
// result is 1.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/bytes.h"
#include "secure-channel/base_keys.h"
#include "secure-channel/cipher.h"

enum QelDevCrypto_State : int {
  AUTH_NONE = 0,
  AUTH_INIT = 1,     // SP Out1 is built
  AUTH_DONE = 2,     // the device has proved itself, SP Out2 is built
  AUTH_SUCCESS = 3,  // established
  AUTH_FAIL = 4,     // wants a new handshake
};

enum QelDevCrypto_Role : int { kHostRole = 1, kDeviceRole = 2 };

// What both sides derive from the base key, in the order of the derived bytes.
struct QelDevCrypto_Keys {
  Bytes<16> deviceProof, hostProof;
  Bytes<16> deviceToHostKey, hostToDeviceKey;
  Bytes<16> deviceToHostIv, hostToDeviceIv;
};

// Local date and time of SP Out1, yyyymmdd and hhmmss, two digits a byte.
using QelDevCrypto_Stamp = Bytes<7>;

// Everything that goes into the keys. Its bytes are the derivation input.
struct QelDevCrypto_Identity {
  Bytes<16> hostId, deviceId;
  Bytes<16> hostRandom, deviceRandom;
  QelDevCrypto_Stamp stamp;
};

struct QelDevCrypto_Context {
  Bytes<3> version;
  int variant = 0;  // selects the base key
  int role = 0;     // decides which pair seals and which opens
  int algorithm = kTripleDes;
  int state = AUTH_NONE;
  int counter = 0;   // of the last message that was built
  int failures = 0;  // received messages that could not be opened, in a row
  QelDevCrypto_Identity identity;
  QelDevCrypto_Keys keys;

  QelDevCrypto_Context() = default;
  QelDevCrypto_Context(const QelDevCrypto_Context&) = delete;
  QelDevCrypto_Context& operator=(const QelDevCrypto_Context&) = delete;
  ~QelDevCrypto_Context() { wipe(); }

  void wipe();
  CipherKey sendKey() const;
  CipherKey receiveKey() const;
};

// Head of every message. Kind 1 is a handshake message, which has a second head; kind 2 a sealed message.
struct QelDevCrypto_MessageHead {
  Byte kind = 0;
  Bytes<3> version;
  U32 counter;
  U32 length;  // of all that follows
};
struct QelDevCrypto_HandshakeHead {
  U32 subType;  // 1 SP Out1, 2 EP Out1, 3 SP Out2
  U32 algorithm;
  Byte bodyLength = 0;
};

constexpr std::size_t sealedSize(std::size_t plain) { return sizeof(QelDevCrypto_MessageHead) + encryptedSize(plain); }

// A whole new context, state 0.
QelDevCrypto_Context* QelDevCrypto_initEx(QelDevCrypto_Context* context);
int QelDevCrypto_resetEx(QelDevCrypto_Context* context);  // wipes it; always 0
int QelDevCrypto_getstateEx(const QelDevCrypto_Context* context);
// The host's identity, at most 16 bytes: 1, else 0 and the old one stays.
int QelDevCrypto_setSPidEx(std::span<const Byte> id, QelDevCrypto_Context* context);
QelDevCrypto_Context* QelDevCrypto_setalgoEx(QelDevCrypto_Context* context, int algorithm);

// SP Out1, 60 bytes. 0: there is no base key.
int QelDevCrypto_SPopenEx(std::vector<Byte>& spOut1, QelDevCrypto_Context* context);
// SP Out2, 53 bytes. 0: the device's proof is wrong, 2: its message is malformed; then the state is AUTH_FAIL.
int QelDevCrypto_SPdoneEx(std::span<const Byte> epOut1, std::vector<Byte>& spOut2, QelDevCrypto_Context* context);

// 0 unless the session is established.
int QelDevCrypto_sendMessageEx(std::span<const Byte> plain, std::vector<Byte>& out, QelDevCrypto_Context* context);
// 0: not expected now, wrong padding or an empty text; 2: malformed. The eleventh failure in a row ends the session.
int QelDevCrypto_recvMessageEx(std::span<const Byte> message, std::vector<Byte>& plain, QelDevCrypto_Context* context);

Bytes<3> QelDevCrypto_getversion();
int QelDevCrypto_random(std::span<Byte> bytes);  // the number of bytes

QelDevCrypto_Context* QelDevCrypto_init();
int QelDevCrypto_reset();
int QelDevCrypto_getstate();
int QelDevCrypto_setSPid(std::span<const Byte> id);
QelDevCrypto_Context* QelDevCrypto_setalgo(int algorithm);
int QelDevCrypto_SPopen(std::vector<Byte>& spOut1);
int QelDevCrypto_SPdone(std::span<const Byte> epOut1, std::vector<Byte>& spOut2);
int QelDevCrypto_sendMessage(std::span<const Byte> plain, std::vector<Byte>& out);
int QelDevCrypto_recvMessage(std::span<const Byte> message, std::vector<Byte>& plain);

// Without a handshake, for files and for the device's side. The result is 1, or 0 when it could not be done.
//
// `deriveKeys` sets the context's keys from the base key of its variant and any input. `encrypt` uses the sending pair
// of the context's role, `decrypt` the receiving one: what one role encrypts, the other decrypts.
int QelDevCrypto_makeBaseKey(BaseKey& key, const QelDevCrypto_Context* context);
int QelDevCrypto_deriveKeys(std::span<const Byte> input, QelDevCrypto_Context* context);
int QelDevCrypto_encrypt(std::span<const Byte> plain, std::vector<Byte>& out, const QelDevCrypto_Context* context);
int QelDevCrypto_decrypt(std::span<const Byte> body, std::vector<Byte>& plain, const QelDevCrypto_Context* context);

// What `SPopen` takes from outside, and `SPopen` itself with these values given, for tests.
struct QelDevCrypto_Fresh {
  Bytes<16> random;
  QelDevCrypto_Stamp stamp;
};
std::optional<QelDevCrypto_Fresh> QelDevCrypto_fresh();  // nothing: the system gives no random bytes
int QelDevCrypto_SPopenWith(const std::optional<QelDevCrypto_Fresh>& fresh, std::vector<Byte>& spOut1,
                            QelDevCrypto_Context* context);
QelDevCrypto_Keys QelDevCrypto_keysFrom(const BaseKey& baseKey, std::span<const Byte> input);
