#pragma once
#include "engine/log.h"

// From here on, errors in the log don't fail the test.
// TODO: only those that contain one of the texts, and fail if none comes.
struct ExpectedErrors {
    ExpectedErrors(std::initializer_list<std::string>) { StopListeningToLog(); }
};
