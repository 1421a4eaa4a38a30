#pragma once

#include "rtc/src/Channel/ChannelPacket.h"

namespace Common::channel {

constexpr int MaxGroupSize = 32;
/// A larger group gets a Q packet behind its P packet.
constexpr int MaxGroupSizeWithoutQ = 16;

/// The first byte of a parity body. The group ends directly before the P packet.
struct ParityHead {
    bool isQ;
    int groupSize;

    /// Nothing when `packet` is no well-formed parity packet.
    static std::optional<ParityHead> of(const ChannelPacket& packet);
    uint8_t write() const { return static_cast<uint8_t>((isQ ? 0x20 : 0) | (groupSize - 1)); }

    bool operator==(const ParityHead&) const = default;
};

/// The P+Q parity of RAID 6 over a run of packets: P is their XOR, Q the sum of packet i times 2^i in GF(2^8).
/// A packet counts with its type, gap, body length and body.
///
/// Adding is its own inverse: a sender adds all packets and gets the parity; a receiver adds the parity and the
/// packets it has, and is left with what is missing.
class ChannelFec {
public:
    ChannelFec(Seqno first, bool withQ) : _first(first), _withQ(withQ) {}

    /// A packet of the group.
    void add(const ChannelPacket& packet);
    /// A well-formed parity packet of the group, before any add().
    void load(const ChannelPacket& parity);

    /// What follows the head in the P or Q packet.
    Bytes p() const { return Bytes(_p).first(_size); }
    Bytes q() const { return Bytes(_q).first(_size); }

    /// Rebuilds `lost`: from P or Q the only packet that is missing, from both one of two. Nothing if the result can't
    /// be a packet.
    std::optional<ChannelPacket> recover(Seqno lost, std::optional<Seqno> alsoLost) const;

private:
    static constexpr size_t PrefixSize = 3;
    using Parity = std::array<uint8_t, PrefixSize + MaxBodySize>;

    void addAt(size_t offset, Bytes bytes, int index);

    Seqno _first;
    bool _withQ;
    bool _hasLoadedP = false;
    size_t _size = PrefixSize;
    Parity _p{};
    Parity _q{};
};

} // namespace Common::channel
