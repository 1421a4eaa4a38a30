#include "rtc/media/sound/WavFile.h"

#include "rtc/media/sound/Resampler.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

#include <bit>
#include <cmath>
#include <istream>
#include <numeric>
#include <optional>

namespace qivmme::audio {
namespace {

enum FormatTag : uint16_t { Linear = 1, FloatingPoint = 3, ALaw = 6, MuLaw = 7, Extensible = 0xFFFE };

constexpr auto Little = rtc::ByteOrder::Little;
constexpr uint32_t HeaderLength = 44;
constexpr uint32_t MaxFormatLength = 64;
constexpr int MaxChannels = 8;

struct Format {
    uint16_t tag = Linear;
    uint16_t channels = 1;
    uint32_t sampleRate = 0;
    uint16_t bits = 16;

    uint16_t blockLength() const { return static_cast<uint16_t>(channels * bits / 8); }

    bool readable() const {
        const bool known = (tag == Linear && bits % 8 == 0 && bits >= 8 && bits <= 32) ||
                           (tag == FloatingPoint && bits == 32) || ((tag == ALaw || tag == MuLaw) && bits == 8);
        return known && channels >= 1 && channels <= MaxChannels && Resampler::supports(sampleRate);
    }
};

std::optional<Format> parseFormat(rtc::ByteSpan chunk) {
    rtc::ByteReader in(chunk, Little);
    Format format;
    format.tag = in.u16();
    format.channels = in.u16();
    format.sampleRate = in.u32();
    in.skip(6); // bytes a second and a block, which follow from the rest
    format.bits = in.u16();
    if (format.tag == Extensible) {
        in.skip(8);
        format.tag = in.u16();
    }
    return in.ok() && format.readable() ? std::optional(format) : std::nullopt;
}

Samples decode(const Format& format, rtc::ByteSpan bytes) {
    if (format.tag == ALaw || format.tag == MuLaw)
        return decodeSamples(format.tag == ALaw ? SampleCoding::ALaw : SampleCoding::MuLaw, bytes);
    const size_t width = format.bits / 8;
    Samples sound(bytes.size() / width);
    rtc::ByteReader in(bytes, Little);
    for (int16_t& sample : sound) {
        if (format.tag == FloatingPoint) {
            const auto value = std::bit_cast<float>(in.u32());
            sample = std::isnan(value) ? 0 : toSample(value * 32768);
        } else if (width == 1) {
            sample = static_cast<int16_t>((in.u8() - 128) * 256);
        } else {
            in.skip(width - 2);
            sample = static_cast<int16_t>(in.u16());
        }
    }
    return sound;
}

class WavReader final : public SoundReader {
public:
    WavReader(InputFile file, Format format, uint32_t length)
        : _file(std::move(file)), _format(format), _bytesLeft(length),
          _resampler(static_cast<int>(format.sampleRate), SampleRate) {}

    bool read(Samples& to) override {
        constexpr size_t BlocksAtOnce = 512;
        const rtc::Bytes bytes = readBytes(*_file, std::min(_bytesLeft, BlocksAtOnce * _format.blockLength()));
        _bytesLeft -= bytes.size();
        const Samples interleaved = decode(_format, bytes);
        Samples mono(interleaved.size() / _format.channels);
        auto block = interleaved.begin();
        for (int16_t& sample : mono) {
            sample = static_cast<int16_t>(std::accumulate(block, block + _format.channels, 0) / _format.channels);
            block += _format.channels;
        }
        append(to, _resampler.convert(mono));
        return !mono.empty();
    }

private:
    InputFile _file;
    Format _format;
    size_t _bytesLeft;
    Resampler _resampler;
};

class WavWriter final : public SoundWriter {
public:
    WavWriter(OutputFile file, SampleCoding coding, int sampleRate)
        : _file(std::move(file)), _coding(coding), _resampler(SampleRate, sampleRate) {
        _format.tag = coding == SampleCoding::MuLaw ? MuLaw : coding == SampleCoding::ALaw ? ALaw : Linear;
        _format.sampleRate = static_cast<uint32_t>(sampleRate);
        _format.bits = static_cast<uint16_t>(8 * bytesPerSample(coding));
        writeHeader();
    }
    ~WavWriter() override { writeHeader(); }

    bool write(SampleSpan sound) override {
        const rtc::Bytes bytes = encodeSamples(_coding, _resampler.convert(sound));
        if (bytes.size() > UINT32_MAX - HeaderLength - _length || !writeBytes(*_file, bytes))
            return false;
        _length += static_cast<uint32_t>(bytes.size());
        _samplesSinceHeader += sound.size();
        if (_samplesSinceHeader >= SampleRate / 4)
            writeHeader();
        return true;
    }

private:
    void writeHeader() {
        rtc::Bytes header;
        rtc::ByteWriter out(header, Little);
        out.text("RIFF").u32(HeaderLength - 8 + _length).text("WAVE");
        out.text("fmt ").u32(16).u16(_format.tag).u16(_format.channels).u32(_format.sampleRate);
        out.u32(_format.sampleRate * _format.blockLength()).u16(_format.blockLength()).u16(_format.bits);
        out.text("data").u32(_length);
        writeBytes(_file->seekp(0), header);
        _file->seekp(0, std::ios::end);
        _samplesSinceHeader = 0;
    }

    OutputFile _file;
    SampleCoding _coding;
    Format _format;
    Resampler _resampler;
    uint32_t _length = 0;
    size_t _samplesSinceHeader = 0;
};

} // namespace

std::unique_ptr<SoundReader> readWav(InputFile file) {
    if (!file)
        return nullptr;
    const rtc::Bytes riff = readBytes(*file, 12);
    if (!rtc::asText(riff).starts_with("RIFF") || !rtc::asText(riff).ends_with("WAVE"))
        return nullptr;

    std::optional<Format> format;
    while (true) {
        const rtc::Bytes head = readBytes(*file, 8);
        rtc::ByteReader in(head, Little);
        const std::string_view name = in.text(4);
        const uint32_t length = in.u32();
        if (!in.ok())
            return nullptr;
        if (name == "data")
            return format ? std::make_unique<WavReader>(std::move(file), *format, length) : nullptr;
        const std::streamoff paddedLength = std::streamoff{length} + length % 2;
        if (name == "fmt " && length <= MaxFormatLength)
            format = parseFormat(readBytes(*file, static_cast<size_t>(paddedLength)));
        else
            file->seekg(paddedLength, std::ios::cur);
    }
}

std::unique_ptr<SoundWriter> writeWav(OutputFile file, SampleCoding coding, int sampleRate) {
    return file ? std::make_unique<WavWriter>(std::move(file), coding, sampleRate) : nullptr;
}

} // namespace qivmme::audio
