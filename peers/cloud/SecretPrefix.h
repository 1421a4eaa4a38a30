#pragma once

namespace peers {

/// Every token, ticket and key that the cloud hands out begins with this, so a test can search for one that has leaked.
inline constexpr const char* SecretPrefix = "5ec2e75e";

} // namespace peers
