#pragma once
#include "hero/movement/hero_movement.h"

// Who plays a hero in an online session.
struct PlayerInfo {
    std::string userName;
    int playerId = 0; // 0: nobody
};

// What a hero needs to be played on another device, and the marker by which friends find each other.
class HeroOnline : public HeroMovement {
public:
    PlayerInfo playerInfo;
    bool hasReceivedRemotePositionInCurrentLevelYet = false;
    float remotePositionUpdatedTime = 0; // seconds since his last position came, which sets it to 0
    float lastTimeReceivedMessage = 0;   // seconds since anything came from that player's device
    int fragsCount = 0;
    bool coopMarkerDisabled = false;
    Ref<SceneObject> coopMarker;

    // The line to that player is broken, perhaps for good. Until that is certain nobody has to wait for him.
    bool IsSilent() const { return !isLocalPlayer && lastTimeReceivedMessage > 3; }
    bool IsConnected() const { return playerInfo.playerId != 0; } // somebody plays this hero in an online session

protected:
    void FindCoOpMarker();
    void ProcessRemotePosition();
    void UpdateCoOpMarkerPosition();

private:
    void ShowArrowAndGlow(bool areShown);
    void FollowFriend();
    void KeepUpWithFriend();
    void ReleaseKeys();
    void FollowRemotePosition();
    void JumpToRemotePosition();
    void LetFigureCatchUp();
    void MoveFigure(Vec3 way);

    Ref<SceneObject> coopMarkerP; // his number; beside it the marker has an arrow and a glow
    float timeSinceSameFloor = 0; // seconds since he was last about as high as on the friend's device
};
