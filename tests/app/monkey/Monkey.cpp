#include "tests/app/monkey/Monkey.h"

#include "app/base/HttpClient.h"
#include "app/rooms/services/BaseRoomService.h"
#include "app/shell/meeting/CurrentMeeting.h"
#include "app/shell/routes/Slots.h"
#include "tests/app/monkey/Journal.h"

namespace mirovo::monkey {

namespace {

using peers::Fault;
using peers::sample::Guest;
using peers::sample::Host;

constexpr int LongestWithoutRoom = 90;
constexpr int LongestSignedOut = 20;

QStringList oddTexts() {
    return {"",
            " ",
            "\n",
            "产品",
            "林",
            "想聊聊转岗的计划。\n第二行",
            "😀👩‍👩‍👧",
            QString("很长的话").repeated(300),
            QString(700, 'W'),
            "0",
            "-1",
            "0.001",
            "66.5",
            "1e9",
            "1.2.3",
            "99999999999999999999",
            "１２３",
            "NaN",
            "%1%2%s",
            "<b>&amp;\"'\\",
            "a&b=c+d#?",
            "../..",
            "\u202Eمرحبا",
            QString(QChar(0xD83D))};
}

std::shared_ptr<BaseRoomService> enteredRoom() {
    for (const auto role : {RoomService::Role::Seller, RoomService::Role::Buyer}) {
        const auto service = std::dynamic_pointer_cast<BaseRoomService>(CurrentMeeting::shared().currentService(role));
        if (service && service->room())
            return service;
    }
    return nullptr;
}

QString describe(QPoint point) {
    return QString("(%1, %2)").arg(point.x()).arg(point.y());
}

} // namespace

Monkey::Monkey(Window& window, TestClock& clock, World& world, QString userId, unsigned seed)
    : _window(window), _world(world), _userId(std::move(userId)), _dice(seed), _hand(window, clock),
      _errands(window, clock, world, _counterpart, _dice) {
    journal::begin(seed);
    const auto userIds = ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().skip(1);
    userIds.subscribe(_bag, [this](const QString& userId) { _record.signIns += !userId.isEmpty(); });
    _errands.awaitRest();
}

void Monkey::act() {
    runDueErrand();
    const Scene scene(_window);
    _curiosity.see(scene);
    ++_record.actions;
    ++_record.screens[scene.screen];
    ++_sinceRoom;
    ++_sinceSignedIn;
    chooseAction(scene);
    proceed();
    watchRooms();
    if (_isInRoom && _faultLasts == 0 && _dice.oneIn(3))
        _counterpart.act();
}

void Monkey::finish() {
    _errands.goHome();
    watchRooms();
}

void Monkey::runDueErrand() {
    if (isLoginUser(_userId))
        _sinceSignedIn = 0;
    if (_faultLasts > 0)
        return;
    if (_sinceSignedIn > LongestSignedOut) {
        // It may be playing the very person who signs in.
        _counterpart.leave();
        _errands.signIn(_dice.oneIn(5) ? _dice.among({Host.id, Guest.id}) : _userId);
        _sinceSignedIn = 0;
    } else if (_sinceRoom > LongestWithoutRoom && _sinceSignedIn == 0) {
        _errands.enterARoom();
        _sinceRoom = LongestWithoutRoom / 2;
    }
    watchRooms();
}

void Monkey::chooseAction(const Scene& scene) {
    const bool hasFields = std::ranges::any_of(scene.targets, &Target::takesText);
    const bool isWellTrodden = !_isInRoom && _record.screens[scene.screen] > 15 + _record.actions / 30 &&
                               std::ranges::count(scene.targets, "backButton", &Target::objectName) > 0;
    const std::pair<double, void (Monkey::*)(const Scene&)> actions[] = {
        {scene.targets.empty() ? 0 : 64, &Monkey::tapTarget},
        {hasFields ? 12 : 0, &Monkey::fillForm},
        {isWellTrodden ? 60 : 1, &Monkey::goBack},
        {6, &Monkey::tapAnywhere},
        {6, &Monkey::pressKey},
        {7, &Monkey::drag},
        {7, &Monkey::scroll},
        {_isInRoom ? 6 : 2, &Monkey::skipTime},
        {0.5, &Monkey::resizeWindow},
        {3, &Monkey::holdAnswers},
        {2, &Monkey::disturb},
    };
    std::vector<double> weights;
    for (const auto& [weight, action] : actions)
        weights.push_back(weight);
    (this->*actions[_dice.weighted(weights)].second)(scene);
}

// Answers come before the next action unless they are held, and animations go by the app's clock. So a seed takes the
// same way on any machine, until the stack's own timing comes into it.
void Monkey::proceed() {
    if (_faultLasts > 0 && --_faultLasts == 0)
        _world.service.behave();
    const bool hurries = _dice.oneIn(7);
    const auto shortly = std::chrono::milliseconds(_dice.between(0, 330));
    if (_faultLasts == 0 || !_isHolding)
        _errands.awaitAnswers();
    if (hurries || _faultLasts > 0)
        return _hand.pass(hurries ? shortly : 400ms);
    _errands.awaitRest();
    _counterpart.follow();
}

void Monkey::watchRooms() {
    const auto room = enteredRoom();
    if (room && !_isInRoom)
        ++_record.roomsEntered[_window.visibleViewController()->className()];
    _record.roomsLeft += !room && _isInRoom;
    _isInRoom = room != nullptr;
    if (!room)
        return;
    _sinceRoom = 0;
    const auto isInConference = [](const Ref<RoomMember>& member) { return member->confInfo != nullptr; };
    _record.actionsInCompany += std::ranges::count_if(room->members(), isInConference) > 1;
}

void Monkey::note(const Scene& scene, const QString& action) const {
    journal::note(QString("%1 [%2] %3").arg(QString::number(_record.actions), scene.place, action));
}

QPoint Monkey::anywhere() {
    const int x = _dice.between(1, _window.width() - 2);
    return {x, _dice.between(1, _window.height() - 2)};
}

// The person

void Monkey::tapTarget(const Scene& scene) {
    const Target& target = _curiosity.choose(scene);
    const bool isDouble = _dice.oneIn(10);
    note(scene, (isDouble ? "double tap " : "tap ") + target.key);
    if (isDouble)
        _hand.doubleTap(target.area.center(), std::chrono::milliseconds(_dice.among({0, 100, 350})));
    else
        _hand.tap(target.area.center());
    if (target.takesText)
        enterText(scene, _dice.among(oddTexts()));
}

void Monkey::fillForm(const Scene& scene) {
    for (const Target& field : scene.targets) {
        if (!field.takesText)
            continue;
        note(scene, "fill in " + field.objectName);
        _hand.tap({field.area.left() + field.area.width() / 4, field.area.center().y()});
        _hand.press(Qt::Key_A, Qt::ControlModifier);
        enterText(scene, fittingText(field.objectName));
    }
}

void Monkey::enterText(const Scene& scene, const QString& text) {
    constexpr int LongestTyped = 24;
    note(scene, QString("text \"%1\" of length %2").arg(text.left(LongestTyped)).arg(text.size()));
    if (text.isEmpty()) {
        _hand.press(Qt::Key_A, Qt::ControlModifier);
        _hand.press(Qt::Key_Backspace);
    } else if (text.size() <= LongestTyped && _dice.oneIn(2)) {
        _hand.type(text);
    } else {
        _hand.commit(text);
    }
}

/// What the service would take, so that the screens behind a form are reached too.
QString Monkey::fittingText(const QString& field) {
    const auto isFor = [&](const char* word) { return field.contains(word, Qt::CaseInsensitive); };
    const QString screen = _window.visibleViewController()->className();
    if (isFor("captcha"))
        return _world.lastSmsCode();
    if (isFor("phone"))
        return _dice.among({Host.telephone, Guest.telephone, peers::sample::Newcomer.telephone, "13912345678"});
    if (isFor("password"))
        return screen == "WithdrawVC" || screen == "SetPayPasswordVC" ? peers::sample::HostPayPassword
                                                                      : _world.passwordOf(_userId);
    if (isFor("price") || isFor("amount"))
        return "12.5";
    return isFor("search") ? _dice.among({"林", "产品"}) : "想把这件事聊清楚";
}

void Monkey::goBack(const Scene& scene) {
    note(scene, "back");
    _hand.goBack();
}

void Monkey::tapAnywhere(const Scene& scene) {
    const QPoint position = anywhere();
    note(scene, "tap at " + describe(position));
    _hand.tap(position);
}

void Monkey::pressKey(const Scene& scene) {
    const Qt::Key key = _dice.among({Qt::Key_Escape, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Return,
                                     Qt::Key_Return, Qt::Key_Space, Qt::Key_Backspace, Qt::Key_Down});
    note(scene, "key " + QKeySequence(key).toString());
    _hand.press(key);
}

void Monkey::drag(const Scene& scene) {
    const QPoint from = anywhere();
    const QPoint pull(0, 220);
    const QPoint distance = _dice.among({pull, -pull * 2, QPoint(280, 0), QPoint(-280, 0), anywhere() - from});
    note(scene, "drag from " + describe(from) + " by " + describe(distance));
    _hand.dragBy(from, distance);
    // What is under the finger may go away before it lifts.
    if (_dice.oneIn(6))
        pressKey(scene);
    if (_dice.oneIn(2))
        _hand.pass(400ms);
    _hand.lift();
}

void Monkey::scroll(const Scene& scene) {
    const QPoint position = anywhere();
    const int steps = _dice.among({-30, -8, -8, -4, 4, 30});
    note(scene, QString("wheel by %1 at ").arg(steps) + describe(position));
    _hand.turnWheel(position, steps);
}

void Monkey::skipTime(const Scene& scene) {
    const std::chrono::seconds span(_dice.among({1, 1, 3, 11, 11, 61, 61, 290, 960}));
    note(scene, QString("%1 s pass").arg(span.count()));
    _world.service.advance(span);
    _hand.pass(span);
}

void Monkey::resizeWindow(const Scene& scene) {
    const QSize size = _dice.among({Window::SmallestSize, Window::DefaultSize, Window::DefaultSize, QSize(480, 800)});
    note(scene, "resize to " + describe({size.width(), size.height()}));
    _window.resize(size);
}

// The far side

void Monkey::holdAnswers(const Scene& scene) {
    note(scene, "the service holds its answers");
    _world.service.misbehave(Fault::hold());
    _faultLasts = _dice.between(3, 7);
    _isHolding = true;
}

void Monkey::disturb(const Scene& scene) {
    if (_dice.oneIn(5)) {
        note(scene, "the login expires");
        return _world.service.expireLogins();
    }
    if (_isInRoom && _dice.oneIn(2)) {
        note(scene, "the room socket drops");
        return _world.roomSocket.disconnect(_userId.toStdString());
    }
    const auto [name, fault] = _dice.among({std::pair("refuses", Fault::refuse("服务器忙")),
                                            {"cuts its answers off", Fault::cut()},
                                            {"answers rubbish", Fault::rubbish()},
                                            {"answers with nothing", Fault::payload({})}});
    note(scene, QString("the service ") + name);
    _world.service.release();
    _world.service.misbehave(fault);
    _faultLasts = _dice.between(2, 4);
    _isHolding = false;
}

} // namespace mirovo::monkey
