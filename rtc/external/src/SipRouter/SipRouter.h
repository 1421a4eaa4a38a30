#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The SIP router, "#SipRouter".
namespace SipRouter {

#define SIP_ROUTER_OPERATIONS(OP) OP(sendMessage, (Common::String message), ())
COMMON_INTERFACE(SipRouter, SipRouter, SIP_ROUTER_OPERATIONS);

} // namespace SipRouter
