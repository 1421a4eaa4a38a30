#include "peers/api/areas/Call.h"

#include <cmath>

namespace peers {
namespace {

constexpr Seconds CodeLifetime = 10 * Minute;
constexpr double LatestTime = 1e10;
constexpr double LargestSum = 1e6;
constexpr int LargestPage = 1000;

} // namespace

Call::Call(Store& store, const Request& request, User* caller, const QString& baseUrl)
    : store(store), request(request), view(store, baseUrl, caller),
      _arguments(request.method == "POST" ? request.form : request.query), _caller(caller) {}

QString Call::text(const QString& key) const {
    if (_arguments[key].trimmed().isEmpty())
        throw Refusal{"请填写完整信息：" + key};
    return _arguments[key];
}

double Call::number(const QString& key, double least, double most) const {
    bool isNumber = false;
    const double value = text(key).toDouble(&isNumber);
    if (!isNumber || !(value >= least && value <= most))
        throw Refusal{"参数错误：" + key};
    return value;
}

int Call::integer(const QString& key, int least, int most) const {
    return int(number(key, least, most));
}

Time Call::time(const QString& key) const {
    return Time(number(key, 1, LatestTime));
}

Fen Call::amount(const QString& key) const {
    return std::llround(number(key, 0, LargestSum) * Yuan);
}

Topic& Call::visibleTopic(const QString& key) const {
    Topic& topic = record(store.topics, key);
    require(!topic.draft || topic.userId == myId(), "话题尚未发布");
    return topic;
}

Order& Call::myOrder() const {
    Order& order = record(store.orders);
    return store.slotOf(order).hostId == myId() ? order : own(store.orders, "id", &Order::buyerId);
}

void Call::checkCode(const QString& telephone, const QString& purpose) const {
    const Sms sms = store.codes.value(telephone);
    require(sms.code == text("code") && (purpose.isEmpty() || sms.purpose == purpose), "验证码错误");
    require(store.now < sms.sentAt + CodeLifetime, "验证码已过期");
}

Call::Window Call::windowOn(int count) const {
    const int size = has("page_size") ? integer("page_size", 1, LargestPage) : PageSize;
    const int index = std::max(optionalText("page").toInt(), 1) - 1;
    const int begin = int(std::min<qint64>(qint64(index) * size, count));
    return {begin,
            std::min(begin + size, count),
            {{"currentPage", index}, {"pageCount", (count + size - 1) / size}, {"itemCount", count}}};
}

} // namespace peers
