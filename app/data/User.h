#pragma once

#include "app/data/Education.h"
#include "app/data/Job.h"
#include "app/data/Tag.h"

#include <QJsonObject>
#include <array>

namespace mirovo {

enum class SocialType { WeChat, QQ, Weibo };

/// What an SMS code is asked for.
enum class CaptchaType { Register = 1, FindPassword = 2, ChangePhone = 3, SetPayPassword = 5, ChangePayPassword = 6 };

/// A person: the logged-in account, somebody's profile, or a row of a list. Its methods are the account's API.
class User : public Model {
public:
    Property<QString> userId;
    Property<QString> toUserId; ///< The person's id in profiles and lists, where `userId` may be missing.
    Property<QString> telephone;
    Property<QString> token;
    Property<QString> orlithId; ///< The account of the real-time stack.
    Property<QString> orlithPassword;
    Property<QString> nickName;
    Property<QString> name; ///< The true name.
    Property<QString> avatar;
    Property<Number> sex; ///< 1 male, 0 female.
    Property<QString> cityId;
    Property<QString> city;
    Property<QString> address;
    Property<QString> intro;
    Property<QString> aboutMe;
    Property<QString> sign;
    Property<QString> idInfo; ///< The identity line.
    Property<QString> bussinessId;
    Property<QString> bussiness; ///< The industry's name.
    Property<Number> businessSpecies;
    Property<QString> businessName;
    Property<QString> role;
    Property<QString> link;
    Property<Number> userType;      ///< 1 for a host or an applicant.
    Property<Number> sellerSuspend; ///< Of a host: 1 approved, 2 under review, 3 refused.
    Property<Number> suspend;
    Property<Number> loginQty;
    Property<Number> havePaypassword;
    Property<Number> ifFocus; ///< Whether the logged-in user follows this one.
    Property<QString> source;
    Property<QString> handleNote;
    Property<Number> fansQty;
    Property<Number> focusQty;
    Property<Number> shareQty;
    Property<Number> seenQty;
    Property<Number> commentQty;
    Property<Number> receivedCommentQty;
    Property<Number> topicQty;
    Property<Number> topicUserQty;
    Property<Number> incomeQty;
    Property<QDateTime> registerTime;
    Property<QDateTime> lastLoginTime;
    Property<QDateTime> suspendTime;
    Property<QDateTime> sellerApplyTime;
    Property<QDateTime> sellerApproveTime;
    Property<QDateTime> sellerSuspendTime;
    Property<Refs<Tag>> tags;
    Property<Refs<Job>> jobs;
    Property<Refs<Education>> educations;

    bool isApprovedHost() const { return userType().toInt() == 1 && sellerSuspend().toInt() == 1; }
    /// Their page has a host's layout, which goes with any `userType` but 0.
    bool hasHostPage() const { return userType().toBool() && sellerSuspend().toInt() == 1; }
    // The person's id. Each call of the service gives it under one of two keys, and the other stands in when that is
    // missing.
    /// For follows, fans, guests and the feed: "id" first.
    QString personId() const { return toUserId().isEmpty() ? userId() : toUserId(); }
    /// For profiles, experts, participants, evaluators and a room's host: "user_id" first.
    QString accountId() const { return userId().isEmpty() ? toUserId() : userId(); }
    /// The line under the name: a host's identity, and anyone else's words about themselves.
    QString tagline() const { return isApprovedHost() ? idInfo() : aboutMe(); }

    /// The `sexType` that leaves the sex as it is.
    static constexpr int SexUnchanged = 2;

