#pragma once
#include <algorithm>
#include <string>

// The generator tells rooms apart by pieces of their names, such as the "W02" and the "Room_31" of "W02_Room_31_04_01".

inline std::string WorldPrefix(int worldIndex) {
    return "W0" + std::to_string(worldIndex + 1);
}

inline bool NameHas(std::string_view name, std::string_view piece) {
    return name.find(piece) != std::string_view::npos;
}

inline bool NameHasAny(std::string_view name, std::initializer_list<std::string_view> pieces) {
    return std::ranges::any_of(pieces, [name](std::string_view piece) { return NameHas(name, piece); });
}

constexpr std::string_view kChaosRoom = "_Room_11_90_";
constexpr std::string_view kComboArena = "W01_Room_11_19_01", kSpeedCourse = "W01_Room_31_05_01"; // the General's
