#include "app/rooms/screens/bubbles/BubbleView.h"

namespace mirovo {

MIROVO_REGISTER(BubbleView);

void BubbleView::addBubbleObject(BubbleCellObjet notice) {
    std::erase_if(_bubbleList, [](const Ref<BubbleCellObjet>& each) { return each->toDestory; });
    _bubbleList.insert(_bubbleList.begin(), std::make_shared<BubbleCellObjet>(std::move(notice)));
    for (int age = 0; age < _rows.size(); ++age)
        _rows[_rows.size() - 1 - age]->setBubbleObj(age < std::ssize(_bubbleList) ? _bubbleList[age] : nullptr);
}

} // namespace mirovo
