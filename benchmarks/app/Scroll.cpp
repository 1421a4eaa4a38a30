#include "benchmarks/app/Scroll.h"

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

} // namespace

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

    std::vector<double> frames;
    for (TableView& table = *list->tableView; table.contentOffset() < table.maxContentOffset();) {
        const auto nextFrame = std::chrono::steady_clock::now() + Animation::Frame;
        const bench::Stopwatch stopwatch;
        table.setContentOffset(table.contentOffset() + PointsPerFrame);
        QApplication::processEvents();
        QApplication::sendPostedEvents();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        frames.push_back(stopwatch.milliseconds());
        std::this_thread::sleep_until(nextFrame);
    }
    if (frames.empty() || picturesShown == 0)
        throw std::runtime_error("the list showed no pictures");
    bench::report("app.scroll_frame_median", bench::percentile(frames, 0.5), "ms");
    bench::report("app.scroll_frame_p99", bench::percentile(frames, 0.99), "ms");
    bench::report("app.scroll_pictures_shown", picturesShown, "rows");
}

} // namespace mirovo
