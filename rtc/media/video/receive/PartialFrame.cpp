#include "rtc/media/video/receive/PartialFrame.h"

#include "rtc/src/toolbox/Sequence.h"

namespace qivmme {

bool PartialFrame::add(VideoPacket packet) {
    if (_packets.empty())
        _origin = packet.sequence;
    const int position = rtc::wrappingDistance(packet.sequence, _origin);
    return _packets.try_emplace(position, std::move(packet)).second;
}

std::optional<ReceivedFrame> PartialFrame::assemble(const Coding& coding) const {
    constexpr size_t HeadLength = 16;
    const auto& [firstPosition, first] = *_packets.begin();
    const auto& [lastPosition, last] = *_packets.rbegin();
    if (!last.marker || lastPosition - firstPosition + 1 != static_cast<int>(_packets.size()) ||
        !coding.mayStartFrame(first.payload))
        return {};

    const rtc::ByteSpan head = rtc::ByteSpan(first.payload).first(std::min(first.payload.size(), HeadLength));
    ReceivedFrame frame{{},
                        last.codec,
                        last.timestamp,
                        last.payloadType,
                        last.orientation,
                        first.sequence,
                        last.sequence,
                        {head.begin(), head.end()}};
    for (const auto& [position, packet] : _packets)
        if (!coding.depacketise(packet.payload, frame.data))
            return {};
    return frame;
}

} // namespace qivmme
