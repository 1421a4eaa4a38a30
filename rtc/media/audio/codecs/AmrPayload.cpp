#include "rtc/media/audio/codecs/AmrPayload.h"

#include "rtc/src/toolbox/Bits.h"

#include <algorithm>
#include <array>

namespace qivmme::audio {
namespace {

constexpr int Unused = -1;
constexpr std::array<int, 16> NarrowBits = {95, 103,    118,    134,    148,    159,    204,    244,
                                            39, Unused, Unused, Unused, Unused, Unused, Unused, 0};
constexpr std::array<int, 16> WideBits = {132, 177, 253,    285,    317,    365,    397, 461,
                                          477, 40,  Unused, Unused, Unused, Unused, 0,   0};
constexpr uint32_t NoModeRequest = 15;
constexpr size_t MaxFrames = 12;

void copyBits(rtc::BitReader& from, rtc::BitWriter& to, int count) {
    for (; count > 0; count -= 8) {
        const auto step = static_cast<unsigned>(std::min(count, 8));
        to.bits(from.bits(step), step);
    }
}

} // namespace

std::optional<int> amrFrameBits(AmrBand band, int type) {
    const int bits = (band == AmrBand::Narrow ? NarrowBits : WideBits)[type];
    return bits == Unused ? std::nullopt : std::optional(bits);
}

rtc::Bytes writeAmrPayload(AmrBand band, AmrFormat format, std::span<const AmrFrame> frames) {
    rtc::Bytes payload;
    rtc::BitWriter out(payload);
    const auto endField = [&] {
        if (format == AmrFormat::OctetAligned)
            out.alignToByte();
    };
    out.bits(NoModeRequest, 4);
    endField();
    for (const AmrFrame& frame : frames) {
        out.flag(&frame != &frames.back()).bits(frame[0] >> 2 & 0x1F, 5);
        endField();
    }
    for (const AmrFrame& frame : frames) {
        rtc::BitReader bits(rtc::ByteSpan(frame).subspan(1));
        copyBits(bits, out, amrFrameBits(band, amrFrameType(frame[0])).value_or(0));
        endField();
    }
    return payload;
}

std::vector<AmrFrame> parseAmrPayload(AmrBand band, AmrFormat format, rtc::ByteSpan payload) {
    rtc::BitReader in(payload);
    const auto endField = [&] {
        if (format == AmrFormat::OctetAligned)
            in.alignToByte();
    };
    in.skip(4);
    endField();
    std::vector<AmrFrame> frames;
    for (bool more = true; more;) {
        more = in.flag();
        frames.push_back({static_cast<uint8_t>(in.bits(5) << 2)});
        endField();
        if (frames.size() > MaxFrames)
            return {};
    }
    for (AmrFrame& frame : frames) {
        const std::optional<int> bits = amrFrameBits(band, amrFrameType(frame[0]));
        if (!bits)
            return {};
        rtc::BitWriter out(frame);
        copyBits(in, out, *bits);
        endField();
    }
    return in.ok() ? frames : std::vector<AmrFrame>();
}

} // namespace qivmme::audio
