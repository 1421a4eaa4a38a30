#include "app/data/Affix.h"
#include "app/data/ModelCenter.h"
#include "app/data/Tag.h"
#include "app/profile/data/ChangeCharacterSignatureVC.h"
#include "app/profile/data/ChangeNameVC.h"
#include "app/profile/data/LoginUserChanges.h"
#include "app/profile/data/ProfileChange.h"
#include "app/profile/data/ProfileRow.h"
#include "app/profile/records/Record.h"
#include "app/profile/tags/TagCloud.h"
#include "app/shell/bases/StaticTableViewController.h"
#include "app/shell/camera/PhotoPicker.h"
#include "app/shell/city/AddressPickerView.h"
#include "app/shell/city/CityManager.h"
#include "app/shell/routes/Slots.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

/// The logged-in user's own profile. Each change is saved at once; what a host has applied with can only be read.
class MineInfoVC : public StaticTableViewController {
    static const User& user() { return orEmpty(ModelCenter::sharedCenter().loginUser()); }
    double heightForHeaderInSection(int /*section*/) override { return 15; }

    void viewDidLoad() override {
        StaticTableViewController::viewDidLoad();
        setTitle("我的资料");
        // An editor's answer may come after the user has gone back.
        changesOfLoginUser(&User::avatar, &User::nickName, &User::sex, &User::city, &User::aboutMe)
            .subscribe(bag(), [this] { showRows(); });
        fillWhileShown(*this, ModelCenter::sharedCenter().refreshTags, [this] { loadTags(); });
        // The login may expire under this screen, and somebody else sign in over it.
        ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().skip(1).subscribe(bag(), [this] {
            setTagList({});
            loadTags();
        });
    }

    void viewWillAppear() override {
        loadTags();
        CityManager::sharedManager().fetchIfMissing();
    }

    void loadTags() {
        _tagLoad = tagsOfLoginUser().listen([this](const Refs<Tag>& tags) { setTagList(tags); });
    }

    void setTagList(const Refs<Tag>& tags) {
        _tagList = tags;
        showRows();
    }

    void showRows() {
        const auto tappable = [this](const QString& cellNib, std::any item, void (MineInfoVC::*action)()) {
            return actions().attachToObject(NINibCellObject::objectWithNib(cellNib, std::move(item)), [this, action] {
                if (requireLogin(*this))
                    (this->*action)();
            });
        };
        const QString textCell = "PersonalDataNormalCell";
        std::vector<TableViewModel::Entry> rows{
            "",
            tappable("PersonalDataIconCell", user().avatar(), &MineInfoVC::changeAvatar),
            tappable(textCell, ProfileRow{"昵称", user().nickName()}, &MineInfoVC::changeNickname),
            tappable(textCell, ProfileRow{"性别", sexText(user().sex())}, &MineInfoVC::changeSex),
            tappable(textCell, ProfileRow{"居住地", user().city()}, &MineInfoVC::changeCity),
        };
        if (!user().isApprovedHost())
            rows.emplace_back(
                tappable(textCell, ProfileRow{"个性签名", user().aboutMe()}, &MineInfoVC::changeSignature));
        rows.insert(rows.end(), {tappable("CharacterTagCell", _tagList, &MineInfoVC::changeTags), ""});
        if (user().isApprovedHost())
            addHostRows(rows);
        setDataSource(makeModel(rows));
    }

    static void addHostRows(std::vector<TableViewModel::Entry>& rows) {
        const std::pair<QString, QString> facts[] = {{"姓名", user().name()},
                                                     {"身份认证", user().idInfo()},
                                                     {"关于我", user().sign()},
                                                     {"从事行业", user().bussiness()}};
        for (const auto& [title, text] : facts)
            rows.emplace_back(NINibCellObject::objectWithNib(
                "PersonalDataNormalCell", ProfileRow{.title = title, .text = text, .hidesArrow = true}));
        for (const Record& record : {Record::firstOf(user().educations()), Record::firstOf(user().jobs())})
            rows.emplace_back(NINibCellObject::objectWithNib("PersonalCauseTableViewCell", record));
    }

    void changeAvatar() {
        PhotoPicker::ask(*this).subscribe(bag(), [this](const QImage& photo) {
            const auto upload = Affix::uploadImage(PhotoPicker::shrunk(photo), UploadType::Avatar);
            submit(upload.onError(Alert::reporter("上传头像失败")),
                   [owner = ModelCenter::sharedCenter().loginUser()](const Ref<Affix>& avatar) {
                       if (owner && !avatar->url().isEmpty())
                           owner->avatar = avatar->url();
                       else if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser())
                           user->myInfo().start();
                   });
        });
    }

    void changeNickname() {
        push(loadFromNibFile<ChangeNameVC>(ChangeNameVC::PersonalType::Nickname, user().nickName()));
    }

    void changeSex() {
        ActionSheet::choose({"男", "女"}).subscribe(bag(), [this](int index) {
            submit(ProfileChange{.sexType = index == 0 ? 1 : 0}.save());
        });
    }

    void changeCity() {
        AddressPickerView::ask(*this, _address.province, _address.city)
            .subscribe(bag(), [this](const Address& address) {
                _address = address;
                submit(ProfileChange{.cityId = address.cityId}.save());
            });
    }

    void changeSignature() {
        using Editor = ChangeCharacterSignatureVC;
        push(loadFromNibFile<Editor>(Editor::Type::Signature, Editor::Mode::Save, user().aboutMe()));
    }

    void changeTags() { push(loadScreen("EditLabelVC")); }

    Refs<Tag> _tagList;
    /// The last pick, from which the next one starts.
    Address _address;
    Disposable _tagLoad;
};

MIROVO_REGISTER(MineInfoVC);

} // namespace

} // namespace mirovo
