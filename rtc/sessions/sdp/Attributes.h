#pragma once

#include "rtc/sessions/sdp/Description.h"

// The attributes of an RTP media description. One that is malformed reads as missing.
namespace rtc::sdp {

/// The encodings that negotiation knows by name.
enum class Encoding : uint8_t {
    Pcmu = 0,
    Gsm = 1,
    Pcma = 3,
    G722 = 4,
    G729 = 11,
    H264 = 19,
    Ilbc = 22,
    Amr = 26,
    AmrWb = 27,
    Isac = 49,
    Opus = 51,
    H264Svc = 53,
    H263,
    Vp8,
    TelephoneEvent,
    ParityFec,
    UlpFec,
    Red,
    Rtx,
    Other = 255,
};

/// Whatever its case.
Encoding encodingOf(std::string_view name);
const char* nameOf(Encoding encoding);

struct Format {
    uint8_t payloadType = 0;
    Encoding encoding = Encoding::Other;
    uint32_t clockRate = 0;

    bool operator==(const Format&) const = default;
};

/// What RFC 3551 has assigned to the payload type; nothing for the others, and for stereo.
std::optional<Format> staticFormat(uint8_t payloadType);
/// All "a=rtpmap", in order. An encoding with several channels is an `Other`, except for Opus, which always names two,
/// and the redundancy that carries it.
std::vector<Format> rtpMaps(const Media& media);
/// The first of them for the encoding.
std::optional<Format> mappedFormat(const Media& media, Encoding encoding);
/// Adds the payload type to the media line and, unless it is the encoding's static one, an "a=rtpmap". True when it did
/// the latter.
bool addFormat(Media& media, const Format& format);

/// The text of the first attribute of that name for the payload type, such as that of "a=fmtp:96 ...".
std::optional<std::string_view> valueFor(const Media& media, std::string_view attribute, uint8_t payloadType);
void addValueFor(Media& media, std::string_view attribute, uint8_t payloadType, std::string_view value);

/// That of "a=ptime" and the like.
std::optional<uint16_t> numberOf(const Media& media, std::string_view attribute);

struct Direction {
    bool sends = true;
    bool receives = true;

    bool operator==(const Direction&) const = default;
};

/// Both ways when none is stated, and that is not written either.
Direction directionOf(const Media& media);
void addDirection(Media& media, Direction direction);

/// An "a=rtcp-fb" (RFC 4585): the payload type or "*", the type and its parameter.
struct Feedback {
    std::string_view format;
    std::string_view type;
    std::string_view parameter;
};

std::vector<Feedback> feedbackOf(const Media& media);
/// From "RTP/AVP" to "RTP/AVPF", and from "RTP/SAVP" to "RTP/SAVPF".
void useFeedbackProfile(Media& media);

/// An "a=extmap" (RFC 5285). Our peers write its directions as "send" and "recv"; the standard words are read too.
struct HeaderExtension {
    uint16_t id = 0;
    Direction direction{};
};

std::optional<HeaderExtension> headerExtension(const Media& media, std::string_view uri);
void addHeaderExtension(Media& media, std::string_view uri, const HeaderExtension& extension);

} // namespace rtc::sdp
