#include "rtc/src/util/HttpRequest.h"

#include "rtc/src/toolbox/Setting.h"
#include "rtc/src/util/Files.h"

#include <curl/curl.h>
#include <memory>
#include <optional>
#include <strings.h>

namespace rtc {
namespace {

constexpr long ConnectSeconds = 30;
constexpr long SilentSeconds = 60;
constexpr int PollMilliseconds = 1000;

using HeaderList = std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)>;

std::optional<std::string> bodyOf(const HttpRequest& request) {
    const bool framed = !request.boundary.empty();
    std::string body;
    for (const HttpRequest::Part& part : request.parts) {
        const auto content = part.file.empty() ? part.content : Zos_FileLoad(part.file);
        if (!content)
            return std::nullopt;
        if (framed)
            body += "--" + request.boundary + "\r\n";
        body.append(part.header).append(*content).append(framed ? "\r\n" : "");
    }
    if (framed)
        body += "--" + request.boundary + "--\r\n";
    return body;
}

/// Null when a header would break out of its line.
HeaderList headersOf(const HttpRequest& request) {
    // Or curl holds a large body back for a second, waiting for a go-ahead that few servers give.
    HeaderList list(curl_slist_append(nullptr, "Expect:"), &curl_slist_free_all);
    for (const auto& [name, value] : request.headers) {
        const std::string line = name + ": " + value;
        if (line.find_first_of("\r\n") != std::string::npos)
            return {nullptr, &curl_slist_free_all};
        if (strcasecmp(name.c_str(), "Content-Length") != 0)
            curl_slist_append(list.get(), line.c_str());
    }
    return list;
}

size_t discard(char*, size_t size, size_t count, void*) {
    return size * count;
}

// Through the multi interface, since only its wait can be interrupted.
bool transfer(CURL* easy, const std::stop_token& stop) {
    const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> multi(curl_multi_init(), &curl_multi_cleanup);
    const std::stop_callback interrupt(stop, [&] { curl_multi_wakeup(multi.get()); });
    curl_multi_add_handle(multi.get(), easy);
    int running = 0;
    while (!stop.stop_requested() && curl_multi_perform(multi.get(), &running) == CURLM_OK && running > 0)
        curl_multi_poll(multi.get(), nullptr, 0, PollMilliseconds, nullptr);
    int remaining = 0;
    const CURLMsg* outcome = curl_multi_info_read(multi.get(), &remaining);
    const bool answered = outcome && outcome->data.result == CURLE_OK;
    curl_multi_remove_handle(multi.get(), easy);
    return answered;
}

} // namespace

int HttpRequest::send(const std::stop_token& stop) const {
    static const bool curlReady = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
    const auto body = bodyOf(*this);
    const HeaderList headerList = headersOf(*this);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> easy(curl_easy_init(), &curl_easy_cleanup);
    if (!curlReady || !body || !headerList || !easy)
        return NoAnswer;

    CURL* curl = easy.get();
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    if (const std::string authorities = setting("rtc.ca_file"); !authorities.empty())
        curl_easy_setopt(curl, CURLOPT_CAINFO, authorities.c_str());
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    // Or whoever breaks the request off waits for the end of a name look-up.
    curl_easy_setopt(curl, CURLOPT_QUICK_EXIT, 1L);
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, ConnectSeconds);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, SilentSeconds);
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headerList.get());
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, &discard);
    if (post) {
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body->size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, body->data());
    }
    long status = NoAnswer;
    if (transfer(curl, stop))
        curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    return static_cast<int>(status);
}

} // namespace rtc
