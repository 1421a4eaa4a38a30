#include "app/ui/forms/FormLoader.h"
#include "tests/app/support/ScreenTest.h"

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

class SampleForm : public ViewController {
public:
    struct Route {
        static constexpr auto ScreenName = "SampleForm";
        QString userId;
    };

    explicit SampleForm(const Route& route = {}) : userId(route.userId) {
        action("sendCode:", &SampleForm::sendCode);
        action("save", [this] { events << "save"; });
    }

    Outlet<TextField> phoneField{this, "phoneField"};
    Outlet<Button> saveButton{this, "saveButton"};
    Outlet<TagView> tags{this, "tags"};
    Outlet<Label> banner{this, "banner"};
    Outlets<Label> names{this, "names"};
    QString userId;
    QStringList events;

private:
    void awakeFromNib() override { events << "awake"; }
    void viewDidLoad() override { events << "load"; }
    void sendCode(Button& sender) { events << QString("code %1").arg(sender.tag()); }
};

MIROVO_REGISTER(SampleForm);

class Forms : public ScreenTest {};

TEST_F(Forms, AScreenIsLoadedByNameWithItsOutletsActionsAndInputs) {
    const ScreenPtr screen = screenFor(SampleForm::Route{"42"});
    auto& form = dynamic_cast<SampleForm&>(*screen);
    EXPECT_THAT(form.events, ElementsAre("awake"));
    EXPECT_EQ(form.userId, "42");
    EXPECT_EQ(form.names.size(), 2);
    EXPECT_EQ(form.names[0]->text(), "张三");

    window.setRootViewController(std::make_shared<NavigationController>(screen));
    user.tap("获取验证码");
    user.tap("saveButton");
    EXPECT_THAT(form.events, ElementsAre("awake", "load", "code 7", "save"));
    EXPECT_TRUE(user.sees("编辑资料"));
    EXPECT_FALSE(user.sees(form.banner->text()));
}

TEST_F(Forms, WhatTheFormAndItsClassDisagreeOnFailsTheLoadByName) {
    struct Unanswered : ViewController {
        QString loadNibName() const override { return "SampleForm"; }
    };
    struct Missing : Unanswered {
        Outlet<Label> label{this, "nickLabel"};
    };
    struct Mistyped : Unanswered {
        Outlet<Label> label{this, "saveButton"};
    };
    const auto fails = [](const char* text) {
        return ThrowsMessage<FormError>(AllOf(HasSubstr("SampleForm.ui"), HasSubstr(text)));
    };
    EXPECT_THAT([] { loadFromNibFile<Unanswered>(); }, fails("action sendCode: of codeButton"));
    EXPECT_THAT([] { loadFromNibFile<Missing>(); }, fails("nickLabel is missing"));
    EXPECT_THAT([] { loadFromNibFile<Mistyped>(); }, fails("saveButton is of another class"));

    const std::pair<const char*, const char*> broken[] = {{"UnknownClass", "the class Starfield is unknown"},
                                                          {"UnknownProperty", "caption has no property textColour"}};
    for (const auto& [form, reason] : broken) {
        View root;
        EXPECT_THAT([&] { buildForm(form, root); }, ThrowsMessage<FormError>(HasSubstr(reason)));
    }
    EXPECT_NO_THROW(loadScreen("SampleForm"));
}

TEST_F(Forms, ANameIsRegisteredExactlyOnce) {
    EXPECT_THROW(loadScreen("LaterVC"), FormError);
    EXPECT_THROW(Registry::add<SampleForm>("SampleForm"), FormError);
    EXPECT_THROW(Registry::add<Label>("QLabel"), FormError);
}

TEST_F(Forms, AFieldReportsTheUsersEditsAndRefusesWhatIsTooLong) {
    const auto form = show<SampleForm>();
    const support::Recorder edits(form->phoneField->textSignal());
    form->phoneField->setText("138");
    user.paste("phoneField", "001380001234");
    user.paste("phoneField", "00");
    EXPECT_THAT(edits.values, ElementsAre("", "13800"));

    user.type("phoneField", "138001380009");
    user.type("至少 6 位", "secret");
    user.type("notes", "第一行\n第二行");
    EXPECT_EQ(edits.values.back(), "13800138000");
    EXPECT_EQ(user.text("passwordField"), "••••••");
    EXPECT_EQ(user.text("notes"), "第一行\n第二行");
}

TEST_F(Forms, TagsFlowIntoLinesAndTellWhichWasTapped) {
    const auto form = show<SampleForm>();
    for (const char* text : {"创业", "", "产品设计", "R&D", "职业规划", "留学申请", "心理咨询"})
        form->tags->addTag({text});
    const support::Recorder taps(form->tags->tagTapped());
    user.tap("R&D");
    EXPECT_THAT(taps.values, ElementsAre(std::pair(2, QString("R&D"))));
    EXPECT_GT(user.find("心理咨询").y(), user.find("创业").y());
    EXPECT_EQ(user.find("心理咨询").geometry().bottom() + 1, form->tags->height());
    shot("form");
}

TEST_F(Forms, TheDriverReachesOnlyWhatAPersonCan) {
    const auto form = show<SampleForm>();
    const auto refuses = [](const char* why) { return ThrowsMessage<DriverError>(HasSubstr(why)); };
    const auto save = [this] { user.tap("保存"); };
    form->saveButton->setEnabled(false);
    EXPECT_THAT(save, refuses("is disabled"));
    form->saveButton->setEnabled(true);
    form->beginLoading();
    EXPECT_THAT(save, refuses("is covered"));
    form->endLoading();
    form->saveButton->hide();
    EXPECT_THAT(save, refuses("is not on the screen"));

    form->saveButton->show();
    user.find("notes").setFixedHeight(900);
    EXPECT_FALSE(user.sees("保存"));
    save();
    EXPECT_EQ(form->events.count("save"), 1);
}

} // namespace

} // namespace mirovo
