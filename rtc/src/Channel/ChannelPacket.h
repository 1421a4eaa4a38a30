#pragma once

#include "Common/Stream.h"
#include "rtc/src/Channel/Units.h"

#include <array>
#include <initializer_list>
#include <optional>

// The datagram, big-endian:
//
//   [echo time:16]  realtime mode only
//   seqno:16  type:3 gap:5  mask mode:1 mask length:7  ack seqno:16  delivered seqno:16  mask  body
namespace Common::channel {

/// Every packet takes a sequence number and carries the acknowledgement fields. 5 to 7 are acknowledged and ignored.
enum MsgType : uint8_t {
    MSG_TYPE_DATA = 0,      ///< segments; the first data packet of an incarnation, which synchronises the peer
    MSG_TYPE_DATA_NEXT = 1, ///< segments, possibly none
    MSG_TYPE_RESEND = 2,    ///< a Reference, then the body of the packet it repeats
    MSG_TYPE_ACK = 3,       ///< nothing, or padding
    MSG_TYPE_FEC = 4,       ///< a ParityHead, then parity bytes
};

/// What we send fits through tunnels that carry packets of 1,280 bytes. Larger datagrams are accepted.
constexpr int MaxSentSize = 1200;
/// Of a body of segments. It leaves room for the header, for what repeats and parity add, and for a mask of 26 bytes.
constexpr int MaxPayload = 1152;

constexpr int MaxBodySize = 1470;
/// A parity body also holds its head and the parity of each packet's type, gap and length.
constexpr int MaxParityBodySize = MaxBodySize + 4;
constexpr int MaxMaskSize = 127;
/// The most that a sender may have outstanding, and so the furthest that a receiver looks ahead.
constexpr int MaxOutstanding = 12288;
/// Both sides keep this many packets that they are done with, because a parity group may still reach back to them.
constexpr int KeptBehind = 35;

/// The gap that says: the previous data packet's number is the first word of the body.
constexpr uint8_t LongGap = 31;

constexpr int WordSize = 2;
using Word = std::array<uint8_t, WordSize>;

constexpr Word toWord(int value) {
    return {static_cast<uint8_t>(value >> 8), static_cast<uint8_t>(value)};
}

/// The first two bytes, which must be there.
constexpr uint16_t fromWord(Bytes bytes) {
    return static_cast<uint16_t>(bytes[0] << 8 | bytes[1]);
}

/// What stays the same when a packet is repeated or rebuilt from parity.
struct ChannelPacket {
    Seqno seqno = 0;
    MsgType type = MSG_TYPE_ACK;
    /// How many other packets lie between a data packet and the one before it. A repeat copies it.
    uint8_t gap = 0;
    Stream body;

    bool isData() const { return type <= MSG_TYPE_DATA_NEXT; }
    bool isParity() const { return type == MSG_TYPE_FEC; }
};

/// The first word of a MSG_TYPE_RESEND. Repeats of repeats nest.
struct Reference {
    MsgType type;
    int distance; ///< from the repeated packet to the repeat; 14 bits

    static std::optional<Reference> read(Bytes body);
    Word write() const { return toWord(type << 14 | distance); }
};

/// What a packet says about the other direction; all zero while its sender's receive side is not synchronised.
struct AckFields {
    uint16_t echoTime = 0; ///< when `highest` arrived, by the clock of the side that received it
    Seqno highest = 0;
    Seqno delivered = 0;
    /// Mask mode 1: everything between the last `highest` that the reader saw and the mask has arrived too.
    bool fullBeforeMask = false;
    /// One bit a packet, aligned like the sequence numbers; the last byte holds `highest` - 1.
    Bytes mask;

    bool isBlank() const { return highest == 0 && delivered == 0 && !fullBeforeMask && mask.empty(); }
};

struct Datagram {
    Stream bytes;
    AckFields ack; ///< its mask points into `bytes`
    ChannelPacket packet;

    /// Nothing when it is cut short, or longer than any sender makes it.
    static std::optional<Datagram> parse(Mode mode, const Stream& bytes);

    /// "I can't place your packet: start again."
    bool isReset() const;
};

/// How long a mask may be beside a body of that size.
int maskRoom(Mode mode, int bodySize);

/// The datagram for `packet`, whose body becomes `bodyHeads` and then `rest`. It is written in front of `rest`, and
/// `packet.body` is set to share it.
Stream writeDatagram(Mode mode, ChannelPacket& packet, const AckFields& ack, std::initializer_list<Bytes> bodyHeads,
                     Stream rest);

Stream makeResetDatagram(Mode mode, Seqno offending);

} // namespace Common::channel
