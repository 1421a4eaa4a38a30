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
        const int note = noteIn(path.row);
        cell.label->setText(QString::number(note) + QString("\n…").repeated(note % 3));
        cell.button->tapped().subscribe(cell.reuseBag(), [this, note] { followed.push_back(note); });
        return &cell;
    }
    void didSelectRow(IndexPath path) override { selected.push_back(path.row); }
    int noteIn(int row) const { return order.empty() ? first + row : order[row]; }

    TableView* table = new TableView;
    int first = 0;
    int count = 1000;
    /// In place of those that follow on the first.
    std::vector<int> order;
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

    notes->count = 100;
    table.reloadData();
    user.scrollToEnd();
    notes->first = 2;
    notes->count = 20;
    table.reloadData();
    EXPECT_GE(table.visibleCells().back()->geometry().bottom() + 1, table.height()) << "with rows lower than before";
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

/// Notes that a table knows again, though some that are far apart have the same id, and those from 1000 on have none.
class KnownNotes : public Notes {
    QString idOfRow(IndexPath path) const override {
        const int note = noteIn(path.row);
        return note < 1000 ? QString::number(note % 400) : QString();
    }

public:
    void reload(const std::vector<int>& notes) {
        order = notes;
        count = int(order.size());
        table->reloadData();
    }
    std::vector<std::pair<QString, int>> places() const {
        std::vector<std::pair<QString, int>> result;
        for (const TableViewCell* cell : table->visibleCells())
            result.emplace_back(static_cast<const NoteCell*>(cell)->label->text(), cell->y());
        return result;
    }
};

