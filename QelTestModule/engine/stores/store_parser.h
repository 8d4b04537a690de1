// Moves the records of a store for a client that keeps its streams for several commands. A model's parser is one line:
//
//   struct CQelYandro_Parser : StoreParser<CQelYandro_DataStore> {};
//
// Operations give what the store's Parse_Send and Parse_Recv give; 0 without the store, or without the stream.
#pragma once

#include "QelTestModule/framework/base/codec/codec.h"

template <class Store>
class StoreParser {
 public:
  // The streams stay the caller's.
  void SetSerializer(ISerializer* to) { to_ = to; }
  void SetDeSerializer(IDeSerializer* from) { from_ = from; }

  int SerializeSend(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    Store* store = Store::GetInstance();
    return store && to_ && store->Parse_Send(to_, CtrlMI, BulkMI, SC0);
  }
  int DeSerializeSend(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    Store* store = Store::GetInstance();
    return store && from_ && store->Parse_Send(from_, CtrlMI, BulkMI, SC0);
  }
  int DeSerializeRecv(Byte CtrlMI, Byte BulkMI, Byte SC0) const {
    Store* store = Store::GetInstance();
    return store && from_ && store->Parse_Recv(from_, CtrlMI, BulkMI, SC0);
  }

 private:
  ISerializer* to_ = nullptr;
  IDeSerializer* from_ = nullptr;
};
