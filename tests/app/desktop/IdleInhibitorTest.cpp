#include "app/main/desktop/IdleInhibitor.h"
#include "tests/app/support/Await.h"
#include "tests/support/Eventually.h"
#include "tests/support/Program.h"
#include "tests/support/TempDir.h"

#include <gmock/gmock.h>

#include <mutex>

#undef signals // a name in GLib's headers
#include <gio/gio.h>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// One for all tests, since GLib keeps a process's connection.
class SessionBus {
public:
    static const std::string& address() {
        static const SessionBus bus;
        return bus._address;
    }

private:
    SessionBus() {
        EXPECT_TRUE(support::eventually([this] { return support::listensAt(_folder / "bus"); }));
        qputenv("DBUS_SESSION_BUS_ADDRESS", _address.c_str());
    }

    support::TempDir _folder;
    std::string _address = "unix:path=" + _folder / "bus";
    support::Program _daemon{"dbus-daemon --session --nofork --nosyslog --address=" + _address + " 2>/dev/null"};
};

/// Holds a well-known name, and notes what it is called with. Each call is answered with the next cookie, once the test
/// lets it.
class DesktopService {
public:
    DesktopService(const char* name, guint32 cookie) : _cookie(cookie) {
        _bus =
            g_dbus_connection_new_for_address_sync(SessionBus::address().c_str(),
                                                   GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                                        G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION),
                                                   nullptr, nullptr, nullptr);
        g_dbus_connection_add_filter(_bus, &filter, this, nullptr);
        g_variant_unref(g_dbus_connection_call_sync(
            _bus, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName",
            g_variant_new("(su)", name, 0), nullptr, G_DBUS_CALL_FLAGS_NONE, G_MAXINT, nullptr, nullptr));
    }
    ~DesktopService() {
        g_dbus_connection_close_sync(_bus, nullptr, nullptr);
        g_object_unref(_bus);
    }

    std::vector<std::string> calls() {
        const std::lock_guard lock(_mutex);
        return _calls;
    }
    bool hasCalls(size_t count) {
        return support::runUntil([&] { return calls().size() >= count; });
    }
    void answer() {
        const std::lock_guard lock(_mutex);
        for (GDBusMessage* call : std::exchange(_unanswered, {})) {
            GDBusMessage* reply = g_dbus_message_new_method_reply(call);
            g_dbus_message_set_body(reply, g_variant_new("(u)", _cookie++));
            g_dbus_connection_send_message(_bus, reply, G_DBUS_SEND_MESSAGE_FLAGS_NONE, nullptr, nullptr);
            g_object_unref(reply);
            g_object_unref(call);
        }
    }

private:
    static GDBusMessage* filter(GDBusConnection*, GDBusMessage* message, gboolean incoming, gpointer self) {
        if (!incoming || g_dbus_message_get_message_type(message) != G_DBUS_MESSAGE_TYPE_METHOD_CALL)
            return message;
        static_cast<DesktopService*>(self)->take(message);
        return nullptr;
    }
    void take(GDBusMessage* call) {
        const std::lock_guard lock(_mutex);
        gchar* arguments = g_variant_print(g_dbus_message_get_body(call), FALSE);
        _calls.push_back(std::string(g_dbus_message_get_member(call)) + arguments);
        g_free(arguments);
        _unanswered.push_back(call);
    }

    std::mutex _mutex;
    std::vector<std::string> _calls;
    std::vector<GDBusMessage*> _unanswered;
    guint32 _cookie;
    GDBusConnection* _bus;
};

struct Dialect {
    const char* name;
    const char* inhibit;
    const char* uninhibit;
};

class EachDesktop : public testing::TestWithParam<Dialect> {};

TEST_P(EachDesktop, GetsItsCookieBackAlsoWhenItAnswersTooLate) {
    DesktopService service(GetParam().name, 7);
    std::optional<IdleInhibitor> inhibitor(std::in_place);
    ASSERT_TRUE(service.hasCalls(1));
    inhibitor.reset();
    inhibitor.emplace();
    ASSERT_TRUE(service.hasCalls(2));
    service.answer();
    ASSERT_TRUE(service.hasCalls(3));
    inhibitor.reset();
    ASSERT_TRUE(service.hasCalls(4));
    const std::string uninhibit = GetParam().uninhibit;
    EXPECT_THAT(service.calls(),
                ElementsAre(GetParam().inhibit, GetParam().inhibit, uninhibit + "(7,)", uninhibit + "(8,)"));
}

TEST_P(EachDesktop, IsAskedAgainWhenItWasRestartedOrComesLate) {
    SessionBus::address();
    std::optional<IdleInhibitor> inhibitor(std::in_place);
    for (const guint32 cookie : {100, 200}) {
        DesktopService service(GetParam().name, cookie);
        ASSERT_TRUE(service.hasCalls(1));
        service.answer();
        if (cookie == 100)
            continue;
        inhibitor.reset();
        ASSERT_TRUE(service.hasCalls(2));
        EXPECT_THAT(service.calls(), ElementsAre(GetParam().inhibit, GetParam().uninhibit + std::string("(200,)")));
    }
}

INSTANTIATE_TEST_SUITE_P(
    , EachDesktop,
    testing::Values(Dialect{"org.freedesktop.ScreenSaver", "Inhibit('Mirovo', '视频会议')", "UnInhibit"},
                    Dialect{"org.gnome.SessionManager", "Inhibit('Mirovo', 0, '视频会议', 8)", "Uninhibit"}),
    [](const auto& info) { return std::string(info.param.uninhibit); });

} // namespace

} // namespace mirovo
