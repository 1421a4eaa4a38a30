#pragma once

#include "app/base/Property.h"
#include "app/ui/controls/ActivityIndicator.h"
#include "app/ui/controls/Label.h"

namespace mirovo {

/// The strip above a list that refreshes it, or the one below that loads more. Its scroll view says when it begins.
class RefreshControl : public View {
public:
    enum class State { Idle, Pulling, Refreshing, NoMoreData };
    struct Texts {
        QString idle = {}, pulling = {}, refreshing = {}, noMoreData = {};
    };

    static constexpr int ControlHeight = 50;

    explicit RefreshControl(Texts texts);

    State state() const { return _state(); }
    Signal<State> stateChanges() const { return _state.changes(); }
    bool isRefreshing() const { return state() == State::Refreshing; }
    void setAction(std::function<void()> action) { _action = std::move(action); }

    /// Runs the action, unless it is refreshing already.
    void beginRefreshing();
    void endRefreshing() { setState(State::Idle); }
    void endRefreshingWithNoMoreData() { setState(State::NoMoreData); }
    /// Whether letting go would refresh.
    void setPulling(bool pulling);

private:
    void setState(State state);

    Texts _texts;
    Property<State> _state = State::Idle;
    std::function<void()> _action;
    ActivityIndicator* _spinner;
    Label* _label;
};

} // namespace mirovo
