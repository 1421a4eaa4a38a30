#include "tests/support/TempDir.h"

#include <QApplication>
#include <gmock/gmock.h>

/// Every test of the app runs in a Qt application without a display, and with a home folder of its own.
int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    if (GTEST_FLAG_GET(list_tests))
        return RUN_ALL_TESTS();

    const support::TempDir home;
    qputenv("MIROVO_HOME", home.path().c_str());
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, home.path().c_str());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
