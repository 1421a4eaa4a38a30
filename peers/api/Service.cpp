#include "peers/api/Service.h"

#include "peers/api/Pages.h"
#include "peers/api/sample/Fill.h"
#include "peers/api/sample/Pictures.h"
#include "peers/api/store/Lifecycle.h"

#include <QDateTime>

namespace peers {
namespace {

Reply httpError(int status, const QByteArray& text) {
    return {.status = status, .type = "text/plain", .body = text};
}

} // namespace

Service::Service(QString baseUrl, Manner manner) : _baseUrl(std::move(baseUrl)), _manner(manner) {
    _store.now = now();
    sample::fill(_store);
}

Time Service::now() const {
    return QDateTime::currentSecsSinceEpoch() + _ahead;
}

Reply Service::answer(const Request& request) {
    _store.now = now();
    catchUp(_store);
    if (const std::optional<Reply> reply = _social.answer(request))
        return *reply;

    const auto endpoint = std::ranges::find(_endpoints, request.path, &Endpoint::path);
    const bool isApi = endpoint != _endpoints.end();
    if (request.method != (isApi && endpoint->method == Method::Post ? "POST" : "GET"))
        return httpError(405, "Method Not Allowed");
    if (!isApi)
        return fetch(request);
    const auto call = [&](const Request& asked) { return this->call(*endpoint, asked); };
    return _manner == Manner::Foreign ? answerInForeignManner(_store, request, call) : call(request);
}

Reply Service::call(const Endpoint& endpoint, const Request& request) {
    User* caller = nullptr;
    if (endpoint.access != Access::Open && request.query.contains("user_id")) {
        caller = _store.users.find(toId(request.query["user_id"]));
        if (!caller || !caller->tokens.contains(request.query["auth_token"]))
            return envelope::expiredLogin();
    }
    if (endpoint.access == Access::Member && !caller)
        return envelope::refusal("请先登录", envelope::LoginMissing);

    try {
        Call call(_store, request, caller, _baseUrl);
        return envelope::success(endpoint.handler(call));
    } catch (const Refusal& refusal) {
        return envelope::refusal(refusal.tips);
    }
}

Reply Service::fetch(const Request& request) {
    if (const auto page = webPage(_store, request))
        return {.type = "text/html; charset=utf-8", .body = page->toUtf8()};
    if (!_store.files.contains(request.path))
        if (const auto png = sample::paint(request.path))
            _store.files.insert(request.path, {"image/png", *png});
    if (const auto file = _store.files.constFind(request.path); file != _store.files.cend())
        return {.type = file->type, .body = file->data};
    return httpError(404, "Not Found");
}

} // namespace peers
