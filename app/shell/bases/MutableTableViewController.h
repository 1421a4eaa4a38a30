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

    /// Page 1 replaces the rows. Unless the reader is at the top, the further pages that are there load anew too, and
    /// all rows change at once, which keeps the reader's place. The results replay the load of the first page; they
    /// fail at once while another is under way.
    typename PageCommand::Execution refresh() { return loadAnew(1, {}); }
    typename PageCommand::Execution loadMore() {
        const auto take = [this, number = _currentPage + 1](const Page& page) {
            handleDataWithList(page, number);
            handleEndDataWithList(page);
        };
        return load(_currentPage + 1, take);
    }

    /// For a list whose content has changed at the service: `refresh` now, or after the load under way, whose answer
    /// may be out of date. As long as no page has come, the user sees that it loads; otherwise nobody sees it fail, so
    /// it is tried once more when no answer has come. A machine that wakes needs some seconds to be in its network.
    void reload() {
        view();
        const auto idle = _loadPageCommand->executing().filter([](bool executing) { return !executing; }).first();
        _waitingReload = idle.listen([this] {
            MainQueue::post(bag(), [this] {
                if (_loadPageCommand->isExecuting())
                    reload();
                else
                    _currentPage == 0 ? loadUnderOverlay() : refreshTwiceAtMost();
            });
        });
    }

protected:
    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        setupRefreshAction([this] { refresh(); });
        // While the rows load anew, the footer only spins; the next page follows.
        setupLoadMoreAction([this] {
            if (!_loadPageCommand->isExecuting())
                loadMore();
        });
        _loadPageCommand = createCommand();
    }
    void viewWillFirstAppear() override { loadUnderOverlay(); }
    bool shouldRefresh() override { return true; }
    bool shouldLoadMore() override { return true; }
    bool shouldEmptyData() override { return true; }

    /// The list is as it was before its first page.
    void clear() {
        setDataSource(createDataSource());
        _currentPage = 0;
    }

    /// Also where a finger has let go just short of it.
    bool isAtTop() const { return tableView->contentOffset() < theme::RowHeight; }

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
        tableView->showAddedRows();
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

    void refreshTwiceAtMost() {
        const auto tryAgain = [this](const Error& error) {
            if (error.isUnanswered())
                _waitingReload = MainQueue::after(TimeToFindNetwork, [this] {
                    // The user may have asked by then, or left: a load tells the service that they see what it brings.
                    if (_currentPage > 0 && appearance() == Appearance::Visible && !_loadPageCommand->isExecuting())
                        refresh();
                });
        };
        refresh().onError(tryAgain).subscribe(bag());
    }

    bool waitsForMore() const {
        const RefreshControl* footer = tableView->loadMoreFooter();
        return footer && footer->isRefreshing();
    }

    /// `before` are the rows of the pages before `number`, which don't show yet.
    typename PageCommand::Execution loadAnew(int number, const Page& before) {
        const auto take = [this, number, rows = before](const Page& page) mutable {
            rows.insert(rows.end(), page.begin(), page.end());
            if (number < _currentPage && !page.empty() && !isAtTop())
                return (void)loadAnew(number + 1, rows);
            const bool goesOn = waitsForMore() && !page.empty();
            setDataSource(createDataSource());
            handleDataWithList(rows, number);
            endRefresh();
            handleEndDataWithList(page);
            if (goesOn)
                tableView->loadMoreFooter()->beginRefreshing();
        };
        return load(number, take);
    }

    /// `take` gets the page once the next one can load.
    typename PageCommand::Execution load(int number, Handler<Page> take) {
        view();
        const bool starts = _loadPageCommand->isEnabled();
        const auto execution = _loadPageCommand->execute(number);
        const Signal<Page> outcome = starts ? showingLoadState<Page>(
                                                  execution, [this] { loadUnderOverlay(); }, _currentPage > 0)
                                            : Signal<Page>(execution);
        // No control spins on without a load, but a pull that is refused leaves the footer to the load under way.
        const auto giveUp = [this] {
            endRefresh();
            if (waitsForMore() && !_loadPageCommand->isExecuting())
                endLoadMore();
        };
        const auto page = std::make_shared<Page>();
        outcome.onSuccess([page, take] { take(*page); })
            .onEmpty(giveUp)
            .onError(giveUp)
            .subscribe(
                bag(), [page](const Page& value) { *page = value; },
                [this](const Error& error) { handleError(error); });
        return execution;
    }

    static constexpr auto TimeToFindNetwork = std::chrono::seconds(5);

    std::optional<PageCommand> _loadPageCommand;
    int _currentPage = 0;
    Disposable _waitingReload;
};

} // namespace mirovo
