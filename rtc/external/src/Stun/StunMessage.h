#pragma once

#include "Common/Stream.h"

#include <array>
#include <optional>
#include <span>

// The binding messages of RFC 5389 as our peers speak them: IPv4 only, and no address is XORed, whatever the type of
// its attribute says.
namespace Stun {

/// Where an endpoint's host answers binding requests.
inline constexpr int ServerPort = 3478;

using Bytes = std::span<const unsigned char>;
using TransactionId = std::array<unsigned char, 12>;

struct Address {
    Common::String host;
    int port = 0;

    bool operator==(const Address&) const = default;
};

struct Binding {
    bool isRequest = false; ///< else a success
    TransactionId id{};
    std::optional<Address> mapped; ///< the first that a success names
};

/// Nothing for any other packet, other STUN messages included.
std::optional<Binding> decodeBinding(Bytes packet);

Common::Stream encodeBindingRequest(const TransactionId& id);
/// Nothing when the requester's host is no dotted quad.
std::optional<Common::Stream> encodeBindingSuccess(const TransactionId& id, const Address& requester);

} // namespace Stun
