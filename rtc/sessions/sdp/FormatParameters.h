#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The texts behind "a=fmtp:<payload type> ", "a=imageattr:" and "a=framesize:". Reading skips what is unknown or
// malformed.
namespace rtc::sdp {

/// The value of `name` in a list such as "a=1; b = 2", whatever the name's case.
std::optional<std::string_view> parameter(std::string_view list, std::string_view name);
std::optional<uint32_t> numberParameter(std::string_view list, std::string_view name);

/// RFC 4867.
struct AmrParameters {
    static constexpr uint8_t AllModes = 0xff;

    /// A bit for each of the modes 0 to 7.
    uint8_t modeSet = AllModes;
    bool octetAligned = false;
    uint32_t modeChangePeriod = 0;
    uint32_t modeChangeCapability = 0;

    static AmrParameters read(std::string_view text);
    /// Empty when all are at their defaults.
    std::string write() const;
    bool operator==(const AmrParameters&) const = default;
};

/// RFC 7587. 0 is not written.
struct OpusParameters {
    uint32_t maxPlaybackRate = 0;
    uint32_t maxCaptureRate = 0;

    static OpusParameters read(std::string_view text);
    std::string write() const;
    bool operator==(const OpusParameters&) const = default;
};

/// RFC 6184.
struct H264Parameters {
    uint8_t profile = 0;
    uint8_t constraints = 0;
    uint8_t level = 0;
    uint32_t packetizationMode = 0;
    /// In bit/s. It is read, but not written.
    uint32_t maxBitrate = 0;

    static H264Parameters read(std::string_view text);
    std::string write() const;
    bool operator==(const H264Parameters&) const = default;
};

struct PictureSize {
    uint16_t width = 0;
    uint16_t height = 0;

    bool isSet() const { return width != 0 && height != 0; }
    uint32_t area() const { return uint32_t{width} * height; }
    /// "<width>-<height>", as in "a=framesize".
    static PictureSize read(std::string_view text);
    bool operator==(const PictureSize&) const = default;
};

/// RFC 4629, with the options apart by blanks.
struct H263Parameters {
    struct Size {
        PictureSize size;
        /// The frame rate is 30 divided by this; never 0.
        uint8_t mpi = 1;

        bool operator==(const Size&) const = default;
    };

    /// At most six.
    std::vector<Size> sizes;
    /// In bit/s.
    uint32_t maxBitrate = 0;

    /// Whether H.263 has a name for the size, such as "CIF".
    static bool isStandard(PictureSize size);
    static H263Parameters read(std::string_view text);
    std::string write() const;
    bool operator==(const H263Parameters&) const = default;
};

/// What a side wishes to receive: the "recv" list of RFC 6236, where our peers have added sets for the bit rate and the
/// frame rate. 0 is not stated.
struct ImageWish {
    PictureSize size;
    uint32_t minKbps = 0;
    uint32_t maxKbps = 0;
    uint32_t frameRate = 0;

    /// Of a range or a list of values it takes the greatest.
    static ImageWish read(std::string_view text);
    std::string write() const;
    bool operator==(const ImageWish&) const = default;
};

/// RFC 2198: payload types apart by "/". Empty unless all of them are valid.
std::vector<uint8_t> readPayloadList(std::string_view text);
std::string writePayloadList(const std::vector<uint8_t>& payloadTypes);

} // namespace rtc::sdp
