#include "app/main/desktop/IdleInhibitor.h"

#include "app/main/desktop/XScreenSaver.h"

#include <optional>

#undef signals // a name in GLib's headers
#include <gio/gio.h>

namespace mirovo {

namespace {

constexpr auto AppName = "Mirovo";
constexpr auto Reason = "视频会议";

/// A D-Bus service of desktops. Both kinds answer with a cookie, which ends the request.
struct Description {
    const char* name;
    const char* path;
    const char* inhibit;
    const char* uninhibit;
    GVariant* (*arguments)();
};

// MATE knows only the second.
constexpr Description descriptions[] = {
    {"org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "Inhibit", "UnInhibit",
     [] { return g_variant_new("(ss)", AppName, Reason); }},
    {"org.gnome.SessionManager", "/org/gnome/SessionManager", "Inhibit", "Uninhibit",
     [] {
         constexpr guint32 NoWindow = 0, Idle = 8;
         return g_variant_new("(susu)", AppName, NoWindow, Reason, Idle);
     }},
};

/// A request to one process. Whoever wants it holds it, and so does the call until it is answered; the last to let go
/// gives the cookie back.
class Request {
public:
    static std::shared_ptr<Request> send(const Description& service, GDBusConnection* bus, const char* owner) {
        const std::shared_ptr<Request> request(new Request(service, bus, owner));
        // A service that hangs may still grant it after minutes.
        g_dbus_connection_call(bus, owner, service.path, service.name, service.inhibit, service.arguments(),
                               G_VARIANT_TYPE("(u)"), G_DBUS_CALL_FLAGS_NONE, G_MAXINT, nullptr, &answered,
                               new std::shared_ptr(request));
        return request;
    }

    ~Request() {
        if (_cookie) {
            g_dbus_connection_call(
                _bus, _owner.c_str(), _service.path, _service.name, _service.uninhibit, g_variant_new("(u)", *_cookie),
                nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr,
                // Whoever waits for an answer holds the connection. Without one, it could go before
                // it has sent this.
                [](GObject*, GAsyncResult*, gpointer) {}, nullptr);
        }
        g_object_unref(_bus);
    }

private:
    Request(const Description& service, GDBusConnection* bus, const char* owner)
        : _service(service), _bus(static_cast<GDBusConnection*>(g_object_ref(bus))), _owner(owner) {}

    static void answered(GObject*, GAsyncResult* result, gpointer data) {
        const std::unique_ptr<std::shared_ptr<Request>> request(static_cast<std::shared_ptr<Request>*>(data));
        GVariant* answer = g_dbus_connection_call_finish((*request)->_bus, result, nullptr);
        if (!answer)
            return;
        g_variant_get(answer, "(u)", &(*request)->_cookie.emplace());
        g_variant_unref(answer);
    }

    const Description& _service;
    GDBusConnection* _bus;
    std::string _owner;
    std::optional<guint32> _cookie;
};

} // namespace

/// Asks whichever process has the service's name, and the next one when that has been restarted.
class IdleInhibitor::SessionService {
public:
    explicit SessionService(const Description& service)
        : _service(service), _watch(g_bus_watch_name(G_BUS_TYPE_SESSION, service.name, G_BUS_NAME_WATCHER_FLAGS_NONE,
                                                     &appeared, &vanished, this, nullptr)) {}
    ~SessionService() { g_bus_unwatch_name(_watch); }

private:
    static void appeared(GDBusConnection* bus, const char*, const char* owner, gpointer self) {
        outliveBus(bus);
        auto& service = *static_cast<SessionService*>(self);
        service._request = Request::send(service._service, bus, owner);
    }
    static void vanished(GDBusConnection* bus, const char*, gpointer self) {
        if (bus)
            outliveBus(bus);
        static_cast<SessionService*>(self)->_request.reset();
    }
    /// GLib would end the program with the bus.
    static void outliveBus(GDBusConnection* bus) { g_dbus_connection_set_exit_on_close(bus, FALSE); }

    const Description& _service;
    std::shared_ptr<Request> _request;
    guint _watch;
};

IdleInhibitor::IdleInhibitor() {
    suspendXScreenSaver(true);
    for (const Description& service : descriptions)
        _services.push_back(std::make_unique<SessionService>(service));
}

IdleInhibitor::~IdleInhibitor() {
    suspendXScreenSaver(false);
}

} // namespace mirovo
