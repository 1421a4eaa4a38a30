#pragma once

#include "app/ui/controls/Badge.h"
#include "app/ui/controls/Button.h"
#include "app/ui/views/View.h"

namespace mirovo {

/// The row of tabs at the bottom of the window.
class TabBar : public View {
public:
    static constexpr int BarHeight = 49;

    TabBar();

    /// The named pictures are shapes; the bar gives them their colour.
    void addItem(const QString& title, const QString& imageName, const QString& selectedImageName);
    void setSelectedIndex(int index);
    Signal<int> itemTapped() const { return _itemTapped; }

    QString badgeValue(int index) const { return _items.at(index).badge->text(); }
    /// An empty text takes the badge away.
    void setBadgeValue(int index, const QString& value);
    /// A red dot, for news without a number.
    void setDotVisible(int index, bool visible) { _items.at(index).dot->setVisible(visible); }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    struct Item {
        Button* button;
        Badge* badge;
        Badge* dot;
    };

    void arrange();

    std::vector<Item> _items;
    Subject<int> _itemTapped;
};

} // namespace mirovo
