#pragma once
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
    {0, DamageSource::Skeleton01, {130, 130, 130}},
    {0, DamageSource::Wasp01, {60, 60, 60}},
    {0, DamageSource::SkeletonFlyingMelee, {30, 60, 60}},
    {0, DamageSource::Wasp04, {0, 30, 30}},
    {0, DamageSource::Skeleton01_B, {0, 50, 50}},
    {0, DamageSource::Spider, {0, 40, 40}},
    {0, DamageSource::WaspElite, {0, 0, 65}},
    {0, DamageSource::SkeletonFlyingShooter, {0, 0, 100}},
    {0, DamageSource::W01Spider02, {60, 20, 20}},
    {1, DamageSource::W02Soldier01, {180, 180, 180}},
    {1, DamageSource::W02SpiderBot, {60, 60, 60}},
    {1, DamageSource::W02SoldierGrenadier, {60, 60, 60}},
    {1, DamageSource::W02SoldierJetpacker01, {120, 120, 120}},
    {1, DamageSource::W02Officer01, {30, 30, 30}},
    {1, DamageSource::W02RocketSoldier, {60, 60, 60}},
};
