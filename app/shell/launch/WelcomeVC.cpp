#include "app/shell/launch/WelcomeVC.h"

#include "app/data/ModelCenter.h"
#include "app/shell/launch/WelcomePage.h"

namespace mirovo {

MIROVO_REGISTER(WelcomeVC);

WelcomeVC::WelcomeVC()
    : _pages{loadFromNibFile<WelcomePage>("welcome_find", "找到你想见的人", "明星、名人、专家、达人\n都在这里发起话题"),
             loadFromNibFile<WelcomePage>("welcome_book", "约一个合适的时间", "选好时段，在线预约\n到点就能见面"),
             loadFromNibFile<WelcomePage>("welcome_meet", "面对面，聊个明白",
                                          "一对一，或最多五人的小范围视频\n充分，也私密")} {
    action("touchEnter", [] { ModelCenter::sharedCenter().welcomeSignal.send(); });
}

void WelcomeVC::viewDidLoad() {
    const auto pager = std::make_shared<PageController>(std::bind_front(&WelcomeVC::neighbour, this));
    addChildViewController(pager);
    pinToEdges(pager->view(), *_pagesView);
    pager->setViewController(_pages.front(), PageController::Direction::Forward, false);
    pager->swipeFinished().startWith(_pages.front()).subscribe(bag(), [this](const ScreenPtr& page) {
        markPage(page);
    });
}

ScreenPtr WelcomeVC::neighbour(const ScreenPtr& page, PageController::Direction direction) const {
    return _pages.value(_pages.indexOf(page) + (direction == PageController::Direction::Forward ? 1 : -1));
}

void WelcomeVC::markPage(const ScreenPtr& page) {
    for (int index = 0; View * dot : _dots) {
        const bool isCurrent = _pages[index++] == page;
        dot->setBackgroundColor(isCurrent ? theme::Accent : theme::Separator);
        dot->setFixedWidth(dot->height() * (isCurrent ? 3 : 1));
    }
}

} // namespace mirovo
