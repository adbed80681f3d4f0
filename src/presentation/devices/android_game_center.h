#pragma once
#include "core/local_games_service.h"
#include "engine/objects/component.h"

// Signs the player in to the games service, and reports achievements and scores to it.
class AndroidGameCenter : public Component {
public:
    static inline Ref<AndroidGameCenter> androidGameCenter;
    LocalGamesService service;
    std::vector<std::string> activeAchievements;

    void UnlockAchievement(const std::string& achievementId) { ReportAchievement(achievementId, kComplete); }
    void ReportAchievement(const std::string& achievementId, double progress);
    static void ReportScore(LocalGamesService::Board board, int score, int ofSameRun = 0);

    // The service's answers.
    static void ProcessAuthentication(bool success);
    void ProcessLoadedAchievements(std::vector<std::string> achievements);

    void Created() override;
    void Start() override;
    void LateUpdate() override { service.SaveIfChanged(); }
    void Destroyed() override { service.Finish(); }

private:
    static constexpr double kComplete = 100; // percent
};
