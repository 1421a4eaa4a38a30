#pragma once

#include "rtc/src/util/Json.h"

#include <deque>
#include <map>
#include <sys/types.h>

namespace peers {

/// Starts the program `mirovo-member` and talks to it, for a test or a benchmark: the stack is one to a process.
/// Whatever waits here throws std::runtime_error when the member ends, or has said nothing of the kind for a minute.
class MemberProcess {
public:
    struct Options {
        /// On its picture; it is recognised by the others if it also logs in under this name.
        std::string name;
        std::string folder;
        /// As Cloud::serverAddress gives it.
        std::string server;
        std::string voiceFile{};
        /// More of its settings, by key.
        std::map<std::string, std::string> settings{};
        /// In place of `mirovo-member`: a program that takes its arguments and answers in its form.
        std::string program{};
    };

    explicit MemberProcess(const Options& options);
    ~MemberProcess() { finish(); }
    MemberProcess(const MemberProcess&) = delete;
    MemberProcess& operator=(const MemberProcess&) = delete;

    /// Sends one of the commands of peers/member/Member.h, and gives what it answers.
    rtc::Json run(const std::string& command);
    /// Takes the oldest notification of that name that has not been taken, and gives its parameters.
    rtc::Json await(std::string_view name);
    /// How many of that name have been read so far, and not taken.
    size_t untaken(std::string_view name) const;

    pid_t pid() const { return _pid; }
    /// Ends its input and waits for it. False unless it then exits by itself, with 0.
    bool finish();

private:
    /// False at the end of its output, and after a minute of silence.
    bool readMore();

    pid_t _pid = -1;
    /// Both its standard input and its standard output.
    int _socket = -1;
    std::string _partialLine;
    std::deque<rtc::Json> _said;
};

} // namespace peers
