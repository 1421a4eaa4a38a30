#pragma once

#include "rtc/src/toolbox/Bytes.h"

#include <fstream>
#include <optional>

// Files of packets in the "rtpdump" format, which network analysers read.
namespace qivmme::rtp {

class RtpDumpWriter {
public:
    /// None when the file can't be written.
    static std::optional<RtpDumpWriter> open(const std::string& path, int64_t nowMs);
    /// RTP or RTCP.
    void write(rtc::ByteSpan packet, int64_t nowMs);

private:
    std::ofstream _file;
    int64_t _startMs = 0;
};

class RtpDumpReader {
public:
    struct Record {
        uint32_t offsetMs = 0; ///< from the start of the dump
        rtc::Bytes packet;
    };

    /// None for a file that is missing or is no dump.
    static std::optional<RtpDumpReader> open(const std::string& path);
    /// None at the end, and from the first damaged record on.
    std::optional<Record> next();

private:
    std::optional<rtc::Bytes> read(size_t count);

    std::ifstream _file;
};

} // namespace qivmme::rtp
