#include "combat/firearm.h"
#include "enemies/machines/attack_animation.h"
#include "enemies/machines/shooting_state_machine.h"
#include "enemies/parts/flippable_object.h"
#include "hero/platformer_character_2d.h"

// An archer. It aims when it begins to draw, and the arrow leaves at the animation's event "Shoot".
class VikingBowmanShootingMachine : public ShootingStateMachine {
public:
    Ref<SceneObject> centerPoint; // the pose depends on the angle from here to the hero
    FIELDS(centerPoint)
    NEEDS("animator parameters: ShootType", "animator states: Idle", "animator events: Shoot")

    void Start() override {
        ShootingStateMachine::Start();
        shootingState = &AddTwice<StateShooting>(*this);
    }

    void ReceiveEvent(const std::string& eventName) override {
        if (eventName != "Shoot") return;
        firearm->InitShoot();
        isInAction = false;
    }

private:
    // Returns 1 for a hero in front who is steeply above, -1 for one steeply below, and else 0.
    int PoseToward(Vec2 way) const {
        const float ahead = way.x * flippableObject->GetDirectionSign();
        if (ahead <= 0 || std::abs(way.y) <= ahead) return 0;
        return way.y > 0 ? 1 : -1;
    }

    struct StateShooting : StateOf<VikingBowmanShootingMachine> {
        using StateOf::StateOf;
        void OnEnter(State* previousState) override {
            if (dynamic_cast<StateInitial*>(previousState)) machine.ShowNoticing(previousState);
            const Vec3 hero = machine.player->playerCenter->Position();
            machine.animator->SetTrigger("Shoot");
            machine.animator->SetInt("ShootType", machine.PoseToward(hero - machine.centerPoint->Position()));
            machine.SetShootingDirection(hero - machine.secondFirePoint->Position());
            machine.isInAction = true;
        }
        void Update() override {
            machine.RotateToPlayerDirection();
            if (IsBackInIdle(*machine.animator)) machine.isInAction = false; // the draw may have been cut short
            if (!machine.isInAction && machine.animator->IsIn("Idle")) machine.EndAttack();
        }
    };

    bool isInAction = false; // the bow is drawn
};
COMPONENT(VikingBowmanShootingMachine)
