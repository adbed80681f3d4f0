/*
 * Passes each logged error to the living ExpectedErrors objects, which share one list of plain
 * pointers that they join when constructed and leave when destroyed.
 */
#include "expected_errors.h"

#include "engine/log.h"
#include "game_bench.h"

#include <gtest/gtest.h>

namespace {
std::vector<ExpectedErrors*> expectations;

void FailUnlessExpected(const std::string& error) {
    // The search stops at the first taker, so of two objects with a matching text only the older
    // counts the error.
    if (std::ranges::any_of(expectations, [&](ExpectedErrors* expected) { return expected->Take(error); })) return;
    // Tests that put single components together leave out managers, which others then miss.
    if (GameBench::hasWholeGame) ADD_FAILURE() << "The game logged an error: " << error;
}
// Initialized for its side effect; expectations must stay above it, so that the list exists before
// the log can call in.
const bool isWatching = (SetTestLog(FailUnlessExpected), true);
}

ExpectedErrors::ExpectedErrors(std::initializer_list<std::string> texts) : texts_(texts) {
    expectations.push_back(this);
}

ExpectedErrors::~ExpectedErrors() {
    std::erase(expectations, this);
    if (count_ == 0) ADD_FAILURE() << "The game logged no error with: " << testing::PrintToString(texts_);
}

bool ExpectedErrors::Take(const std::string& error) {
    const bool isExpected =
        std::ranges::any_of(texts_, [&](const std::string& text) { return error.find(text) != error.npos; });
    count_ += isExpected;
    return isExpected;
}
