#include "rtc/src/zos/Slots.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

struct Record {
    int value = 4;
};

TEST(Slots, ARecordIsAttachedOnceAndOutlivesItsSlotForThoseWhoHoldIt) {
    const auto record = Zos_SysEnvAttach<Record>(251);
    ASSERT_TRUE(record);
    EXPECT_EQ(Zos_SysEnvLocate<Record>(251), record);
    EXPECT_FALSE(Zos_SysEnvAttach<Record>(251));
    EXPECT_FALSE(Zos_SysEnvObtain<int>(251));
    EXPECT_FALSE(Zos_SysCfgLocate<Record>(251));
    EXPECT_FALSE(Zos_SysEnvAttach<Record>(252));

    Zos_SysEnvDetach(251);
    EXPECT_FALSE(Zos_SysEnvLocate<Record>(251));
    EXPECT_EQ(record.use_count(), 1);
}

TEST(Slots, AFailedInitLeavesNothingBehind) {
    EXPECT_FALSE(Zos_SysCfgAttach<Record>(34, [](Record&) { return ZOS_FAILED; }));
    EXPECT_FALSE(Zos_SysCfgLocate<Record>(34));
    Zos_SysCfgAttach<Record>(34, [](Record& record) {
        record.value = 9;
        return ZOS_OK;
    });
    EXPECT_EQ(Zos_SysCfgObtain<Record>(34)->value, 9);
    Zos_SysCfgDetach(34);
}

TEST(Slots, FirstUsersOnSeveralThreadsGetTheSameRecord) {
    for (uint32_t slot = 100; slot < 200; ++slot) {
        std::shared_ptr<Record> theirs;
        std::thread other([&] { theirs = Zos_SysCfgObtain<Record>(slot); });
        const auto ours = Zos_SysCfgObtain<Record>(slot);
        other.join();
        EXPECT_TRUE(ours && ours == theirs);
    }
}

} // namespace
