#include "rtc/sessions/mnf/codecs/AudioCodec.h"

#include "rtc/mvc/Mvc.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>
#include <bit>

namespace rtc::mnf {
namespace {

using enum sdp::Encoding;

constexpr uint32_t AmrBitrates[] = {4750, 5150, 5900, 6700, 7400, 7950, 10200, 12200};
constexpr uint32_t AmrWbBitrates[] = {6600, 8850, 12650, 14250, 15850, 18250, 19850, 23050};
constexpr uint32_t Ilbc20Bitrate = 15200;
constexpr uint32_t Ilbc30Bitrate = 13300;
/// Above this sampling rate Opus needs its hybrid mode.
constexpr uint32_t WidebandRate = 16000;

/// RTP counts G.722's samples at half their rate (RFC 3551, section 4.5.2).
uint32_t clockRateOf(sdp::Encoding encoding, uint32_t samplingRate) {
    return encoding == G722 ? 8000 : samplingRate;
}

uint32_t wholeFrames(uint32_t packetTime, uint32_t frameMs) {
    return std::max(packetTime / frameMs, 1u) * frameMs;
}

/// False when there is none of that encoding.
bool dropAllBefore(std::vector<AudioCodec>& codecs, sdp::Encoding encoding) {
    const auto first = std::ranges::find(codecs, encoding, &AudioCodec::encoding);
    if (first == codecs.end())
        return false;
    codecs.erase(codecs.begin(), first);
    return true;
}

} // namespace

std::optional<AudioCodec> AudioCodec::fromProfile(std::string_view name, const VoiceSettings& settings) {
    const sdp::Encoding encoding = sdp::encodingOf(name);
    const auto known =
        std::ranges::find(settings.codecs, nameOf(encoding), &std::pair<std::string, VoiceCodecSlot>::first);
    if (known == settings.codecs.end()) {
        mnfLog.error("AcAdd unsupport %d.", static_cast<int>(encoding));
        return std::nullopt;
    }
    const VoiceCodecSlot& slot = known->second;
    if (!slot.on) {
        mnfLog.debug("AcAdd %s disabled.", nameOf(encoding));
        return std::nullopt;
    }
    return AudioCodec{
        {static_cast<uint8_t>(slot.payload), encoding, clockRateOf(encoding, slot.samplingRate)},
        slot.annexB,
        slot.bitrate == Ilbc20Bitrate ? 20u : 30u,
        {static_cast<uint8_t>(slot.modeSet), slot.octetAligned, slot.modeChangePeriod, slot.modeChangeCapability},
        {slot.maxPlaybackRate, slot.maxCaptureRate}};
}

AudioCodec AudioCodec::fromOffer(const sdp::Format& format, const sdp::Media& offer) {
    const auto text = sdp::valueFor(offer, "fmtp", format.payloadType);
    const std::string_view parameters = text.value_or("");
    AudioCodec codec{format, sdp::parameter(parameters, "annexb") == "yes",
                     sdp::numberParameter(parameters, "mode") == 20u ? 20u : 30u, sdp::AmrParameters::read(parameters),
                     sdp::OpusParameters::read(parameters)};
    // An offer without parameters leaves the choice of modes to us.
    if (!text)
        codec.amr.modeSet = 0;
    return codec;
}

std::optional<AudioCodec> AudioCodec::agreedWith(const AudioCodec& remote) const {
    if (isAmr() && amr.octetAligned != remote.amr.octetAligned) {
        mnfLog.info("AcNego amr mode mismatch.");
        return std::nullopt;
    }
    const auto remoteOr = [](auto remoteValue, auto own) { return remoteValue != 0 ? remoteValue : own; };
    AudioCodec agreed = remote;
    agreed.amr.modeSet = remoteOr(remote.amr.modeSet, amr.modeSet);
    agreed.amr.modeChangeCapability = remoteOr(remote.amr.modeChangeCapability, amr.modeChangeCapability);
    agreed.amr.modeChangePeriod =
        agreed.amr.modeChangeCapability == 2 ? 2 : remoteOr(remote.amr.modeChangePeriod, amr.modeChangePeriod);
    return agreed;
}

void AudioCodec::addTo(sdp::Media& media) const {
    const bool isMapped = sdp::addFormat(media, *this);
    mnfLog.info("AcFillSdp <%s> %spayload %d.", nameOf(encoding), isMapped ? "" : "static ", payloadType);
    const std::string parameters = encoding == G729   ? (g729AnnexB ? "annexb=yes" : "annexb=no")
                                   : encoding == Ilbc ? "mode=" + std::to_string(ilbcFrameMs)
                                   : encoding == Opus ? opus.write()
                                   : isAmr()          ? amr.write()
                                                      : "";
    if (!parameters.empty())
        sdp::addValueFor(media, "fmtp", payloadType, parameters);
}

bool AudioCodec::applyTo(uint32_t streamId, uint32_t packetTime) const {
    const char* name = nameOf(encoding);
    MvcCdcCfg record;
    if (Mvc_GetCdc(streamId, name, record) != ZOS_OK) {
        mnfLog.error("AcApplyCodec invalid codec <%s>.", name);
        return false;
    }
    record.payloadType = payloadType;
    if (encoding == Ilbc || encoding == Isac)
        record.packetTime =
            wholeFrames(packetTime ? packetTime : record.packetTime, encoding == Ilbc ? ilbcFrameMs : 30);
    if (encoding == Ilbc)
        record.bitRate = ilbcFrameMs == 20 ? Ilbc20Bitrate : Ilbc30Bitrate;
    if (isAmr()) {
        const int highestMode = std::bit_width(amr.modeSet | 1u) - 1;
        record.bitRate = (encoding == Amr ? AmrBitrates : AmrWbBitrates)[highestMode];
        record.packetTime = wholeFrames(packetTime, 20);
        Mvc_SetCdcParm(streamId, name, amr.octetAligned);
    }
    if (encoding == Opus) {
        const bool hybrid = std::max(opus.maxCaptureRate, opus.maxPlaybackRate) > WidebandRate;
        mnfLog.debug("AcApplyCodec opus %s.", hybrid ? "hybrid" : "silk");
        Mvc_SetCdcParm(streamId, name, hybrid);
    }
    if (Mvc_SetCdc(streamId, record) != ZOS_OK) {
        mnfLog.error("AcApplyCodec set codec %s.", name);
        return false;
    }
    mnfLog.info("AcApplyCodec codec %s, payload %u, %u Hz, %u bits, %u channel, %u ms, %u bps", name,
                record.payloadType, record.clockRate, record.bitsPerSample, record.channels, record.packetTime,
                record.bitRate);
    return true;
}

void keepAffordable(std::vector<AudioCodec>& codecs, uint32_t deviceLevel) {
    mnfLog.info("AcApplyMdm %s.", deviceLevel == 0 ? "simple" : deviceLevel == 1 ? "complex" : "above complex");
    if (deviceLevel == 0) {
        std::erase_if(codecs, [](const AudioCodec& codec) { return codec.encoding != Pcmu && codec.encoding != Pcma; });
        return;
    }
    if (deviceLevel == 1)
        std::erase_if(codecs, [](const AudioCodec& codec) { return codec.encoding == Opus; });
    for (const sdp::Encoding best : {Opus, Amr, Ilbc}) {
        if (dropAllBefore(codecs, best))
            return;
    }
}

} // namespace rtc::mnf
