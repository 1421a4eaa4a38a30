#include "tests/rtc/client/support/SimulatedStreams.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Sequence.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <utility>

namespace support {
namespace {

constexpr size_t AudioPacket = 132;
constexpr size_t VideoPacket = 1200;
/// The level of each of fifteen frames in a row, so that every level adds two frames a second.
constexpr int LevelOfFrame[] = {1, 9, 5, 10, 3, 11, 6, 12, 2, 13, 7, 14, 4, 15, 8};

/// A packet says which layer and level it belongs to, has a number within them, and tells when it was sent.
rtc::Bytes packetOf(SimulatedStreams::Stream& stream, int spatial, int level, bool first, bool key, size_t size) {
    rtc::Bytes packet;
    rtc::ByteWriter(packet).u8(spatial).u8(level).u16(++stream.lastSent[spatial * 16 + level]).u8(first).u8(key);
    rtc::ByteWriter(packet).u32(uint32_t(rtc::monotonicMs()));
    packet.resize(std::max(size, packet.size()));
    return packet;
}

} // namespace

vyx::OpenedStream SimulatedStreams::open(Stream stream) {
    if (failure)
        return {.failure = failure};
    _streams.emplace(++_lastId, std::move(stream));
    return {_lastId};
}

SimulatedStreams::Stream* SimulatedStreams::find(const std::string& name, bool isAudio) {
    for (auto& [id, stream] : _streams)
        if (stream.name == name && stream.isAudio == isAudio)
            return &stream;
    return nullptr;
}

void SimulatedStreams::tick() {
    ++_ticks;
    const int frame = _ticks * 3 / 10;
    for (auto& [id, stream] : _streams) {
        if (stream.sends && stream.isAudio && _ticks * 10 % soundPacketMs == 0)
            stream.sink(id, packetOf(stream, 0, 0, true, false, AudioPacket), true, microphoneLevel);
        else if (stream.sends && !stream.isAudio && !stream.source.empty() && frame != (_ticks - 1) * 3 / 10)
            sendFrame(id, stream, frame);
    }
}

void SimulatedStreams::sendFrame(vyx::StreamId id, Stream& stream, int frame) {
    if (stream.camera)
        return stream.camera(id, stream);
    const bool key = std::exchange(stream.keyFrameDue, false);
    stream.keyFramesSent += key;
    const int level = key ? 1 : LevelOfFrame[frame % 15];
    int highest = 3;
    while (highest > 0 && stream.levels[highest] == 0)
        --highest;
    for (int spatial = 0; spatial <= highest; ++spatial) {
        if (level > stream.levels[spatial])
            continue;
        const uint32_t rate =
            stream.layers.rate(spatial, level) - (level > 1 ? stream.layers.rate(spatial, level - 1) : 0);
        const size_t bytes = rate / 8 / 2;
        const uint32_t info = spatial << 2 | highest << 4 | key << 6 | level << 8;
        for (size_t sent = 0; sent < bytes; sent += VideoPacket)
            stream.sink(id, packetOf(stream, spatial, level, sent == 0, key, std::min(VideoPacket, bytes - sent)), true,
                        info);
    }
}

void SimulatedStreams::receiveVideo(vyx::StreamId id, rtc::ByteSpan packet) {
    Stream& stream = _streams.at(id);
    if (stream.viewer)
        return stream.viewer(packet);
    rtc::ByteReader reader(packet);
    const int spatial = reader.u8() & 3;
    const int level = reader.u8();
    const uint16_t number = reader.u16();
    const bool first = reader.u8();
    const bool key = reader.u8();
    if (stream.onPacket)
        stream.onPacket(reader.u32());
    ++stream.received.packets;
    stream.received.frames[spatial] += first;
    stream.received.keyFrames += first && key;
    uint16_t& highest = stream.highestReceived.try_emplace(spatial * 16 + level, number - 1).first->second;
    const int ahead = rtc::wrappingDistance(number, highest);
    stream.received.missing += ahead > 0 ? ahead - 1 : -1;
    if (ahead > 0)
        highest = number;
}

void SimulatedStreams::raise(vyx::VideoEvent::Type type, const std::string& renderId, uint32_t framesPerSecond) {
    for (const auto& [id, stream] : _streams)
        if (&stream == video(renderId))
            for (const auto& [key, listener] : _listeners)
                listener({type, id, framesPerSecond});
}

int SimulatedStreams::setCapture(vyx::StreamId id, const std::string& captureId) {
    _streams.at(id).source = captureId;
    return 0;
}

void SimulatedStreams::setEncoderLevels(vyx::StreamId id, bool keyFrame, const vyx::LayerLevels& levels) {
    _streams.at(id).levels = levels;
    _streams.at(id).keyFrameDue |= keyFrame;
}

int SimulatedStreams::setVideoFec(vyx::StreamId id, int percent) {
    _streams.at(id).fecPercent = percent;
    return 0;
}

} // namespace support
