#include "app/main/desktop/DataLock.h"

#include "tests/support/TempDir.h"

#include <gtest/gtest.h>

namespace mirovo {

namespace {

TEST(DataLock, OneProgramAtATimeUsesOneFolder) {
    const support::TempDir home, other;
    qputenv("MIROVO_HOME", home.path().c_str());
    {
        const DataLock first;
        EXPECT_FALSE(first.isHeldByAnother());
        EXPECT_TRUE(DataLock().isHeldByAnother());
        qputenv("MIROVO_HOME", other.path().c_str());
        EXPECT_FALSE(DataLock().isHeldByAnother());
        qputenv("MIROVO_HOME", home.path().c_str());
    }
    EXPECT_FALSE(DataLock().isHeldByAnother());
}

TEST(DataLock, WhereNoFileCanBeMadeTheAppStartsAllTheSame) {
    qputenv("MIROVO_HOME", "/proc");
    EXPECT_FALSE(DataLock().isHeldByAnother());
}

} // namespace

} // namespace mirovo
