#include "Common/Codec.h"

#include "Common/Exception.h"
#include "Common/ObjectId.h"
#include "rtc/src/Common/encoding/Failures.h"

namespace Common {

void readRecordVersion(IputStream& in) {
    short version = 0;
    in.read(version);
    if (version != 0)
        throw Exception("invalid stream");
}

void encode(OputStream& out, const ObjectId& id) {
    out.write(encodeObjectId(id));
}

void decode(IputStream& in, ObjectId& id) {
    String text;
    in.read(text);
    if (!decodeObjectId(text, id))
        throwReadFailed();
}

void textWrite(OputStream& out, const String& name, const StrStrMap& map) {
    out.writeStart(name);
    for (const auto& [key, value] : map)
        out.write(key, value);
    out.writeEnd();
}

bool textRead(IputStream& in, const String& name, StrStrMap& map, int index) {
    map.clear();
    if (!in.readStart(name, index))
        return false;
    StrSet keys;
    in.getNames(keys);
    for (const String& key : keys) {
        if (String value; in.read(key, value))
            map.emplace(key, std::move(value));
    }
    in.readEnd();
    return true;
}

} // namespace Common
