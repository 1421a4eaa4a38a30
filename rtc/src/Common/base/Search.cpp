#include "rtc/src/Common/base/Search.h"

namespace Common {
namespace {

constexpr std::size_t NotFound = std::string_view::npos;

/// The first place in the piece from `start` to `end` where the needle would reach beyond it.
int firstStraddle(int start, int end, std::string_view needle) {
    return std::max(start, end - static_cast<int>(needle.size()) + 1);
}

} // namespace

int findFirst(const BufferRef& bytes, std::string_view needle, int pos) noexcept {
    int end = 0;
    for (const BufferRef& piece : bytes.pieces()) {
        const int start = std::exchange(end, end + piece.size());
        if (const std::size_t found = piece.view().find(needle, std::max(pos - start, 0)); found != NotFound)
            return start + static_cast<int>(found);
        for (int at = std::max(pos, firstStraddle(start, end, needle)); at < end && end < bytes.size(); ++at)
            if (standsAt(bytes, needle, at))
                return at;
    }
    return -1;
}

int findLast(const BufferRef& bytes, std::string_view needle, int pos) noexcept {
    const auto pieces = bytes.pieces();
    int start = bytes.size();
    for (auto piece = pieces.rbegin(); piece != pieces.rend(); ++piece) {
        const int end = std::exchange(start, start - piece->size());
        if (pos < start)
            continue;
        for (int at = std::min(pos, end - 1); at >= firstStraddle(start, end, needle); --at)
            if (standsAt(bytes, needle, at))
                return at;
        if (const std::size_t found = piece->view().rfind(needle, pos - start); found != NotFound)
            return start + static_cast<int>(found);
    }
    return -1;
}

int findAnyOf(const BufferRef& bytes, std::string_view set, int pos) noexcept {
    int start = 0;
    for (const BufferRef& piece : bytes.pieces()) {
        if (const std::size_t found = piece.view().find_first_of(set, std::max(pos - start, 0)); found != NotFound)
            return start + static_cast<int>(found);
        start += piece.size();
    }
    return -1;
}

} // namespace Common
