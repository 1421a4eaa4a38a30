#include "app/ui/tables/StretchHeader.h"

#include <QEvent>

namespace mirovo {

namespace {

class BackdropFollower : public QObject {
public:
    BackdropFollower(QWidget& header, QWidget& backdrop) : QObject(&backdrop), _header(header), _backdrop(backdrop) {
        header.installEventFilter(this);
    }

    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Move || event->type() == QEvent::Resize)
            _backdrop.setGeometry(_header.geometry().adjusted(0, -std::max(_header.y(), 0), 0, 0));
        return false;
    }

private:
    QWidget& _header;
    QWidget& _backdrop;
};

} // namespace

void setStretchHeader(TableView& table, QWidget& header, QWidget& backdrop) {
    backdrop.setParent(&table);
    backdrop.lower();
    backdrop.show();
    new BackdropFollower(header, backdrop);
    table.setTableHeaderView(&header);
}

} // namespace mirovo
