#include "rtc/media/audio/engine/Mixer.h"

namespace qivmme::audio {

Frame Mixer::render(bool audible, TappedFrames& tapped) {
    std::vector<Rendered> rendered;
    Frame mix{};
    for (auto& [id, channel] : _channels) {
        rendered.push_back({channel.get(), channel->render(tapped)});
        mixInto(mix, rendered.back().frame);
    }
    relay(rendered);
    if (_tone)
        _tone->addTo(mix);
    _stages.processOutput(mix, tapped);
    scale(mix, audible ? float(_speakerVolume) / FullVolume : 0);
    _processor.addPlayed(mix);
    return mix;
}

void Mixer::relay(const std::vector<Rendered>& rendered) {
    for (const Rendered& to : rendered) {
        const VoiceChannel::Relaying relaying = to.channel->relaying();
        if (!relaying.wholePlayout && !relaying.conference)
            continue;
        Frame others{};
        for (const Rendered& from : rendered)
            if (from.channel != to.channel && (relaying.wholePlayout || from.channel->relaying().conference))
                mixInto(others, from.frame);
        to.channel->relay(others);
    }
}

void Mixer::capture(std::optional<Frame> microphone, int64_t nowMs, TappedFrames& tapped) {
    Frame frame = microphone.value_or(Frame{});
    if (microphone)
        _processor.cancelEcho(frame);
    _echoTaps.write(frame, tapped);
    if (microphone)
        _processor.enhance(frame);
    else
        _processor.forgetEcho();
    _stages.processInput(frame, tapped);
    for (auto& [id, channel] : _channels)
        channel->capture(frame, nowMs, tapped);
}

} // namespace qivmme::audio
