#include "app/profile/application/SellerVM.h"

#include "app/base/Combine.h"
#include "app/data/ModelCenter.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/Wording.h"

namespace mirovo {

namespace {

Signal<bool> isAnswered(const Property<QString>& answer) {
    return answer.signal().map([](const QString& text) { return !text.trimmed().isEmpty(); });
}

Signal<bool> isPresent(const Property<SellerVM::Photo>& photo) {
    return photo.signal().map([](const SellerVM::Photo& now) { return !now.url.isEmpty() || !now.image.isNull(); });
}

} // namespace

Signal<bool> SellerVM::validNextButtonSignal() {
    return allOf(isAnswered(name), isAnswered(cityName), isAnswered(authID), isAnswered(aboutMe),
                 isAnswered(bussinessName), isPresent(photo(UploadType::Avatar)),
                 isPresent(photo(UploadType::IdCardFront)));
}

Signal<Unit> SellerVM::validEndloadingSignal() {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    if (!user)
        return Signal<Unit>::empty();
    return combineLatest(Affix::getAffixs().onValue([this](const Refs<Affix>& stored) { takeStoredPhotos(stored); }),
                         user->userInfo().onValue([this] { update(); }))
        .toUnit();
}

Signal<Ref<User>> SellerVM::becomeSellerSignal() const {
    const Ref<User>& user = ModelCenter::sharedCenter().loginUser();
    return user ? user->toBeSellerWithIdInfo(authID(), name(), aboutMe(), sex(), cityID, bussinessID)
                : Signal<Ref<User>>::empty();
}

void SellerVM::update() {
    const User& user = orEmpty(ModelCenter::sharedCenter().loginUser());
    name = user.name();
    sex = user.sex().toInt();
    cityName = user.city();
    cityID = notNull(user.cityId());
    authID = user.intro();
    aboutMe = user.sign();
    bussinessName = user.bussiness();
    bussinessID = notNull(user.bussinessId());
    _stored = answers();
}

QStringList SellerVM::answers() const {
    return {name(), sex().toString(), cityID, authID(), aboutMe(), bussinessID};
}

bool SellerVM::isChanged() const {
    const auto isNew = [](const Property<Photo>& photo) { return !photo().image.isNull(); };
    return answers() != _stored || std::ranges::any_of(_photos, isNew);
}

void SellerVM::takeStoredPhotos(const Refs<Affix>& stored) {
    for (const Ref<Affix>& affix : stored)
        if (const auto kind = UploadType(affix->affixType().toInt());
            kind >= UploadType::Avatar && kind <= UploadType::Portrait)
            photo(kind) = Photo{.url = affix->url()};
}

} // namespace mirovo
