#pragma once

#include "Common/Exception.h"
#include "Common/IputStream.h"
#include "Common/OputStream.h"
#include "fuzz/rtc/Common/encoding/Require.h"

/// Reads every member below the current node as every type.
inline void readEverything(Common::IputStream& in) {
    Common::StrSet names;
    in.getNames(names);
    for (const Common::String& name : names) {
        for (int index = -1; index <= in.getCount(name); ++index) {
            std::tuple<bool, short, long long, double, Common::String, Common::Stream> values;
            std::apply([&](auto&... value) { (in.read(name, value, index), ...); }, values);
            if (in.readStart(name, index)) {
                readEverything(in);
                in.readEnd();
            }
        }
    }
}

/// Reads `text` as a whole document; empty when it is none.
inline Common::Handle<Common::IputStream> readDocument(Common::StreamType type, const Common::String& text) {
    Common::Handle<Common::IputStream> in;
    try {
        in = Common::IputStream::create(type, text);
    } catch (const Common::Exception&) {
        return nullptr;
    }
    readEverything(*in);
    return in;
}

/// Whatever a member is called, the document has that one member.
inline void checkAsName(Common::StreamType type, const Common::String& name) {
    const auto out = Common::OputStream::create(type);
    out->write(name, 1);
    Common::StrSet names;
    Common::IputStream::create(out->getStream())->getNames(names);
    require(names == Common::StrSet{name.c_str()});
}
