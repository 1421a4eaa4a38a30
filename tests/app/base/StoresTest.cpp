#include "app/base/AppFolders.h"
#include "app/base/SecretStore.h"
#include "app/base/Settings.h"
#include "app/base/UserDefaults.h"
#include "tests/app/support/Await.h"
#include "tests/support/TempDir.h"

namespace mirovo {
namespace {

TEST(Settings, EnvironmentOverridesTheFile) {
    support::writeFile(Settings::filePath().toStdString(), "[rtc]\nserver = sudp:cloud:9851\napp_key=file\n");
    qputenv("MIROVO_RTC_APP_KEY", "environment");
    EXPECT_EQ(Settings::value(Settings::RtcServer), "sudp:cloud:9851");
    EXPECT_EQ(Settings::value(Settings::RtcAppKey), "environment");
    EXPECT_TRUE(Settings::value(Settings::PushApiKey).isEmpty());
    qunsetenv("MIROVO_RTC_APP_KEY");
}

TEST(UserDefaults, NothingRemovesTheKey) {
    UserDefaults::setValue("key", "");
    EXPECT_TRUE(UserDefaults::contains("key"));
    UserDefaults::setValue("key", QString());
    EXPECT_FALSE(UserDefaults::contains("key"));
}

TEST(SecretStore, TakesASecretOutOfTheDefaultsIntoAPrivateFile) {
    UserDefaults::setValue("token", "hush");
    EXPECT_EQ(SecretStore::value("token"), "hush");
    EXPECT_EQ(support::readFile((AppFolders::data() + "/defaults.ini").toStdString()).find("hush"), std::string::npos);
    EXPECT_EQ(std::filesystem::status(SecretStore::filePath().toStdString()).permissions(),
              std::filesystem::perms(0600));
    EXPECT_EQ(SecretStore::value("token"), "hush");

    SecretStore::remove("token");
    EXPECT_TRUE(SecretStore::value("token").isNull());
}

} // namespace
} // namespace mirovo
