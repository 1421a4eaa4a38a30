#pragma once

#include "Common/Adapter.h"
#include "Common/Application.h"

namespace support {

/// An application that is shut down, and waited for, when this goes.
class TestApplication {
public:
    /// The keys of `settings` need no prefix. Adapters listen for TCP on a free loopback port unless told otherwise.
    explicit TestApplication(const Common::String& name, const Common::StrStrMap& settings = {}, bool active = true);
    explicit TestApplication(Common::Handle<Common::Application> application) : _application(std::move(application)) {}
    ~TestApplication() { stop(); }
    TestApplication(const TestApplication&) = delete;
    TestApplication& operator=(const TestApplication&) = delete;

    Common::Application* operator->() const { return _application.get(); }
    Common::Application& operator*() const { return *_application; }

    /// A new, active adapter with one published server.
    Common::Handle<Common::Adapter> serve(const Common::String& adapter, const Common::String& identity,
                                          const Common::Handle<Common::ObjectServer>& server, bool direct = true);
    /// Empty when there is no such statistic.
    Common::String statistic(const Common::String& key) const;

    void stop();

private:
    const Common::Handle<Common::Application> _application;
};

} // namespace support
