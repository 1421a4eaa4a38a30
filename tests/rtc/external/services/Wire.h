#pragma once

#include "Common/Containers.h"
#include "Common/ServerCall.h"
#include "tests/rtc/Common/support/TestApplication.h"

#include <deque>
#include <gtest/gtest.h>
#include <string>

/// A real connection with the test at one end, which reads and writes the bytes itself. All bytes are without the
/// stream's type.
class Wire : public testing::Test {
protected:
    struct Reply {
        int result;
        std::string bytes;
        bool operator==(const Reply&) const = default;
        friend void PrintTo(const Reply& reply, std::ostream* out) {
            *out << reply.result << " " << testing::PrintToString(reply.bytes);
        }
    };
    /// Commands with their bytes.
    using Requests = std::vector<std::pair<std::string, std::string>>;

    Wire();

    /// A new agent, whose requests get these replies.
    Common::Handle<Common::ObjectAgent> agentAnswered(std::deque<Reply> replies);
    /// What that agent has sent.
    Requests requests() const;
    /// What the server answers; the reason at the end is left out.
    Reply ask(const Common::Handle<Common::ObjectServer>& server, const std::string& command, const std::string& bytes);

private:
    struct Script;

    support::TestApplication _server{"Server"};
    support::TestApplication _client{"Client"};
    const Common::Handle<Common::Adapter> _adapter;
    Common::Handle<Script> _script;
};