    // Each of these three makes the new user `ModelCenter`'s, logs the real-time stack in and stores the login, then
    // delivers. The first two go on to send true on `loginSignal`; after a social login the screen does that.
    static Signal<Ref<User>> loginWithUsername(const QString& phone, const QString& password, const QString& pushId);
    static Signal<Ref<User>> registerWithUsername(const QString& phone, const QString& password,
                                                  const QString& repassword, const QString& captcha,
                                                  const QString& pushId, SocialType thirdType = {},
                                                  const QString& openId = {});
    static Signal<Ref<User>> loginWithTheThirdWithType(SocialType type, const QString& openId, const QString& pushId);
    /// When the service has accepted it or knows the login no more, the real-time stack is logged out, after the
    /// subscriber has seen the completion. The caller clears `StoredLogin` and `loginUser`, in `onSuccessOrEmpty`. The
    /// answer may come so late that the user has signed in anew; that login stays.
    Signal<bool> logout() const;
    static bool isAuth();
    static bool isShownWelcome();
    static void setShownWelcome();

    static Signal<bool> requestCaptchaWithPhone(const QString& phone, CaptchaType type);
    static Signal<bool> validateCaptcha(const QString& phone, const QString& captcha);
    static Signal<bool> resetPasswordWithPhone(const QString& phone, const QString& captcha, const QString& password,
                                               const QString& repassword);
    static Signal<bool> changePasswordWithOldPassword(const QString& oldPassword, const QString& newPassword,
                                                      const QString& repassword);
    /// Delivers the `hash` for `changePhoneWithNewPhone`.
    static Signal<QString> toChangePhoneWithOldPhone(const QString& phone, const QString& password,
                                                     const QString& captcha);
    static Signal<bool> changePhoneWithNewPhone(const QString& phone, const QString& captcha, const QString& hash);

    /// The check of identity before a first withdrawal password, by the login password.
    static Signal<bool> validateApplyWithPassword(const QString& password, const QString& captcha);
    /// The check of identity before a change, by the present withdrawal password.
    static Signal<bool> changeApplyPassword(const QString& payPassword, const QString& captcha);
    /// Saves the withdrawal password after either check.
    static Signal<bool> setupApplyWithCaptcha(const QString& captcha, const QString& password,
                                              const QString& repassword);
    static Signal<bool> applyCash(Number amount, Number payType, const QString& payPassword, const QString& trueName,
                                  const QString& account);
    /// Has the "balance".
    Signal<QJsonObject> myIncome() const;

    /// Whether each `SocialType` is bound.
    static Signal<std::array<bool, 3>> checkBindState();
    static Signal<bool> bindTheThirdWithType(SocialType type, const QString& openId);
    static Signal<bool> unbindTheThirdWithType(SocialType type);

    // These merge the logged-in user's profile into this one, and deliver this one.
    Signal<Ref<User>> myInfo();
    /// Then sends true on `loginSignal`, so never call it from a handler of that.
    Signal<Ref<User>> userInfo();
    /// Empty texts leave their fields as they are.
    Signal<Ref<User>> updateInfoWithNickName(const QString& nickName, const QString& aboutMe, Number sexType,
                                             const QString& cityId, const QString& businessId, const QString& idInfo);
    Signal<Ref<User>> toBeSellerWithIdInfo(const QString& idInfo, const QString& name, const QString& aboutMe,
                                           Number sexType, const QString& cityId, const QString& businessId);
    Signal<Ref<User>> bindThirdWithUsername(const QString& phone, const QString& password, const QString& pushId,
                                            SocialType thirdType, const QString& openId);

    static Signal<Ref<User>> userDetailWithToUserId(const QString& userId);
    static Signal<bool> reportUserWithId(const QString& userId, const QString& content);
    static Signal<bool> userReportUser(const QString& userId, const QString& content);
    static Signal<Refs<User>> followedListWithPageNum(int pageNum);
    static Signal<Refs<User>> fansListWithPageNum(int pageNum);
    static Signal<bool> followUserWithId(const QString& userId, bool follow);
    // These set `ifFocus` of this user, if it still exists at the answer.
    Signal<QJsonValue> followUserWithId(const QString& userId);
    Signal<QJsonValue> unFollowUserWithId(const QString& userId);

    Fields fields() const override;
};

} // namespace mirovo
