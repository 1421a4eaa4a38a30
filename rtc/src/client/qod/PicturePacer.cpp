#include "rtc/src/client/qod/PicturePacer.h"

#include <algorithm>
#include <map>

namespace rtc::qod {
namespace {

constexpr uint32_t NarrowBps = 300'000;
/// Of the limit. The rest is for sound and repeats.
constexpr double PicturesShare = 0.7;
/// When more is waiting than the link may carry in this time, as after a fall of the limit, it goes faster.
constexpr Ms LongestWait = 400;
/// The session's turns are so far apart; what has become due between them is made up for.
constexpr Ms Turn = 30;

} // namespace

bool PicturePacer::keeps(const QodHeader& header, ByteSpan payload, uint32_t limit, Ms now) {
    if (!_isHeld && _waiting.empty() && (limit >= NarrowBps || _freeAt <= now)) {
        reserve(payload.size(), limit, now);
        return false;
    }
    _waiting.push_back({header, {payload.begin(), payload.end()}});
    _waitingBytes += payload.size();
    return true;
}

std::optional<PicturePacer::Packet> PicturePacer::takeDue(uint32_t limit, Ms now) {
    if (_isHeld || _waiting.empty() || (limit < NarrowBps && _freeAt > now))
        return std::nullopt;
    Packet packet = std::move(_waiting.front());
    _waiting.pop_front();
    reserve(packet.payload.size(), limit, now);
    _waitingBytes -= packet.payload.size();
    return packet;
}

void PicturePacer::dropWaiting() {
    // The server's pictures are those of several members.
    std::map<std::pair<uint16_t, PacketType>, int> highestAtFirst;
    std::erase_if(_waiting, [&](const Packet& packet) {
        const QodHeader& header = packet.header;
        const int highest = LayerFlags(header.flagByte).highestSpatial;
        if (highest < highestAtFirst.try_emplace({header.senderIndex, header.type}, highest).first->second)
            return false;
        _waitingBytes -= packet.payload.size();
        return true;
    });
}

void PicturePacer::reserve(size_t size, uint32_t limit, Ms now) {
    const double rate = std::max(PicturesShare * limit, 8000. * double(_waitingBytes) / LongestWait);
    const double freeAt = double(std::max(_freeAt, now - Turn)) + 8000 * double(HeaderSize + size) / rate;
    // Where all packets go at once, more may go than was reckoned with. And a limit of next to nothing may soon rise.
    _freeAt = Ms(std::min(freeAt, double(now + LongestWait)));
}

} // namespace rtc::qod
