#include "app/shell/routes/Routes.h"
#include "app/ui/forms/FormLoader.h"
#include "tests/app/support/ScreenTest.h"

namespace mirovo {

namespace {

class EveryForm : public ScreenTest {};

// This program links every library of screens there is, so a new form is covered by registering its class.
TEST_F(EveryForm, BelongsToARegisteredClassAndLoads) {
    QStringList unloaded = formNames();
    const auto load = [&](const QString& name, auto make) {
        try {
            if (const auto made = make(name); const auto* owner = dynamic_cast<FormOwner*>(made.get()))
                unloaded.removeAll(owner->loadNibName());
        } catch (const FormError& error) {
            ADD_FAILURE() << error.what();
        }
    };
    for (const QString& name : Registry::screenNames())
        load(name, [](const QString& screen) { return loadScreen(screen); });
    for (const QString& name : Registry::viewNames())
        load(name, &Registry::makeView);
    EXPECT_THAT(unloaded, testing::IsEmpty());
}

TEST(EveryRoute, LeadsToAScreenThatTakesItsInputs) {
    const auto check = []<class Route>(const Route&) { EXPECT_TRUE(Registry::serves<Route>()) << Route::ScreenName; };
    std::apply([&](const auto&... routes) { (check(routes), ...); }, route::All());
}

} // namespace

} // namespace mirovo
