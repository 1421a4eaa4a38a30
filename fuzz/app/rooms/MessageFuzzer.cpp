#include "app/base/Dates.h"
#include "app/base/Mapper.h"
#include "app/rooms/model/RoomMessage.h"
#include "rtc/src/util/JsonFramer.h"

#include <QJsonDocument>

#include <cstdlib>

using namespace mirovo;

namespace {

void require(bool condition) {
    if (!condition)
        std::abort();
}

/// A record with a field of each kind.
struct Node : Model {
    Property<QString> text;
    Property<Number> number;
    Property<qint64> integer;
    Property<QDateTime> date;
    Property<QStringList> texts;
    Property<QJsonArray> array;
    Property<Ref<Node>> parent;
    Property<Refs<Node>> children;
    Property<Number> inner;

    Fields fields() const override {
        static constexpr Field Table[] = {
            field<&Node::text>("a"),   field<&Node::number>("b"),   field<&Node::integer>("c"),
            field<&Node::date>("d"),   field<&Node::texts>("e"),    field<&Node::array>("f"),
            field<&Node::parent>("g"), field<&Node::children>("h"), field<&Node::inner>("i.a"),
        };
        return Table;
    }
};

void check(const Number& number) {
    require(Number::parse(number.toString()) == number);
    require(number.toInt() == 0 || number.toInt64() != 0);
}

void check(const QDateTime& date) {
    constexpr qint64 FirstYearOfFourDigits = -30'610'224'000, LastSecondOfThem = 253'402'000'000;
    const qint64 seconds = date.isValid() ? date.toSecsSinceEpoch() : 0;
    if (date.isValid() && seconds > FirstYearOfFourDigits && seconds < LastSecondOfThem)
        require(std::abs(dateFromJsonText(jsonTextFromDate(date)).secsTo(date)) < 60);
}

void check(const Node& node) {
    check(node.number());
    check(node.inner());
    check(node.date());
    if (node.parent())
        check(*node.parent());
    for (const Ref<Node>& child : node.children())
        check(*child);
}

void checkRecord(const QJsonObject& json) {
    const Result<Ref<Node>> made = mapModel<Node>(json);
    const Result<Ref<Node>> merged = mergeModel(std::make_shared<Node>(), json);
    require(bool(made) == bool(merged));
    if (!made)
        return;
    check(**made);
    require((*made)->text() == (*merged)->text() && (*made)->number() == (*merged)->number() &&
            (*made)->date() == (*merged)->date() && (*made)->children().size() == (*merged)->children().size());
}

void checkMessage(const QJsonObject& json) {
    const Ref<RoomMessage> message = mapModel<RoomMessage>(json).valueOr(nullptr);
    if (!message)
        return;
    require(!message->type.isNull());
    require(!message->isHostAction() || message->type == "say");
    check(message->content);
    (void)message->description();
}

/// The values in turn under the keys that the model has.
template <class M>
QJsonObject withKeysOf(const QJsonArray& values) {
    QJsonObject json;
    qsizetype next = 0;
    for (const Field& field : M().fields()) {
        const QStringList keys = QString::fromUtf8(field.key.data(), qsizetype(field.key.size())).split('.');
        const QJsonValue value = values.at(next++ % values.size());
        if (keys.size() == 1) {
            json[keys[0]] = value;
        } else {
            QJsonObject outer = json[keys[0]].toObject();
            outer[keys[1]] = value;
            json[keys[0]] = outer;
        }
    }
    return json;
}

/// Chance hardly ever writes a date.
QString dateTextFrom(const QByteArray& bytes) {
    const auto part = [&](qsizetype index) { return int(uchar(bytes.at(index))); };
    return QString("%1-%2-%3 %4:%5:%6")
        .arg(part(0) * 40, 4, 10, QChar('0'))
        .arg(part(1) % 14)
        .arg(part(2) % 33)
        .arg(part(3) % 26)
        .arg(part(4) % 62)
        .arg(part(5) % 62);
}

} // namespace

// Once as what the room socket's server sends, and once as the values of records whose keys are right.
extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) {
    if (size >= 6)
        check(dateFromJsonText(dateTextFrom(QByteArray(data, 6))));
    for (const std::string& text : rtc::JsonFramer().feed({data, size})) {
        const QJsonObject object = QJsonDocument::fromJson(QByteArray::fromStdString(text)).object();
        checkMessage(object);
        checkRecord(object);
    }
    const QJsonArray values = QJsonDocument::fromJson('[' + QByteArray(data, qsizetype(size)) + ']').array();
    if (values.isEmpty())
        return 0;
    checkRecord(withKeysOf<Node>(values));
    QJsonObject message = withKeysOf<RoomMessage>(values);
    checkMessage(message);
    message["type"] = "say";
    message["time"] = "2016-05-13 10:00:00";
    checkMessage(message);
    return 0;
}
