#pragma once

#include "Common/ServerCall.h"

#include <memory>

namespace rtc::rse {
class Calls;
}

namespace Lumarc {

/// The server "CallClientEx". It takes the call server's requests on the RPC framework's threads, and hands them to
/// `calls` on the main thread. One for a call that we don't know is answered with false.
Common::Handle<Common::ObjectServer> makeRseExLisenter(std::weak_ptr<rtc::rse::Calls> calls);

} // namespace Lumarc
