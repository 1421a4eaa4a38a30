#pragma once

namespace bench {

/// Prints the lines media.video.*.
void measureVideo();

} // namespace bench
