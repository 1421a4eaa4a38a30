#include "rtc/media/audio/files/OpusFile.h"

#include "rtc/media/audio/codecs/Opus.h"
#include "rtc/media/audio/files/CodedWriter.h"
#include "rtc/media/audio/files/Ogg.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <istream>

namespace qivmme::audio {
namespace {

constexpr auto Little = rtc::ByteOrder::Little;
/// Positions in the file count at 48 kHz.
constexpr int GranulesPerSample = 48000 / SampleRate;
constexpr int PacketSamples = 20 * SamplesPerMs;
constexpr int PacketsPerPage = 25;

class OpusReader final : public SoundReader {
public:
    OpusReader(OggReader ogg, int skippedSamples) : _ogg(std::move(ogg)), _toSkip(skippedSamples) {}

    bool read(Samples& to) override {
        const std::optional<rtc::Bytes> packet = _ogg.nextPacket();
        if (!packet || _decoder->duration(*packet) == 0)
            return false;
        Samples sound;
        _decoder->decode(*packet, sound);
        const int skipped = std::min(_toSkip, int(sound.size()));
        _toSkip -= skipped;
        to.insert(to.end(), sound.begin() + skipped, sound.end());
        return true;
    }

private:
    OggReader _ogg;
    int _toSkip;
    std::unique_ptr<Decoder> _decoder = makeOpusDecoder();
};

class OpusWriter final : public CodedWriter {
public:
    OpusWriter(OutputFile file, int bitRate)
        : CodedWriter(makeOpusEncoder(), PacketSamples, bitRate), _ogg(std::move(file)) {
        constexpr std::string_view Vendor = "Mirovo";
        rtc::Bytes head;
        rtc::ByteWriter(head, Little).text("OpusHead").u8(1).u8(1).u16(OpusLookahead).u32(SampleRate).u16(0).u8(0);
        rtc::Bytes tags;
        rtc::ByteWriter(tags, Little).text("OpusTags").u32(Vendor.size()).text(Vendor).u32(0);
        for (const rtc::Bytes& header : {head, tags}) {
            _ogg.addPacket(header);
            _ogg.writePage(0);
        }
    }
    ~OpusWriter() override { _ogg.writePage(granule(), true); }

private:
    // A full page waits for the next packet, so that the last page is never empty.
    bool store(rtc::ByteSpan payload) override {
        const bool written = _packets == 0 || _packets % PacketsPerPage != 0 || _ogg.writePage(granule());
        _ogg.addPacket(payload);
        ++_packets;
        return written;
    }

    uint64_t granule() const { return _packets * PacketSamples * GranulesPerSample; }

    OggWriter _ogg;
    uint64_t _packets = 0;
};

} // namespace

std::unique_ptr<SoundReader> readOpusFile(InputFile file) {
    OggReader ogg(std::move(file));
    const rtc::Bytes head = ogg.nextPacket().value_or(rtc::Bytes());
    rtc::ByteReader in(head, Little);
    const bool isOpus = in.text(8) == "OpusHead";
    in.skip(2); // version and channels
    const int skipped = in.u16() / GranulesPerSample;
    in.skip(6); // the original's rate, and a gain
    const bool oneStream = in.u8() == 0;
    const bool hasTags = ogg.nextPacket().has_value();
    return in.ok() && isOpus && oneStream && hasTags ? std::make_unique<OpusReader>(std::move(ogg), skipped) : nullptr;
}

std::unique_ptr<SoundWriter> writeOpusFile(OutputFile file, int bitRate) {
    return std::make_unique<OpusWriter>(std::move(file), bitRate);
}

} // namespace qivmme::audio
