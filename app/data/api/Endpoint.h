#pragma once

#include "app/base/HttpClient.h"
#include "app/data/api/Payload.h"

#include <array>

// The words in which Endpoints.h is written, and the one way in which its lines become requests.

namespace mirovo::api {

enum Method { Get, Post };
/// Whether the path carries the logged-in user's id and token. `Quiet` carries them too, but an expired login is like
/// any other refusal then, and the user isn't told.
enum Access { Open, Auth, Quiet };

/// What becomes of one argument of a request function.
struct Parameter {
    enum class Kind { Form, Constant, Files, OtherPath };

    Kind kind;
    std::string_view key;
    bool isRequired = false;
    /// Form: the value that counts as missing. Constant: the value. OtherPath: the value that chooses the path `key`.
    std::optional<std::string_view> value = {};
    std::optional<std::string_view> omitted = {};
    std::optional<std::string_view> fallback = {};

    /// Leaves the key out when the argument is `text`.
    constexpr Parameter unless(std::string_view text) const { return {kind, key, isRequired, value, text, fallback}; }
    /// Sends `text` where the key would be left out.
    constexpr Parameter orElse(std::string_view text) const { return {kind, key, isRequired, value, omitted, text}; }
};

/// Without it the call fails at once. Only a null text is missing; an empty one is sent.
constexpr Parameter need(std::string_view key) {
    return {Parameter::Kind::Form, key, true};
}
constexpr Parameter needNonZero(std::string_view key) {
    return {Parameter::Kind::Form, key, true, "0"};
}
/// Sent when it is there.
constexpr Parameter with(std::string_view key) {
    return {Parameter::Kind::Form, key};
}
/// Sent when it is there and not empty.
constexpr Parameter filled(std::string_view key) {
    return with(key).unless("");
}
/// Makes the request a multipart upload.
constexpr Parameter files(std::string_view field) {
    return {Parameter::Kind::Files, field};
}
/// Not sent: when the argument is `value` (a flag reads "0" or "1"), the request goes to `path` instead.
constexpr Parameter otherPathFor(std::string_view value, std::string_view path) {
    return {Parameter::Kind::OtherPath, path, false, value};
}

/// A part of the form that takes no argument.
struct Constant : Parameter {
    constexpr Constant(std::string_view key, std::string_view value) : Parameter{Kind::Constant, key, false, value} {}
};

/// An argument as it travels. The text is null for a missing one.
struct Argument {
    Argument(QString value) : text(std::move(value)) {}
    Argument(const Number& value) : text(value.toString()) {}
    template <class E>
    requires std::is_enum_v<E> Argument(E value) : Argument(Number(int(value))) {}
    Argument(UploadFileInfo file) : files{std::move(file)} {}
    Argument(std::vector<UploadFileInfo> list) : files(std::move(list)) {}

    QString text;
    std::vector<UploadFileInfo> files;
};

struct Route {
    Method method;
    Access access;
    std::string_view path;
};

/// The credentials are those of this moment; the request itself is sent at each subscription.
Payload request(const Route& route, std::span<const Parameter> parameters, std::span<const Argument> arguments);

/// A request function. It is called with one argument for each of its parameters that is no constant, in their order.
template <class... Parameters>
class Endpoint {
public:
    constexpr Endpoint(Method method, Access access, std::string_view path, Parameters... parameters)
        : _route{method, access, path}, _parameters{parameters...} {}

    /// The same for a request that the user knows nothing of.
    constexpr Endpoint quietly() const {
        Endpoint quiet = *this;
        quiet._route.access = Quiet;
        return quiet;
    }

    template <class... Arguments>
    Payload operator()(const Arguments&... arguments) const {
        static_assert(sizeof...(Arguments) == (0 + ... + !std::is_same_v<Parameters, Constant>));
        return request(_route, _parameters, std::array<Argument, sizeof...(Arguments)>{Argument(arguments)...});
    }

private:
    Route _route;
    std::array<Parameter, sizeof...(Parameters)> _parameters;
};

} // namespace mirovo::api
