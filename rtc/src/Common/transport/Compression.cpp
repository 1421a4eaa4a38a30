#include "rtc/src/Common/transport/Compression.h"

#include <algorithm>
#include <bzlib.h>
#include <memory>

namespace Common {
namespace {

constexpr int LengthSize = 4;

/// The library only reads it.
char* asInput(std::string_view bytes) {
    return const_cast<char*>(bytes.data());
}

} // namespace

bool zipData(Stream& payload) {
    const int room = payload.size() * 3 / 4 - LengthSize - 1;
    if (room < 1)
        return false;
    Stream zipped;
    zipped.putTailInt(payload.size());
    auto used = unsigned(room);
    if (BZ2_bzBuffToBuffCompress(zipped.getTailBuf(room), &used, asInput(payload.view()), unsigned(payload.size()),
                                 /*blockSize100k=*/1, /*verbosity=*/0, /*workFactor=*/0) != BZ_OK)
        return false;
    zipped.cutTail(room - int(used));
    payload = std::move(zipped);
    return true;
}

unsigned unzippedLength(const Stream& zipped) {
    return zipped.size() < LengthSize ? 0 : rtc::loadBigEndian<unsigned>(zipped.view().data());
}

std::optional<Stream> unzipData(const Stream& zipped) {
    bz_stream state{};
    if (BZ2_bzDecompressInit(&state, /*verbosity=*/0, /*small=*/0) != BZ_OK)
        return std::nullopt;
    const std::unique_ptr<bz_stream, int (*)(bz_stream*)> end(&state, BZ2_bzDecompressEnd);
    state.next_in = asInput(zipped.view().substr(LengthSize));
    state.avail_in = unsigned(zipped.size() - LengthSize);

    // The output grows with what the stream really gives, not with what it announces.
    const int length = int(unzippedLength(zipped));
    Stream plain;
    int status = BZ_OK;
    while (status == BZ_OK && state.avail_out == 0 && plain.size() < length) {
        const int step = std::min(length - plain.size(), std::max(plain.size(), 1 << 16));
        state.next_out = plain.getTailBuf(step);
        state.avail_out = unsigned(step);
        status = BZ2_bzDecompress(&state);
    }
    if (status != BZ_STREAM_END || state.avail_in != 0 || state.avail_out != 0 || plain.size() != length)
        return std::nullopt;
    return plain;
}

} // namespace Common
