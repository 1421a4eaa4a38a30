#include "benchmarks/app/Scroll.h"

#include "app/base/HttpClient.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/rows/NibCell.h"
#include "app/ui/Screen.h"
#include "benchmarks/support/Report.h"
#include "peers/api/sample/Pictures.h"

#include <QApplication>

#include <thread>

namespace mirovo {

namespace {

constexpr int RowCount = 1000;
/// A brisk fling: 3,750 points a second.
constexpr int PointsPerFrame = 60;

int picturesShown = 0;

class PersonCell : public NibCell {
    void shouldUpdateCellWithObject(const NINibCellObject& row) override {
        const auto& [number, avatar] = row.info<std::pair<int, QString>>();
        _nameLabel->setText(QString("第%1位达人").arg(number));
        _introLabel->setText(QString("做了%1年产品，乐于分享。").arg(number).repeated(1 + number % 3));
        _avatarImage->setImageWithUrl(avatar, "item_avatar_default",
                                      [](const QImage& image) { picturesShown += !image.isNull(); });
    }

    Outlet<ImageView> _avatarImage{this, "avatarImage"};
    Outlet<Label> _nameLabel{this, "nameLabel"};
    Outlet<Label> _introLabel{this, "introLabel"};
};

MIROVO_REGISTER(PersonCell);

/// Scrolls to the end, and reports the times of the frames under `name`.
void scrollAndReport(TableView& table, const std::string& name) {
    std::vector<double> frames;
    while (table.contentOffset() < table.maxContentOffset()) {
        const auto nextFrame = std::chrono::steady_clock::now() + Animation::Frame;
        const bench::Stopwatch stopwatch;
        table.setContentOffset(table.contentOffset() + PointsPerFrame);
        QApplication::processEvents();
        QApplication::sendPostedEvents();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        frames.push_back(stopwatch.milliseconds());
        std::this_thread::sleep_until(nextFrame);
    }
    if (frames.empty())
        throw std::runtime_error("the list didn't scroll");
    bench::report(name + "_frame_median", bench::percentile(frames, 0.5), "ms");
    // A later one is a frame that the display doesn't get.
    const std::chrono::duration<double, std::milli> frame = Animation::Frame;
    bench::report(name + "_frame_p99", bench::percentile(frames, 0.99), "ms", bench::atMost(frame.count()));
}

void waitForTheService() {
    do
        QApplication::processEvents();
    while (requestsInFlight() > 0 || Animation::anyRunning());
}

} // namespace

void measureScroll(const QUrl& service) {
    Window window;
    const auto list = loadFromNibFile<StaticTableViewController>();
    window.setRootViewController(std::make_shared<NavigationController>(list));
    for (int number = 1; number <= RowCount; ++number) {
        const QString avatar = service.resolved(peers::sample::avatarPath(number, number % 2)).toString();
        list->dataSource()->addObject(NINibCellObject::objectWithNib("PersonCell", std::pair(number, avatar)));
    }
    window.show();
    QApplication::processEvents();

    scrollAndReport(*list->tableView, "app.scroll");
    if (picturesShown == 0)
        throw std::runtime_error("the list showed no pictures");
    bench::report("app.scroll_pictures_shown", picturesShown, "rows", bench::atLeast(RowCount));
}

void measureHomeScroll() {
    constexpr int HomeRows = 400;
    Window window;
    const auto home = std::dynamic_pointer_cast<StaticTableViewController>(loadScreen("RecommendVC"));
    window.setRootViewController(std::make_shared<NavigationController>(home));
    window.show();
    waitForTheService();

    // The service has few topics, so its first page is repeated.
    TableViewModel& rows = *home->dataSource();
    const int loaded = rows.numberOfRowsInSection(0);
    if (loaded == 0)
        throw std::runtime_error("the home list stayed empty");
    for (int row = loaded; row < HomeRows; ++row)
        rows.addObject(rows.objectAtIndexPath({0, row % loaded}));
    home->tableView->reloadData();
    scrollAndReport(*home->tableView, "app.home_scroll");
}

} // namespace mirovo
