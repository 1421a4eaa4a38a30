#include "rtc/sessions/mnf/codecs/CodecList.h"

#include "rtc/sessions/msf/MsfLog.h"
#include "rtc/src/toolbox/Text.h"

namespace rtc::mnf {
namespace {

constexpr uint8_t StereoL16 = 10;

bool isCodec(sdp::Encoding encoding) {
    using enum sdp::Encoding;
    return encoding != TelephoneEvent && encoding != ParityFec && encoding != UlpFec && encoding != Red &&
           encoding != Rtx;
}

} // namespace

std::vector<sdp::Format> offeredCodecs(const sdp::Media& offer, size_t limit, const char* logPrefix) {
    const std::vector<sdp::Format> mapped = sdp::rtpMaps(offer);
    std::vector<sdp::Format> codecs;
    for (const std::string& number : offer.formats) {
        const auto payloadType = parseNumber<uint8_t>(number);
        if (!payloadType) {
            mnfLog.error("%sReadSdp get payload.", logPrefix);
            continue;
        }
        if (std::ranges::count(codecs, *payloadType, &sdp::Format::payloadType) > 0) {
            mnfLog.error("%sReadSdp get the repeat codec.", logPrefix);
            continue;
        }
        if (codecs.size() == limit) {
            mnfLog.debug("%sReadSdp count exceed %zu.", logPrefix, limit);
            break;
        }
        const auto mapping = std::ranges::find(mapped, *payloadType, &sdp::Format::payloadType);
        const auto format = mapping != mapped.end() ? *mapping : sdp::staticFormat(*payloadType);
        if (!format && *payloadType == StereoL16) {
            mnfLog.error("SdpGetEncoding stereo not support.");
        } else if (!format) {
            mnfLog.error("SdpGetEncoding unsupport payload %d.", *payloadType);
        } else if (isCodec(format->encoding)) {
            mnfLog.info("%sReadSdp <%s> payload %d.", logPrefix, nameOf(format->encoding), *payloadType);
            codecs.push_back(*format);
        }
    }
    return codecs;
}

} // namespace rtc::mnf
