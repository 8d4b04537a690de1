// The heads of all frames that devices exchange with the toolkit, and what every model's store tells of its answers.
// The structs are their own wire image.
#pragma once

#include <string>

#include "QelTestModule/framework/base/codec/codec.h"
#include "platform/bytes.h"

// Setup packet of a vendor control request.
struct TM_CTRL_SEND_HEAD {
  Byte request = 0;  // 0xC0
  Byte id = 0;
  Byte bulkTimeout = 0;
  U24 bulkLength;  // of the bulk frame as sent, padding included
  U16 length;

  void clear() { *this = {}; }
};

struct TM_CTRL_RECV_HEAD {
  Byte result = 0;
  Byte status = 0;  // 'O' accepted, 'F' refused; some models have letters of their own
  Byte echo = 0;    // the id of the request

  void clear() { *this = {}; }
};

struct TM_BULK_SEND_HEAD {
  Byte id = 0;
  U24 length;         // of the frame without padding, minus 4
  Byte sequence = 0;  // 1 to 127, then 1 again
  Bytes<5> kept;
  U16 crc;  // CRC-16 from byte 16 to the end of the frame

  void clear() { *this = {}; }
};

struct TM_BULK_RECV_HEAD {
  Byte id = 0;  // 0xEE: the secure channel has not opened the answer yet
  U24 length;
  U24 following;  // whole answer minus 7
  Byte sequence = 0;
  Byte status = 0;  // 'O': done
  Bytes<6> error;
  Bytes<3> kept;
  U16 crc;

  void clear() { *this = {}; }
  bool operator==(const TM_BULK_RECV_HEAD&) const = default;
};

static_assert(sizeof(TM_CTRL_SEND_HEAD) == 8 && sizeof(TM_CTRL_RECV_HEAD) == 3);
static_assert(sizeof(TM_BULK_SEND_HEAD) == 12 && sizeof(TM_BULK_RECV_HEAD) == 20);

// Move a head, of these or of a single model, as one block. 0: a null pointer, or the stream refused.
struct CTmSerializer {
  template <class Head>
  static int Serialize(ISerializer* to, const Head* head) {
    return to && head && to->SetData(bytesOf(*head).data(), sizeof *head);
  }
};
struct CTmDeSerializer {
  template <class Head>
  static int DeSerialize(IDeSerializer* from, Head* head) {
    static_assert(alignof(Head) == 1 && std::is_trivially_copyable_v<Head>);
    return from && head && from->GetData(head, sizeof *head);
  }
};

// Base of the stores that keep a model's last answers. The three bytes are the command key: control message id, bulk
// message id, sub-code. A key without a record has no head.
class CTmDataStore {
 public:
  virtual TM_CTRL_SEND_HEAD* GetCtrlSendHead(Byte controlId, Byte bulkId, Byte subCode);
  virtual TM_CTRL_RECV_HEAD* GetCtrlRecvHead(Byte controlId, Byte bulkId, Byte subCode);
  virtual TM_BULK_SEND_HEAD* GetBulkSendHead(Byte controlId, Byte bulkId, Byte subCode);
  virtual TM_BULK_RECV_HEAD* GetBulkRecvHead(Byte controlId, Byte bulkId, Byte subCode);
  virtual Byte GetStatusCode(Byte controlId, Byte bulkId, Byte subCode);  // 0 without a head
  // "I" and the device's six characters; empty when the command succeeded. Other kinds of unit have another letter.
  virtual std::string GetErrorCode(Byte controlId, Byte bulkId, Byte subCode);
  virtual ~CTmDataStore();
};
