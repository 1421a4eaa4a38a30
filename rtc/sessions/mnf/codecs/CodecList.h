#pragma once

#include "rtc/sessions/sdp/Attributes.h"

#include <algorithm>

// What the lists of the voice and of the video codecs have in common. A `Codec` derives from sdp::Format.
namespace rtc::mnf {

/// The offer's formats in its order, without repeats and without those that are no codecs. Log lines begin with
/// `logPrefix`.
std::vector<sdp::Format> offeredCodecs(const sdp::Media& offer, size_t limit, const char* logPrefix);

/// The first of that encoding, or null.
template <class Codec>
const Codec* findCodec(const std::vector<Codec>& codecs, sdp::Encoding encoding) {
    const auto found = std::ranges::find(codecs, encoding, &sdp::Format::encoding);
    return found == codecs.end() ? nullptr : &*found;
}

/// Ours for a format of the peer's, or null. At another clock rate an encoding is another codec.
template <class Codec>
const Codec* findMatch(const std::vector<Codec>& own, const sdp::Format& remote) {
    const Codec* const found = findCodec(own, remote.encoding);
    return found && found->clockRate == remote.clockRate ? found : nullptr;
}

template <class Codec>
bool differInFirst(const std::vector<Codec>& one, const std::vector<Codec>& other) {
    return one.empty() || other.empty() || one.front() != other.front();
}

/// Those that the engine has to be told of. It has one entry for each encoding, which the first of them gets.
template <class Codec>
std::vector<Codec> codecsToApply(const std::vector<Codec>& codecs, const std::vector<Codec>& applied) {
    std::vector<Codec> result;
    for (const Codec& codec : codecs) {
        const Codec* before = findCodec(applied, codec.encoding);
        if (findCodec(codecs, codec.encoding) == &codec && (!before || *before != codec))
            result.push_back(codec);
    }
    return result;
}

} // namespace rtc::mnf
