#include "Common/Replica.h"
#include "rtc/src/Common/runtime/replicas/ReplicaInterface.h"
#include "rtc/src/Common/runtime/replicas/ReplicaState.h"
#include "tests/rtc/Common/runtime/Echo.h"

#include <netinet/in.h>
#include <unistd.h>

using namespace Demo;
using testing::ElementsAre;

namespace {

/// A loopback port that the system gives to nobody else, but on which an adapter may listen.
class ReservedPort {
public:
    ReservedPort() {
        const int on = 1;
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        EXPECT_EQ(setsockopt(_socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on), 0);
        EXPECT_EQ(bind(_socket, reinterpret_cast<sockaddr*>(&address), size), 0);
        EXPECT_EQ(getsockname(_socket, reinterpret_cast<sockaddr*>(&address), &size), 0);
        endpoint = "tcp -h 127.0.0.1 -p " + String(ntohs(address.sin_port));
    }
    ~ReservedPort() { close(_socket); }

    String endpoint;

private:
    const int _socket = socket(AF_INET, SOCK_STREAM, 0);
};

/// Writes down what it is told, and syncs at once unless it is slow.
struct Service final : ReplicaListener, Diary {
    void onMasterSync(int previous) override {
        add("take over from " + String(previous));
        if (!slow)
            member->masterSyncDone();
    }
    void onMasterReady() override { add("lead"); }
    void onSlaveSync(int previous, int master) override {
        add("change from " + String(previous));
        member->slaveSyncDone(master);
    }
    void onSlaveReady(int master) override { add("follow " + String(master)); }

    Handle<ReplicaManager> member;
    std::atomic<bool> slow = false;
};

struct Replicas : testing::Test {
    struct Member {
        std::optional<TestApplication> application;
        Handle<Service> service;
    };

    Service& start(int index, int count) {
        StrStrMap config;
        for (int i = 0; i < count; ++i)
            config["global.Replica.Group.Endpoints" + String(i)] = ports[i].endpoint;
        TestApplication& application =
            group[index].application.emplace(Application::create("node", config, count, index));
        const Handle<Service> service = group[index].service = makeHandle<Service>();
        service->member = application->openReplica(service, true);
        service->member->addServer("echo", makeHandle<Echo>(String(index)));
        EXPECT_TRUE(application->activate());
        return *service;
    }

    /// Time moves on only when the members have answered each other, so that no load can pass for a failure.
    void step() {
        clock.advance(250ms);
        for (auto& [index, member] : group) {
            (*member.application)->refresh();
            for (const auto& other : group)
                whoAnswers(member.service->member->createReplicaAgent("echo", other.first));
        }
    }
    void pass(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= 250ms)
            step();
    }
    bool comesTo(Service& service, const std::string& entry) {
        return eventually([&] { return !service.entries().empty() && service.entries().back() == entry; },
                          [&] { step(); });
    }

    rtc::DrivenClock clock;
    ReservedPort ports[3];
    std::map<int, Member> group;
};

ReplicaView up(Reign reign = {}) {
    return {ReplicaView::Up, {reign, true}};
}

constexpr ReplicaView Down{ReplicaView::Down, {}};

} // namespace

TEST_F(Replicas, ThreeElectTheLowestAndFailOverWhileTheyHaveAMajority) {
    Service &first = start(0, 3), &second = start(1, 3), &third = start(2, 3);
    first.slow = true;
    EXPECT_FALSE(third.member->createMasterAgent("echo"));
    ASSERT_TRUE(comesTo(first, "take over from -1"));
    pass(5s);
    int previous = 0, master = -1;
    EXPECT_TRUE(first.member->isMasterSync(previous) && previous == -1);
    EXPECT_THAT(third.entries(), ElementsAre());

    first.member->masterSyncDone();
    ASSERT_TRUE(comesTo(second, "follow 0") && comesTo(third, "follow 0"));
    EXPECT_TRUE(first.member->isMaster());
    EXPECT_EQ(whoAnswers(third.member->createMasterAgent("echo")), "0");

    group.erase(0);
    ASSERT_TRUE(comesTo(third, "follow 1") && comesTo(second, "lead"));
    EXPECT_THAT(second.entries(), ElementsAre("change from -1", "follow 0", "take over from 0", "lead"));
    EXPECT_THAT(third.entries(), ElementsAre("change from -1", "follow 0", "change from 0", "follow 1"));
    EXPECT_TRUE(third.member->isSlave(master) && master == 1);
    EXPECT_FALSE(third.member->isReplicaUp(0));

    // The one that comes back doesn't unseat its successor.
    ASSERT_TRUE(comesTo(start(0, 3), "follow 1"));
    group.erase(0);
    group.erase(2);
    pass(40s);
    EXPECT_EQ(group[1].application->statistic("ReplicaState"), "Init");
}

