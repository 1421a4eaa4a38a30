#pragma once

namespace Common {

/// The form of an encoded stream, which is also its first byte.
enum StreamType : int { StreamBinary = 0, StreamXml = 1, StreamJson = 2 };

} // namespace Common
