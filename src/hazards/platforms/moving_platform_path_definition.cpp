#include "hazards/platforms/moving_platform_path_definition.h"

#include "common/current.h"
#include "enemies/paths/follow_path.h"
#include "engine/log.h"
#include "engine/random.h"
#include "hazards/platforms/moving_platform.h"
#include "world/level.h"
#include "world/variants/choose_variant.h"

namespace {
constexpr int kNotChosen = -1;

Direction MainDirectionOf(Vec2 way) {
    if (std::abs(way.x) > std::abs(way.y)) return way.x > 0 ? Direction::Right : Direction::Left;
    return way.y > 0 ? Direction::Up : Direction::Down;
}
}

// Draws what is left to chance, and puts the first platforms on the path.
void MovingPlatformPathDefinition::Start() {
    if (Points.size() < 2 || pauseTime <= 0 || platformSpeed <= 0)
        return LogError(Object().Path(), " makes no platforms: it needs two points, and a pause and speed above 0");
    hasBeenStarted = true;
    DrawChoices();
    ApplyDirection();
    const bool hasSequence = size_t(chosenSequenceIndex) < possibleSequencesList.size();
    if (hasSequence) dangerSequence = ReadSequence(possibleSequencesList[size_t(chosenSequenceIndex)]);
    MakeFirstPlatforms();
}

// Called once, at the start. Platforms shuttle, or travel one way from the first point on. So a path that is used
// backward gets its points the other way round.
void MovingPlatformPathDefinition::ApplyDirection() {
    moveType = moveDirection == MovingDirection::TwoWay ? MoveType::TwoDirection : MoveType::OneDirection;
    const bool isLeftToChance = moveDirection == MovingDirection::Random;
    if (isLeftToChance) moveDirection = MovingDirection(chosenMovingDirection); // which has been drawn
    if (moveDirection == MovingDirection::Backward) std::ranges::reverse(Points);
    direction = MainDirectionOf(Points[1]->Position() - Points[0]->Position()); // up, down, left or right, for the sign
}

// Takes over what a stored room has chosen before this, and draws the rest. `ApplyStatus` does both, which the record
// also calls for this path.
void MovingPlatformPathDefinition::DrawChoices() {
    const Ref<PersistentObject> record = GetComponent<PersistentObject>();
    if (record)
        record->ApplyStatus(record->GetStatus());
    else
        ApplyStatus({.chosenSequence = kNotChosen, .chosenDirection = kNotChosen});
}

// Takes the choices of a stored room, and draws those that it doesn't have.
void MovingPlatformPathDefinition::ApplyStatus(PersistentObject::Status status) {
    chosenSequenceIndex = status.chosenSequence;
    if (chosenSequenceIndex == kNotChosen && !possibleSequencesList.empty())
        chosenSequenceIndex = DrawOnce("Sequence", 0, int(possibleSequencesList.size()));
    chosenMovingDirection = status.chosenDirection;
    if (chosenMovingDirection == kNotChosen)
        chosenMovingDirection =
            DrawOnce("Direction", int(MovingDirection::Forward), int(MovingDirection::Backward) + 1);
}

// Draws a number from `from` to below `end`, or returns what the room has drawn before. It keeps that by a name, also
// in a stored run and on the other device, where the lift must be as dangerous as here.
int MovingPlatformPathDefinition::DrawOnce(std::string_view what, int from, int end) const {
    const Ref<PersistentObject> self = GetComponent<PersistentObject>();
    const std::string name = Join(Name(), self ? self->SceneUniqueObjectID : -1, what);
    const std::optional<int> known = StoredChoice(name);
    const int drawn = Random(from, end); // in any case, so that later random numbers don't depend on what is known
    const int choice = known.value_or(drawn);
    CurrentRoom()->chosenVariants[name] = choice;
    return choice;
}

void MovingPlatformPathDefinition::GetStatus(PersistentObject::Status& status) {
    status.chosenSequence = chosenSequenceIndex;
    status.chosenDirection = chosenMovingDirection;
}

// Reads a text such as "010", in which a 1 stands for a platform with a hazard.
std::vector<bool> MovingPlatformPathDefinition::ReadSequence(std::string_view sequence) {
    std::vector<bool> dangers;
    for (char sign : sequence)
        if (sign == '0' || sign == '1') dangers.push_back(sign == '1');
    return dangers;
}

// Makes the platform that goes back and forth, or begins a stream. That is full at once, along its first leg.
void MovingPlatformPathDefinition::MakeFirstPlatforms() {
    if (!IsStream()) return InstantiatePlatform();
    const Vec3 first = Points[0]->Position();
    const Vec3 leg = Points[1]->Position() - first;
    const float length = leg.Length(), spacing = pauseTime * float(platformSpeed);
    for (float way = spacing; way < length; way += spacing) InstantiatePlatform(first + leg * (way / length));
    CallRepeatedly(0, pauseTime, [this] { InstantiatePlatform(); });
    isSpawningPlatforms = true;
}

// Platforms of a stream carry no hazards.
bool MovingPlatformPathDefinition::IsNextDangerous() const {
    return !IsStream() && !dangerSequence.empty() && dangerSequence[size_t(platformNumber)];
}

// Puts a platform on the path.
void MovingPlatformPathDefinition::InstantiatePlatform(Vec3 spawnPosition) {
    const Ref<SceneObject> made = Instantiate(movingObjectPrefab, spawnPosition, Rotation(0), Object());
    FollowPath& follower = *made->GetComponent<FollowPath>();
    follower.Path = *this;
    follower.minimumSpeed = follower.maximumSpeed = float(platformSpeed);
    const bool isOnItsWay = spawnPosition != Points[0]->Position();
    follower.hasInitialPosition = isOnItsWay;
    Furnish(*made->GetComponent<MovingPlatform>());
    GoOnInSequence();
}

void MovingPlatformPathDefinition::Furnish(MovingPlatform& platform) const {
    platform.isDangerous = IsNextDangerous();
    platform.isDestroyingOnPathEnd = IsStream();
    platform.SetSignApperance(direction, moveType); // its sign shows how it moves
}

// The next entry of the sequence says whether the next platform carries a hazard. At its end it begins again.
void MovingPlatformPathDefinition::GoOnInSequence() {
    ++platformNumber;
    const bool isSequenceOver = size_t(platformNumber) >= dangerSequence.size();
    if (isSequenceOver) platformNumber = 0;
}

void MovingPlatformPathDefinition::Enabled() {
    if (hasBeenStarted && IsStream() && !isSpawningPlatforms) MakeFirstPlatforms();
}

// A stream ends when its room falls asleep. `Enabled` begins it anew when that wakes up.
void MovingPlatformPathDefinition::Disabled() {
    if (!IsStream()) return;
    for (const auto& platform : GetComponentsInChildren<MovingPlatform>(kInactiveToo)) Destroy(platform->Object());
    StopRoutines();
    isSpawningPlatforms = false;
}
COMPONENT(MovingPlatformPathDefinition)
