#pragma once

#include "rtc/src/client/rtmp/FlvPacker.h"

#include <functional>
#include <string>

struct RTMP;

namespace vyx {

/// A publishing connection of librtmp. Every operation blocks, and librtmp's writes raise SIGPIPE, so it is used on a
/// thread of its own that has this signal blocked.
class RtmpConnection {
public:
    explicit RtmpConnection(std::string url);
    ~RtmpConnection();
    RtmpConnection(const RtmpConnection&) = delete;
    RtmpConnection& operator=(const RtmpConnection&) = delete;

    /// Asks whether it `isWanted` still before each step, since the server may take long to answer.
    bool connect(const std::function<bool()>& isWanted);
    /// False when the connection is lost.
    bool send(const FlvMessage& message);

private:
    bool publish(const std::function<bool()>& isWanted);

    /// librtmp writes into the text, and keeps pointers into it.
    std::string _url;
    RTMP* const _rtmp;
};

} // namespace vyx
