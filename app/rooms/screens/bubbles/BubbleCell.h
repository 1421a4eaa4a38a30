#pragma once

#include "app/base/Model.h"
#include "app/rooms/screens/bubbles/BubbleCellObjet.h"
#include "app/ui/Controls.h"

namespace mirovo {

/// The row of one notice. It counts the notice's life down, and sends the host's answer to a raised hand.
class BubbleCell : public FormView {
public:
    BubbleCell();

    /// Null leaves the row empty. Drawing a notice costs it a tick at once.
    void setBubbleObj(const Ref<BubbleCellObjet>& notice);

private:
    void show(const BubbleCellObjet& notice);
    void hiddenAll() { _bubble->hide(); }
    /// Call it before a notice goes by itself: the next one in this row must not get the answer to it.
    void restAfterButtons();
    void tick();
    void answer(const Subject<QString>& signal);

    Outlet<View> _bubble{this, "bubble"};
    Outlet<Button> _button0{this, "button0"};
    Outlet<Button> _button1{this, "button1"};
    Outlet<Button> _button2{this, "button2"};
    Outlet<Button> _button3{this, "button3"};
    Outlet<ImageView> _imageView0{this, "imageView0"};
    Outlet<ImageView> _imageView1{this, "imageView1"};
    Ref<BubbleCellObjet> _bubbleObj;
    Disposable _life;
};

} // namespace mirovo
