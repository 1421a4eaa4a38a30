#include "rtc/media/video/codecs/vp8/Vp8.h"

#include "rtc/media/video/codecs/vp8/Decoder.h"
#include "rtc/media/video/codecs/vp8/Encoder.h"
#include "rtc/media/video/codecs/vp8/References.h"

namespace qivmme::vp8 {
namespace {

constexpr size_t DescriptorLength = 4;

class Vp8Coding final : public Coding {
public:
    std::unique_ptr<VideoEncoder> makeEncoder(const VideoEncoder::Format& format,
                                              const VideoEncoder::Rates& rates) const override {
        return Encoder::create(format, rates);
    }
    std::unique_ptr<VideoDecoder> makeDecoder() const override { return std::make_unique<Decoder>(); }
    std::unique_ptr<ReferenceTracker> makeTracker() const override { return std::make_unique<References>(); }

    std::vector<rtc::Bytes> packetise(const std::vector<rtc::Bytes>& units, const FramePlace& place, const VideoCodec&,
                                      size_t maxPayload) const override {
        const size_t room = maxPayload - DescriptorLength;
        std::vector<rtc::Bytes> payloads;
        rtc::ByteReader frame(units.front());
        for (size_t left = (frame.remaining() + room - 1) / room; left > 0; --left) {
            const PayloadDescriptor::PictureId id{static_cast<uint16_t>(place.number & 0x7FFF)};
            const PayloadDescriptor descriptor{payloads.empty(), id};
            rtc::ByteWriter out(payloads.emplace_back());
            descriptor.write(out);
            out.bytes(frame.bytes((frame.remaining() + left - 1) / left));
        }
        return payloads;
    }

    bool mayStartFrame(rtc::ByteSpan payload) const override {
        rtc::ByteReader in(payload);
        return PayloadDescriptor::read(in).startsFrame;
    }

    bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) const override {
        rtc::ByteReader in(payload);
        PayloadDescriptor::read(in);
        const rtc::ByteSpan piece = in.rest();
        frame.insert(frame.end(), piece.begin(), piece.end());
        return in.ok() && !piece.empty();
    }

    rtc::Bytes nameOfFrame(rtc::ByteSpan payload) const override {
        rtc::ByteReader in(payload);
        const auto id = PayloadDescriptor::read(in).pictureId;
        rtc::Bytes name;
        if (id && id->bits == 7)
            name = {static_cast<uint8_t>(id->number)};
        else if (id)
            rtc::ByteWriter(name).u16(id->number);
        return name;
    }
};

} // namespace

const Coding& coding() {
    static const Vp8Coding coding;
    return coding;
}

} // namespace qivmme::vp8
