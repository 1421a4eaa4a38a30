#include "app/ui/tables/RefreshControl.h"

#include <QHBoxLayout>

namespace mirovo {

RefreshControl::RefreshControl(Texts texts)
    : _texts(std::move(texts)), _spinner(new ActivityIndicator),
      _label(new Label(_texts.idle, theme::font(13), theme::HintText)) {
    setFixedHeight(ControlHeight);
    auto* row = new QHBoxLayout(this);
    row->setSpacing(8);
    row->addStretch();
    row->addWidget(_spinner);
    row->addWidget(_label);
    row->addStretch();
    _spinner->hide();
}

void RefreshControl::beginRefreshing() {
    if (isRefreshing())
        return;
    setState(State::Refreshing);
    if (_action)
        _action();
}

void RefreshControl::setPulling(bool pulling) {
    if (!isRefreshing())
        setState(pulling ? State::Pulling : State::Idle);
}

void RefreshControl::setState(State state) {
    if (state == _state())
        return;
    _label->setText(std::array{_texts.idle, _texts.pulling, _texts.refreshing, _texts.noMoreData}[int(state)]);
    _spinner->setVisible(state == State::Refreshing);
    _state = state;
}

} // namespace mirovo
