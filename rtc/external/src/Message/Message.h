#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The message service, "#Message": a user's messages lie in named boxes, each with a read mark.
// The fields that are named after their type are the service's own; we only carry them.
namespace rtc::Message {

using Common::String, Common::StrStreamMap, Common::StrStrMap;

struct MsgContent {
    static constexpr bool Versioned = true;

    String type; ///< "Text", "Info.<kind>", "File", "File.Image", "File.Voice" or "File.Video"
    String body;
    StrStreamMap streams;
    long long longValue = -1;
    StrStrMap params; ///< "account" is the sender's

    auto fields() { return std::tie(type, body, streams, longValue, params); }
};

struct MsgEntry {
    long long msgId = 0;
    long long time = 0;
    String sender;
    MsgContent content;

    auto fields() { return std::tie(msgId, time, sender, content); }
};

using MsgEntryMap = std::map<long long, MsgEntry>;

struct MsgBatch {
    MsgEntryMap msgs; ///< by their ids
    long long longValue = 0;
    int intValue = 0;

    auto fields() { return std::tie(msgs, longValue, intValue); }
};

struct BoxState {
    long long readMsgId = 0;
    long long lastMsgId = 0;
    String strValue;

    auto fields() { return std::tie(readMsgId, lastMsgId, strValue); }
};

using BoxStateMap = std::map<String, BoxState>;

/// The request also says in which version the contents are wanted.
struct RecvWire : Common::PlainWire {
    static constexpr short RecordVersions = 1;
};

#define MESSAGE_OPERATIONS(OP)                                                                                         \
    OP(send, (String receiver, MsgContent content), (String boxId, long long msgId))                                   \
    OP(recv, (String boxId, long long firstMsgId, int maxCount), (MsgBatch batch), RecvWire)                           \
    /* Moves the box's read mark. */                                                                                   \
    OP(setRead, (String boxId, long long msgId), ())                                                                   \
    /* With 0, the state of every box. */                                                                              \
    OP(getUpdateBoxs, (long long since), (BoxStateMap boxes, long long updateTime))
COMMON_INTERFACE(Message, Message, MESSAGE_OPERATIONS);

} // namespace rtc::Message
