#pragma once
#include <functional>
#include <sstream>
#include <string>

enum class LogLevel { Message, Warning, Error };

// Everything that is written to the log also goes to these listeners (the on-screen log, tests).
void ListenToLog(std::function<void(LogLevel, const std::string&)> listener);
void StopListeningToLog();
void WriteLog(LogLevel level, const std::string& text);

template <class... Parts> std::string Join(const Parts&... parts) {
    std::ostringstream text;
    (text << ... << parts);
    return text.str();
}

template <class... Parts> void Log(const Parts&... parts) {
    WriteLog(LogLevel::Message, Join(parts...));
}
template <class... Parts> void LogWarning(const Parts&... parts) {
    WriteLog(LogLevel::Warning, Join(parts...));
}
template <class... Parts> void LogError(const Parts&... parts) {
    WriteLog(LogLevel::Error, Join(parts...));
}

// For the test program: `onError` hears of every error beside the listener, and LogInTests begins to write.
void SetTestLog(void (*onError)(const std::string& text));
// Warns, once for each text, of something that is allowed but likely a mistake. Players never see it.
void LogInTests(const std::string& text);

// Returns true only for the first call with this text. Use it for errors that would otherwise flood the log.
bool FirstTime(const std::string& text);
