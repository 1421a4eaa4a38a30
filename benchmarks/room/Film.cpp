#include "benchmarks/room/Film.h"

#include "rtc/media/devices/video/portrait/Grain.h"
#include "rtc/media/devices/video/portrait/Portrait.h"
#include "rtc/media/video/codecs/Codecs.h"
#include "rtc/media/video/send/LayeredEncoder.h"
#include "rtc/src/client/qod/QodPacket.h"
#include "rtc/src/toolbox/Stopwatch.h"
#include "tests/rtc/media/video/support/VideoSamples.h"

#include <utility>

using namespace qivmme;
using Stream = support::SimulatedStreams::Stream;

namespace {

constexpr int FrameRate = 30;
/// After so many pictures the temporal levels of all layers repeat.
constexpr size_t LevelPeriod = 16;
constexpr size_t Pictures = 1 + 40 * LevelPeriod;

} // namespace

Film::Film() {
    const VideoCodec codec = support::roomCodec();
    const LayeredEncoder::Settings settings{codingOf(codec.type), configuredLayers(codec), codec.svc.temporalLayers};
    const Portrait portrait("Ann", codec.width, codec.height);
    Grain grain(codec.width, codec.height);
    LayeredEncoder encoder;
    _layers.resize(settings.layers.size());
    for (auto& layer : _layers)
        layer.resize(Pictures);
    for (size_t place = 0; place < Pictures; ++place) {
        I420Frame picture = portrait.repeatableFrameAt(double(place) / FrameRate);
        grain.addTo(picture);
        picture.captureTimeMs = int64_t(place) * 1000 / FrameRate;
        for (EncodedFrame& frame : encoder.encode(picture, settings, false).frames)
            _layers[size_t(frame.layer.spatialLayer)][place] = std::move(frame);
    }
}

const EncodedFrame* Film::frame(int spatialLayer, size_t place) const {
    // After its end it goes on behind the key frame.
    const auto& frame = _layers[size_t(spatialLayer)][place == 0 ? 0 : 1 + (place - 1) % (Pictures - 1)];
    return frame ? &*frame : nullptr;
}

FilmCamera::FilmCamera(const Film& film, Stream& stream) : _film(film), _layers(size_t(film.layers())) {
    _rtp.sender.setCodec(support::roomCodec());
    _rtp.sender.setMtu(rtc::qod::MaxOwnPayload);
    _rtp.sender.setFec(FrameSender::FecTypes{support::RedPayloadType, support::FecPayloadType});
    stream.camera = std::bind_front(&FilmCamera::send, this);
}

void FilmCamera::send(vyx::StreamId id, Stream& stream) {
    const auto& wanted = stream.levels;
    const SendLevels levels(uint32_t(wanted[0] | wanted[1] << 8 | wanted[2] << 16 | wanted[3] << 24), _film.layers());
    const int highest = levels.highestLayer();
    const bool steppedDown = highest < std::exchange(_highestLayer, highest);
    const bool keyFrame = std::exchange(stream.keyFrameDue, false);
    _rtp.sender.setFixedFactor(uint8_t(stream.fecPercent * UINT8_MAX / 100));

    for (int spatial = 0; spatial < _film.layers(); ++spatial) {
        Layer& layer = _layers[size_t(spatial)];
        if (levels.of(spatial) == 0) {
            layer = {};
            continue;
        }
        const bool begins = !layer.lastPlace || keyFrame || (steppedDown && spatial == highest);
        layer.lastPlace = begins ? 0 : *layer.lastPlace + 1;
        const EncodedFrame* const filmed = _film.frame(spatial, *layer.lastPlace);
        if (!filmed || !layer.gate.admits(filmed->layer.temporalLevel, levels.of(spatial)))
            continue;
        EncodedFrame frame = *filmed;
        frame.layer.highestSpatialLayer = highest;
        frame.captureMs = rtc::monotonicMs();
        for (const auto& [packet, info] : _rtp.sender.packetise(frame, frame.captureMs))
            stream.sink(id, packet.bytes(), true, info);
    }
}
