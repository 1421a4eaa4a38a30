#include "rtc/media/audio/files/Ogg.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"
#include "rtc/src/toolbox/SecureRandom.h"

#include <istream>
#include <numeric>
#include <utility>

namespace qivmme::audio {
namespace {

constexpr auto Little = rtc::ByteOrder::Little;
constexpr size_t HeaderLength = 27;
constexpr size_t ChecksumOffset = 22;
constexpr uint8_t FullSegment = 255;
constexpr uint8_t FirstPage = 2;
constexpr uint8_t LastPage = 4;
constexpr size_t MaxPacketLength = 1 << 20;

/// Of a page whose own checksum field counts as zeros.
uint32_t checksumOf(rtc::ByteSpan page) {
    uint32_t sum = 0;
    for (size_t i = 0; i < page.size(); ++i) {
        const bool inField = i >= ChecksumOffset && i < ChecksumOffset + 4;
        sum ^= inField ? 0 : uint32_t{page[i]} << 24;
        for (int bit = 0; bit < 8; ++bit)
            sum = sum << 1 ^ (sum >> 31 ? 0x04C11DB7 : 0);
    }
    return sum;
}

} // namespace

std::optional<rtc::Bytes> OggReader::nextPacket() {
    while (_packets.empty())
        if (!readPage())
            return {};
    rtc::Bytes packet = std::move(_packets.front());
    _packets.pop_front();
    return packet;
}

bool OggReader::readPage() {
    rtc::Bytes page = readBytes(*_file, HeaderLength);
    if (page.size() < HeaderLength || !rtc::asText(page).starts_with("OggS"))
        return false;
    const size_t segments = page.back();
    const rtc::Bytes lengths = readBytes(*_file, segments);
    rtc::ByteWriter(page).bytes(lengths).bytes(readBytes(*_file, std::accumulate(lengths.begin(), lengths.end(), 0u)));

    rtc::ByteReader in(page, Little);
    in.skip(14);
    const uint32_t serial = in.u32();
    in.skip(4);
    if (in.u32() != checksumOf(page))
        return false;
    if (serial != _serial.value_or(serial))
        return true;
    _serial = serial;
    in.skip(1 + segments);
    for (const uint8_t length : lengths) {
        rtc::ByteWriter(_unfinished).bytes(in.bytes(length));
        if (length < FullSegment)
            _packets.push_back(std::exchange(_unfinished, {}));
    }
    return in.ok() && _unfinished.size() <= MaxPacketLength;
}

OggWriter::OggWriter(OutputFile file) : _file(std::move(file)), _serial(rtc::secureRandom<uint32_t>()) {}

void OggWriter::addPacket(rtc::ByteSpan packet) {
    _segmentLengths.insert(_segmentLengths.end(), packet.size() / FullSegment, FullSegment);
    _segmentLengths.push_back(packet.size() % FullSegment);
    rtc::ByteWriter(_body).bytes(packet);
}

bool OggWriter::writePage(uint64_t granule, bool last) {
    rtc::Bytes page;
    rtc::ByteWriter out(page, Little);
    out.text("OggS").u8(0).u8((_pageNumber == 0 ? FirstPage : 0) | (last ? LastPage : 0));
    out.u64(granule).u32(_serial).u32(_pageNumber++).u32(0);
    out.u8(static_cast<uint8_t>(_segmentLengths.size())).bytes(_segmentLengths).bytes(_body);
    rtc::ByteWriter(std::span(page).subspan(ChecksumOffset), Little).u32(checksumOf(page));
    _segmentLengths.clear();
    _body.clear();
    return writeBytes(*_file, page) && _file->flush();
}

} // namespace qivmme::audio
