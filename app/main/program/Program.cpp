#include "app/main/program/Program.h"

#include "app/base/Settings.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/ui/pictures/Images.h"

#include <QGuiApplication>
#include <QIcon>
#include <QLibraryInfo>
#include <QScreen>

namespace mirovo {

namespace {

/// The phone's size or, on a smaller desktop, as much of it as there is room for.
QSize fittingSize(const Window& window) {
    // Desktops tell the height of their title bars only afterwards. Over VNC the screen is the phone's, without one.
    const int titleBar = QGuiApplication::platformName() == "vnc" ? 0 : 40;
    return Window::DefaultSize.boundedTo(window.screen()->availableSize() - QSize(0, titleBar));
}

} // namespace

Program::Program() {
    QCoreApplication::setApplicationVersion(MIROVO_VERSION);
    // For the buttons of the photo dialog.
    if (_qtTexts.load("qtbase_zh_CN", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QCoreApplication::installTranslator(&_qtTexts);
    if (const QString relay = Settings::value(Settings::SocialClientsUrl); !relay.isEmpty())
        _socialClients.emplace(QUrl(relay));
    _window.setWindowIcon(QPixmap::fromImage(imageNamed("icn_logo")));
}

Program::~Program() {
    CurrentMeeting::shared().drop();
}

bool Program::launch() {
    _window.resize(fittingSize(_window));
    _window.show();
    return _delegate.didFinishLaunching();
}

} // namespace mirovo
