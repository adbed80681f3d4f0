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

// The rooms that the generator asks for by name. The content builder refuses a catalogue that lacks one.
constexpr std::string_view kChaosRoom = "_Room_11_90_";
constexpr std::string_view kComboArena = "W01_Room_11_19_01", kSpeedCourse = "W01_Room_31_05_01"; // the General's
constexpr std::string_view kFragmentRoomByBook[] = {"W01_Room_11_02_01", "W02_Room_11_01_02", "W03_Room_11_05_01"};
constexpr std::string_view kGoldRoomByBook[] = {"W01_Room_11_16_01_", "W02_Room_11_18_01_", "W03_Room_11_07_01_"};
constexpr std::string_view kStoryRoomByBook[] = {"W01_Room_Story_01", "W02_Room_Story_01", "W03_Room_Story_01",
                                                 "W04_Room_Story_02"};
constexpr std::string_view kFinalBossRoom = "W04_Room_Story_01";
constexpr std::string_view kBenchmarkRooms[] = {"W01_Room_21_04_00_", "W01_Room_Benchmark_02_"};
constexpr int kSecretsOfABook = 7, kMainBossesOfABook = 3; // their rooms are numbered from 1

inline std::string SecretRoomName(int worldIndex, int number) {
    return WorldPrefix(worldIndex) + "_Room_Challenge_0" + std::to_string(number);
}

inline int SecretNumberIn(std::string_view roomName) {
    return roomName.back() - '0';
}

inline std::string MainBossRoomName(int worldIndex, int number) {
    const char* shape = worldIndex == 0 ? "_Room_21" : "_Room_22";
    return WorldPrefix(worldIndex) + shape + "_MainBoss_0" + std::to_string(number) + "_";
}
