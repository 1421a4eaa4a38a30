#include "tests/rtc/Common/support/TestApplication.h"

#include "tests/support/Eventually.h"

#include <gtest/gtest.h>

using namespace Common;

namespace support {
namespace {

StrStrMap asGlobal(const StrStrMap& settings) {
    StrStrMap config{{"global.DefaultEndpoints", "tcp -h 127.0.0.1"}};
    for (const auto& [key, value] : settings)
        config["global." + key] = value;
    return config;
}

} // namespace

TestApplication::TestApplication(const String& name, const StrStrMap& settings, bool active)
    : _application(Application::create(name, asGlobal(settings))) {
    if (active) {
        EXPECT_TRUE(_application->activate());
    }
}

Handle<Adapter> TestApplication::serve(const String& name, const String& identity, const Handle<ObjectServer>& server,
                                       bool direct) {
    const Handle<Adapter> adapter = _application->createAdapter(name, direct);
    EXPECT_TRUE(adapter->addServer(identity, server, !direct));
    EXPECT_TRUE(adapter->activate(0));
    return adapter;
}

String TestApplication::statistic(const String& key) const {
    String value;
    _application->getStatistic(key, value);
    return value;
}

void TestApplication::stop() {
    _application->shutdown();
    EXPECT_TRUE(eventually([&] { return _application->isShutdown(); }));
}

} // namespace support
