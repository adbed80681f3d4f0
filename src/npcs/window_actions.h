#pragma once

// What is done in the window of a package or a person, as the other device is told. The numbers are those of the
// messages. Both devices show the same window, so one number can mean different things in two of them.
enum WindowAction : int {
    kAcceptAction = 0, // takes, buys or begins what the window offers
    kAbsorbAction = 1, // takes ink instead
    kRejectAction = 1, // a blueprint
    kOfferAction = 2,
    kCloseAction = 3,
    kLeaveAction = 4,
    kDonateAction = 5,
    kWaresAction = 6,
    kLeaveShopAction = 7,
    kPriceAction = 8,
    kRevealAction = 9,
    kFirstButtonAction = 10, // and one more for each further button in a row
    kBlessingsAction = 15,
    kTwoItemsAction = 16, // of the golden box
    kPrepareRoomAction = 17,
    kInkAction = 18,
    kGoldAction = 19,
    kHealthAction = 20,
    kPackageAction = 21,
    kStartAction = 22,
    kSummonAction = 23,
    kStoryRoomAction = 24, // either player may go on from the author's window
    kVoteStartAction = 25,
    kVoteResultAction = 26,
    kBlueprintsAction = 27,
    kPickAction = 28,
    kHandOverAction = 29,
    kSelectionAction = 30,
    kDeclineAction = 31,
    kTargetRoomAction = 32,
    kChoiceAction = 33,
    kChangeAction = 34,
    kBonusAction = 35, // what the host has rolled for a hero who finds more in boxes
};

// These say what a window holds. The host may send them for the window of either hero.
constexpr WindowAction kHostActions[] = {kOfferAction,     kWaresAction,     kPriceAction,      kBlessingsAction,
                                         kTwoItemsAction,  kVoteStartAction, kVoteResultAction, kBlueprintsAction,
                                         kSelectionAction, kBonusAction};
