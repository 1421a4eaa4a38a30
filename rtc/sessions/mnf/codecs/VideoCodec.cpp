#include "rtc/sessions/mnf/codecs/VideoCodec.h"

#include "rtc/mdm/Mdm.h"
#include "rtc/mme/Mme.h"
#include "rtc/sessions/mnf/codecs/H264Levels.h"
#include "rtc/sessions/msf/MsfLog.h"

#include <algorithm>
#include <cmath>

namespace rtc::mnf {
namespace {

using enum sdp::Encoding;
using sdp::ImageWish, sdp::PictureSize;

constexpr uint32_t ClockRate = 90000;
constexpr uint32_t FullFrameRate = 30;
constexpr uint8_t HighProfile = 100;

uint32_t configured(std::string_view key) {
    return std::max(Mme_CfgGetUint(key), 0);
}

PictureSize sizeOf(uint32_t width, uint32_t height) {
    return {static_cast<uint16_t>(width), static_cast<uint16_t>(height)};
}

/// 0 is no limit.
uint32_t limited(uint32_t value, uint32_t limit) {
    return limit != 0 ? std::min(value, limit) : value;
}

ImageWish wishOf(const MdmVideoCaps& caps) {
    return {sizeOf(caps.width, caps.height), configured("nego.recv.br.min"), caps.bitRate, caps.frameRate};
}

sdp::H263Parameters h263For(const ImageWish& wish) {
    sdp::H263Parameters h263{.sizes = {}, .maxBitrate = wish.maxKbps * 1000};
    if (wish.frameRate != 0 && wish.size.isSet()) {
        const PictureSize customary = customarySize(wish.size);
        h263.sizes = {{sdp::H263Parameters::isStandard(customary) ? customary : wish.size,
                       static_cast<uint8_t>(std::max(FullFrameRate / wish.frameRate, 1u))}};
    }
    return h263;
}

/// Ours has one size at most, and so has the result.
void agree(sdp::H263Parameters& own, const sdp::H263Parameters& remote) {
    own.maxBitrate = remote.maxBitrate != 0 ? remote.maxBitrate : own.maxBitrate;
    for (const auto& [size, mpi] : remote.sizes) {
        if (!own.sizes.empty() && own.sizes.front().size == size) {
            own.sizes.front().mpi = std::max(own.sizes.front().mpi, mpi);
            return;
        }
    }
    if (!remote.sizes.empty())
        own.sizes = {remote.sizes.front()};
}

void agree(sdp::H264Parameters& own, const sdp::H264Parameters& remote) {
    own.profile = HighProfile;
    own.level = limited(own.level, remote.level);
    own.maxBitrate = limited(remote.maxBitrate, own.maxBitrate);
}

void agree(ImageWish& send, const ImageWish& wish, std::optional<uint32_t> areaLimit) {
    if (wish.size.isSet()) {
        const bool isTooLarge = areaLimit && wish.size.area() > *areaLimit;
        const double scale = isTooLarge ? std::sqrt(1.0 * *areaLimit / wish.size.area()) : 1;
        const auto scaled = [&](uint16_t side) { return static_cast<uint32_t>(side * scale) / 8 * 8; };
        send.size = isTooLarge ? sizeOf(scaled(wish.size.width), scaled(wish.size.height)) : wish.size;
    }
    send.frameRate = limited(send.frameRate, wish.frameRate);
    send.minKbps = std::max(send.minKbps, wish.minKbps);
    send.maxKbps = limited(send.maxKbps, wish.maxKbps);
}

/// Takes over those of the values that are not 0.
void update(MvdCdcCfg& record, PictureSize size, uint32_t bitrate, uint32_t frameRate) {
    if (size.isSet()) {
        record.iXRes = size.width;
        record.iYRes = size.height;
    }
    record.iBitRate = bitrate != 0 ? bitrate : record.iBitRate;
    record.iFrameRate = frameRate != 0 ? frameRate : record.iFrameRate;
}

void keepWithinLevel(MvdCdcCfg& record, const sdp::H264Parameters& h264, const VideoSettings& settings) {
    const H264Level& level = H264Level::of(h264.level);
    const PictureSize wanted = sizeOf(settings.width, settings.height), largest = level.largestSize();
    const bool fits = wanted.isSet() && wanted.width <= largest.width && wanted.height <= largest.height;
    update(record, fits ? wanted : largest, limited(limited(level.kbps * 1000, settings.bitrate), h264.maxBitrate),
           limited(FullFrameRate, settings.frameRate));
}

} // namespace

VideoAbility VideoAbility::of(const MediaSettings& settings) {
    const VideoSettings& video = settings.video;
    if (!settings.managesDevices) {
        const PictureSize size = sizeOf(configured("nego.recv.width"), configured("nego.recv.height"));
        return {
            {sizeOf(video.width, video.height), configured("nego.recv.br.min"), video.bitrate / 1000, video.frameRate},
            {size, configured("nego.send.br.min"), configured("nego.send.br.max"), configured("nego.send.fr")},
            configured("nego.send.size")};
    }
    MdmVideoCaps receive, send;
    uint32_t level = 0;
    CalcRecvCaps(false, receive, level);
    CalcSendCaps(receive, send);
    return {wishOf(receive), wishOf(send), std::nullopt};
}

std::optional<VideoCodec> VideoCodec::fromProfile(std::string_view name, const VideoSettings& settings,
                                                  const VideoAbility& ability) {
    const sdp::Encoding encoding = sdp::encodingOf(name);
    const H264Slot& h264 = encoding == H264Svc ? settings.h264Svc : settings.h264;
    VideoCodec codec{{0, encoding, ClockRate}};
    const CodecSlot* slot = codec.isH264()     ? &h264
                            : encoding == Vp8  ? &settings.vp8
                            : encoding == H263 ? &settings.h263
                                               : nullptr;
    if (!slot)
        mnfLog.error("VcAdd unsupport %d.", static_cast<int>(encoding));
    else if (!slot->on)
        mnfLog.debug("VcAdd %s disabled.", nameOf(encoding));
    if (!slot || !slot->on)
        return std::nullopt;

    const ImageWish& wish = ability.receive;
    codec.payloadType = slot->payload;
    if (encoding == H263) {
        codec.h263 = h263For(wish);
        return codec;
    }
    codec.frameSize = wish.size;
    codec.wish = wish;
    codec.send = ability.send;
    if (codec.isH264()) {
        codec.h264 = {h264.profile, h264.constraint, h264.level, 1, h264.bitrate};
        if (const H264Level* needed = H264Level::lowestFor(wish.maxKbps * 1000, wish.frameRate, wish.size))
            codec.h264.level = std::max(codec.h264.level, needed->idc);
        else
            mnfLog.error("ChkVideoCodec no match level for br:%u fr:%u ps:%u.", wish.maxKbps * 1000, wish.frameRate,
                         wish.size.area());
    }
    return codec;
}

VideoCodec VideoCodec::fromOffer(const sdp::Format& format, const sdp::Media& offer) {
    const std::string_view parameters = sdp::valueFor(offer, "fmtp", format.payloadType).value_or("");
    VideoCodec codec{format, sdp::H264Parameters::read(parameters), sdp::H263Parameters::read(parameters),
                     PictureSize::read(sdp::valueFor(offer, "framesize", format.payloadType).value_or(""))};
    if (const auto text = sdp::valueFor(offer, "imageattr", format.payloadType))
        codec.wish = ImageWish::read(*text);
    return codec;
}

VideoCodec VideoCodec::agreedWith(const VideoCodec& remote, const VideoAbility& ability) const {
    VideoCodec agreed = *this;
    agreed.payloadType = remote.payloadType;
    if (encoding == H263) {
        agree(agreed.h263, remote.h263);
        return agreed;
    }
    if (isH264() && remote.h264.packetizationMode > 1) {
        mnfLog.error("VcNegoCdcParmH264 invalid mode %u.", remote.h264.packetizationMode);
        return agreed;
    }
    if (isH264())
        agree(agreed.h264, remote.h264);
    if (remote.wish) {
        agree(agreed.send, *remote.wish, ability.sendArea);
        return agreed;
    }
    agreed.wish.reset();
    if (!frameSize.isSet() || remote.frameSize.area() < frameSize.area())
        agreed.frameSize = remote.frameSize;
    return agreed;
}

void VideoCodec::addTo(sdp::Media& media) const {
    const bool isMapped = sdp::addFormat(media, *this);
    mnfLog.info("VcFillSdp <%s> %spayload %d.", nameOf(encoding), isMapped ? "" : "static ", payloadType);
    if (!isMapped)
        return;
    if (const std::string parameters = isH264() ? h264.write() : h263.write(); !parameters.empty())
        sdp::addValueFor(media, "fmtp", payloadType, parameters);
    if (wish)
        sdp::addValueFor(media, "imageattr", payloadType, wish->write());
}

void VideoCodec::configure(MvdCdcCfg& record, const VideoSettings& settings) const {
    record.iPayload = payloadType;
    if (encoding == H263) {
        update(record, {}, h263.maxBitrate, 0);
        if (!h263.sizes.empty())
            update(record, h263.sizes.front().size, 0, std::max(FullFrameRate / h263.sizes.front().mpi, 1u));
        return;
    }
    if (isH264())
        keepWithinLevel(record, h264, settings);
    else
        update(record, sizeOf(settings.width, settings.height), settings.bitrate, settings.frameRate);
    if (encoding == H264) {
        record.profileIdc = h264.profile;
        record.levelIdc = H264Level::of(h264.level).idc;
    }
    update(record, frameSize, 0, 0);
    if (wish)
        update(record, send.size, send.maxKbps * 1000, send.frameRate);
}

} // namespace rtc::mnf
