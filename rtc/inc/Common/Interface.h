#pragma once

#include "Common/Agent.h"
#include "Common/Operation.h"

#include <tuple>

// A remote interface is described once, as a list of operations with their in- and out-parameters:
//
//     #define ECHO_OPERATIONS(OP) OP(echo, (String text), (String answer)) OP(ping, (), ())
//     COMMON_INTERFACE(Echo, Demo, ECHO_OPERATIONS);
//
// That gives the calls "echo.Echo.Demo" and "ping.Echo.Demo", and two classes. `EchoAgent` has for each operation
//
//     bool echo(text, answer&, params = {}) const;                     waits; false on any failure (getLastReason)
//     void echo_begin(async, text, params = {}, userData = {}) const;  `async` gets the result ...
//     static bool echo_end(result, reply, answer&);                    ... and decodes it with this
//
// and a class derived from `EchoServer` overrides for each operation that it serves one of
//
//     bool echo(call, const String& text, String& answer);             answers at once
//     void echo_begin(call, const String& text);                       answers later: echo_end(call, result, answer)
//
// An object that serves several interfaces derives from `Common::Serves<AServer, BServer>`. The parameters may be of
// any type that Common/Codec.h knows. A fourth argument of OP names the operation's own kind of `PlainWire`.
#define COMMON_INTERFACE(Name, Module, OPERATIONS)                                                                     \
    namespace Name##Operations {                                                                                       \
        inline constexpr const char* InterfaceName = #Name "." #Module;                                                \
        OPERATIONS(COMMON_DESCRIBE_OPERATION)                                                                          \
                                                                                                                       \
        struct Caller : Common::Agent OPERATIONS(COMMON_CALLER_BASE) {                                                 \
            using Agent::Agent;                                                                                        \
        };                                                                                                             \
        struct Dispatcher : virtual Common::ObjectServer OPERATIONS(COMMON_DISPATCHER_BASE) {                          \
            bool __ex(const Common::Handle<Common::ServerCall>& call, const Common::String& command,                   \
                      const Common::Handle<Common::IputStream>& params) override {                                     \
                return false OPERATIONS(COMMON_TRY_OPERATION);                                                         \
            }                                                                                                          \
        };                                                                                                             \
    }                                                                                                                  \
    struct Name##Agent : Name##Operations::Caller {                                                                    \
        using Caller::Caller;                                                                                          \
    };                                                                                                                 \
    using Name##AgentInterface = Name##Agent;                                                                          \
    struct Name##Server : Name##Operations::Dispatcher {}

namespace Common {

/// Serves each command by the first of `Servers` that has it.
template <class... Servers>
struct Serves : Servers... {
    bool __ex(const Handle<ServerCall>& call, const String& command, const Handle<IputStream>& params) override {
        return (Servers::__ex(call, command, params) || ...);
    }
};

template <class Wire = PlainWire>
using WireOrPlain = Wire;

} // namespace Common

// The rest is how COMMON_INTERFACE is made. Only a macro can give functions their names, so each operation gets two
// small class templates that carry them; the parameter lists arrive as function types and are taken apart there.

#define COMMON_CALLER_BASE(name, in, out, ...) , name##Caller<Caller, void in, void out>
#define COMMON_DISPATCHER_BASE(name, in, out, ...) , name##Dispatcher<void in, void out>
#define COMMON_TRY_OPERATION(name, ...) || __ex_##name(*this, call, command, params)

#define COMMON_DESCRIBE_OPERATION(name, in, out, ...)                                                                  \
    using name##Wire = Common::WireOrPlain<__VA_ARGS__>;                                                               \
    inline const Common::Operation& name##Operation() {                                                                \
        static const auto& operation = Common::Operation::describe<name##Wire>(#name, InterfaceName);                  \
        return operation;                                                                                              \
    }                                                                                                                  \
    COMMON_OPERATION_CALLER(name)                                                                                      \
    COMMON_OPERATION_DISPATCHER(name)

#define COMMON_OPERATION_CALLER(name)                                                                                  \
    template <class Self, class In, class Out>                                                                         \
    struct name##Caller;                                                                                               \
    template <class Self, class... In, class... Out>                                                                   \
    struct name##Caller<Self, void(In...), void(Out...)> {                                                             \
        bool name(const In&... in, Out&... out, const Common::Handle<Common::CallParams>& params = {}) const {         \
            return name##Operation().call(                                                                             \
                static_cast<const Self*>(this)->objectAgent(),                                                         \
                [&](Common::OputStream& s, short v, Common::VerList* l) { name##Wire::writeRequest(s, v, l, in...); }, \
                [&](Common::IputStream& s, short v) { name##Wire::readReply(s, v, out...); }, params);                 \
        }                                                                                                              \
        void name##_begin(const Common::Handle<Common::AgentAsync>& async, const In&... in,                            \
                          const Common::Handle<Common::CallParams>& params = {},                                       \
                          const Common::Handle<Common::Shared>& userData = {}) const {                                 \
            name##Operation().begin(                                                                                   \
                static_cast<const Self*>(this)->objectAgent(), async,                                                  \
                [=](Common::OputStream& s, short v, Common::VerList* l) { name##Wire::writeRequest(s, v, l, in...); }, \
                params, userData);                                                                                     \
        }                                                                                                              \
        static bool name##_end(int result, const Common::Handle<Common::IputStream>& reply, Out&... out) {             \
            return name##Operation().end(                                                                              \
                result, reply, [&](Common::IputStream& s, short v) { name##Wire::readReply(s, v, out...); });          \
        }                                                                                                              \
    };

#define COMMON_OPERATION_DISPATCHER(name)                                                                              \
    template <class In, class Out>                                                                                     \
    struct name##Dispatcher;                                                                                           \
    template <class... In, class... Out>                                                                               \
    struct name##Dispatcher<void(In...), void(Out...)> {                                                               \
        virtual bool name(const Common::Handle<Common::ServerCall>&, const In&..., Out&...) {                          \
            throw Common::Exception("server-error:cmd not found");                                                     \
        }                                                                                                              \
        virtual void name##_begin(const Common::Handle<Common::ServerCall>& call, const In&... in) {                   \
            std::tuple<Out...> outs;                                                                                   \
            std::apply([&](Out&... out) { name##_end(call, this->name(call, in..., out...), out...); }, outs);         \
        }                                                                                                              \
        static void name##_end(const Common::Handle<Common::ServerCall>& call, bool result, const Out&... out) {       \
            name##Operation().answer(call, result,                                                                     \
                                     [&](Common::OputStream& s, short v) { name##Wire::writeReply(s, v, out...); });   \
        }                                                                                                              \
                                                                                                                       \
    protected:                                                                                                         \
        ~name##Dispatcher() = default;                                                                                 \
        bool __ex_##name(Common::ObjectServer& server, const Common::Handle<Common::ServerCall>& call,                 \
                         const Common::String& command, const Common::Handle<Common::IputStream>& params) {            \
            if (!(command == name##Operation().command()))                                                             \
                return false;                                                                                          \
            short version = 0;                                                                                         \
            if (!name##Operation().accept(call, version))                                                              \
                return true;                                                                                           \
            std::tuple<In...> ins;                                                                                     \
            std::apply([&](In&... in) { name##Wire::readRequest(*params, version, in...); }, ins);                     \
            server.__setVersion(version);                                                                              \
            std::apply([&](const In&... in) { this->name##_begin(call, in...); }, ins);                                \
            return true;                                                                                               \
        }                                                                                                              \
    };
