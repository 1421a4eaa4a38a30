// Any text from the peer: a request gets one reply that can be read and has its id, and a reply ends its call.
#include "Common/Adapter.h"
#include "Common/Application.h"
#include "Common/Interface.h"
#include "Common/Sync.h"
#include "fuzz/rtc/Common/encoding/Require.h"
#include "tests/rtc/Common/support/WordProxy.h"

#include <cstdint>

using namespace Common;

namespace {

#define ECHO_OPERATIONS(OP) OP(echo, (String text), (String answer))
COMMON_INTERFACE(Echo, Demo, ECHO_OPERATIONS);

struct Echo final : EchoServer {
    bool echo(const Handle<ServerCall>& call, const String& text, String& answer) override {
        call->setReason(answer = text);
        return true;
    }
};

struct Peer final : TextSender, TextChecker {
    void sendRequest(long long sentTid, const String&, const StrStrMap&) override { tid = sentTid; }
    void sendReply(long long, const String& text, const Handle<Shared>&) override {
        reply = text;
        done.set();
    }
    /// Keeps the calls off the network.
    bool checkPermission(const String& objectId, const StrStrMap&, const String&) override {
        return ObjectId(objectId).endpoints.empty();
    }

    long long tid = 0;
    String reply;
    Event done;
};

void feed(TextDispatcher& dispatcher, Peer& peer, const String& text) {
    long long tid = 0, replyTid = 0;
    bool isRequest = false;
    Handle<IputStream> stream;
    if (!dispatcher.decodeText(text, tid, isRequest, stream))
        return;

    if (isRequest) {
        dispatcher.onRecvRequest(tid, stream, {}, nullptr);
        peer.done.wait();
        require(dispatcher.decodeText(peer.reply, replyTid, isRequest, stream) && !isRequest && replyTid == tid);
    } else {
        const auto onAnswer = [&peer](int, const Handle<IputStream>&) { peer.done.set(); };
        EchoAgent(dispatcher.createAgent("far")).echo_begin(makeAsync(onAnswer), "");
        dispatcher.onRecvReply(peer.tid, stream);
        peer.done.wait();
    }
    require(!peer.done.wait(0));
}

struct Bridges {
    Bridges() {
        require(application->activate());
        const Handle<Adapter> adapter = application->createClientAdapter();
        require(adapter->addServer("echo", makeHandle<Echo>(), false) && adapter->activate(0));
        for (const Handle<TextDispatcher>& dispatcher : {json, xml})
            require(dispatcher->addProxy(makeHandle<support::WordProxy>()) && dispatcher->setChecker(peer));
    }

    const Handle<Application> application = Application::create("App");
    const Handle<Peer> peer = makeHandle<Peer>();
    const Handle<TextDispatcher> json = application->createDispatcher("Json", StreamJson, peer);
    const Handle<TextDispatcher> xml = application->createDispatcher("Xml", StreamXml, peer);
};

} // namespace

// The input is tried as it is, and as the rest of texts that begin well, where chance alone would never get.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Bridges& bridges = *new Bridges;
    const String input(reinterpret_cast<const char*>(data), int(size));

    for (const String& text :
         {input, R"({"tid":1,)" + input + "}", R"({"tid":1,"cmd":"echo.Echo.Demo","oid":")" + input + "\"}",
          R"({"tid":1,"cmd":"echo.Echo.Demo","oid":"echo@App","text":)" + input + "}"})
        feed(*bridges.json, *bridges.peer, text);
    for (const String& text : {input, "<tid>1</tid>" + input,
                               "<tid>1</tid><cmd>echo.Echo.Demo</cmd><oid>echo@App</oid><text>" + input + "</text>"})
        feed(*bridges.xml, *bridges.peer, text);
    return 0;
}
