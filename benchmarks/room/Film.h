#pragma once

#include "rtc/media/video/VideoLink.h"
#include "rtc/media/video/send/SendLevels.h"
#include "tests/rtc/client/support/SimulatedStreams.h"

/// The test camera's picture, coded once in all layers of a room. So simulated meetings have frames of real sizes, and
/// don't take the time of an encoder.
class Film {
public:
    Film();

    /// A layer's frame at that place after its key frame, which is at 0. Null where the layer leaves this picture out.
    const qivmme::EncodedFrame* frame(int spatialLayer, size_t place) const;
    int layers() const { return int(_layers.size()); }

private:
    std::vector<std::vector<std::optional<qivmme::EncodedFrame>>> _layers;
};

/// Sends a film through a simulated stream, with the layers, key frames and protection that the room asks for.
class FilmCamera {
public:
    FilmCamera(const Film& film, support::SimulatedStreams::Stream& stream);

private:
    struct Layer {
        std::optional<size_t> lastPlace;
        qivmme::LevelGate gate;
    };

    void send(vyx::StreamId id, support::SimulatedStreams::Stream& stream);

    const Film& _film;
    qivmme::VideoRtp _rtp;
    std::vector<Layer> _layers;
    int _highestLayer = -1;
};
