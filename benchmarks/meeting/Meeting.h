#pragma once

#include "benchmarks/meeting/Impression.h"
#include "peers/cloud/Cloud.h"
#include "peers/link/ClientLink.h"
#include "peers/member/process/MemberProcess.h"
#include "tests/support/TempDir.h"

#include <array>

/// A member in a process of its own, who speaks all the time and has logged in.
class Person : public peers::MemberProcess {
public:
    Person(const Options& options, support::Sound ownVoice);

    const std::string name;
    const support::Sound voice;
};

/// A host and a guest on a cloud of their own. The host is in the room from the start. The guest reaches the cloud
/// through `link`.
class Meeting {
public:
    /// The host's of the guest, and the guest's of the host.
    using Impressions = std::array<Impression, 2>;
    using Settings = std::map<std::string, std::string>;

    /// The guest's link has these faults before he logs in.
    explicit Meeting(const peers::LinkFaults& faults = {}, const Settings& hostSettings = {});

    /// Returns when the guest's join has succeeded.
    void enter();
    /// The time in ms from the guest's join until both have shown a picture.
    double enterUntilPictures();
    void leave();
    void letRun(std::chrono::milliseconds duration);
    /// Of the time since the last call. Only `withSound` they have the sound itself, up to its last half minute.
    Impressions takeImpressions(bool withSound = false);
    /// Of that time from now on.
    Impressions watch(std::chrono::milliseconds duration, bool withSound = false);

private:
    struct Counts {
        double timeMs = 0;
        int64_t soundPackets = 0;
        int64_t concealedMs = 0;
    };

    Person logInGuest(const peers::LinkFaults& faults);
    Person logIn(const std::string& name, int talker, const Settings& settings);

    const support::TempDir _folder;
    peers::Cloud _cloud;
    std::string _uri;
    std::array<Counts, 2> _lastCounts;

public:
    peers::ClientLink link{_cloud.addresses()};
    Person host;
    Person guest;
};
