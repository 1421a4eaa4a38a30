#include "rtc/src/util/Ini.h"

#include "tests/support/TempDir.h"

#include <gtest/gtest.h>

namespace {

TEST(Ini, ReadsSectionsAndKeysInFileOrder) {
    const auto ini = ZOS_INI::parse("\xEF\xBB\xBF[Z]\r\n; a=comment\r\n  b = x=y; z \r\nnoise\r\nempty=\r\n"
                                    "[broken\nlost=1\n[ A ]\n[Z]\nc=1\nc=2");
    EXPECT_EQ(ini.print(), "[Z]\nb=x=y; z\nempty=\nc=2\n\n[A]\n");
    EXPECT_EQ(ini.get("Z", "b", "fallback"), "x=y; z");
    for (const auto& [section, key] : {std::pair("Z", "empty"), {"Z", "B"}, {"A", "b"}, {"Y", "b"}})
        EXPECT_EQ(ini.get(section, key, "fallback"), "fallback") << section << key;
}

TEST(Ini, WhatIsPutIsReadBackAndNothingElseGetsIn) {
    const support::TempDir folder;
    auto ini = ZOS_INI::load(folder / "mme.ini");
    EXPECT_EQ(ini.put("General", "level", "5"), ZOS_OK);
    EXPECT_EQ(ini.put("General", "level", "1\n[Other]"), ZOS_FAILED);
    EXPECT_EQ(ini.put("General", "a=b", "1"), ZOS_FAILED);
    EXPECT_EQ(ini.put("Gen]eral", "a", "1"), ZOS_FAILED);
    ASSERT_EQ(ini.save(folder / "mme.ini"), ZOS_OK);
    EXPECT_EQ(ZOS_INI::load(folder / "mme.ini").print(), "[General]\nlevel=5\n");
}

} // namespace
