#include "rtc/external/src/AccessRouter/AccessRouter.h"
#include "rtc/external/src/CallEx/CallEx.h"
#include "rtc/external/src/Client/ClientServers.h"
#include "rtc/external/src/Content/Content.h"
#include "rtc/external/src/SipRouter/SipRouter.h"
#include "rtc/external/src/VYX/VYX.h"
#include "tests/rtc/external/services/Sample.h"
#include "tests/rtc/external/services/Wire.h"

using Common::Handle;

namespace Message = rtc::Message;
namespace User = rtc::User;

namespace {

/// Both ends of one operation, with sample values.
struct Probe : virtual Common::ObjectServer {
    virtual bool call(const Handle<Common::ObjectAgent>& agent) = 0;

    /// What the end that ran last has decoded.
    std::string decoded;
};

struct Row {
    Handle<Probe> probe;
    std::string command;
    const char* in;
    const char* out;
    std::vector<char> versions = {0};
};

std::vector<Row> rows;

template <class Server, class... In>
std::tuple<In...> insOf(void (Server::*)(const Handle<Common::ServerCall>&, const In&...));
template <class... Out>
std::tuple<Out...> outsOf(bool (*)(int, const Handle<Common::IputStream>&, Out&...));

#define OPERATION(Module, Interface, name, ...)                                                                        \
    template <class Ins, class Outs>                                                                                   \
    struct Interface##_##name;                                                                                         \
    template <class... In, class... Out>                                                                               \
    struct Interface##_##name<std::tuple<In...>, std::tuple<Out...>> final : Probe, Module::Interface##Server {        \
        bool name(const Handle<Common::ServerCall>&, const In&... in, Out&... out) override {                          \
            decoded = encoded(in...);                                                                                  \
            Sample()(out...);                                                                                          \
            return true;                                                                                               \
        }                                                                                                              \
        bool call(const Handle<Common::ObjectAgent>& agent) override { return callWith(agent, In()..., Out()...); }    \
        bool callWith(const Module::Interface##Agent& agent, In... in, Out... out) {                                   \
            Sample()(in...);                                                                                           \
            const bool result = agent.name(in..., out...);                                                             \
            decoded = encoded(out...);                                                                                 \
            return result;                                                                                             \
        }                                                                                                              \
    };                                                                                                                 \
    const Row Interface##_##name##_row =                                                                               \
        rows.emplace_back(Row{new Interface##_##name<decltype(insOf(&Module::Interface##Server::name##_begin)),        \
                                                     decltype(outsOf(&Module::Interface##Agent::name##_end))>,         \
                              #name "." #Interface "." #Module, __VA_ARGS__})

// The layouts of request and reply (Sample.h), and the request's version list where that is not {0}.
OPERATION(AccessRouter, AccessEntry, getConfigs, "s", "smv");
OPERATION(AccessRouter, AccessRouter, allocRandom, "", "s");
OPERATION(AccessRouter, AccessRouter, login1, "sssm", "sssl");
OPERATION(AccessRouter, AccessRouter, login2, "s", "l");
OPERATION(AccessRouter, AccessRouter, logout, "", "");
OPERATION(AccessRouter, AccessRouter, keepAlive, "", "");

OPERATION(Account, ClientSession, recvRequests, "li", "[isxm]l");
OPERATION(Account, ClientSession, sendReply, "iix", "l");
OPERATION(Account, ClientSession, readOfflineMessages, "li", "[lx]l");
OPERATION(Account, ClientSession, setProps, "m", "");
OPERATION(Account, AccountEntry, getAccountStatus, "s", "[si]");
OPERATION(Account, AccountEntry, getSessionStatus, "ss", "i");
OPERATION(Account, AccountEntry, getAccountPubProps, "s", "[sm]");
OPERATION(Account, AccountEntry, getSessionPubProps, "ss", "m");

OPERATION(Client, Client, disconnect, "s", "");
OPERATION(Client, Client, checkAlive, "", "");
OPERATION(Client, Client, moreRequest, "lm", "");
OPERATION(Client, MessageReceiver, recvOnlineMessage, "smx", "");
OPERATION(Client, MessageReceiver, moreOfflineMessages, "l", "");

OPERATION(Endpoint, Endpoint, connect, "svm", "vm");
OPERATION(Endpoint, Endpoint, reconnect, "", "");
OPERATION(Endpoint, Endpoint, release, "0ll", "");
OPERATION(Endpoint, P2pEndpoint, p2pSync, "sisi", "sisi");

OPERATION(Content, ContentDirect, connect, "sv", "");
OPERATION(Content, ContentDirect, reconnect, "s", "");

OPERATION(CallEx, CallServerEx, create, "sm", "l");
OPERATION(CallEx, CallServerEx, invite, "lsm", "");
OPERATION(CallEx, CallServerEx, release, "lm", "");
OPERATION(CallEx, CallServerEx, replace, "lslsm", "");
OPERATION(CallEx, CallServerEx, waitingAcception, "lm", "");
OPERATION(CallEx, CallServerEx, accept, "lm", "m");
OPERATION(CallEx, CallServerEx, inform, "lm", "");
OPERATION(CallEx, CallServerEx, update, "lm", "m");
OPERATION(CallEx, CallServerEx, retrieve, "l", "m");
OPERATION(CallEx, CallClientEx, onRefer, "lsm", "");
OPERATION(CallEx, CallClientEx, onInvited, "lsm", "");
OPERATION(CallEx, CallClientEx, onReleased, "lm", "");
OPERATION(CallEx, CallClientEx, onReplaced, "lslsm", "");
OPERATION(CallEx, CallClientEx, onWaitingAcception, "lm", "");
OPERATION(CallEx, CallClientEx, onAccepted, "lm", "m");
OPERATION(CallEx, CallClientEx, onInformed, "lm", "");
OPERATION(CallEx, CallClientEx, onUpdated, "lm", "m");
OPERATION(CallEx, CallClientEx, onUpdatRequest, "lmm", "");
OPERATION(CallEx, CallClientEx, onUpdatResponse, "lmm", "");

OPERATION(Group, Group, createOrganize, "[sism]ml", "sism");
OPERATION(Group, Group, getChangedRelations, "l", "[sism]vl");
OPERATION(Group, Group, getRelations, "", "[sism]l");
OPERATION(Group, Group, setRelations, "[sism][sb]l", "");
OPERATION(Group, Group, addRelations, "[sism]l", "[sism]");
OPERATION(Group, Group, applyRelation, "sisism", "");
OPERATION(Group, Group, acceptRelation, "ssm", "");
OPERATION(Group, Group, refuseRelation, "ss", "");
OPERATION(Group, Group, getContactsVer, "", "l");
OPERATION(Group, Group, downloadContacts, "", "ml");
OPERATION(Group, Group, uploadContacts, "m", "l");
OPERATION(Group, Group, updateContacts, "mvl", "");
OPERATION(Group, Group, setProps, "m", "");
OPERATION(Group, Group, getPropsPrefixs, "v", "m", {1});
OPERATION(Group, Group, refreshStatuses, "vvl", "[sm]l");

OPERATION(VYX, VYXE, create, "vm", "lss");
OPERATION(VYX, VYXE, reserve, "vmll", "l");
OPERATION(VYX, VYXE, cancelReserve, "lm", "");
OPERATION(VYX, VYXE, query, "l", "ssm");
OPERATION(VYX, VYXE, add, "sm", "ssm");
OPERATION(VYX, VYXI, join, "sm", "ssm", {1});
OPERATION(VYX, VYXI, invite, "sms", "");
OPERATION(VYX, VYXI, kickoff, "sms", "");
OPERATION(VYX, VYXI, notify, "sms", "");

OPERATION(Message, Message, send, "s0ss[sx]lm", "sl");
OPERATION(Message, Message, recv, "sli", "[llls0ss[sx]lm]li", {0, 0});
OPERATION(Message, Message, setRead, "sl", "");
OPERATION(Message, Message, getUpdateBoxs, "l", "[slls]l");

OPERATION(SipRouter, SipRouter, sendMessage, "s", "");

OPERATION(Status, StatusEntry, refreshStatuses, "vvli", "[sm]l");

OPERATION(User, UserEntry, getRegisterInfo, "ss", "i");
OPERATION(User, UserEntry, requestAuth, "ssssm", "m");
OPERATION(User, UserEntry, createUser, "[ss]sbm", "ss");
OPERATION(User, UserEntry, createUserWithAuthCode, "ssss[ss]sbm", "ss");
OPERATION(User, UserEntry, getPwdWithAuthCode, "ssss", "s");
OPERATION(User, UserEntry, findContacts, "vsv", "m");
OPERATION(User, User, authRelation, "ssss", "");
OPERATION(User, User, removeRelation, "ss", "");
OPERATION(User, User, getRelations, "", "[ssb]");
OPERATION(User, User, resetUserName, "s", "");
OPERATION(User, User, resetPwd, "ss", "");
OPERATION(User, User, resetPwdWithAuthCode, "sssss", "");
OPERATION(User, User, addAuthRelationAndSetPwd, "sssss", "");
OPERATION(User, User, setUserProps, "m", "");
OPERATION(User, User, getUserProps, "v", "m");
OPERATION(User, User, getUserPropsPrefix, "s", "m");

OPERATION(UserStorage, UserStoragePub, quickUpload, "ssslx", "");
OPERATION(UserStorage, UserStoragePub, upload, "sssblxl", "sss");
OPERATION(UserStorage, UserStoragePub, upload2, "sssblxx", "");
OPERATION(UserStorage, UserStoragePub, append, "slx", "lsss");
OPERATION(UserStorage, UserStoragePub, append2, "slxx", "");
OPERATION(UserStorage, UserStoragePub, download, "sll", "lsss");
OPERATION(UserStorage, UserStoragePub, download2, "sli", "x");
OPERATION(UserStorage, UserStoragePub, move, "ss", "");
OPERATION(UserStorage, UserStoragePub, remove, "s", "");
OPERATION(UserStorage, UserStoragePub, save, "sssl", "");
OPERATION(UserStorage, UserStoragePub, setProps, "sssi", "");
OPERATION(UserStorage, UserStoragePub, pathInfo, "sll", "[slsslc]");
OPERATION(UserStorage, UserStoragePub, categoryCapacity, "s", "llll");
OPERATION(UserStorage, UserStoragePub, share, "ss", "s");
OPERATION(UserStorage, UserStoragePub, unshare, "ss", "");
OPERATION(UserStorage, UserStoragePub, unshareAll, "s", "");
OPERATION(UserStorage, UserStoragePub, sharedPaths, "sll", "v");
OPERATION(UserStorage, UserStoragePub, sharedUsers, "sll", "v");
OPERATION(UserStorage, UserStoragePub, setPassword, "ssb", "s");
OPERATION(UserStorage, UserStoragePub, deletePassword, "s", "");
OPERATION(UserStorage, UserStoragePub, getLink, "ss", "s");

} // namespace

TEST_F(Wire, EveryOperationHasItsLayoutAtBothEnds) {
    for (const Row& row : rows) {
        SCOPED_TRACE(row.command);
        std::string request{'\0', char(row.versions.size())};
        for (const char version : row.versions)
            request += {'\0', version};
        request += bytesOf(row.in);
        const Reply reply{row.versions[0], '\1' + bytesOf(row.out)};

        EXPECT_TRUE(row.probe->call(agentAnswered({reply})));
        EXPECT_EQ(requests(), (Requests{{row.command, request}}));
        EXPECT_EQ(row.probe->decoded, bytesOf(row.out));

        EXPECT_EQ(ask(row.probe, row.command, request), reply);
        EXPECT_EQ(row.probe->decoded, bytesOf(row.in));
    }
}
