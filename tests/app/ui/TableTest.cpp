#include "tests/app/support/ScreenTest.h"

#include <QHBoxLayout>
#include <QTest>

namespace mirovo {

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class NoteCell : public TableViewCell {
public:
    NoteCell() {
        auto* row = new QHBoxLayout(this);
        row->setContentsMargins(15, 10, 15, 10);
        row->addWidget(label, 1);
        row->addWidget(button);
        label->setWordWrap(true);
    }

    Label* label = new Label;
    Button* button = new Button("关注");
};

MIROVO_REGISTER(NoteCell);

/// Rows of one to three lines.
class Notes : public ViewController, public TableViewDataSource, public TableViewDelegate {
public:
    int numberOfRowsInSection(int) const override { return count; }
    TableViewCell* cellForRow(TableView& table, IndexPath path) override {
        auto& cell = table.dequeueCell<NoteCell>("NoteCell");
        const int note = first + path.row;
        cell.label->setText(QString::number(note) + QString("\n…").repeated(note % 3));
        cell.button->tapped().subscribe(cell.reuseBag(), [this, note] { followed.push_back(note); });
        return &cell;
    }
    void didSelectRow(IndexPath path) override { selected.push_back(path.row); }

    TableView* table = new TableView;
    int first = 0;
    int count = 1000;
    std::vector<int> followed;
    std::vector<int> selected;

private:
    void viewDidLoad() override {
        pinToEdges(*table, view());
        table->setDataSource(this);
        table->setDelegate(this);
    }
};

class Tables : public ScreenTest {
protected:
    void expectNoGaps() {
        user.settle();
        const std::vector<TableViewCell*> cells = table.visibleCells();
        EXPECT_LE(cells.front()->y(), 0);
        EXPECT_GE(cells.back()->geometry().bottom() + 1, table.height());
        for (std::size_t index = 1; index < cells.size(); ++index) {
            EXPECT_EQ(cells[index]->y(), cells[index - 1]->geometry().bottom() + 1);
            EXPECT_EQ(cells[index]->height(), cells[index]->heightForWidth(table.width()));
        }
    }

    std::shared_ptr<Notes> notes = show<Notes>();
    TableView& table = *notes->table;
};

TEST_F(Tables, OnlyRowsInSightHaveCellsAndAReusedCellForgetsItsRow) {
    user.scrollTo("300");
    expectNoGaps();
    EXPECT_LT(table.findChildren<QAbstractButton*>().size(), 20);

    table.scrollToRow({0, 300});
    user.tap("关注");
    user.tap("303");
    EXPECT_THAT(notes->followed, ElementsAre(300));
    EXPECT_THAT(notes->selected, ElementsAre(303));

    window.resize(320, 800);
    expectNoGaps();
}

TEST_F(Tables, RowsThatAreMeasuredOnTheWayUpDontMoveThoseInSight) {
    table.scrollToRow({0, 900});
    for (int step = 0; step < 20; ++step) {
        const TableViewCell* top = table.visibleCells().front();
        const int before = top->y();
        user.scrollBy(-70);
        ASSERT_EQ(top->y(), before + 70);
    }
    user.scrollToEnd();
    EXPECT_EQ(table.cellForRow({0, 999})->geometry().bottom() + 1, table.height());
}

TEST_F(Tables, ADragScrollsWithoutTappingAFlingGlidesOnAndTheEndsBounceBack) {
    const QWidget& button = *static_cast<NoteCell*>(table.cellForRow({0, 5}))->button;
    user.drag(button.mapTo(&window, button.rect().center()), {0, -100});
    EXPECT_EQ(table.contentOffset(), 100);
    user.drag({100, 500}, {0, -200}, true);
    EXPECT_GT(table.contentOffset(), 600);
    expectNoGaps();

    user.drag({100, 100}, {0, 500}, true);
    EXPECT_EQ(table.contentOffset(), 0);
    user.drag({100, 100}, {0, 300});
    EXPECT_EQ(table.contentOffset(), 0);
    EXPECT_THAT(notes->followed, IsEmpty());
    EXPECT_THAT(notes->selected, IsEmpty());
}

TEST_F(Tables, ATouchStopsAGlidingListWithoutTappingARow) {
    table.beginDrag({0, -1});
    table.endDrag({0, -3000});
    clock.advance(100ms);
    const double caught = table.contentOffset();
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, {100, 300});
    user.settle();
    EXPECT_GT(caught, 0);
    EXPECT_EQ(table.contentOffset(), caught);
    EXPECT_THAT(notes->selected, IsEmpty());
}

