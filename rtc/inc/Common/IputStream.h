#pragma once

#include "Common/Containers.h"
#include "Common/Handle.h"
#include "Common/StreamType.h"

#include <bit>

namespace Common {

/// Decodes what an OputStream has encoded. The binary form gives values by position, the text forms by name; what
/// belongs to the other kind throws the Exception "not support". One thread at a time uses it.
class IputStream : public virtual Shared {
public:
    /// The first byte tells the form. Throws when that is missing or unknown, or when a text form is malformed.
    static Handle<IputStream> create(const Stream& encoded);
    /// For an XML or JSON text, which has no form byte.
    static Handle<IputStream> create(int type, const String& text);

    virtual int getType() const = 0;
    /// The whole input behind its form byte, whatever has been read.
    virtual Stream getStream() const = 0;

    // By position. When the bytes run out they throw "read stream failed", and leave `value` as it was.

    void read(bool& value) { value = readNumber<unsigned char>() != 0; }
    void read(unsigned char& value) { value = readNumber<unsigned char>(); }
    void read(short& value) { value = readNumber<short>(); }
    void read(int& value) { value = readNumber<int>(); }
    void read(long& value) { value = readNumber<long long>(); }
    void read(long long& value) { value = readNumber<long long>(); }
    void read(float& value) { value = std::bit_cast<float>(readNumber<int>()); }
    void read(double& value) { value = std::bit_cast<double>(readNumber<long long>()); }
    void read(String& value) { value = String(takeBuffer(readNumber<int>(), 0)); }
    void read(Stream& value) { value = Stream(takeBuffer(readNumber<int>(), BufferRef::Headroom)); }

    // By name; `index` counts the members of one name. For a missing member they are false and leave `value` as it was.

    /// Adds the names of the current node's members.
    virtual void getNames(StrSet& names) const;
    virtual int getCount(const String& name) const;
    /// Makes a member the current node, up to readEnd().
    virtual bool readStart(const String& name, int index = 0);
    virtual void readEnd();

    virtual bool read(const String& name, bool& value, int index = 0);
    bool read(const String& name, unsigned char& value, int index = 0) { return readAs<int>(name, value, index); }
    bool read(const String& name, short& value, int index = 0) { return readAs<int>(name, value, index); }
    virtual bool read(const String& name, int& value, int index = 0);
    bool read(const String& name, long& value, int index = 0) { return readAs<long long>(name, value, index); }
    virtual bool read(const String& name, long long& value, int index = 0);
    bool read(const String& name, float& value, int index = 0) { return readAs<double>(name, value, index); }
    virtual bool read(const String& name, double& value, int index = 0);
    virtual bool read(const String& name, String& value, int index = 0);
    /// A member with members gives an encoded stream of this form; any other is read as by readData().
    virtual bool read(const String& name, Stream& value, int index = 0);
    /// From Base64; false too when it is none.
    virtual bool readData(const String& name, Stream& value, int index = 0);

protected:
    /// Both consume the next `len` bytes; take() is for one number, and good until the next.
    virtual const char* take(int len);
    virtual BufferRef takeBuffer(int len, int headroom);

private:
    template <class T>
    T readNumber() {
        return rtc::loadBigEndian<T>(take(sizeof(T)));
    }

    template <class Read, class T>
    bool readAs(const String& name, T& value, int index) {
        Read wide{};
        if (!read(name, wide, index))
            return false;
        value = static_cast<T>(wide);
        return true;
    }
};

} // namespace Common
