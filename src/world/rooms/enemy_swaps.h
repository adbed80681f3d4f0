#pragma once
#include "common/current.h"
#include "common/types/damage_source.h"

// The kind that takes the place of an enemy that a room was drawn with, by chance; often the same one.
DamageSource RollReplacement(DamageSource kind, int worldIndex, int page, bool isInDoor);

// Enemies that may stand where a room has the comic book's plainest enemy. The content builder reads this, too.
struct StockKind {
    int worldIndex; // of the book
    DamageSource kind;
    int weights[3]; // on the first page, on the second, and from then on
};
constexpr StockKind kStockKinds[] = {
    {kJungle, DamageSource::Skeleton01, {130, 130, 130}},
    {kJungle, DamageSource::Wasp01, {60, 60, 60}},
    {kJungle, DamageSource::SkeletonFlyingMelee, {30, 60, 60}},
    {kJungle, DamageSource::Wasp04, {0, 30, 30}},
    {kJungle, DamageSource::Skeleton01_B, {0, 50, 50}},
    {kJungle, DamageSource::Spider, {0, 40, 40}},
    {kJungle, DamageSource::WaspElite, {0, 0, 65}},
    {kJungle, DamageSource::SkeletonFlyingShooter, {0, 0, 100}},
    {kJungle, DamageSource::W01Spider02, {60, 20, 20}},
    {kFactory, DamageSource::W02Soldier01, {180, 180, 180}},
    {kFactory, DamageSource::W02SpiderBot, {60, 60, 60}},
    {kFactory, DamageSource::W02SoldierGrenadier, {60, 60, 60}},
    {kFactory, DamageSource::W02SoldierJetpacker01, {120, 120, 120}},
    {kFactory, DamageSource::W02Officer01, {30, 30, 30}},
    {kFactory, DamageSource::W02RocketSoldier, {60, 60, 60}},
};
