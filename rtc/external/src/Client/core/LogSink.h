#pragma once

namespace Client {

/// From now on the framework's log lines also go to whatever `setLogSink` was given.
void forwardLogToSink();

} // namespace Client
