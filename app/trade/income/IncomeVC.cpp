#include "app/base/Mapper.h"
#include "app/data/ModelCenter.h"
#include "app/data/Order.h"
#include "app/data/User.h"
#include "app/shell/bases/PagedListVC.h"
#include "app/shell/rows/ItemCell.h"
#include "app/shell/text/DateUtil.h"
#include "app/shell/text/Wording.h"
#include "app/trade/income/WithdrawVC.h"

namespace mirovo {

namespace {

/// One movement of the user's money.
class IncomeCell : public ItemCell<Order> {
    void showItem(const Order& record) override {
        const bool isGain = record.orderMoney().toDouble() > 0;
        _avatarImage->setImageWithUrl(record.upfile(), "item_avatar_default");
        _noteLabel->setText(record.note());
        _detailLabel->setText(
            joinPresent({DateUtil::stringWithDate(record.orderTime(), "MM-dd HH:mm"), record.nickName()}, " · "));
        _moneyLabel->setText((isGain ? "+" : "") + moneyText(record.orderMoney()));
        _moneyLabel->setTextColor(isGain ? theme::Price : theme::PrimaryText);
    }

    Outlet<ImageView> _avatarImage{this, "avatarImage"};
    Outlet<Label> _noteLabel{this, "noteLabel"};
    Outlet<Label> _detailLabel{this, "detailLabel"};
    Outlet<Label> _moneyLabel{this, "moneyLabel"};
};

/// A host's balance above the movements of their money, and the way to a withdrawal.
class IncomeVC : public PagedListVC<Order> {
public:
    IncomeVC()
        : PagedListVC({.cellNib = "IncomeCell",
                       .title = "我的收入",
                       .emptyText = "还没有收入记录",
                       .estimatedRowHeight = 64,
                       .hasSeparators = true,
                       .isPersonal = true}) {
        action("touchWithdraw:", [this] { push(loadFromNibFile<WithdrawVC>(_balance)); });
        reloadOnReturn();
    }

private:
    void viewDidLoad() override {
        PagedListVC::viewDidLoad();
        ModelCenter::sharedCenter().followLoginUser(&User::userId).distinct().subscribe(bag(), [this] {
            forgetBalance();
        });
    }

    Signal<Refs<Order>> loadPage(int number) override {
        if (const Ref<User>& user = ModelCenter::sharedCenter().loginUser(); user && number == 1)
            _balanceLoad =
                user->myIncome().listen([this](const QJsonObject& income) { showBalance(numberOf(income["balance"])); },
                                        [this](const Error& error) { tellFailure(error); });
        return Order::ordersWithPageNum(number);
    }

    /// Once until a balance comes, since the list also loads by itself, and then tries twice.
    void tellFailure(const Error& error) {
        if (!std::exchange(_isFailureTold, true))
            Alert::show("获取余额出错", error, "确认");
    }

    void forgetBalance() {
        _isFailureTold = false;
        _balanceLoad.dispose();
        _balanceLabel->setText("--");
        _withdrawBtn->setEnabled(false);
    }

    void showBalance(const Number& balance) {
        _isFailureTold = false;
        _balance = balance;
        _balanceLabel->setText(moneyText(balance));
        _withdrawBtn->setEnabled(true);
    }

    Outlet<Label> _balanceLabel{this, "balanceLabel"};
    Outlet<Button> _withdrawBtn{this, "withdrawBtn"};
    Number _balance;
    bool _isFailureTold = false;
    Disposable _balanceLoad;
};

MIROVO_REGISTER(IncomeCell);
MIROVO_REGISTER(IncomeVC);

} // namespace

} // namespace mirovo
