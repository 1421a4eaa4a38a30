#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace dravel {

/// A ZeroMQ context. It ends with its last socket.
using Context = std::shared_ptr<void>;
/// Throws StepFailed, or std::system_error when the system has no threads for it.
Context makeContext(int ioThreads);

/// The frames of one message.
using Frames = std::vector<std::string>;

/// A ZeroMQ socket, for one thread at a time. Nothing blocks but `waitForInput`. When it is closed, what it has not
/// sent gets another half second.
class Socket {
public:
    /// These throw StepFailed.
    Socket(Context context, int type);
    void set(int option, int value);
    void set(int option, std::string_view value);
    void bind(const std::string& address);
    void connect(const std::string& address);

    /// The message goes whole or not at all; false when there is no room for it.
    bool send(const Frames& frames);
    /// Nothing when no message is waiting.
    std::optional<Frames> receive();

    void* handle() const { return _socket.get(); }

private:
    Context _context;
    std::unique_ptr<void, int (*)(void*)> _socket;
};

/// Returns when one of the sockets or the descriptor has input, or after `timeoutMs` (-1: never). Null sockets and a
/// negative descriptor are left out.
void waitForInput(std::initializer_list<const Socket*> sockets, int descriptor, long timeoutMs);

} // namespace dravel
