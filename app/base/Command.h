#pragma once

#include "app/base/Property.h"
#include "app/base/Share.h"

namespace mirovo {

template <class Input>
class CommandSlot;

/// An action that runs once at a time. Copies are the same command; a running execution ends with the last of them.
///
/// The work takes the input or nothing. It returns nothing (it is done at once) or a signal, and the command is
/// disabled until that has ended. Unless `Output` is named, the signal's values arrive as `Unit`.
template <class Input = Unit, class Output = Unit>
class Command {
public:
    /// A signal that may be ignored.
    struct Execution : Signal<Output> {
        Execution(Signal<Output> signal) : Signal<Output>(std::move(signal)) {}
    };

    template <class F>
    requires(!std::is_same_v<F, Command>) explicit Command(F work) : _state(std::make_shared<State>()) {
        _state->work = [work = std::move(work)](const Input& input) mutable { return run(work, input); };
    }
    /// A command that can only run while the latest value of `allowed` is true; it can until the first one.
    template <class F>
    Command(const Signal<bool>& allowed, F work) : Command(std::move(work)) {
        allowed.subscribe(_state->bag, [state = _state.get()](bool value) {
            state->allowed = value;
            state->enabled = value && !state->running;
        });
    }

    /// Runs the work now, whether or not anybody subscribes to the result, which replays this execution. Fails with
    /// `Error::commandDomain` while the command is disabled.
    Execution execute(const Input& input = {}) const {
        const auto state = _state;
        if (!state->enabled())
            return Signal<Output>::fail(Error::described(Error::commandDomain, 1, "The command is not enabled."));
        state->setExecuting(true);
        // Weak, or a running execution would keep its own command alive.
        const std::weak_ptr weak = state;
        const auto with = [weak](auto action) {
            return [weak, action](const auto& event) {
                if (const auto alive = weak.lock())
                    action(*alive, event);
            };
        };
        const auto finish = with([](State& s, Unit) { s.setExecuting(false); });
        return replay(state->bag, state->work(input)
                                      .onValue(with([](State& s, const Output& value) { s.values.send(value); }))
                                      .finally([finish] { finish(Unit()); })
                                      .onError(with([](State& s, const Error& error) { s.errors.send(error); })));
    }

    bool isEnabled() const { return _state->enabled(); }
    bool isExecuting() const { return _state->running; }
    /// The present state, then every change.
    Signal<bool> enabled() const { return _state->enabled.signal().distinct(); }
    Signal<bool> executing() const { return _state->executing.signal().distinct(); }
    /// The values and the errors of all executions from now on.
    Signal<Output> values() const { return _state->values; }
    Signal<Error> errors() const { return _state->errors; }

private:
    friend class CommandSlot<Input>;

    struct State {
        std::function<Signal<Output>(const Input&)> work;
        bool allowed = true;
        bool running = false;
        Property<bool> executing = false;
        Property<bool> enabled = true;
        Subject<Output> values;
        Subject<Error> errors;
        DisposeBag bag;

        void setExecuting(bool value) {
            running = value;
            enabled = allowed && !running;
            // Not `value`: a follower of `enabled` may have run the command again.
            executing = running;
        }
    };

    explicit Command(std::shared_ptr<State> state) : _state(std::move(state)) {}

    template <class F>
    static Signal<Output> run(F& work, const Input& input) {
        if constexpr (std::is_void_v<detail::CallResult<F, Input>>) {
            detail::call(work, input);
            return Signal<Output>::just({});
        } else if constexpr (std::is_same_v<Output, Unit>) {
            return detail::call(work, input).toUnit();
        } else {
            return detail::call(work, input);
        }
    }

    std::shared_ptr<State> _state;
};

/// A place where the screen on display puts a command for its rows to run. The slot doesn't own the command: when the
/// screen goes, the slot is empty.
template <class Input = Unit>
class CommandSlot {
public:
    void fill(const Command<Input>& command) { _command = command._state; }
    /// Empties the slot, unless another command has been put into it since.
    void clear(const Command<Input>& command) {
        if (_command.lock() == command._state)
            _command.reset();
    }
    bool isEmpty() const { return _command.expired(); }

    /// Runs the command; an empty slot does nothing.
    void execute(const Input& input = {}) const {
        if (auto state = _command.lock())
            Command<Input>(std::move(state)).execute(input);
    }

private:
    std::weak_ptr<typename Command<Input>::State> _command;
};

} // namespace mirovo
