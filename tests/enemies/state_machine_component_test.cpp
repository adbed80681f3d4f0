/*
 * Drives a state machine component frame by frame and compares the exact order of its callbacks.
 * Diary appends a word to one string for each enter, update, leave and change, and can run a
 * test's function at that very moment, which is how shifts are asked for from inside a callback.
 * The fixture empties the string before it runs frames, so an expected text covers just those
 * frames.
 */
#include "enemies/state_machine_component.h"

#include "engine/log.h"
#include "expected_errors.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
// Writes down all that happens to it. Whoever sits at the reins of a state can shift from inside it.
class Diary : public StateMachineComponent {
public:
    std::string told;
    // Keyed by the exact word noted, such as "outB", without the space that follows it in the log.
    std::map<std::string, std::function<void()>> reins;

    void Note(const std::string& what) {
        // The word is written before the function runs, so whatever that function adds comes after
        // it.
        told += what + " ";
        if (reins.contains(what)) reins[what]();
    }

    template <char letter> struct StateNamed : StateOf<Diary> {
        using StateOf<Diary>::StateOf;
        // A null previous state marks the very first entry, hence "firstA" as against "inA".
        void OnEnter(State* previous) override { machine.Note(std::string(previous ? "in" : "first") + letter); }
        void OnLeave(State*) override { machine.Note(std::string("out") + letter); }
        void Update() override { machine.Note(std::string(1, letter)); }
    };
    using StateA = StateNamed<'A'>;
    using StateB = StateNamed<'B'>;
    using StateC = StateNamed<'C'>;
    // Notes the same letter as its base but is a class of its own, which lets a test tell an exact
    // class from a derived one.
    struct StateLateC : StateC {
        using StateC::StateC;
    };

    void Start() override {
        // The places become 0 and 1 for A, 2 and 3 for B, and 4 for the late C; tests shift by
        // these numbers. The states are added before the base class starts.
        AddTwice<StateA>(*this);
        AddTwice<StateB>(*this);
        Add<StateLateC>(*this);
        StateMachineComponent::Start();
    }
    void OnStateChange(State* previous, State*) override { Note(previous ? "change" : "begin"); }
};
COMPONENT(Diary)

class StateMachineTest : public testing::Test {
protected:
    // Declared before the machine because members are built in this order, and the machine's
    // object is made in the running game.
    GameBench game{GameBench::Tables};
    Ref<Diary> machine = SceneObject::Make("Machine")->AddComponent<Diary>();

    std::string Frames(int count) {
        machine->told.clear();
        game.Frames(count);
        return machine->told;
    }
};

TEST_F(StateMachineTest, ShiftsWaitForTheNextUpdateAndTheLastOneCounts) {
    EXPECT_EQ(machine->CurrentState(), nullptr);
    EXPECT_EQ(machine->GetTargetOrActiveState(), -1);
    // Both calls return before anything changes, as "done" shows. The switch comes at the start of
    // the second frame, and B is updated in that same frame.
    machine->reins["A"] = [&] {
        machine->Shift<Diary::StateA>();
        machine->Shift<Diary::StateB>();
        machine->told += "done ";
    };
    EXPECT_EQ(Frames(2), "firstA A done outA change inB B ");
    machine->Shift<Diary::StateB>(); // leaves and enters again
    EXPECT_EQ(Frames(2), "outB change inB B B ");
}

TEST_F(StateMachineTest, WhereAShiftIsAskedForDecidesWhetherItCounts) {
    const auto toB = [&] { machine->Shift<Diary::StateB>(); };
    const auto toLateC = [&] { machine->Shift<Diary::StateLateC>(); };
    machine->reins = {{"firstA", toB}, {"outB", toLateC}, {"inC", toB}, {"change", toB}};
    EXPECT_EQ(Frames(1), "firstA outA change inB B "); // asked for by the first state of all: counts
    machine->Shift(0);
    // The shift to A is overruled by the one to C that B asks for while leaving. Those asked for
    // at "change" and "inC" are dropped, so C is still there in the second frame.
    EXPECT_EQ(Frames(2), "outB change inC C C "); // by the one that is left: counts; while entering: doesn't
}

TEST_F(StateMachineTest, AShiftBeforeTheStartReplacesTheFirstState) {
    machine->Shift(2);
    // A is not entered at all. The change callback runs here with no previous state, unlike in an
    // ordinary start, where the log opens with "firstA".
    EXPECT_EQ(Frames(1), "begin firstB B ");
}

TEST_F(StateMachineTest, StatesAreFoundByTheirFirstPlaceAndExactClass) {
    game.Frames(1);
    EXPECT_EQ(machine->GetStates().size(), 5u);
    machine->Shift<Diary::StateB>();
    EXPECT_EQ(machine->GetTargetOrActiveState(), 2);
    // The search by type accepts a derived state, whereas Shift wants the exact class and throws.
    // The failed call leaves the earlier target, 2, in place.
    EXPECT_EQ(machine->FindStateByType<Diary::StateC>(), machine->GetStates()[4]);
    try {
        machine->Shift<Diary::StateC>();
        ADD_FAILURE() << "only a class derived from it is there";
    } catch (const GameError& error) {
        EXPECT_TRUE(std::string(error.what()).ends_with(" not found in machine Diary")) << error.what();
    }
    EXPECT_EQ(machine->GetTargetOrActiveState(), 2);
}

TEST_F(StateMachineTest, ANumberThatNoStateHasIsDroppedWithAMessage) {
    game.Frames(1);
    ExpectedErrors errors{"has no state 77"};
    machine->Shift(77);
    // Three frames give two updates: the one that drops the bad number does not update A.
    EXPECT_EQ(Frames(3), "A A ");
    EXPECT_EQ(errors.Count(), 1);
}

TEST_F(StateMachineTest, TimeCountsFromEntering) {
    int once = 0, after = 0;
    machine->reins["A"] = [&] {
        once += machine->CurrentState()->AfterOnce(0.1f);
        after += machine->CurrentState()->After(0.1f);
    };
    game.Frames(1);
    EXPECT_FLOAT_EQ(machine->TimeInActiveState(), GameBench::kFrame);
    game.Frames(9);
    EXPECT_EQ(once, 1);
    EXPECT_GE(after, 4);
    // Shifting to the state it is already in restarts its clock, so AfterOnce can be true a second
    // time.
    machine->Shift<Diary::StateA>();
    game.Frames(10);
    EXPECT_EQ(once, 2);
}
}
