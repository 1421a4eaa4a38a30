#pragma once

#include "Common/String.h"
#include "rtc/src/toolbox/Endian.h"

#include <span>

namespace Common {

/// The bytes that travel: in one piece or several, shared between copies, with room in front for headers. Numbers are
/// big-endian. Reading needs a cursor, which setReadPos() places and which copies and assignments never carry over; it
/// stays on its byte when the front grows or is cut. See ByteSequence for size(), empty(), view() and threads.
class Stream : public ByteSequence {
public:
    constexpr Stream() noexcept = default;
    Stream(const void* data, int len) : ByteSequence(BufferRef(toView(data, len), BufferRef::Headroom)) {}
    /// Shares the text's bytes.
    explicit Stream(const String& text) noexcept : ByteSequence(text) {}
    explicit Stream(BufferRef buffer) noexcept : ByteSequence(std::move(buffer)) {}
    Stream(const Stream& other) noexcept : ByteSequence(other) {}
    Stream(Stream&& other) noexcept : ByteSequence(static_cast<ByteSequence&&>(other)) { other._readPos = NoCursor; }

    Stream& operator=(Stream other) noexcept {
        change([&](BufferRef& bytes) {
            bytes = other.takeBuffer();
            _readPos = NoCursor;
        });
        return *this;
    }
    void clear() noexcept { *this = Stream(); }
    void swap(Stream& other) noexcept;

    String toString() const noexcept { return String(buffer()); }
    /// A negative `pos` counts as 0, a negative `len` means "to the end", and the range is cut at the end.
    Stream slice(int pos, int len = -1) const;
    /// As view().
    std::span<const unsigned char> bytes() const noexcept {
        return {reinterpret_cast<const unsigned char*>(view().data()), view().size()};
    }
    /// The bytes from `pos` on; none when `pos` is outside. Unlike bytes(), they stay good while this Stream lives,
    /// even when it is changed, up to the next getData() after the change.
    const unsigned char* getData(int& len, int pos = 0) const noexcept {
        return reinterpret_cast<const unsigned char*>(lendBytes(len, pos));
    }
    bool getByte(int index, unsigned char& out) const noexcept { return byteAt(index, out); }

    friend bool operator==(const Stream& left, const Stream& right) noexcept { return left.compare(right) == 0; }

    void putTailBool(bool value) { putTailByte(value); }
    void putTailByte(unsigned char value) { putTailNumber(value); }
    void putTailShort(short value) { putTailNumber(value); }
    void putTailInt(int value) { putTailNumber(value); }
    void putTailLong(long long value) { putTailNumber(value); }
    void putTail(const void* data, int len);
    void putTail(const Stream& other);
    void putTail(const Stream& other, int pos, int len) { putTail(other.slice(pos, len)); }
    Stream& operator+=(const Stream& other) {
        putTail(other);
        return *this;
    }
    friend Stream operator+(Stream left, const Stream& right) { return std::move(left += right); }

    void putHeadByte(unsigned char value) { putHeadNumber(value); }
    void putHeadShort(short value) { putHeadNumber(value); }
    void putHeadInt(int value) { putHeadNumber(value); }

    /// Both add `len` bytes, to be filled before anything else is done with the Stream; null when `len` is below 1.
    char* getTailBuf(int len);
    char* getHeadBuf(int len);

    /// Both take any `len`: below 1 nothing goes, above size() everything.
    void cutHead(int len) noexcept;
    void cutTail(int len) noexcept;

    /// Puts the bytes into one piece.
    void linearize();

    /// False, and no cursor, unless there is a byte at `pos`.
    bool setReadPos(int pos) noexcept;
    /// How many bytes lie at and behind the cursor; 0 without one.
    int remaining() const noexcept;

    /// All are false, and change nothing, when too few bytes remain.
    bool getBool(bool& out) noexcept;
    bool getByte(unsigned char& out) noexcept { return getNumber(out); }
    bool getShort(short& out) noexcept { return getNumber(out); }
    bool getInt(int& out) noexcept { return getNumber(out); }
    bool getLong(long long& out) noexcept { return getNumber(out); }
    /// False for a negative `len` and when too few bytes remain; `out` is then empty, or for a `len` above 128 holds
    /// those that were left.
    bool getStream(Stream& out, int len);

private:
    static constexpr int NoCursor = -1;

    static std::string_view toView(const void* data, int len) noexcept {
        return {static_cast<const char*>(data), static_cast<std::size_t>(len > 0 ? len : 0)};
    }

    // These three are called with the lock held.
    int unread() const noexcept { return _readPos == NoCursor ? 0 : size() - _readPos; }
    char* growHead(BufferRef& bytes, int len);
    void dropLostCursor() noexcept;

    template <class T>
    void putTailNumber(T value) {
        change([&](BufferRef& bytes) { rtc::storeBigEndian(bytes.appendSpace(sizeof value), value); });
    }

    template <class T>
    void putHeadNumber(T value) {
        change([&](BufferRef& bytes) { rtc::storeBigEndian(growHead(bytes, sizeof value), value); });
    }

    template <class T>
    bool getNumber(T& out) noexcept {
        return inspect([&](const BufferRef& bytes) {
            constexpr int Width = sizeof(T);
            if (unread() < Width)
                return false;
            char scratch[Width];
            out = rtc::loadBigEndian<T>(bytes.peek(_readPos, Width, scratch));
            _readPos += Width;
            return true;
        });
    }

    int _readPos = NoCursor;
};

/// In hexadecimal: "00 01 FF".
std::ostream& operator<<(std::ostream& out, const Stream& stream);

} // namespace Common
