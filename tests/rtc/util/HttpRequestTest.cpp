#include "rtc/src/util/HttpRequest.h"

#include "tests/rtc/util/LoopbackServer.h"
#include "tests/rtc/util/SecureServer.h"
#include "tests/support/TempDir.h"

#include <dlfcn.h>
#include <future>
#include <netdb.h>
#include <openssl/x509.h>
#include <thread>

using namespace std::string_literals;

namespace {

constexpr const char* SilentName = "silent.example";
std::atomic<int> silentLookups = 0;
std::atomic<bool> nameServerAnswers = false;

} // namespace

/// The system's, which curl finds here first, but for one name.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** results) {
    static const auto systems = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (!name || name != std::string_view(SilentName))
        return systems(name, service, hints, results);
    ++silentLookups;
    silentLookups.notify_all();
    nameServerAnswers.wait(false);
    return EAI_AGAIN;
}

namespace {

struct HttpRequest : testing::Test {
    HttpRequest() {
        server.Post("/", [this](const httplib::Request& request, httplib::Response& response) {
            received.set_value(request);
            response.status = 201;
        });
    }

    const support::TempDir folder;
    std::promise<httplib::Request> received;
    httplib::Server server;
};

TEST_F(HttpRequest, PostsFieldsAndFilesAsAMultipartForm) {
    const support::LoopbackServer serving(server);
    const std::string bytes = "\0\r\n--"s + std::string(2'000'000, 'z');
    support::writeFile(folder / "log.tgz", bytes);
    const rtc::HttpRequest request{
        .url = serving.url(),
        .post = true,
        .headers = {{"Content-Type", "multipart/form-data; boundary=cut"}, {"Content-Length", "3"}, {"X-App", "7"}},
        .boundary = "cut",
        .parts = {{.header = "Content-Disposition: form-data; name=\"memo\"\r\n\r\n", .content = "hello"},
                  {.header = "Content-Disposition: form-data; name=\"log\"\r\n\r\n", .file = folder / "log.tgz"}}};
    ASSERT_EQ(request.send(), 201);

    const auto form = received.get_future().get();
    EXPECT_EQ(form.get_header_value("X-App"), "7");
    EXPECT_EQ(form.get_file_value("memo").content, "hello");
    EXPECT_TRUE(form.get_file_value("log").content == bytes);
}

TEST_F(HttpRequest, WithoutABoundaryThePartsJustFollowEachOther) {
    const support::LoopbackServer serving(server);
    const rtc::HttpRequest request{.url = serving.url(), .post = true, .parts = {{"a=", "1"}, {"&b=", "2"}}};
    ASSERT_EQ(request.send(), 201);
    EXPECT_EQ(received.get_future().get().body, "a=1&b=2");
    EXPECT_EQ(rtc::HttpRequest{.url = serving.url() + "/missing"}.send(), 404);
}

TEST_F(HttpRequest, WhatCannotBeSentAsAskedIsNotSent) {
    const support::LoopbackServer serving(server);
    const rtc::HttpRequest requests[] = {
        {.url = serving.url(), .post = true, .parts = {{.file = folder / "missing"}}},
        {.url = serving.url(), .post = true, .headers = {{"X-App", "7\r\nX-Admin: 1"}}},
        {.url = ""},
    };
    for (const auto& request : requests)
        EXPECT_EQ(request.send(), rtc::HttpRequest::NoAnswer);
}

TEST_F(HttpRequest, BreaksOffAlthoughTheNameServerIsSilent) {
    std::jthread sending([](const std::stop_token& stop) {
        EXPECT_EQ(rtc::HttpRequest{.url = "http://"s + SilentName}.send(stop), rtc::HttpRequest::NoAnswer);
    });
    silentLookups.wait(0);
    sending.request_stop();
    sending.join();
    nameServerAnswers = true;
    nameServerAnswers.notify_all();
}

TEST_F(HttpRequest, ACertificateThatNobodyVouchesForIsRefused) {
    support::SecureServer secure;
    const support::LoopbackServer serving(secure.server());

    httplib::Client trusting(serving.url("https"));
    trusting.enable_server_certificate_verification(false);
    ASSERT_TRUE(trusting.Get("/"));
    EXPECT_EQ(rtc::HttpRequest{.url = serving.url("https")}.send(), rtc::HttpRequest::NoAnswer);
}

} // namespace