TEST_F(Tables, TheRowsThatTheReaderHasInSightStayThereWhateverIsAddedAboveThem) {
    const auto known = show<KnownNotes>();
    const auto places = [&] {
        user.settle();
        return known->places();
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
    for (const auto& [first, isPulled] : {std::pair(0, false), {100, false}, {0, true}}) {
        SCOPED_TRACE(testing::Message() << first << ' ' << isPulled);
        known->first = 0;
        known->count = 30;
        known->table->reloadData();
        user.wait(ReactionTime);
        user.scrollToEnd();
        if (isPulled) {
            known->table->beginDrag({0, -1});
            known->table->dragBy({0, -50});
        }
        known->first = first;
        known->count = 27;
        known->table->reloadData();
        if (isPulled)
            known->table->endDrag({});
        known->followed.clear();
        const QPoint finger(known->table->width() - 30, 70);
        user.tapAt(finger);
        EXPECT_THAT(known->followed, IsEmpty());
        user.wait(ReactionTime);
        user.tapAt(finger);
        EXPECT_EQ(known->followed.size(), 1U);
    }
}

TEST_F(Tables, AHeaderThatAShorterListBringsInFromAboveTakesNoTapThatWasOnItsWay) {
    const auto known = show<KnownNotes>();
    auto* header = new Button("分类");
    header->setFixedHeight(300);
    int taps = 0;
    header->tapped().subscribe(header, [&taps] { ++taps; });
    known->table->setTableHeaderView(header);
    known->reload({1, 2, 3, 4, 5, 6, 7, 8, 9, 10});
    user.scrollToEnd();
    known->reload({1, 2});
    user.tap("分类");
    EXPECT_EQ(taps, 0);
    user.wait(ReactionTime);
    user.tap("分类");
    known->reload({2, 1});
    user.tap("分类");
    EXPECT_EQ(taps, 2);
}

/// With a button in the section's header.
class NotesWithHeader : public KnownNotes {
public:
    int added = 0;

private:
    QWidget* viewForHeaderInSection(int) override {
        auto* button = new Button("添加");
        button->tapped().subscribe(button, [this] { ++added; });
        return button;
    }
};

TEST_F(Tables, OnlyWhatStandsWhereSomethingElseStoodTakesNoTapsForAWhile) {
    using NoteList = std::vector<int>;
    struct Change {
        std::vector<NoteList> lists;
        /// By taps where the buttons of the first list were.
        NoteList followedAtOnce;
        bool headerTakesTap = true;
    };
    const auto known = show<NotesWithHeader>();
    for (const Change& change : std::initializer_list<Change>{
             {{{1, 2, 3, 4}, {1, 2, 3, 4}}, {1, 2, 3, 4}},
             {{{1, 2, 3, 4}, {1, 2, 3, 4, 5}}, {1, 2, 3, 4}},
             {{{1, 2, 3, 4}, {1, 2, 9, 3, 4}}, {1, 2}},
             {{{1, 2, 3, 4}, {1, 2, 9, 3, 4}, {1, 2, 9, 3, 4}}, {1, 2}},
             {{{1, 2, 3, 4}, {1, 3, 4}}, {1}},
             // The same, with fewer lines.
             {{{1, 2, 3, 4}, {1, 402, 3, 4}}, {1}},
             {{{1, 1002, 1005}, {1, 1002, 1005}}, {1, 1002, 1005}},
             {{{1002, 1005, 1008}, {1, 1002, 1005, 1008}}, {}},
             {{{1, 2, 3}, {}, {4, 5, 6}}, {}, false},
         }) {
        SCOPED_TRACE(testing::PrintToString(change.lists));
        known->reload(change.lists.front());
        user.wait(ReactionTime);
        std::vector<QPoint> fingers;
        for (const TableViewCell* cell : known->table->visibleCells()) {
            const QWidget& button = *static_cast<const NoteCell*>(cell)->button;
            fingers.push_back(button.mapTo(&window, button.rect().center()));
        }
        for (std::size_t next = 1; next < change.lists.size(); ++next)
            known->reload(change.lists[next]);
        known->followed.clear();
        known->added = 0;
        for (const QPoint& finger : fingers)
            user.tapAt(finger);
        EXPECT_EQ(known->followed, change.followedAtOnce);
        user.tap("添加");
        EXPECT_EQ(known->added, change.headerTakesTap);

        known->followed.clear();
        user.wait(ReactionTime);
        user.tapAt(fingers.front());
        EXPECT_THAT(known->followed, ElementsAre(change.lists.back().front()));
    }
}

TEST_F(Tables, TheReaderStaysWithMostOfTheRowsInSightWhenAnotherHasMoved) {
    constexpr int Top = 50;
    const auto listWith = [](int moved, int place, int added) {
        std::vector<int> notes(100);
        std::iota(notes.begin(), notes.end(), 0);
        notes.erase(notes.begin() + moved);
        if (place >= 0)
            notes.insert(notes.begin() + place, moved);
        for (int note = 0; note < added; ++note)
            notes.insert(notes.begin(), 300 + note);
        return notes;
    };
    struct Change {
        int moved;
        /// Without one, the row has gone.
        int place;
        int addedAbove;
        int firstThatStays;
        int rowsThatStay;
    };
    const auto known = show<KnownNotes>();
    for (const Change& change : std::initializer_list<Change>{{Top, 0, 0, Top + 1, 8},
                                                              {Top, 99, 0, Top + 1, 8},
                                                              {Top, 0, 20, Top + 1, 8},
                                                              {Top, -1, 0, Top + 1, 8},
                                                              {Top, -1, 20, Top + 1, 8},
                                                              {Top + 2, 0, 0, Top, 2},
                                                              {Top + 2, -1, 20, Top, 2}}) {
        SCOPED_TRACE(testing::Message() << change.moved << " to " << change.place << " below " << change.addedAbove);
        known->reload(listWith(0, 0, 0));
        known->table->scrollToRow({0, Top});
        user.scrollBy(10);
        const auto before = known->places();
        known->reload(listWith(change.moved, change.place, change.addedAbove));
        const auto first = before.begin() + (change.firstThatStays - Top);
        const std::vector stays(first, first + change.rowsThatStay);
        EXPECT_THAT(known->places(), testing::IsSupersetOf(stays));
    }
}

} // namespace

} // namespace mirovo
