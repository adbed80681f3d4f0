#include "world/reach/reach_proof.h"

#include <gtest/gtest.h>

#include <map>

namespace {
// S is a spawn point, P a package and E an enemy. A lift goes from 1 to 2, a stream of platforms from 3 to 4, and J is
// a jump pad.
std::string StrandingIn(const char* text) {
    const RoomDrawing drawing(text);
    RoomShape shape(drawing);
    RoomGoals goals;
    std::map<char, Vec2> at;
    for (const RoomDrawing::Mark& mark : drawing.marks) at[mark.letter] = mark.position;
    if (at.contains('S')) goals.spawnPoints.push_back({"S", at['S']});
    if (at.contains('P')) goals.packages.push_back({"P", at['P']});
    if (at.contains('E')) goals.enemies.push_back({"E", at['E']});
    if (at.contains('1')) shape.lifts.push_back({{at['1'], at['2']}});
    if (at.contains('3')) shape.lifts.push_back({{at['3'], at['4']}, true});
    if (at.contains('J')) shape.springs.push_back({at['J'], 60});
    const std::optional<Stranding> found = FindStranding(ReachGraph(shape), goals);
    return found ? found->from.name + " > " + found->to.name : "";
}

// A hall with a ledge so many rows high on the right, and a package on that.
std::string HallWithLedge(int rows, const char* floor = "# S        ") {
    std::string text = "##################\n";
    for (int row = 10; row > 0; --row) {
        const char* ledge = row > rows + 1 ? "      #\n" : row > rows ? "   P  #\n" : "#######\n";
        text += (row == 1 ? floor : "#          ") + std::string(ledge);
    }
    return text + "##################";
}

// Spikes so many columns wide between the hero and a package; `over` is drawn two rows above them.
std::string HallWithSpikes(size_t columns, std::string over = "") {
    const std::string rock(columns + 12, '#'), air = "#" + std::string(columns + 10, ' ') + "#\n";
    over.resize(columns, ' ');
    return rock + "\n" + air + air + air + air + air + air + "#  S  " + over + "  P  #\n" + "######" +
           std::string(columns, '^') + "######\n" + rock;
}

TEST(ReachProofTest, ItKnowsHowHighAndHowFarAHeroGets) {
    const std::pair<std::string, bool> cases[] = {
        {HallWithLedge(4), true},
        {HallWithLedge(5), false},
        {HallWithLedge(7, "# S    J   "), true},
        {HallWithSpikes(11), true},
        {HallWithSpikes(14), true}, // with a dash
        {HallWithSpikes(19), false},
        {HallWithSpikes(19, "        ===="), true},
        {HallWithSpikes(40, "   1                                2"), true},
        {HallWithSpikes(40, " 3                                    4"), true},
        {HallWithSpikes(40, " 4                                    3"), false},
    };
    for (const auto& [drawing, isReached] : cases)
        EXPECT_EQ(StrandingIn(drawing.c_str()), isReached ? "" : "S > P") << drawing;
}

TEST(ReachProofTest, ItSaysFromWhereToWhere) {
    const std::pair<const char*, const char*> cases[] = {
        {R"(
            ########    ########
            #                  #
            #                  #
            #                  #
            #      ======      #


                            E
            ########====########
            ########    ########)",
         ""},
        {R"(
            ########    ########
            #                  #
            #                  #
            #                  #
            #                  #
            #                  #
            #                  #
            #                  #
                               #
                               #
                               #
            ####################)",
         "the opening on the left > the opening in the ceiling"},
        {R"(
            ########    ########
            #                  #
            #                  #
            #                  #
            #                  #
            #      ^^^^^^      #
            ####################)",
         "the opening in the ceiling > safe ground"},
        {R"(
            ####################
            #                  #
            #                  #
            #                  #
            #                  #
            ########    ########
            ########    ########)",
         "the opening in the floor > safe ground"},
        // One row is too low to walk through, and the enemy hides around the corner.
        {R"(
            ####################
            #        ####   E  #
            #        ####  #####
            #        ####      #
            #  S               #
            ####################)",
         "S > E"},
        // The only step up is the doorway on the right, which may be walled up.
        {R"(
            ####################
            ##                ##
            ##
            ##  P
            #########
            ##
            ##
            ##
            ##                ##
            ##                ##
            ##  S             ##
            ####################)",
         "S > P"},
        {R"(
            ####################
            #                  #
            #                  #
            # S              P #
            #######     ########
            #######     ########
            #######     ########
            #######     ########
            #######     ########
            #######     ########
            #######     ########
            #######     ########
            ####################)",
         "the pit > S"},
        // The hero is helped up a wall of five rows, if its top is two columns wide.
        {R"(
            ###############
            #             #
            #             #
            #             #
            #             #
            #   ##        #
            #   ##        #
            #   ##   S    #
            #   ###########
            #   ###########
            ###############)",
         ""},
        {R"(
            ###############
            #             #
            #             #
            #             #
            #             #
            #   #         #
            #   #         #
            #   #    S    #
            #   ###########
            #   ###########
            ###############)",
         "the pit > S"},
    };
    for (const auto& [drawing, stranding] : cases) EXPECT_EQ(StrandingIn(drawing), stranding) << drawing;
}
}
