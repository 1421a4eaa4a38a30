#pragma once

#include "Common/Containers.h"
#include "Common/Interface.h"

// The direct path from a media session to the server of its content.
namespace Content {

using Common::String, Common::StrSet;

// `endpoint` is the object id of the session's endpoint, whose own connect has given the `contentKeys`.
#define CONTENT_DIRECT_OPERATIONS(OP)                                                                                  \
    OP(connect, (String endpoint, StrSet contentKeys), ())                                                             \
    OP(reconnect, (String endpoint), ())
COMMON_INTERFACE(ContentDirect, Content, CONTENT_DIRECT_OPERATIONS);

} // namespace Content
