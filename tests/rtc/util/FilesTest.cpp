#include "rtc/src/util/Files.h"

#include "rtc/src/util/Archive.h"
#include "rtc/src/util/Identity.h"
#include "rtc/src/util/SafeFile.h"
#include "tests/support/TempDir.h"

#include <archive.h>
#include <archive_entry.h>
#include <gmock/gmock.h>

namespace fs = std::filesystem;
using support::readFile;
using support::writeFile;
using testing::ElementsAre;

namespace {

struct Files : testing::Test {
    /// The entries of an archive as "name=content".
    static std::vector<std::string> unpack(const std::string& path) {
        const std::unique_ptr<archive, decltype(&archive_read_free)> reader(archive_read_new(), &archive_read_free);
        archive_read_support_format_tar(reader.get());
        archive_read_support_filter_gzip(reader.get());
        archive_read_open_filename(reader.get(), path.c_str(), 4096);
        std::vector<std::string> entries;
        for (archive_entry* entry = nullptr; archive_read_next_header(reader.get(), &entry) == ARCHIVE_OK;) {
            std::string content(archive_entry_size(entry), 0);
            archive_read_data(reader.get(), content.data(), content.size());
            entries.push_back(archive_entry_pathname(entry) + ("=" + content));
        }
        return entries;
    }

    const support::TempDir folder;
    const std::string file = folder / "file";
};

TEST_F(Files, AnEmptyFileIsNotAMissingOneNorAFolder) {
    EXPECT_EQ(Zos_FileLoad(file), std::nullopt);
    EXPECT_EQ(Zos_FileLoad(folder.path()), std::nullopt);
    EXPECT_EQ(Zos_FileSave(folder / "missing/file", ""), ZOS_FAILED);
    EXPECT_EQ(Zos_FileSave(file, ""), ZOS_OK);
    EXPECT_EQ(Zos_FileLoad(file), "");
    EXPECT_FALSE(Zos_FileIsExist(folder.path()));
    EXPECT_EQ(Zos_DirMake(file), ZOS_FAILED);
}

TEST_F(Files, CleaningAFolderKeepsItAndWhatItsLinksPointTo) {
    ASSERT_EQ(Zos_DirMake(folder / "logs/old"), ZOS_OK);
    writeFile(folder / "logs/old/a", "a");
    writeFile(file, "kept");
    fs::create_directory_symlink(folder.path(), folder / "logs/link");
    EXPECT_EQ(Zos_DirClean(folder / "logs"), ZOS_OK);
    EXPECT_TRUE(fs::is_empty(folder / "logs"));
    EXPECT_EQ(readFile(file), "kept");
    EXPECT_EQ(Zos_DirClean(""), ZOS_FAILED);
}

TEST_F(Files, ASaveThatBrokeOffGivesTheOldContentOrTheNew) {
    ASSERT_EQ(Zos_SafeFileSave(file, "old"), ZOS_OK);
    EXPECT_THAT(Zos_DirRead(folder.path()), ElementsAre("file"));
    writeFile(file + ".recovery.part", "ne");
    EXPECT_EQ(Zos_SafeFileLoad(file), "old");

    // A folder in the file's place makes the save fail at its last step.
    fs::remove(file);
    fs::create_directory(file);
    EXPECT_EQ(Zos_SafeFileSave(file, "new"), ZOS_FAILED);
    fs::remove(file);
    writeFile(file, "n");
    EXPECT_EQ(Zos_SafeFileLoad(file), "new");
    EXPECT_EQ(readFile(file), "new");
    EXPECT_THAT(Zos_DirRead(folder.path()), ElementsAre("file"));
}

TEST_F(Files, AnArchiveHoldsPathsUnderTheirLastNameButNotItselfOrLinks) {
    Zos_DirMake(folder / "logs/old");
    writeFile(folder / "logs/old/a.log", "a");
    writeFile(file, "f");
    fs::create_symlink(file, folder / "logs/link");
    const std::string path = folder / "logs/all.tar";
    for (const bool gzip : {false, true}) {
        auto acv = Zos_AcvNew(path, gzip);
        EXPECT_EQ(Zos_AcvAddPath(*acv, folder / "logs/"), ZOS_OK);
        EXPECT_EQ(Zos_AcvAddPath(*acv, folder / "missing"), ZOS_FAILED);
        EXPECT_EQ(Zos_AcvAddPath(*acv, file), ZOS_OK);
        EXPECT_EQ(Zos_AcvEnd(std::move(acv)), ZOS_OK);
        EXPECT_EQ(readFile(path).starts_with("\x1F\x8B"), gzip);
        EXPECT_THAT(unpack(path), ElementsAre("logs/=", "logs/old/=", "logs/old/a.log=a", "file=f"));
    }
    EXPECT_FALSE(Zos_AcvNew(folder / "missing/all.tar", true));
}

TEST_F(Files, TheDeviceIdIsMadeOnceAndKeptPrivately) {
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    const std::string kept = folder / "mirovo/device-id";
    const auto afterRestart = [] {
        Zos_CfgSetDeviceIdFile("");
        return Zos_GetDeviceId();
    };
    const std::string id = afterRestart();
    EXPECT_THAT(id, testing::MatchesRegex("[0-9a-f]{40}"));
    EXPECT_EQ(afterRestart(), id);

    fs::remove(kept);
    writeFile(kept, "damaged");
    EXPECT_THAT(afterRestart(), testing::AllOf(testing::Ne(id), testing::SizeIs(40)));
    EXPECT_EQ(readFile(kept), Zos_GetDeviceId());
    EXPECT_EQ(fs::status(kept).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

} // namespace
