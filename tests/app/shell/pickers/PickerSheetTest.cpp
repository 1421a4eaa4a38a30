#include "app/shell/pickers/TimePickerView.h"
#include "app/shell/pickers/XKDatePicker.h"
#include "app/shell/pickers/XKPickerView.h"
#include "tests/app/support/ScreenTest.h"

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class PickerSheets : public ScreenTest {
protected:
    XKPickerView& showDurations() {
        auto* sheet = new XKPickerView;
        sheet->datas = {{"10分钟", "30分钟", "1小时", "3小时"}, {"1", "2", "3", "4", "5"}};
        sheet->pickerBlock = [this](int column, int row) { picked.emplace_back(column, row); };
        sheet->showToView(nullptr);
        user.settle();
        return *sheet;
    }

    ScreenPtr screen = show<ViewController>();
    std::vector<std::pair<int, int>> picked;
};

TEST_F(PickerSheets, ConfirmReportsEachColumnAndAnythingElseNothing) {
    const QPointer<XKPickerView> sheet = &showDurations();
    EXPECT_EQ(sheet->keyboardTool().y(), 667 - 160 - 44);
    user.drag({100, 587}, {0, -62});
    user.tapAt({280, 587 + 28});
    shot("picker");
    user.tap("确定");
    EXPECT_THAT(picked, ElementsAre(std::pair(0, 2), std::pair(1, 1)));
    EXPECT_TRUE(sheet.isNull());

    showDurations();
    user.tap("取消");
    showDurations();
    user.tapAt({100, 100});
    showDurations();
    user.drag({180, 485}, {0, 40});
    EXPECT_THAT(user.texts(), IsEmpty());
    EXPECT_EQ(picked.size(), 2u);
}

TEST_F(PickerSheets, ADragThatEndsUpwardsOpensTheSheetAgain) {
    XKPickerView& sheet = showDurations();
    sheet.dragBy({0, 102});
    EXPECT_EQ(sheet.keyboardTool().y(), 667 - 102);
    EXPECT_NEAR(sheet.backgroundColor().alphaF(), 0.25, 0.01);
    sheet.dragBy({0, -1});
    sheet.endDrag({});
    user.settle();
    EXPECT_EQ(sheet.keyboardTool().y(), 667 - 204);
}

TEST_F(PickerSheets, TheDateStaysARealOneWithinItsLimits) {
    const auto at = [](int month, int day, int hour = 9, int minute = 30) {
        return QDateTime({2024, month, day}, {hour, minute});
    };
    clock.set(at(1, 31));
    EXPECT_EQ(XKDatePicker::getThreeDaysLaterDate(), at(2, 3));

    const auto choose = [&](DatePicker::Mode mode, const QStringList& rows) {
        auto* sheet = new XKDatePicker;
        sheet->datePicker().setMode(mode);
        sheet->setMinDate(at(1, 31, 8, 15));
        sheet->setMaxDate(at(6, 10));
        const support::Recorder dates(sheet->valueChangeObj());
        sheet->showToView(&screen->view());
        for (const QString& row : rows)
            user.pick(row);
        shot(mode == DatePicker::Mode::Date ? "date" : "time");
        user.tap("确定");
        return dates.values.at(0);
    };
    EXPECT_EQ(choose(DatePicker::Mode::Date, {"2月"}), at(2, 29));
    EXPECT_EQ(choose(DatePicker::Mode::Date, {"2030年"}), at(6, 10));
    EXPECT_EQ(choose(DatePicker::Mode::Time, {"20时", "05分"}), at(1, 31, 20, 5));
    EXPECT_EQ(choose(DatePicker::Mode::Time, {"03时"}), at(1, 31, 8, 15));
}

TEST_F(PickerSheets, AValueSheetGivesOneValueOrARange) {
    QStringList results;
    const auto open = [&](const QList<QStringList>& data) {
        (new TimePickerView(data, [&](const QString& choice) { results << choice; }))->showToView(&screen->view());
    };
    open({{"本科", "硕士"}});
    user.tap("确定");
    open({{"2015", "2016"}, {"2018", "2019", "至今"}});
    user.pick("至今");
    shot("range");
    user.tap("确定");
    open({{"本科"}});
    user.tapAt({100, 100});
    EXPECT_THAT(results, ElementsAre("本科", "2015-至今"));
    EXPECT_THAT(user.texts(), IsEmpty());
}

} // namespace

} // namespace mirovo
