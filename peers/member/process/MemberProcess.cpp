#include "peers/member/process/MemberProcess.h"

#include "peers/cloud/Cloud.h"
#include "rtc/src/toolbox/Text.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <poll.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

using rtc::Json;

namespace peers {
namespace {

constexpr std::chrono::milliseconds Patience = std::chrono::minutes(1);

std::vector<std::string> environmentFor(const MemberProcess::Options& options) {
    auto settings = options.settings;
    settings.insert({{"rtc.server", options.server}, {"rtc.app_key", Cloud::AppKey}});
    std::vector<std::string> variables;
    for (const auto& [key, value] : settings) {
        std::string name = "MIROVO_" + rtc::toUpper(key);
        std::ranges::replace(name, '.', '_');
        variables.push_back(name + "=" + value);
    }
    for (char** inherited = environ; *inherited; ++inherited)
        variables.emplace_back(*inherited);
    return variables;
}

std::vector<char*> pointersTo(std::vector<std::string>& texts) {
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

auto named(std::string_view name) {
    return [name](const Json& line) { return line["name"].asString() == name; };
}

} // namespace

MemberProcess::MemberProcess(const Options& options) {
    const std::string program = options.program.empty() ? MEMBER_PROGRAM : options.program;
    std::vector<std::string> arguments{program, options.name, options.folder};
    if (!options.voiceFile.empty())
        arguments.push_back(options.voiceFile);
    std::vector<std::string> variables = environmentFor(options);

    std::array<int, 2> ends{};
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends.data()) != 0)
        throw std::runtime_error("no socket for a member");
    _socket = ends[0];
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    const int error = posix_spawn(&_pid, program.c_str(), &actions, nullptr, pointersTo(arguments).data(),
                                  pointersTo(variables).data());
    posix_spawn_file_actions_destroy(&actions);
    close(ends[1]);
    if (error != 0) {
        close(_socket);
        throw std::runtime_error("can't start " + program);
    }
}

Json MemberProcess::run(const std::string& command) {
    const std::string line = command + "\n";
    send(_socket, line.data(), line.size(), MSG_NOSIGNAL);
    return await("Done");
}

Json MemberProcess::await(std::string_view name) {
    const auto givenUp = std::chrono::steady_clock::now() + Patience;
    while (untaken(name) == 0) {
        if (std::chrono::steady_clock::now() > givenUp || !readMore())
            throw std::runtime_error("a member never said " + std::string(name));
    }
    const auto found = std::ranges::find_if(_said, named(name));
    const Json info = (*found)["info"];
    _said.erase(found);
    return info;
}

size_t MemberProcess::untaken(std::string_view name) const {
    return size_t(std::ranges::count_if(_said, named(name)));
}

bool MemberProcess::readMore() {
    pollfd output{_socket, POLLIN, 0};
    std::array<char, 4096> piece;
    const ssize_t size = poll(&output, 1, int(Patience.count())) > 0 ? read(_socket, piece.data(), piece.size()) : 0;
    if (size <= 0)
        return false;
    _partialLine.append(piece.data(), size_t(size));
    for (size_t end; (end = _partialLine.find('\n')) != std::string::npos; _partialLine.erase(0, end + 1))
        _said.push_back(Json::parse(std::string_view(_partialLine).substr(0, end)).value_or(Json()));
    return true;
}

bool MemberProcess::finish() {
    if (_socket < 0)
        return false;
    shutdown(_socket, SHUT_WR);
    while (readMore()) {
    }
    // Its output ends when it exits, so this finds only one that hangs.
    if (pollfd output{_socket, POLLIN, 0}; poll(&output, 1, 0) == 0)
        kill(_pid, SIGKILL);
    close(std::exchange(_socket, -1));
    int status = -1;
    waitpid(_pid, &status, 0);
    return status == 0;
}

} // namespace peers
