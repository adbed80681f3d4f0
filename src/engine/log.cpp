/*
 * Writes messages to stdout, warnings and errors to stderr, and passes each text to one listener
 * and errors also to the test hook. One mutex guards the listener, the writing and the set of
 * texts already seen.
 */
#include "engine/log.h"

#include <cstdio>
#include <mutex>
#include <unordered_set>

namespace {
std::mutex mutex;
std::function<void(LogLevel, const std::string&)> listener;
void (*onTestError)(const std::string&) = nullptr;
}

void ListenToLog(std::function<void(LogLevel, const std::string&)> newListener) {
    std::lock_guard lock(mutex);
    listener = std::move(newListener);
}

void StopListeningToLog() {
    ListenToLog(nullptr);
}

void WriteLog(LogLevel level, const std::string& text) {
    constexpr const char* kMarks[] = {"", "warning: ", "error: "};
    // Held during the callbacks too, so neither may log or change the listener: the mutex isn't
    // recursive.
    std::lock_guard lock(mutex);
    std::fprintf(level == LogLevel::Message ? stdout : stderr, "%s%s\n", kMarks[static_cast<int>(level)], text.c_str());
    if (listener) listener(level, text);
    if (onTestError && level == LogLevel::Error) onTestError(text);
}

void SetTestLog(void (*onError)(const std::string&)) {
    onTestError = onError;
}

void LogInTests(const std::string& text) {
    // The hook is checked first, so outside tests no text is remembered.
    if (onTestError && FirstTime(text)) LogWarning(text);
}

bool FirstTime(const std::string& text) {
    static std::unordered_set<std::string> seen;
    std::lock_guard lock(mutex);
    return seen.insert(text).second;
}
