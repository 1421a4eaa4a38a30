#include "tests/app/road/TwoPhones.h"

namespace road {
namespace {

using peers::sample::Host;

constexpr auto Topic = "转行做产品经理，先想清楚这三件事";
constexpr auto GuestTelephone = "13912345678";

} // namespace

void TwoPhones::hostSignsIn() {
    host.signIn(Host.telephone, Host.password);
}

void TwoPhones::hostPublishesASlot() {
    const auto row = [&](const char* format) { return slotStart.toString(format).toStdString(); };
    host.tap("我的话题");
    host.scrollTo(Topic);
    host.tap(Topic);
    host.tap("添加时间");
    host.choose("dateRow", {row("yyyy年"), row("M月"), row("d日")});
    host.choose("timeRow", {row("HH时"), row("mm分")});
    host.choose("durationRow", {"10分钟"});
    host.type("priceField", "66.5");
    host.choose("placesRow", {"1"});
    host.tap("saveBtn");
    host.awaitText("10分钟 · 已约0/1人");
    host.tap("backButton");
    host.tap("backButton");
}

void TwoPhones::guestSignsUp() {
    guest.passTheWelcome();
    guest.tap("登录");
    guest.tap("注册账号");
    guest.type("phoneField", GuestTelephone);
    guest.tap("captchaBtn");
    guest.type("captchaField", farSide.service.lastSmsCode(GuestTelephone).toStdString());
    guest.type("passwordField", "first-secret");
    guest.tap("nextBtn");
    guest.tap("cameraBtn");
    guest.answer("从手机相册选择");
    guest.tap("确定");
    guest.type("nickField", GuestName);
    guest.tap("sexButton");
    guest.answer("女");
    guest.choose("residenceButton");
    guest.tap("completeBtn");
}

void TwoPhones::guestFindsTheSlotAndPays() {
    guest.tap("首页");
    guest.tap("icn_bar_search");
    guest.type("searchBar", "林知");
    guest.tap("headBtn");
    guest.scrollTo(Topic);
    guest.tap(Topic);
    guest.tap("预约");
    EXPECT_EQ(guest.text("priceLabel"), "66.5元");
    guest.tap("立即支付");
    guest.answer("确认支付");
    guest.awaitText("支付成功");
    guest.tap("查看我的Mirovo");
    host.awaitNews();
}

void TwoPhones::expectToSeeAndHearEachOther() {
    host.awaitPictureAndSpeechOf(guest);
    guest.awaitPictureAndSpeechOf(host);
}

void TwoPhones::expectTheSameClock() {
    guest.awaitText(host.text("timeLabel"));
}

void TwoPhones::hostStartsTheClock() {
    // After a change the button rests for a moment.
    host.wait(1s);
    host.tap("countdownBtn");
    host.awaitText("暂停计时");
    host.wait(1s);
}

void TwoPhones::bothEnterAndTheHostStarts() {
    enterTheRoom(host);
    host.awaitText(GuestIsMissing);
    guest.awaitNews();
    guest.tap("查看");
    guest.awaitText("开启聊天");
    guest.shot("called");
    guest.tap("backButton");
    enterTheRoom(guest);
    guest.awaitText("等待Tavren开始交流");
    host.awaitText("开始计时后，对方才能看到和听到你");
    hostStartsTheClock();
}

void TwoPhones::hostEndsInTheLastMinutes() {
    host.wait(5min);
    expectTheSameClock();
    host.tap("countdownBtn");
    host.answer("确定");
    for (Phone* phone : {&host, &guest}) {
        phone->awaitText(Ended);
        phone->answer("好的");
        phone->awaitLoading();
        EXPECT_EQ(phone->screenName(), "IndexVC");
    }
}

double TwoPhones::hostsBalance() {
    host.tap("我的");
    host.tap("我的收入");
    const std::string balance = host.text("balanceLabel");
    host.tap("backButton");
    return std::stod(balance);
}

} // namespace road
