#pragma once

#include "Common/TextDispatcher.h"

namespace support {

/// Converts the operations of "Echo.Demo" that take one String ("text") and give one ("answer"), if any.
class WordProxy final : public Common::TextProxy {
    template <class T>
    using Handle = Common::Handle<T>;
    using String = Common::String;
    using In = Handle<Common::IputStream>;
    using Out = Handle<Common::OputStream>;

    static bool hasAnswer(const String& method) { return method == "echo" || method == "param"; }

    String getName() override { return "Echo.Demo"; }

    int requestToText(const String& method, const Handle<Common::ServerCall>&, const In& params,
                      const Out& text) override {
        if (method == "unserved")
            return -1;
        String value;
        params->read(value);
        text->write("text", value);
        return 0;
    }

    int replyFromText(const String& method, const Handle<Common::ServerCall>&, const In& text,
                      const Out& reply) override {
        bool done = false;
        if (!text->read("ret", done))
            return -1;
        reply->write(done);
        if (String value; hasAnswer(method) && text->read("answer", value))
            reply->write(value);
        return 0;
    }

    /// Asks for the request's "version" until the server has named its own.
    bool requestFromText(const String&, const Handle<Common::VerList>& served, const In& text,
                         const Out& params) override {
        String value;
        short version = 0;
        text->read("version", version);
        if (!text->read("text", value))
            return false;
        params->write(short(1));
        params->write(served ? served->read(1) : version);
        params->write(value);
        return true;
    }

    bool replyToText(const String& method, int, const In& reply, const Out& text) override {
        bool done = false;
        reply->read(done);
        text->write("ret", done);
        if (String value; hasAnswer(method)) {
            reply->read(value);
            text->write("answer", value);
        }
        Common::readReason(reply);
        return true;
    }
};

} // namespace support
