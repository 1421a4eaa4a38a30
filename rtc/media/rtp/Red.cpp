#include "rtc/media/rtp/Red.h"

#include "rtc/src/toolbox/ByteReader.h"
#include "rtc/src/toolbox/ByteWriter.h"

namespace qivmme::rtp {
namespace {

constexpr uint8_t MoreBlocks = 0x80;
constexpr uint32_t MaxOffset = 0x3FFF;
constexpr uint32_t MaxLength = 0x3FF;

bool fits(const RedBlock& block) {
    return block.timestampOffset <= MaxOffset && block.data.size() <= MaxLength;
}

} // namespace

rtc::Bytes writeRed(std::span<const RedBlock> blocks) {
    rtc::Bytes payload;
    if (blocks.empty())
        return payload;
    const auto redundant = blocks.first(blocks.size() - 1);
    rtc::ByteWriter out(payload);
    for (const RedBlock& block : redundant)
        if (fits(block))
            out.u8(MoreBlocks | block.payloadType).u24(block.timestampOffset << 10 | uint32_t(block.data.size()));
    out.u8(blocks.back().payloadType);
    for (const RedBlock& block : redundant)
        if (fits(block))
            out.bytes(block.data);
    out.bytes(blocks.back().data);
    return payload;
}

std::optional<std::vector<RedBlock>> parseRed(rtc::ByteSpan payload) {
    rtc::ByteReader in(payload);
    std::vector<RedBlock> blocks;
    std::vector<size_t> lengths;
    uint8_t head = in.u8();
    for (; head & MoreBlocks; head = in.u8()) {
        const uint32_t offsetAndLength = in.u24();
        blocks.push_back({static_cast<uint8_t>(head & ~MoreBlocks), offsetAndLength >> 10, {}});
        lengths.push_back(offsetAndLength & MaxLength);
    }
    for (size_t i = 0; i < blocks.size(); ++i)
        blocks[i].data = in.bytes(lengths[i]);
    blocks.push_back({head, 0, in.rest()});
    return in.ok() ? std::optional(std::move(blocks)) : std::nullopt;
}

} // namespace qivmme::rtp
