#pragma once

#include "app/ui/containers/NavigationBar.h"

#include <QPointer>

namespace mirovo {

/// A screen's view between its navigation bar and the room left for the tab bar, and for the window's own bar.
class ScreenPage : public View {
public:
    ScreenPage();

    NavigationBar& bar() { return *_bar; }
    void setContent(QWidget& content, int bottomInset);
    void arrange();

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    NavigationBar* _bar;
    QPointer<QWidget> _content;
    int _bottomInset = 0;
    /// What the window's own bar took of the page when that last lay in the window.
    int _windowInset = 0;
};

} // namespace mirovo
