#include "rtc/sessions/mnf/codecs/AudioCodecUnit.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/mvc/Mvc.h"
#include "rtc/sessions/mnf/codecs/CodecList.h"
#include "rtc/sessions/msf/MsfLog.h"

namespace rtc::mnf {
namespace {

constexpr size_t MaxCodecs = 16;
constexpr uint32_t LongestPacketTime = 60;
/// The modes of Mvc_ArsSetParmX.
constexpr uint32_t RatesBesideVideo = 4;
constexpr uint32_t RatesWithoutVideo = 5;

} // namespace

AudioCodecUnit::AudioCodecUnit(const Context& context, const std::vector<std::string>& names)
    : _context(context), _packetTime{.local = context.settings().voice.packetTime},
      _maxPacketTime{.local = context.settings().voice.maxPacketTime} {
    for (const std::string& name : names) {
        if (const auto codec = AudioCodec::fromProfile(name, context.settings().voice);
            codec && _codecs.local.size() < MaxCodecs)
            _codecs.local.push_back(*codec);
    }
    if (_codecs.local.empty())
        mnfLog.error("AcCreate no codec.");
}

std::vector<AudioCodec> AudioCodecUnit::affordable(std::vector<AudioCodec> codecs) const {
    MdmVideoCaps video;
    uint32_t level = 0;
    if (_context.settings().managesDevices && CalcRecvCaps(!_context.hasVideo(), video, level) == ZOS_OK)
        keepAffordable(codecs, level);
    return codecs;
}

std::vector<AudioCodec> AudioCodecUnit::codecs(Phase phase) const {
    return phase == Phase::Negotiated ? _codecs.negotiated : affordable(_codecs.local);
}

std::vector<sdp::Format> AudioCodecUnit::formats(Phase phase) const {
    const std::vector<AudioCodec> list = codecs(phase);
    return {list.begin(), list.end()};
}

bool AudioCodecUnit::hasChanged() const {
    return differInFirst(_codecs.negotiated, _applied);
}

void AudioCodecUnit::read(const sdp::Media& offer) {
    _codecs.remote.clear();
    for (const sdp::Format& format : offeredCodecs(offer, MaxCodecs, "Ac"))
        _codecs.remote.push_back(AudioCodec::fromOffer(format, offer));
    _packetTime.remote = sdp::numberOf(offer, "ptime").value_or(_packetTime.remote);
    _maxPacketTime.remote = sdp::numberOf(offer, "maxptime").value_or(_maxPacketTime.remote);
}

void AudioCodecUnit::negotiate() {
    _packetTime.negotiated = _packetTime.remote ? std::min(_packetTime.remote, LongestPacketTime) : _packetTime.local;
    _maxPacketTime.negotiated = _maxPacketTime.remote ? _maxPacketTime.remote : _maxPacketTime.local;

    const std::vector<AudioCodec> own = codecs(Phase::Local);
    std::vector<AudioCodec> agreed;
    for (const AudioCodec& remote : _codecs.remote) {
        const AudioCodec* local = findMatch(own, remote);
        if (const auto codec = local ? local->agreedWith(remote) : std::nullopt) {
            mnfLog.info("AcNego <%s> OK.", nameOf(remote.encoding));
            agreed.push_back(*codec);
        } else if (local) {
            mnfLog.warn("AcNego <%s> parameter failed.", nameOf(remote.encoding));
        }
    }
    _codecs.negotiated = affordable(std::move(agreed));
    if (_codecs.negotiated.empty())
        mnfLog.warn("AcNego no match codec.");
}

void AudioCodecUnit::fill(sdp::Media& media, Phase phase) const {
    for (const AudioCodec& codec : codecs(phase)) {
        codec.addTo(media);
        if (media.port == 0)
            break;
    }
    if (_packetTime.in(phase) == 0)
        return;
    media.attributes.push_back({"ptime", std::to_string(_packetTime.in(phase))});
    media.attributes.push_back({"maxptime", std::to_string(_maxPacketTime.in(phase))});
}

bool AudioCodecUnit::apply(uint32_t streamId, Phase phase) {
    // Our own configuration goes to a stream that is new, and overwrites whatever was agreed.
    if (phase == Phase::Local)
        _applied.clear();
    const std::vector<AudioCodec> list = codecs(phase);
    for (const AudioCodec& codec : codecsToApply(list, _applied)) {
        if (!codec.applyTo(streamId, _packetTime.in(phase)))
            return false;
    }
    if (!list.empty() && differInFirst(list, _applied))
        chooseSendCodec(streamId, list.front());
    // With video, the video codec unit does this.
    if (_context.settings().managesDevices && !_context.hasVideo())
        Mdm_ApplyAudioParms(nullptr, streamId);
    if (phase == Phase::Negotiated)
        _applied = list;
    return true;
}

void AudioCodecUnit::chooseSendCodec(uint32_t streamId, const AudioCodec& codec) const {
    // Our rate adaptation can't keep to changing the mode at every second frame only.
    const bool adapts = !codec.isAmr() || codec.amr.modeChangePeriod != 2;
    Mvc_ArsEnable(streamId, adapts);
    if (adapts)
        Mvc_ArsSetParmX(streamId, _context.hasVideo() ? RatesBesideVideo : RatesWithoutVideo);
    Mvc_SetSendPayload(streamId, codec.payloadType);
}

} // namespace rtc::mnf
