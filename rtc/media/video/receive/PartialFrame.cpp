#include "rtc/media/video/receive/PartialFrame.h"

#include "rtc/media/video/h264/Packetisation.h"
#include "rtc/src/toolbox/Sequence.h"

namespace qivmme {

bool PartialFrame::add(VideoPacket packet) {
    if (_packets.empty())
        _origin = packet.sequence;
    const int position = rtc::wrappingDistance(packet.sequence, _origin);
    return _packets.try_emplace(position, std::move(packet)).second;
}

std::optional<ReceivedFrame> PartialFrame::assemble() const {
    const auto& [firstPosition, first] = *_packets.begin();
    const auto& [lastPosition, last] = *_packets.rbegin();
    const bool hasStart = first.layer ? first.layer->startsFrame : h264::mayStartFrame(first.payload);
    if (!hasStart || !last.marker || lastPosition - firstPosition + 1 != static_cast<int>(_packets.size()))
        return {};

    ReceivedFrame frame{{},          last.timestamp, last.payloadType, last.orientation,
                        first.layer, first.sequence, last.sequence};
    for (const auto& [position, packet] : _packets)
        if (!h264::depacketise(packet.payload, frame.data))
            return {};
    return frame;
}

} // namespace qivmme