TEST_F(Tables, HeadersAndCellsThatChangeAreLaidOutAgain) {
    auto* header = new View;
    header->setFixedHeight(120);
    table.setTableHeaderView(header);
    user.settle();
    EXPECT_EQ(table.cellForRow({0, 0})->y(), 120);

    header->setFixedHeight(30);
    auto& first = *static_cast<NoteCell*>(table.cellForRow({0, 0}));
    first.label->setText(QString("很长的一段话").repeated(20));
    user.settle();
    EXPECT_EQ(first.y(), 30);
    EXPECT_GT(first.height(), 120);
    EXPECT_EQ(table.cellForRow({0, 1})->y(), 30 + first.height());
}

TEST_F(Tables, AListThatShrinksUnderTheUserComesBackIntoSight) {
    table.scrollToRow({0, 500});
    notes->count = 1;
    EXPECT_EQ(table.numberOfRows(), 1000);
    table.reloadData();
    EXPECT_THAT(user.texts(), ElementsAre("0", "关注"));
}

TEST_F(Tables, ATapActsOnNoRowThatHasTakenTheOldOnesPlace) {
    const auto removeFirst = [this] {
        ++notes->first;
        table.reloadData();
    };
    for (const char* target : {"关注", "1\n…"})
        user.tapDuring(target, removeFirst);
    EXPECT_THAT(notes->followed, IsEmpty());
    EXPECT_THAT(notes->selected, IsEmpty());

    user.tap("关注");
    removeFirst();
    ignoreNextTaps(table, ReactionTime);
    user.wait(DoubleTapTime);
    // Another view's rest doesn't end this one's.
    ignoreNextTaps(*table.cellForRow({0, 1}), DoubleTapTime);
    user.tap("关注");
    user.wait(ReactionTime - DoubleTapTime);
    user.tap("关注", 1);
    user.wait(DoubleTapTime);
    user.tap("关注", 1);
    EXPECT_THAT(notes->followed, ElementsAre(2, 4));

    const auto addPage = [this] {
        notes->count += 10;
        table.showAddedRows();
    };
    notes->followed.clear();
    user.tapDuring("关注", addPage);
    user.tapDuring("3", addPage);
    EXPECT_THAT(notes->followed, ElementsAre(3));
    EXPECT_THAT(notes->selected, ElementsAre(0));
}

/// Notes that a table knows again, though some that are far apart have the same id.
class KnownNotes : public Notes {
    QString idOfRow(IndexPath path) const override { return QString::number((first + path.row) % 400); }
};

TEST_F(Tables, TheRowsThatTheReaderHasInSightStayThereWhateverIsAddedAboveThem) {
    const auto known = show<KnownNotes>();
    const auto places = [&] {
        user.settle();
        std::vector<std::pair<QString, int>> result;
        for (const TableViewCell* cell : known->table->visibleCells())
            result.emplace_back(static_cast<const NoteCell*>(cell)->label->text(), cell->y());
        return result;
    };
    known->table->scrollToRow({0, 500});
    for (const int added : {1, 2, 100, -50}) {
        user.scrollBy(37);
        const auto before = places();
        known->first -= added;
        known->count += added;
        known->table->reloadData();
        EXPECT_EQ(places(), before);
    }

    standInFor({"DetailVC"});
    known->table->scrollToRow({0, known->count - 20});
    const auto before = places();
    known->push(loadScreen("DetailVC"));
    user.settle();
    known->first += 100;
    known->count -= 100;
    known->table->reloadData();
    user.back();
    EXPECT_EQ(places(), before) << "near the end of a list that has become shorter under another screen";
}

TEST_F(Tables, ARowThatAShorterListBringsInFromAboveTakesNoTapThatWasOnItsWay) {
    const auto known = show<KnownNotes>();
    known->count = 30;
    known->table->reloadData();
    user.scrollToEnd();
    known->first = 100;
    known->count = 27;
    known->table->reloadData();
    const QPoint finger(known->table->width() - 30, 70);
    user.tapAt(finger);
    EXPECT_THAT(known->followed, IsEmpty());
    user.wait(ReactionTime);
    user.tapAt(finger);
    EXPECT_EQ(known->followed.size(), 1U);
}

} // namespace

} // namespace mirovo
