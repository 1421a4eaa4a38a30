#include "app/main/program/Program.h"

#include "app/base/Settings.h"
#include "app/shell/platform/RoomService.h"
#include "app/ui/pictures/Images.h"

#include <QCoreApplication>
#include <QIcon>

namespace mirovo {

Program::Program() {
    QCoreApplication::setApplicationVersion(MIROVO_VERSION);
    if (const QString relay = Settings::value(Settings::SocialClientsUrl); !relay.isEmpty())
        _socialClients.emplace(QUrl(relay));
    _window.setWindowIcon(QPixmap::fromImage(imageNamed("icn_logo")));
}

Program::~Program() {
    for (const auto role : {RoomService::Role::Seller, RoomService::Role::Buyer})
        RoomService::setCurrentService(role, nullptr);
}

bool Program::launch() {
    _window.show();
    return _delegate.didFinishLaunching();
}

} // namespace mirovo
