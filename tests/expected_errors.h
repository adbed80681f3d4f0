#pragma once
#include <string>
#include <vector>

// Any error in the log fails a test that plays the game on a GameBench. While one of these exists, errors that contain
// one of its texts don't, and the test fails if no such error comes:
//
//     ExpectedErrors errors{"has no state 77"};
class ExpectedErrors {
public:
    ExpectedErrors(std::initializer_list<std::string> texts);
    ExpectedErrors(const ExpectedErrors&) = delete;
    ~ExpectedErrors();

    int Count() const { return count_; }
    bool Take(const std::string& error); // false when it isn't expected

private:
    std::vector<std::string> texts_;
    int count_ = 0;
};
