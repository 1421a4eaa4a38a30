#include "tests/support/TempDir.h"

#include <QApplication>
#include <gmock/gmock.h>

namespace {

/// So that no test finds the settings, defaults or secrets of the one before, even in one process.
class FreshHome : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override { qputenv("MIROVO_HOME", _home.emplace().path().c_str()); }

    std::optional<support::TempDir> _home;
};

/// Ends the application. What Qt complains of meanwhile has outlived it, and may crash a user's app as that closes.
bool endsWithoutWarnings(std::optional<QApplication>& application) {
    static bool hasWarned = false;
    static QtMessageHandler usual;
    usual = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& line) {
        hasWarned |= type != QtDebugMsg && type != QtInfoMsg;
        usual(type, context, line);
    });
    application.reset();
    return !hasWarned;
}

} // namespace

/// Every test of the app runs in a Qt application without a display, and with a home folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    if (GTEST_FLAG_GET(list_tests))
        return RUN_ALL_TESTS();

    const support::TempDir home;
    testing::UnitTest::GetInstance()->listeners().Append(new FreshHome);
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().c_str());
    if (!qEnvironmentVariableIsSet("QT_LOGGING_RULES"))
        qputenv("QT_LOGGING_RULES", "mirovo.http.info=false");
    qputenv("QT_QPA_PLATFORM", "offscreen");
    std::optional<QApplication> application(std::in_place, argc, argv);
    const int result = RUN_ALL_TESTS();
    return endsWithoutWarnings(application) ? result : 1;
}
