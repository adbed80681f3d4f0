/*
 * Puts requests into the queue of an OnlineRequestsModule and checks that each one ends, however
 * its answer turns out, and that the next one then gets its turn. Question plays all these
 * outcomes, from no wait at all to an answer that doesn't come. Requests run on another thread
 * unless they are marked for the main one, so the tests watch them through atomic flags.
 */
#include "coop/lobby/online_requests.h"
#include "engine/net/memory_network.h"

#include <gtest/gtest.h>

namespace {
using namespace std::chrono_literals;

struct Question : OnlineRequest {
    enum Answer { None, Good, Bad, Error, Late };

    explicit Question(Answer answer_) : OnlineRequest("Question"), answer(answer_) { patience = 0.05f; }
    Answer answer;
    std::atomic<bool> isAttached = false, isAsked = false, isTimeout = false;

    void AttachCallbacks() override { isAttached = true; }
    void Process() override {
        isAsked = true;
        if (answer == None) return;
        // Set before the answer, as an answer clears it. Good clears it and Bad sets failure, and
        // either ends the wait before the patience of 0.05 seconds does. Late does neither, so it
        // runs out and OnFailed is called. Error throws and doesn't get as far as waiting.
        waitingForCallback = true;
        if (answer == Good) waitingForCallback = false; // at once
        if (answer == Bad) failure = true;
        if (answer == Error) throw std::runtime_error("no such room");
        WaitForCallback();
    }
    void OnFailed() override { isTimeout = true; }
    void SetPatience(float seconds) { patience = seconds; }
};

struct OnlineRequestsTest : testing::Test {
    std::shared_ptr<NetworkService> service = MemoryNetwork().MakeService();
    // Declared after the service it refers to, so it is destroyed first. It is optional so that a
    // test can end it early.
    std::optional<OnlineRequestsModule> requests{std::in_place, *service};

    std::shared_ptr<Question> Ask(Question::Answer answer, bool onMainThread = false) {
        auto question = std::make_shared<Question>(answer);
        requests->AddRequest(question, onMainThread);
        return question;
    }
    static bool Until(const std::atomic<bool>& flag) {
        // Gives up after 5000 waits of a millisecond, about 5 seconds.
        for (int i = 0; i < 5000 && !flag; ++i) std::this_thread::sleep_for(1ms);
        return flag;
    }
};

TEST_F(OnlineRequestsTest, EachEndsAndTheNextFollows) {
    const std::tuple<Question::Answer, bool, bool> cases[] = {
        {Question::None, false, false}, {Question::Good, false, false}, {Question::Bad, true, false},
        {Question::Error, true, false}, {Question::Late, true, true},
    };
    for (auto [answer, fails, isTimeout] : cases) {
        std::shared_ptr<Question> question = Ask(answer), next = Ask(Question::Good);
        // The second request can only finish after the first, so this one wait covers both.
        ASSERT_TRUE(Until(next->IsFinished)) << answer;
        EXPECT_TRUE(question->IsFinished) << answer;
        EXPECT_EQ(question->failure, fails) << answer;
        EXPECT_EQ(question->isTimeout, isTimeout) << answer;
        EXPECT_FALSE(next->failure) << answer;
    }
}

TEST_F(OnlineRequestsTest, OneForTheMainThreadComesFirst) {
    std::shared_ptr<Question> first = Ask(Question::None, true), second = Ask(Question::Good);
    ASSERT_TRUE(Until(second->isAttached));
    // Callbacks are attached while the request is still queued, but Process waits until the one
    // before it has run on the main thread.
    EXPECT_FALSE(second->isAsked);
    EXPECT_FALSE(first->isAsked);
    requests->RunMainThreadRequest();
    EXPECT_TRUE(first->IsFinished);
    EXPECT_TRUE(Until(second->IsFinished));
}

TEST_F(OnlineRequestsTest, TheEndOfTheGameWaitsForNoAnswer) {
    auto question = std::make_shared<Question>(Question::Late);
    question->SetPatience(3600);
    requests->AddRequest(question);
    ASSERT_TRUE(Until(question->isAsked));
    // Must break off a wait that has an hour of patience left. The request counts as finished, but
    // not as failed.
    requests.reset();
    EXPECT_TRUE(question->IsFinished);
    EXPECT_FALSE(question->failure);
}
}
