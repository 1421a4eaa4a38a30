#pragma once

#include "Common/Stream.h"

#include <optional>

// Compressed call data: the length that it had, and a bzip2 stream.
namespace Common {

/// False, and `payload` as it was, unless it shrinks to less than three quarters.
bool zipData(Stream& payload);

/// The length that `zipped` announces; 0 when it is too short to have one.
unsigned unzippedLength(const Stream& zipped);
/// Nothing unless the stream gives exactly the announced length, which must be a valid one.
std::optional<Stream> unzipData(const Stream& zipped);

} // namespace Common
