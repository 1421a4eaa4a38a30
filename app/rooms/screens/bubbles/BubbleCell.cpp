#include "app/rooms/screens/bubbles/BubbleCell.h"

#include "app/data/ModelCenter.h"
#include "app/ui/screens/Window.h"

namespace mirovo {

MIROVO_REGISTER(BubbleCell);

BubbleCell::BubbleCell() {
    action("doControlAction1:", [this] { answer(ModelCenter::sharedCenter().agreeSignal); });
    action("doControlAction2:", [this] { answer(ModelCenter::sharedCenter().unAgreeSignal); });
}

void BubbleCell::setBubbleObj(const Ref<BubbleCellObjet>& notice) {
    if (_bubbleObj != notice) {
        dropStaleTaps(*this);
        restAfterButtons();
    }
    _bubbleObj = notice;
    _life.dispose();
    hiddenAll();
    if (!notice)
        return;
    _life = MainQueue::countdown(BubbleCellObjet().countdown).listen([this] { tick(); });
    show(*notice);
}

void BubbleCell::show(const BubbleCellObjet& notice) {
    const bool hasButton = notice.objetStatus != BubbleCellObjet::Status::Text;
    const bool isRequest = notice.objetStatus == BubbleCellObjet::Status::Request;
    _button0->setTitle("  " + notice.objetdetail1 + "  ");
    _button0->setTitleColor(notice.objetdetail2.isEmpty() ? theme::White : QColor(0x9F, 0xD4, 0xFF));
    _button0->setVisible(!notice.objetdetail1.isEmpty());
    _button1->setTitle(notice.objetdetail2 + "  ");
    _button1->setVisible(!notice.objetdetail2.isEmpty());
    _button2->setTitle(isRequest ? "同意" : "关闭");
    _button2->setVisible(hasButton);
    _imageView0->setVisible(hasButton);
    _button3->setVisible(isRequest);
    _imageView1->setVisible(isRequest);
    _bubble->show();
}

void BubbleCell::tick() {
    if (--_bubbleObj->countdown > 0)
        return;
    _bubbleObj->toDestory = true;
    restAfterButtons();
    hiddenAll();
}

// Where there was no button nobody has aimed at one, so a host can answer at once whatever comes there.
void BubbleCell::restAfterButtons() {
    if (!_bubble->isHidden() && !_button2->isHidden())
        ignoreNextTaps(*this, ReactionTime);
}

void BubbleCell::answer(const Subject<QString>& signal) {
    _bubbleObj->toDestory = true;
    hiddenAll();
    ignoreNextTaps(*this, DoubleTapTime);
    signal.send(_bubbleObj->objetId);
}

} // namespace mirovo
