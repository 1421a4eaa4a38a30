#pragma once

#include "peers/cloud/Cloud.h"
#include "peers/member/process/MemberProcess.h"
#include "rtc/sessions/names/MtcLoginNames.h"
#include "tests/support/Eventually.h"
#include "tests/support/TempDir.h"
#include "tests/support/sound/Sound.h"

#include <gtest/gtest.h>
#include <list>
#include <thread>

namespace support {

struct Person : peers::MemberProcess {
    Person(const Options& options, Sound ownVoice)
        : MemberProcess(options), name(options.name), folder(options.folder), voice(std::move(ownVoice)) {}

    const std::string name;
    const std::string folder;
    const Sound voice;
};

/// A loopback cloud, and whole members for it, each in a process of its own.
class Members : public testing::Test {
protected:
    void TearDown() override {
        for (Person& person : _people)
            EXPECT_TRUE(person.finish()) << person.name;
    }

    Person& logIn(const std::string& name) {
        const std::string home = _folder / std::to_string(_people.size());
        const Sound voice = speech(8, int(_people.size()));
        writeWav(home + ".wav", voice);
        const peers::MemberProcess::Options options{name,
                                                    home,
                                                    cloud.serverAddress().str(),
                                                    home + ".wav",
                                                    {{"member.width", "320"}, {"member.height", "240"}}};
        Person& person = _people.emplace_back(options, voice);
        person.run("login " + name + " secret");
        person.await(MtcLoginOkNotification);
        return person;
    }

    /// From now on.
    testing::AssertionResult seesAndHears(Person& person, const Person& other) {
        const std::string file = _folder / "heard.wav";
        person.run("report");
        int64_t recognised = 0;
        Sound heard;
        bool hasHeard = false;
        const auto hasBoth = [&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            recognised += person.run("report " + file)["sees"][other.name]["recognised"].asInt();
            qivmme::audio::append(heard, readWav(file));
            hasHeard = hasHeard || contains(heard, other.voice);
            return hasHeard && recognised >= 5;
        };
        if (eventually(hasBoth))
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << person.name << " saw " << recognised << " pictures of " << other.name << ", and heard "
               << levelDb(heard) << " dB with a likeness of " << likeness(heard, other.voice);
    }

    peers::Cloud cloud;

private:
    const TempDir _folder;
    std::list<Person> _people;
};

} // namespace support
