#pragma once

#include <stop_token>
#include <string>
#include <utility>
#include <vector>

namespace rtc {

/// An HTTP or HTTPS request of which only the status matters. Redirects are not followed. Certificates are checked,
/// against the file of the setting "rtc.ca_file" if there is one.
struct HttpRequest {
    /// The status of a request that got no whole answer: no connection, a bad certificate, a file that can't be read,
    /// a line end in a header, a server that stays silent for a minute.
    static constexpr int NoAnswer = 0;

    struct Part {
        /// Goes out as it stands, before the content: it brings its own line ends.
        std::string header{};
        std::string content{};
        /// When given, the content is read from this file.
        std::string file{};
    };

    std::string url;
    bool post = false;
    /// "Content-Length" is always that of the body, whatever stands here.
    std::vector<std::pair<std::string, std::string>> headers{};
    /// With one, each part goes out as "--" boundary CR LF, header, content, CR LF, and the body ends with
    /// "--" boundary "--" CR LF. Without one, headers and contents just follow each other.
    std::string boundary{};
    /// The body of a POST.
    std::vector<Part> parts{};

    /// Waits for the answer, or until a stop is requested.
    int send(const std::stop_token& stop = {}) const;
};

} // namespace rtc
