#pragma once

#include <cstddef>

namespace Common {

class Buffer;

/// The pool of Buffer records, which never go back to the heap. Each thread keeps a few at hand and takes no lock for
/// those; it trades with a common stock by the batch. Any thread may use it, also before main() and after it.
class BufferResources {
public:
    static constexpr std::size_t BatchSize = 32;

    /// An empty record with one reference.
    static Buffer& take();
    /// Empties it. It need not be the thread that took it.
    static void release(Buffer& record) noexcept;

    /// How many records there are, in use or not.
    static std::size_t recordCount();
};

} // namespace Common
