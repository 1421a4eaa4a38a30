#pragma once

#include "Common/ServerCall.h"

#include <chrono>
#include <functional>

namespace peers {

/// A way for the cloud to get an operation wrong.
struct CloudFault {
    using Answer = std::function<void(const Common::Handle<Common::ServerCall>& call)>;

    /// Not served: the caller finds `reason` as its last reason.
    static CloudFault refuse(const Common::String& reason) {
        return answer([reason](const auto& call) { call->throwException(Common::Exception(reason)); });
    }
    /// Not served, but answered by this function (with the operation's `_end`), or not at all.
    static CloudFault answer(Answer function) { return {.kind = Replace, .replacement = std::move(function)}; }
    /// Not served: its connection is closed instead.
    static CloudFault drop() { return {.kind = Drop}; }
    /// Served at once, but the answer waits for `Cloud::release`.
    static CloudFault hold() { return delay(std::chrono::nanoseconds::max()); }
    /// Served at once, but the answer waits this long, by the stack's clock.
    static CloudFault delay(std::chrono::nanoseconds span) { return {.kind = Late, .lateness = span}; }
    /// The answer is sent twice.
    static CloudFault twice() { return {.kind = Twice}; }

    /// Only for the next call.
    CloudFault once() const {
        CloudFault fault = *this;
        fault.onlyOnce = true;
        return fault;
    }

    enum Kind { Replace, Drop, Late, Twice } kind;
    Answer replacement = {};
    std::chrono::nanoseconds lateness = {};
    bool onlyOnce = false;
};

} // namespace peers