TEST_F(Replicas, OfTwoOneThatIsLeftAloneTakesOver) {
    Service& second = start(1, 2);
    pass(5750ms);
    EXPECT_THAT(second.entries(), ElementsAre());
    ASSERT_TRUE(comesTo(second, "lead"));

    Service& first = start(0, 2);
    ASSERT_TRUE(comesTo(first, "follow 1"));
    EXPECT_TRUE(second.member->isReplicaUp(0));
    group.erase(1);
    ASSERT_TRUE(comesTo(first, "lead"));
    EXPECT_THAT(first.entries(), ElementsAre("change from -1", "follow 1", "take over from 1", "lead"));
}

TEST_F(Replicas, RefuseWhatIsNoMember) {
    const ReplicaAgent agent = start(0, 2).member->createReplicaAgent("Replica", 0);
    bool synced = false;
    int master = 0, term = 0;
    EXPECT_FALSE(agent.replicaUpdate(2, false, -1, 0, synced, master, term));
    EXPECT_EQ(getLastReason(), "invalid parameters");
    EXPECT_FALSE(agent.replicaShutdown(-1));
    EXPECT_FALSE(agent.electionMasterStart(0, 5));
    EXPECT_TRUE(agent.electionMasterStart(1, 5));

    EXPECT_FALSE((*group[0].application)->openReplica(nullptr, true));
    EXPECT_FALSE(Application::create("node", {}, 1, 0)->openReplica(nullptr, false));
    const Handle<Application> muddled =
        Application::create("node", {{"global.Replica.Group.Endpoints1", "tcp -h portless"}}, 2, 0);
    EXPECT_FALSE(muddled->openReplica(nullptr, true));
    EXPECT_TRUE(muddled->openReplica(nullptr, false));
}

TEST(ReplicaRules, SayWhatAMemberMakesOfItsGroup) {
    const struct {
        const char* name;
        ReplicaState::Group group; // as member 1 sees it
        const char* phase;
    } cases[] = {
        {"a lower one is up", {up(), up(), up()}, "Init"},
        {"the lowest of a majority", {Down, up(), up()}, "ElectionMaster"},
        {"half is no majority", {Down, up(), up(), Down}, "Init"},
        {"not known to be alone", {{}, up()}, "Init"},
        {"a master with a majority", {up({2, 7}), up(), up({2, 7})}, "WaitSlaveSync"},
        {"followed in another term", {up({2, 6}), up(), up({2, 7})}, "Init"},
        {"a master of two", {up({0, 7}), up()}, "WaitSlaveSync"},
        {"rivals", {up({0, 7}), up({1, 8})}, "Init"},
    };
    rtc::DrivenClock clock;
    for (const auto& c : cases) {
        ReplicaState state(int(c.group.size()), 1);
        clock.advance(6s);
        state.step(c.group);
        EXPECT_STREQ(state.phaseName(), c.phase) << c.name;
    }
}

TEST(ReplicaRules, EndAnElectionThatComesToNothing) {
    using Verdict = ReplicaState::Verdict;
    rtc::DrivenClock clock;
    const ReplicaState::Group group(3, up());
    ReplicaState candidate(3, 0), voter(3, 1);
    clock.advance(6s);
    ASSERT_EQ(candidate.step(group), ReplicaState::Task::Canvass);
    const Reign reign = candidate.reign();
    EXPECT_TRUE(voter.voteFor(reign));
    EXPECT_FALSE(voter.voteFor({2, reign.term}));
    EXPECT_FALSE(voter.acceptVerdict({2, reign.term}, true));

    EXPECT_EQ(candidate.countVote(reign.term ^ 1, 1, true, group), Verdict::None);
    EXPECT_EQ(candidate.countVote(reign.term, 0, true, group), Verdict::None);
    EXPECT_EQ(candidate.countVote(reign.term, 1, false, group), Verdict::None);
    EXPECT_EQ(candidate.countVote(reign.term, 2, false, group), Verdict::Rejected);

    clock.advance(29s);
    EXPECT_EQ(candidate.step(group), ReplicaState::Task::None);
    voter.step(group);
    EXPECT_STREQ(voter.phaseName(), "ElectionSlave");
    clock.advance(1s);
    EXPECT_EQ(candidate.step(group), ReplicaState::Task::Canvass);
    voter.step(group);
    EXPECT_STREQ(voter.phaseName(), "Init");
}
