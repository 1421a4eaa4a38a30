#pragma once

#include "Common/Handle.h"
#include "Common/Stream.h"
#include "Common/StreamType.h"

#include <bit>

namespace Common {

/// Encodes values. The binary form takes them by position, the text forms by name; what belongs to the other kind
/// throws the Exception "not support". One thread at a time uses it.
class OputStream : public virtual Shared {
public:
    /// Throws "invalid stream type" for what is no StreamType.
    static Handle<OputStream> create(int type = StreamBinary);

    virtual int getType() const = 0;
    /// All that was written so far, behind the form byte.
    virtual Stream getStream() const = 0;

    // By position: big-endian numbers; bytes behind their count.

    void write(bool value) { writeNumber<unsigned char>(value); }
    void write(unsigned char value) { writeNumber(value); }
    void write(short value) { writeNumber(value); }
    void write(int value) { writeNumber(value); }
    void write(long value) { writeNumber<long long>(value); }
    void write(long long value) { writeNumber(value); }
    void write(float value) { writeNumber(std::bit_cast<int>(value)); }
    void write(double value) { writeNumber(std::bit_cast<long long>(value)); }
    void write(const String& value) { writeCounted(value.buffer()); }
    void write(const Stream& value) { writeCounted(value.buffer()); }
    void write(const char* value) { write(String(value)); }

    // By name: a tree, whose members are printed in the order of their names.

    /// The text, without the form byte.
    virtual String getText() const;
    /// Makes JSON print the member as an array even when it is written once.
    virtual void markArray(const String& name);
    /// Opens a new member, which takes what is written up to writeEnd().
    virtual void writeStart(const String& name);
    virtual void writeEnd();

    void write(const String& name, bool value) { writeLiteral(name, value ? "true" : "false"); }
    void write(const String& name, int value) { writeLiteral(name, String(value)); }
    void write(const String& name, long value) { writeLiteral(name, String(value)); }
    void write(const String& name, long long value) { writeLiteral(name, String(value)); }
    /// Throws for a value that is not finite: neither text form can carry it.
    void write(const String& name, double value);
    /// The text ends at its first NUL.
    void write(const String& name, const String& value) { writeText(name, value); }
    void write(const String& name, const char* value) { writeText(name, value); }
    /// An encoded stream of this same form is nested as it is; any other goes as by writeData().
    void write(const String& name, const Stream& value) { writeNested(name, value); }
    /// In Base64.
    virtual void writeData(const String& name, const Stream& value);

protected:
    /// Adds `len` bytes and tells where to write them.
    virtual char* extend(int len);
    /// A long range is shared instead of copied.
    virtual void append(const BufferRef& bytes);
    virtual void writeLiteral(const String& name, const String& literal);
    virtual void writeText(const String& name, const String& value);
    virtual void writeNested(const String& name, const Stream& value);

private:
    template <class T>
    void writeNumber(T value) {
        rtc::storeBigEndian(extend(sizeof value), value);
    }
    void writeCounted(const BufferRef& bytes) {
        write(bytes.size());
        append(bytes);
    }
};

/// Whether the XML form takes `name` for a member's; writing under any other throws.
bool isXmlName(const String& name);

} // namespace Common
