#pragma once

#include "app/base/Command.h"
#include "app/shell/bases/StaticTableViewController.h"

namespace mirovo {

/// A table screen that loads one `Value` at its first appearance, under an overlay, and builds all its rows from it.
template <class Value = Unit>
class LoadingTableViewController : public StaticTableViewController {
public:
    using LoadingCommand = Command<Unit, Value>;

    /// Loads anew. The result replays this load; it fails at once while another is under way.
    typename LoadingCommand::Execution refresh() {
        view();
        const auto execution = _loadingCommand->execute();
        const auto show = [this](const Value& value) {
            setDataSource(configDataSourceWithObject(value));
            tableView->reloadData();
        };
        execution.subscribe(bag(), show, [this](const Error& error) { handleError(error); });
        return execution;
    }

protected:
    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        _loadingCommand = createCommand();
    }
    void viewWillFirstAppear() override {
        beginLoading();
        refresh().finally([this] { endLoading(); }).subscribe(bag());
    }
    bool shouldEmptyData() override { return true; }

    virtual LoadingCommand createCommand() {
        return LoadingCommand([] { return Signal<Value>::empty(); });
    }
    /// Returns `makeModel({"title", row, row, ...})`.
    virtual TableModelPtr configDataSourceWithObject(const Value&) { return makeModel(); }
    virtual void handleError(const Error&) {}

private:
    std::optional<LoadingCommand> _loadingCommand;
};

template <class Value = Unit>
using LoadingTableVC = LoadingTableViewController<Value>;

} // namespace mirovo
