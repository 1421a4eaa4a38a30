#pragma once

#include "app/base/Command.h"
#include "app/shell/bases/StaticTableViewController.h"

namespace mirovo {

/// A paged list of `Item`s. Page 1 loads at the first appearance and at each pull, and replaces the rows; the end of
/// the list loads the next page; only an empty page ends the list.
template <class Item = Row>
class MutableTableViewController : public StaticTableViewController {
public:
    using Page = std::vector<Item>;
    /// Takes the number of the page, from 1.
    using PageCommand = Command<int, Page>;

    /// The last page taken in; 0 before the first.
    int currentPage() const { return _currentPage; }

    /// The results replay the load; they fail at once while another is under way.
    typename PageCommand::Execution refresh() {
        const auto take = [this](const Page& page) {
            setDataSource(createDataSource());
            handleDataWithList(page, 1);
            endRefresh();
            handleEndDataWithList(page);
        };
        return load(1, take, [this] { endRefresh(); });
    }
    typename PageCommand::Execution loadMore() {
        const auto take = [this, number = _currentPage + 1](const Page& page) {
            handleDataWithList(page, number);
            handleEndDataWithList(page);
        };
        return load(_currentPage + 1, take, [this] { endLoadMore(); });
    }

    /// For a list whose content has changed at the service. Page 1 loads anew: now, or after the load under way, whose
    /// answer may be out of date.
    void reload() {
        view();
        const auto idle = _loadPageCommand->executing().filter([](bool executing) { return !executing; }).first();
        _waitingReload = idle.listen([this] {
            MainQueue::post(bag(), [this] { _loadPageCommand->isExecuting() ? reload() : (void)refresh(); });
        });
    }

protected:
    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        setupRefreshAction([this] { refresh(); });
        setupLoadMoreAction([this] { loadMore(); });
        _loadPageCommand = createCommand();
    }
    void viewWillFirstAppear() override { loadUnderOverlay(); }
    bool shouldRefresh() override { return true; }
    bool shouldLoadMore() override { return true; }
    bool shouldEmptyData() override { return true; }

    virtual PageCommand createCommand() {
        return PageCommand([] { return Signal<Page>::empty(); });
    }
    virtual Row cellObjectWithObject(const Item& item) {
        if constexpr (std::is_convertible_v<Item, Row>)
            return item;
        else
            return NINibCellObject::objectWithNib({}, item);
    }
    /// Returns `actions().attachToObject(row, ...)`.
    virtual Row attendActionToObject(const Row& row) { return row; }
    virtual void handleError(const Error&) { endLoading(); }

    virtual void handleDataWithList(const Page& page, int newPageNumber) {
        for (const Item& item : page)
            dataSource()->addObject(attendActionToObject(cellObjectWithObject(item)));
        _currentPage = newPageNumber;
        tableView->reloadData();
    }
    virtual void handleEndDataWithList(const Page& page) {
        if (RefreshControl* footer = tableView->loadMoreFooter())
            page.empty() ? footer->endRefreshingWithNoMoreData() : footer->endRefreshing();
    }

private:
    void loadUnderOverlay() {
        beginLoading();
        refresh().onSuccessOrEmpty([this] { endLoading(); }).subscribe(bag());
    }

    /// `giveUp` runs when the load ends without a page: the control that started it must not spin on.
    typename PageCommand::Execution load(int number, Handler<Page> take, const std::function<void()>& giveUp) {
        view();
        const bool starts = _loadPageCommand->isEnabled();
        const auto execution = _loadPageCommand->execute(number);
        const Signal<Page> outcome =
            starts ? showingLoadState<Page>(execution, [this] { loadUnderOverlay(); }) : Signal<Page>(execution);
        outcome.onEmpty(giveUp).onError(giveUp).subscribe(bag(), take,
                                                          [this](const Error& error) { handleError(error); });
        return execution;
    }

    std::optional<PageCommand> _loadPageCommand;
    int _currentPage = 0;
    Disposable _waitingReload;
};

} // namespace mirovo
