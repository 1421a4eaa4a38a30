#include "rtc/src/Common/transport/Messages.h"

#include "Common/Codec.h"
#include "Common/Exception.h"

namespace Common {
namespace {

/// Far more than any caller sends. Each takes twenty times its bytes on the wire.
constexpr int MaxCallParams = 4096;

StrStrMap readCallParams(IputStream& in) {
    int count = 0;
    in.read(count);
    StrStrMap params;
    for (; count > 0; --count) {
        String key, value;
        in.read(key);
        in.read(value);
        if (value.empty())
            params.erase(key);
        else
            params.insert_or_assign(params.end(), std::move(key), std::move(value));
        if (params.size() > MaxCallParams)
            throw Exception("too many call params");
    }
    return params;
}

} // namespace

Stream encodeRequest(int callId, const StrStrMap& callParams, const String& command, const Stream& params) {
    const auto out = OputStream::create();
    encode(*out, std::tie(callId, callParams, command, params));
    return out->getStream();
}

Request decodeRequest(const Stream& message) {
    const auto in = IputStream::create(message);
    Request request;
    in->read(request.callId);
    request.callParams = readCallParams(*in);
    decode(*in, std::tie(request.command, request.params));
    return request;
}

Stream encodeReply(const Reply& reply) {
    const auto out = OputStream::create();
    encode(*out, std::tie(reply.callId, reply.result, reply.data));
    return out->getStream();
}

Reply decodeReply(const Stream& message) {
    Reply reply;
    decode(*IputStream::create(message), std::tie(reply.callId, reply.result, reply.data));
    return reply;
}

} // namespace Common
