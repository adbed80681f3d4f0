#include "presentation/devices/android_game_center.h"

#include "core/game_master.h"
#include "engine/log.h"

COMPONENT(AndroidGameCenter)

void AndroidGameCenter::Created() {
    androidGameCenter = *this;
    service.Load();
}

void AndroidGameCenter::Start() {
    Log("AndroidGameCenter Start");
    androidGameCenter = *this;
    ProcessAuthentication(/*success=*/true); // achievements are kept on this device, which asks nobody to sign in
}

void AndroidGameCenter::ProcessAuthentication(bool success) {
    Log(success ? "Success" : "Failed to authenticate with Game Center.");
}

// Only a complete achievement is unlocked. Progress toward one counts as reported, but nothing keeps it.
void AndroidGameCenter::ReportAchievement(const std::string& achievementId, double progress) {
    if (achievementId.empty()) return Log("Failed to report achievement ", achievementId);
    if (progress >= kComplete) service.Unlock(achievementId);
    Log("Successfully reported achievement ", achievementId);
}

void AndroidGameCenter::ReportScore(LocalGamesService::Board board, int score, int ofSameRun) {
    if (androidGameCenter && GameMaster::gm)
        androidGameCenter->service.Report(board, {GameMaster::gm->playerName, score}, ofSameRun);
}

void AndroidGameCenter::ProcessLoadedAchievements(std::vector<std::string> achievements) {
    if (achievements.empty()) return Log("No achievements found");
    Log("Got ", achievements.size(), " achievements");
    activeAchievements = std::move(achievements);
}
