#include "rtc/sessions/mnf/codecs/VideoCodecUnit.h"

#include "rtc/mvd/Mvd.h"
#include "rtc/sessions/mnf/codecs/CodecList.h"
#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mnf {
namespace {

constexpr size_t MaxCodecs = 8;

/// Whether the parameters can only be those of a redundancy format, a list of payload types, or of retransmissions.
bool isOfAnotherFormat(std::string_view parameters) {
    parameters = trimmed(parameters);
    return parameters.starts_with("apt=") ||
           (!parameters.empty() && parameters.find_first_not_of("0123456789/ ") == parameters.npos);
}

} // namespace

VideoCodecUnit::VideoCodecUnit(const Context& context, const std::vector<std::string>& names,
                               const BandwidthUnit& bandwidth)
    : _context(context), _bandwidth(bandwidth), _ability(VideoAbility::of(context.settings())) {
    for (const std::string& name : names) {
        const auto codec = VideoCodec::fromProfile(name, context.settings().video, _ability);
        if (codec && _codecs.local.size() < MaxCodecs)
            _codecs.local.push_back(*codec);
    }
    if (_codecs.local.empty())
        mnfLog.error("VcCreate no codec.");
}

std::vector<sdp::Format> VideoCodecUnit::formats(Phase phase) const {
    return {_codecs.in(phase).begin(), _codecs.in(phase).end()};
}

bool VideoCodecUnit::hasChanged() const {
    return differInFirst(_codecs.negotiated, _applied);
}

void VideoCodecUnit::read(const sdp::Media& offer) {
    _codecs.remote.clear();
    for (const sdp::Format& format : offeredCodecs(offer, MaxCodecs, "Vc")) {
        if (isOfAnotherFormat(sdp::valueFor(offer, "fmtp", format.payloadType).value_or("")))
            mnfLog.error("VcReadSdp payload %d has another format's parameters.", format.payloadType);
        else
            _codecs.remote.push_back(VideoCodec::fromOffer(format, offer));
    }
}

void VideoCodecUnit::negotiate() {
    _codecs.negotiated.clear();
    _sendCaps = {};
    for (const VideoCodec& remote : _codecs.remote) {
        if (const VideoCodec* local = findMatch(_codecs.local, remote)) {
            _codecs.negotiated.push_back(local->agreedWith(remote, _ability));
            mnfLog.info("VcNego <%s> OK.", nameOf(remote.encoding));
        }
    }
    if (_codecs.negotiated.empty())
        return mnfLog.warn("VcNego no match codec.");

    MvdCdcCfg asked;
    _codecs.negotiated.front().configure(asked, _context.settings().video);
    if (_context.settings().managesDevices && asked.iXRes != 0)
        CalcSendCaps({asked.iXRes, asked.iYRes, asked.iFrameRate, asked.iBitRate / 1000}, _sendCaps);
}

void VideoCodecUnit::fill(sdp::Media& media, Phase phase) const {
    for (const VideoCodec& codec : _codecs.in(phase)) {
        codec.addTo(media);
        if (media.port == 0)
            break;
    }
}

bool VideoCodecUnit::apply(uint32_t streamId, Phase phase) {
    // Our own configuration goes to a stream that is new, and overwrites whatever was agreed.
    if (phase == Phase::Local)
        _applied.clear();
    const std::vector<VideoCodec>& list = _codecs.in(phase);
    if (list.empty())
        return true;
    for (const VideoCodec& codec : codecsToApply(list, _applied)) {
        if (!applyCodec(streamId, codec))
            return false;
    }
    if (const uint32_t limit = _bandwidth.sendLimit(phase))
        limitBitrate(streamId, list.front(), limit);
    if (MvdArsParm range; fixedBitrate() != 0 && Mvd_ArsGetParm(streamId, range) == ZOS_OK) {
        Mvd_ArsSetParm(streamId, fixedBitrate(), fixedBitrate(), range.frameRateLow, range.frameRateHigh);
        Mvd_ArsEnableBem(streamId, false);
        mnfLog.info("VcApply ars fix br %u.", fixedBitrate());
    }
    if (differInFirst(list, _applied))
        Mvd_SetSendPayload(streamId, list.front().payloadType);
    if (_context.settings().managesDevices && _context.audioStreamId() != NoStream)
        Mdm_ApplyAudioParms(&_sendCaps, _context.audioStreamId());
    if (phase == Phase::Negotiated)
        _applied = list;
    return true;
}

bool VideoCodecUnit::applyCodec(uint32_t streamId, const VideoCodec& codec) {
    const char* name = nameOf(codec.encoding);
    MvdCdcCfg record;
    if (Mvd_GetCdc(streamId, name, record) != ZOS_OK) {
        mnfLog.error("VcApplyCodec invalid codec %d.", static_cast<int>(codec.encoding));
        return false;
    }
    codec.configure(record, _context.settings().video);
    if (fixedBitrate() != 0)
        record.iBitRate = fixedBitrate();
    if (Mvd_SetCdc(streamId, record) != ZOS_OK) {
        mnfLog.error("VcApplyCodec set codec %s.", name);
        return false;
    }
    mnfLog.debug("VcApplyCodec codec %s, payload %u, %u bps, %u fps, %dx%d", name, record.iPayload, record.iBitRate,
                 record.iFrameRate, record.iXRes, record.iYRes);
    if (_context.settings().managesDevices)
        Mdm_ApplyVideoParms(&_sendCaps, streamId, name);
    return true;
}

void VideoCodecUnit::limitBitrate(uint32_t streamId, const VideoCodec& codec, uint32_t limit) const {
    if (MvdCdcCfg record; Mvd_GetCdc(streamId, nameOf(codec.encoding), record) == ZOS_OK && record.iBitRate > limit) {
        record.iBitRate = limit;
        Mvd_SetCdc(streamId, record);
        mnfLog.info("VcApply codec br %u.", limit);
    }
    if (MvdArsParm range; Mvd_ArsGetParm(streamId, range) == ZOS_OK && range.bitRateHigh > limit) {
        Mvd_ArsSetParm(streamId, std::min(range.bitRateLow, limit), limit, range.frameRateLow, range.frameRateHigh);
        mnfLog.info("VcApply ars br %u.", limit);
    }
}

} // namespace rtc::mnf
