#include "rtc/media/rtp/RtpDump.h"

#include "rtc/media/rtp/RtpPacket.h"
#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/Stopwatch.h"

#include <array>

namespace qivmme::rtp {
namespace {

constexpr std::string_view Magic = "#!rtpplay1.0 ";
constexpr size_t FileHeaderLength = 16;
constexpr size_t RecordHeaderLength = 8;

} // namespace

std::optional<RtpDumpWriter> RtpDumpWriter::open(const std::string& path, int64_t nowMs) {
    const int64_t wallMs = rtc::wallMs();
    rtc::Bytes header;
    rtc::ByteWriter out(header);
    out.text(Magic).text("0.0.0.0/0\n");
    out.u32(static_cast<uint32_t>(wallMs / 1000)).u32(static_cast<uint32_t>(wallMs % 1000 * 1000)).zeros(8);

    RtpDumpWriter writer;
    writer._startMs = nowMs;
    writer._file.open(path, std::ios::binary);
    if (!(writer._file << rtc::asText(header) << std::flush))
        return {};
    return writer;
}

void RtpDumpWriter::write(rtc::ByteSpan packet, int64_t nowMs) {
    const auto length = static_cast<uint16_t>(packet.size());
    std::array<uint8_t, RecordHeaderLength> header;
    rtc::ByteWriter(header)
        .u16(length + RecordHeaderLength)
        .u16(isRtcp(packet) ? 0 : length)
        .u32(static_cast<uint32_t>(nowMs - _startMs));
    _file << rtc::asText(header) << rtc::asText(packet);
}

std::optional<RtpDumpReader> RtpDumpReader::open(const std::string& path) {
    RtpDumpReader reader;
    reader._file.open(path, std::ios::binary);
    std::array<char, 80> line{};
    reader._file.getline(line.data(), line.size());
    if (!std::string_view(line.data()).starts_with(Magic) || !reader.read(FileHeaderLength))
        return {};
    return reader;
}

std::optional<RtpDumpReader::Record> RtpDumpReader::next() {
    const auto header = read(RecordHeaderLength);
    if (!header)
        return {};
    rtc::ByteReader in(*header);
    const size_t length = in.u16();
    in.skip(2);
    if (length <= RecordHeaderLength)
        _file.setstate(std::ios::failbit);
    else if (auto packet = read(length - RecordHeaderLength))
        return Record{in.u32(), std::move(*packet)};
    return {};
}

std::optional<rtc::Bytes> RtpDumpReader::read(size_t count) {
    rtc::Bytes bytes(count);
    if (!_file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(count)))
        return {};
    return bytes;
}

} // namespace qivmme::rtp
