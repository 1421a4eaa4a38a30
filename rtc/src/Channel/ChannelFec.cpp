#include "rtc/src/Channel/ChannelFec.h"

#include <algorithm>

namespace Common::channel {
namespace {

/// GF(2^8) with the polynomial 0x11D and the generator 2.
struct Field {
    std::array<uint8_t, 255> power{};
    std::array<uint8_t, 256> log{};
    /// timesPower[i][x] is x * 2^i.
    std::array<std::array<uint8_t, 256>, MaxGroupSize> timesPower{};

    constexpr Field() {
        for (int i = 0, value = 1; i < 255; ++i, value = value << 1 ^ (value & 0x80 ? 0x11D : 0)) {
            power[i] = static_cast<uint8_t>(value);
            log[value] = static_cast<uint8_t>(i);
        }
        for (int i = 0; i < MaxGroupSize; ++i)
            for (int x = 1; x < 256; ++x)
                timesPower[i][x] = power[(log[x] + i) % 255];
    }

    uint8_t divide(uint8_t x, uint8_t divisor) const { return x ? power[(log[x] + 255 - log[divisor]) % 255] : 0; }
};

constexpr Field field;

} // namespace

std::optional<ParityHead> ParityHead::of(const ChannelPacket& packet) {
    if (!packet.isParity() || packet.body.size() <= 2 || packet.body.bytes()[0] >= 0x40)
        return std::nullopt;
    return ParityHead{(packet.body.bytes()[0] & 0x20) != 0, (packet.body.bytes()[0] & 0x1F) + 1};
}

void ChannelFec::addAt(size_t offset, Bytes bytes, int index) {
    uint8_t* p = _p.data() + offset;
    for (size_t i = 0; i < bytes.size(); ++i)
        p[i] ^= bytes[i];
    if (!_withQ)
        return;
    uint8_t* q = _q.data() + offset;
    const auto& times = field.timesPower[index];
    for (size_t i = 0; i < bytes.size(); ++i)
        q[i] ^= times[bytes[i]];
}

void ChannelFec::add(const ChannelPacket& packet) {
    const int index = dlta_ushort(packet.seqno, _first);
    const Word length = toWord(packet.body.size());
    const uint8_t prefix[PrefixSize] = {static_cast<uint8_t>(packet.gap << 3 | packet.type), length[0], length[1]};
    addAt(0, prefix, index);
    size_t offset = PrefixSize;
    for (const BufferRef& piece : packet.body.contents().pieces()) {
        addAt(offset, {reinterpret_cast<const uint8_t*>(piece.data()), piece.view().size()}, index);
        offset += piece.size();
    }
    _size = std::max(_size, PrefixSize + packet.body.size());
}

void ChannelFec::load(const ChannelPacket& parity) {
    const Bytes bytes = parity.body.bytes().subspan(1);
    const bool isQ = ParityHead::of(parity)->isQ;
    _hasLoadedP |= !isQ;
    std::copy(bytes.begin(), bytes.end(), (isQ ? _q : _p).begin());
    _size = std::max(_size, bytes.size());
}

std::optional<ChannelPacket> ChannelFec::recover(Seqno lost, std::optional<Seqno> alsoLost) const {
    Parity bytes = _p;
    if (alsoLost) {
        // P = A + B and Q = 2^a A + 2^b B, so A = (Q + 2^b P) / (2^a + 2^b).
        const int b = dlta_ushort(*alsoLost, _first);
        const uint8_t divisor = field.power[dlta_ushort(lost, _first)] ^ field.power[b];
        for (size_t i = 0; i < _size; ++i)
            bytes[i] = field.divide(_q[i] ^ field.timesPower[b][_p[i]], divisor);
    } else if (!_hasLoadedP) {
        for (size_t i = 0; i < _size; ++i)
            bytes[i] = field.divide(_q[i], field.power[dlta_ushort(lost, _first)]);
    }
    const auto type = static_cast<MsgType>(bytes[0] & 7);
    const int length = fromWord(Bytes(bytes).subspan(1));
    if (type >= MSG_TYPE_FEC || length > MaxBodySize)
        return std::nullopt;
    return ChannelPacket{lost, type, static_cast<uint8_t>(bytes[0] >> 3), Stream(bytes.data() + PrefixSize, length)};
}

} // namespace Common::channel
