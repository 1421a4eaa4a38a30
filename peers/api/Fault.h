#pragma once

#include "peers/api/Reply.h"

#include <chrono>
#include <optional>

namespace peers {

/// A way for the service to misbehave. A held or delayed request takes effect when it arrives and only its answer
/// waits; under every other fault the request changes nothing.
struct Fault {
    static Fault refuse(const QString& tips, int status = envelope::Refused) {
        return answer(envelope::refusal(tips, status));
    }
    static Fault expiredLogin() { return answer(envelope::expiredLogin()); }
    /// Succeeds with this payload in place of the true one.
    static Fault payload(const QJsonObject& payload) { return answer(envelope::success(payload)); }
    /// Claims to be JSON and is not.
    static Fault rubbish() { return answer({.body = "<b>Fatal error</b>: {\"RESPONSE_"}); }
    static Fault answer(const Reply& reply) { return {.reply = reply}; }
    /// Closes the connection in the middle of the answer.
    static Fault cut() { return {.reply = envelope::success({}), .cuts = true}; }
    /// Keeps the answer back until `ApiServer::release`.
    static Fault hold() { return {.holds = true}; }
    static Fault delay(std::chrono::milliseconds time) { return {.wait = time}; }

    /// The same fault for the next request only.
    Fault once() const {
        Fault fault = *this;
        fault.lasts = false;
        return fault;
    }

    std::optional<Reply> reply{};
    bool cuts = false;
    bool holds = false;
    std::chrono::milliseconds wait{};
    bool lasts = true;
};

} // namespace peers
