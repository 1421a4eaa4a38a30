#include "rtc/sessions/sdp/Attributes.h"

#include "rtc/sessions/sdp/Words.h"

#include <algorithm>

namespace rtc::sdp {
namespace {

constexpr std::pair<Encoding, const char*> Names[] = {
    {Encoding::Pcmu, "PCMU"},
    {Encoding::Gsm, "GSM"},
    {Encoding::Pcma, "PCMA"},
    {Encoding::G722, "G722"},
    {Encoding::G729, "G729"},
    {Encoding::H264, "H264"},
    {Encoding::Ilbc, "iLBC"},
    {Encoding::Amr, "AMR"},
    {Encoding::AmrWb, "AMR-WB"},
    {Encoding::Isac, "iSAC"},
    {Encoding::Opus, "opus"},
    {Encoding::H264Svc, "H264-SVC"},
    {Encoding::H263, "H263"},
    {Encoding::Vp8, "VP8"},
    {Encoding::TelephoneEvent, "telephone-event"},
    {Encoding::Red, "red"},
    {Encoding::ParityFec, "parityfec"},
    {Encoding::UlpFec, "ulpfec"},
    {Encoding::Rtx, "rtx"},
};

constexpr Encoding Other = Encoding::Other;
constexpr Format StaticFormats[] = {
    {0, Encoding::Pcmu, 8000},  {3, Encoding::Gsm, 8000},    {4, Other, 8000},
    {5, Other, 8000},           {6, Other, 16000},           {7, Other, 8000},
    {8, Encoding::Pcma, 8000},  {9, Encoding::G722, 8000},   {11, Other, 44100},
    {12, Other, 8000},          {13, Other, 8000},           {14, Other, 90000},
    {15, Other, 8000},          {16, Other, 11025},          {17, Other, 22050},
    {18, Encoding::G729, 8000}, {25, Other, 90000},          {26, Other, 90000},
    {28, Other, 90000},         {31, Other, 90000},          {32, Other, 90000},
    {33, Other, 90000},         {34, Encoding::H263, 90000},
};

constexpr std::pair<Direction, const char*> Directions[] = {
    {{true, true}, "sendrecv"}, {{true, false}, "sendonly"}, {{false, true}, "recvonly"}, {{false, false}, "inactive"}};

std::optional<Direction> directionNamed(std::string_view word) {
    for (const auto& [direction, name] : Directions) {
        if (word == name)
            return direction;
    }
    return std::nullopt;
}

} // namespace

Encoding encodingOf(std::string_view name) {
    for (const auto& [encoding, known] : Names) {
        if (equalsIgnoringCase(name, known))
            return encoding;
    }
    return Other;
}

const char* nameOf(Encoding encoding) {
    for (const auto& [known, name] : Names) {
        if (known == encoding)
            return name;
    }
    return "unknown";
}

std::optional<Format> staticFormat(uint8_t payloadType) {
    const Format* found = std::ranges::find(StaticFormats, payloadType, &Format::payloadType);
    return found == std::end(StaticFormats) ? std::nullopt : std::optional(*found);
}

std::vector<Format> rtpMaps(const Media& media) {
    std::vector<Format> formats;
    for (const std::string_view value : media.values("rtpmap")) {
        const auto [number, mapping] = cutAt(value, ' ');
        const auto [name, numbers] = cutAt(trimmed(mapping), '/');
        const auto [rate, channels] = cutAt(numbers, '/');
        const auto payloadType = parseNumber<uint8_t>(number);
        const auto clockRate = parseNumber<uint32_t>(rate);
        const Encoding encoding = encodingOf(name);
        const bool hasOurChannels =
            channels.empty() || channels == "1" || encoding == Encoding::Opus || encoding == Encoding::Red;
        // RTP has seven bits for it.
        if (payloadType && *payloadType < 128 && clockRate)
            formats.push_back({*payloadType, hasOurChannels ? encoding : Other, *clockRate});
    }
    return formats;
}

std::optional<Format> mappedFormat(const Media& media, Encoding encoding) {
    for (const Format& format : rtpMaps(media)) {
        if (format.encoding == encoding)
            return format;
    }
    return std::nullopt;
}

bool addFormat(Media& media, const Format& format) {
    media.formats.push_back(std::to_string(format.payloadType));
    if (const auto assigned = staticFormat(format.payloadType); assigned && assigned->encoding == format.encoding)
        return false;
    addValueFor(media, "rtpmap", format.payloadType, formatText("%s/%u", nameOf(format.encoding), format.clockRate));
    return true;
}

std::optional<std::string_view> valueFor(const Media& media, std::string_view attribute, uint8_t payloadType) {
    for (const std::string_view value : media.values(attribute)) {
        if (const auto [number, rest] = cutAt(value, ' '); parseNumber<uint8_t>(number) == payloadType)
            return trimmed(rest);
    }
    return std::nullopt;
}

void addValueFor(Media& media, std::string_view attribute, uint8_t payloadType, std::string_view value) {
    media.attributes.push_back({std::string(attribute), std::to_string(payloadType).append(" ").append(value)});
}

std::optional<uint16_t> numberOf(const Media& media, std::string_view attribute) {
    const auto values = media.values(attribute);
    return values.empty() ? std::nullopt : parseNumber<uint16_t>(trimmed(values.front()));
}

Direction directionOf(const Media& media) {
    for (const Attribute& attribute : media.attributes) {
        if (const auto direction = directionNamed(attribute.name))
            return *direction;
    }
    return {};
}

void addDirection(Media& media, Direction direction) {
    for (const auto& [named, name] : Directions) {
        if (named == direction && direction != Direction())
            media.attributes.push_back({name});
    }
}

std::vector<Feedback> feedbackOf(const Media& media) {
    std::vector<Feedback> result;
    for (const std::string_view value : media.values("rtcp-fb")) {
        if (const auto fields = words(value); fields.size() >= 2)
            result.push_back({fields[0], fields[1], fields.size() > 2 ? fields[2] : ""});
    }
    return result;
}

void useFeedbackProfile(Media& media) {
    if (media.profile == "RTP/AVP" || media.profile == "RTP/SAVP")
        media.profile += 'F';
}

std::optional<HeaderExtension> headerExtension(const Media& media, std::string_view uri) {
    for (const std::string_view value : media.values("extmap")) {
        const auto fields = words(value);
        if (fields.size() < 2 || fields[1] != uri)
            continue;
        const auto [number, word] = cutAt(fields[0], '/');
        const auto id = parseNumber<uint16_t>(number);
        const auto direction = word.empty()                       ? Direction()
                               : word == "send" || word == "recv" ? Direction{word == "send", word == "recv"}
                                                                  : directionNamed(word);
        if (id && direction)
            return HeaderExtension{*id, *direction};
    }
    return std::nullopt;
}

void addHeaderExtension(Media& media, std::string_view uri, const HeaderExtension& extension) {
    const auto [sends, receives] = extension.direction;
    const char* word = sends && receives ? "" : sends ? "/send" : receives ? "/recv" : "/inactive";
    media.attributes.push_back({"extmap", (std::to_string(extension.id) + word + " ").append(uri)});
}

} // namespace rtc::sdp
