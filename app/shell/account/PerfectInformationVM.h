#pragma once

#include "app/data/User.h"
#include "app/shell/city/AddressPickerView.h"

namespace mirovo {

/// The profile that a user is completing.
class PerfectInformationVM {
public:
    static constexpr int Female = 0;
    static constexpr int Male = 1;

    Property<QString> nickName;
    Property<int> sex{User::SexUnchanged};
    Property<Address> address;
    /// Where the photo lies that the profile has already.
    Property<QString> avatarUrl;
    /// The bytes of one that was uploaded just now.
    Property<QByteArray> cameraData;

    void setAvatar(const QImage& image);
    /// Takes what the user's profile has already.
    void adopt(const User& user);
    /// Takes the nickname and the sex of a `SocialAccount` where the profile has none.
    void prefill(const QJsonObject& userDic);

    // What the rows read.
    Signal<QString> sexText() const;
    Signal<QString> locationText() const;
    /// What the profile still lacks, in the user's words.
    Signal<QStringList> missing() const;
    /// Whether the profile is complete, and may be saved.
    Signal<bool> validResidenceBtnSignal() const;
};

} // namespace mirovo
