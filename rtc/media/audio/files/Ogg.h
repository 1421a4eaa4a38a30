#pragma once

#include "rtc/media/sound/SoundFile.h"

#include <deque>
#include <optional>

namespace qivmme::audio {

// One logical stream of packets in an Ogg file (RFC 3533).

class OggReader {
public:
    explicit OggReader(InputFile file) : _file(std::move(file)) {}

    /// None at the end, at a damaged page, and at a packet of more than a megabyte.
    std::optional<rtc::Bytes> nextPacket();

private:
    bool readPage();

    InputFile _file;
    std::optional<uint32_t> _serial;
    std::deque<rtc::Bytes> _packets;
    rtc::Bytes _unfinished;
};

class OggWriter {
public:
    explicit OggWriter(OutputFile file);

    /// A page has room for 255 segments, of which a packet takes one for each 255 bytes begun or filled.
    void addPacket(rtc::ByteSpan packet);
    /// `granule` is the codec's position after the page's last packet.
    bool writePage(uint64_t granule, bool last = false);

private:
    OutputFile _file;
    uint32_t _serial;
    uint32_t _pageNumber = 0;
    rtc::Bytes _segmentLengths;
    rtc::Bytes _body;
};

} // namespace qivmme::audio
