#include "rtc/media/video/codecs/h263/Packetisation.h"

#include "rtc/media/video/codecs/h263/PictureHeader.h"
#include "rtc/src/toolbox/Bits.h"

#include <algorithm>

namespace qivmme::h263 {
namespace {

// A payload that begins with the picture or with a group of blocks has a short header (mode A), and one that begins
// with another block a longer one (mode B). Only a peer's pictures have the longest (mode C).
constexpr size_t HeaderLengthA = 4;
constexpr size_t HeaderLengthB = 8;
constexpr size_t HeaderLengthC = 12;

/// Where a picture may be cut. Without a block it is the start of a group, or the picture's start or end.
struct Place {
    size_t bit = 0;
    const H263Block* block = nullptr;
};

/// In our own pictures a group's start code begins with a byte.
bool startsGroup(rtc::ByteSpan picture, size_t at) {
    return picture[at] == 0 && picture[at + 1] == 0 && picture[at + 2] >= 0x84;
}

/// In their order, from the picture's start to its end.
std::vector<Place> placesIn(const H263Picture& picture) {
    std::vector<Place> places{{}};
    for (size_t at = 1; at + 2 < picture.data.size(); ++at)
        if (startsGroup(picture.data, at))
            places.push_back({8 * at});
    for (const H263Block& block : picture.blocks)
        places.push_back({block.bitPosition, &block});
    places.push_back({8 * picture.data.size()});
    std::ranges::stable_sort(places, {}, &Place::bit);
    return places;
}

/// The last place to which a payload from `begin` can reach: better a group's start than a block within one, unless
/// much room would be left. When none can be reached, the next one.
std::vector<Place>::const_iterator endOfPiece(const std::vector<Place>& places,
                                              std::vector<Place>::const_iterator begin, size_t maxPayload) {
    const size_t room = 8 * (maxPayload - (begin->block ? HeaderLengthB : HeaderLengthA));
    const size_t start = begin->bit & ~size_t{7};
    const auto next = std::ranges::find_if(begin, places.end(), [&](const Place& p) { return p.bit > begin->bit; });
    auto end = next;
    for (auto place = next; place != places.end() && place->bit - start <= room; ++place)
        if (!place->block || end->block || end->bit - start < room / 2)
            end = place;
    return end;
}

void writeHeader(const PictureHeader& picture, const Place& begin, const Place& end, rtc::Bytes& payload) {
    rtc::BitWriter out(payload);
    out.flag(begin.block).flag(false).bits(begin.bit % 8, 3).bits(-end.bit % 8, 3).bits(picture.sourceFormat, 3);
    if (!begin.block) {
        out.flag(!picture.keyFrame).bits(picture.options, 3).bits(0, 4 + 2 + 3).bits(picture.temporalReference, 8);
        return;
    }
    out.bits(begin.block->quantiser, 5).bits(begin.block->group, 5).bits(begin.block->address, 9).bits(0, 2);
    out.flag(!picture.keyFrame).bits(picture.options, 3);
    for (const int8_t motion : begin.block->motion)
        out.bits(static_cast<uint8_t>(motion) & 0x7F, 7);
}

size_t headerLength(uint8_t firstByte) {
    return !(firstByte & 0x80) ? HeaderLengthA : !(firstByte & 0x40) ? HeaderLengthB : HeaderLengthC;
}

} // namespace

std::vector<rtc::Bytes> packetise(const H263Picture& picture, size_t maxPayload) {
    const auto header = PictureHeader::read(picture.data);
    if (!header)
        return {};
    std::vector<rtc::Bytes> payloads;
    const std::vector<Place> places = placesIn(picture);
    for (auto begin = places.begin(); begin->bit < places.back().bit;) {
        const auto end = endOfPiece(places, begin, maxPayload);
        rtc::Bytes& payload = payloads.emplace_back();
        writeHeader(*header, *begin, *end, payload);
        payload.insert(payload.end(), picture.data.begin() + std::ptrdiff_t(begin->bit / 8),
                       picture.data.begin() + std::ptrdiff_t((end->bit + 7) / 8));
        begin = end;
    }
    return payloads;
}

bool mayStartFrame(rtc::ByteSpan payload) {
    return payload.size() > HeaderLengthA && !(payload[0] & 0x80) &&
           PictureHeader::read(payload.subspan(HeaderLengthA)).has_value();
}

bool depacketise(rtc::ByteSpan payload, rtc::Bytes& frame) {
    const size_t length = payload.empty() ? 0 : headerLength(payload[0]);
    if (payload.size() <= length)
        return false;
    const unsigned skippedBits = payload[0] >> 3 & 7;
    const unsigned missingBits = payload[0] & 7;
    const rtc::ByteSpan piece = payload.subspan(length);
    const auto first = static_cast<uint8_t>(piece[0] & 0xFF >> skippedBits);
    if (skippedBits > 0 && !frame.empty())
        frame.back() |= first;
    else
        frame.push_back(first);
    frame.insert(frame.end(), piece.begin() + 1, piece.end());
    frame.back() &= static_cast<uint8_t>(0xFF << missingBits);
    return true;
}

} // namespace qivmme::h263
