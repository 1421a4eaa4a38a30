#include "rtc/sessions/sdp/FormatParameters.h"

#include "rtc/sessions/sdp/Words.h"

#include <algorithm>
#include <tuple>

namespace rtc::sdp {
namespace {

constexpr std::pair<const char*, PictureSize> H263Sizes[] = {
    {"SQCIF", {128, 96}}, {"QCIF", {176, 144}}, {"CIF", {352, 288}}, {"CIF4", {704, 576}}, {"CIF16", {1408, 1152}}};
constexpr size_t MaxH263Sizes = 6;

/// 0 when the product doesn't fit.
uint32_t scaled(std::optional<uint32_t> value, uint32_t factor) {
    return value && *value <= UINT32_MAX / factor ? *value * factor : 0;
}

void appendUnlessZero(std::string& list, const char* name, uint32_t value) {
    if (value != 0)
        append(list, "; ", formatText("%s=%u", name, value));
}

const char* h263NameOf(PictureSize size) {
    for (const auto& [name, standard] : H263Sizes) {
        if (standard == size)
            return name;
    }
    return nullptr;
}

H263Parameters::Size readH263Size(std::string_view name, std::string_view value) {
    if (const auto fields = words(value, ','); name == "CUSTOM" && fields.size() == 3) {
        return {{parseNumber<uint16_t>(fields[0]).value_or(0), parseNumber<uint16_t>(fields[1]).value_or(0)},
                parseNumber<uint8_t>(fields[2]).value_or(0)};
    }
    for (const auto& [known, size] : H263Sizes) {
        if (name == known)
            return {size, parseNumber<uint8_t>(value).value_or(0)};
    }
    return {};
}

/// The least and the greatest of "<key>=n", "<key>=[a-b]", "<key>=[a:step:b]" or "<key>=[a,b,c]" in a set such as
/// "[x=...,y=...]".
std::optional<std::pair<uint16_t, uint16_t>> rangeIn(std::string_view set, const std::string& key) {
    const size_t place = std::min(set.find("[" + key + "="), set.find("," + key + "="));
    if (place == set.npos)
        return std::nullopt;
    set.remove_prefix(place + key.size() + 2);
    const std::string_view values =
        set.starts_with('[') ? set.substr(1, set.find(']') - 1) : set.substr(0, set.find_first_of(",]"));
    const auto low = parseNumber<uint16_t>(values.substr(0, values.find_first_of("-:,")));
    const auto high = parseNumber<uint16_t>(values.substr(values.find_last_of("-:,") + 1));
    return low && high ? std::optional(std::pair(std::min(*low, *high), std::max(*low, *high))) : std::nullopt;
}

} // namespace

std::optional<std::string_view> parameter(std::string_view list, std::string_view name) {
    for (const std::string_view entry : words(list, ';')) {
        if (const auto [key, value] = cutAt(entry, '='); equalsIgnoringCase(trimmed(key), name))
            return trimmed(value);
    }
    return std::nullopt;
}

std::optional<uint32_t> numberParameter(std::string_view list, std::string_view name) {
    return parseNumber<uint32_t>(parameter(list, name).value_or(""));
}

AmrParameters AmrParameters::read(std::string_view text) {
    AmrParameters amr{AllModes, numberParameter(text, "octet-align").value_or(0) != 0,
                      numberParameter(text, "mode-change-period").value_or(0),
                      numberParameter(text, "mode-change-capability").value_or(0)};
    if (const auto modes = parameter(text, "mode-set")) {
        amr.modeSet = 0;
        for (const char digit : modes->substr(0, modes->find_first_not_of("012345678,")))
            amr.modeSet |= digit == ',' ? 0 : 1 << (digit - '0');
    }
    return amr;
}

std::string AmrParameters::write() const {
    std::string text;
    if (modeSet != AllModes) {
        for (int mode = 0; mode < 8; ++mode) {
            if (modeSet >> mode & 1)
                append(text, ",", std::to_string(mode));
        }
        text = "mode-set=" + (text.empty() ? "1" : text);
    }
    appendUnlessZero(text, "octet-align", octetAligned);
    appendUnlessZero(text, "mode-change-period", modeChangePeriod);
    appendUnlessZero(text, "mode-change-capability", modeChangeCapability);
    return text;
}

OpusParameters OpusParameters::read(std::string_view text) {
    return {numberParameter(text, "maxplaybackrate").value_or(0),
            numberParameter(text, "sprop-maxcapturerate").value_or(0)};
}

std::string OpusParameters::write() const {
    std::string text;
    appendUnlessZero(text, "maxplaybackrate", maxPlaybackRate);
    appendUnlessZero(text, "sprop-maxcapturerate", maxCaptureRate);
    return text;
}

H264Parameters H264Parameters::read(std::string_view text) {
    const std::string_view digits = parameter(text, "profile-level-id").value_or("");
    const uint32_t id = digits.size() <= 6 ? parseNumber<uint32_t>(digits, 16).value_or(0) : 0;
    return {static_cast<uint8_t>(id >> 16), static_cast<uint8_t>(id >> 8), static_cast<uint8_t>(id),
            numberParameter(text, "packetization-mode").value_or(0), scaled(numberParameter(text, "max-br"), 1000)};
}

std::string H264Parameters::write() const {
    return formatText("profile-level-id=%X; packetization-mode=%u", profile << 16 | constraints << 8 | level,
                      packetizationMode);
}

PictureSize PictureSize::read(std::string_view text) {
    const auto [width, height] = cutAt(text, '-');
    return {parseNumber<uint16_t>(width).value_or(0), parseNumber<uint16_t>(height).value_or(0)};
}

bool H263Parameters::isStandard(PictureSize size) {
    return h263NameOf(size) != nullptr;
}

H263Parameters H263Parameters::read(std::string_view text) {
    std::string options(text);
    std::ranges::replace(options, ';', ' ');
    H263Parameters h263;
    for (const std::string_view option : words(options)) {
        const auto [name, value] = cutAt(option, '=');
        if (name == "MaxBR")
            h263.maxBitrate = scaled(parseNumber<uint32_t>(value), 100);
        else if (const Size size = readH263Size(name, value);
                 size.size.isSet() && size.mpi != 0 && h263.sizes.size() < MaxH263Sizes)
            h263.sizes.push_back(size);
    }
    return h263;
}

std::string H263Parameters::write() const {
    std::string text;
    for (const auto& [size, mpi] : sizes) {
        const char* name = h263NameOf(size);
        append(text, " ",
               name ? formatText("%s=%d", name, mpi) : formatText("CUSTOM=%d,%d,%d", size.width, size.height, mpi));
    }
    if (maxBitrate != 0)
        append(text, " ", formatText("MaxBR=%u", maxBitrate / 100));
    return text;
}

ImageWish ImageWish::read(std::string_view text) {
    ImageWish wish;
    bool inReceiveList = false;
    for (const std::string_view set : words(text)) {
        if (set == "send" || set == "recv")
            inReceiveList = set == "recv";
        if (!inReceiveList)
            continue;
        if (const auto x = rangeIn(set, "x"), y = rangeIn(set, "y"); x && y)
            wish.size = {x->second, y->second};
        if (const auto kbps = rangeIn(set, "br"))
            std::tie(wish.minKbps, wish.maxKbps) = *kbps;
        if (const auto rate = rangeIn(set, "fr"))
            wish.frameRate = rate->second;
    }
    return wish;
}

std::string ImageWish::write() const {
    std::string sets;
    if (size.isSet()) {
        // In ten-thousandths, so that no locale has a say in the decimal point.
        const uint32_t ratio = size.width * 10'000u / size.height;
        sets = formatText("[x=[128:8:%d],y=[96:8:%d],par=[%u.%04u-%u.%04u]]", size.width, size.height, ratio / 10'000,
                          ratio % 10'000, (ratio + 1) / 10'000, (ratio + 1) % 10'000);
    }
    if (minKbps != 0 && maxKbps != 0)
        append(sets, " ", formatText("[br=[%u-%u]]", minKbps, maxKbps));
    if (frameRate != 0)
        append(sets, " ", formatText("[fr=[1-%u]]", frameRate));
    return "send * recv " + (sets.empty() ? "*" : sets);
}

std::vector<uint8_t> readPayloadList(std::string_view text) {
    std::vector<uint8_t> payloadTypes;
    for (const std::string_view number : split(text, '/')) {
        const auto payloadType = parseNumber<uint8_t>(number);
        if (!payloadType)
            return {};
        payloadTypes.push_back(*payloadType);
    }
    return payloadTypes;
}

std::string writePayloadList(const std::vector<uint8_t>& payloadTypes) {
    std::string text;
    for (const uint8_t payloadType : payloadTypes)
        append(text, "/", std::to_string(payloadType));
    return text;
}

} // namespace rtc::sdp
