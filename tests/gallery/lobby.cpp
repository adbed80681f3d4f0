/*
 * Opens the co-op screen on a network that exists only in memory and photographs the list as hosts
 * are added to it. One helper creates a host with its room, the other lets the network and the
 * game run on before it takes a picture. The language changes before the last pictures, which show
 * the third row selected and what follows on submitting it.
 */
#include "coop/lobby/lobbies_list_panel.h"
#include "core/start/build_version.h"
#include "engine/data/texts.h"
#include "engine/net/memory_network.h"
#include "engine/ui/selectable.h"
#include "gallery.h"
#include "menu_screens.h"
#include "ui/panels/main_panel.h"

// The list of online games, with none, one and 25 of them, and what it says when something is in the way.
GALLERY(lobby) {
    GameBench game;
    MemoryNetwork network;
    Network::Use(network.MakeService());
    Sheet sheet("lobby");
    MenuScreens::GoTo(game, MainMenu::Panel::Main);
    const std::string version = OnlineVersion();

    // Holds on to the services of the hosts; its size also numbers the rooms, the first being
    // 1001.
    std::vector<std::shared_ptr<NetworkService>> hosts;
    const auto host = [&](const std::string& name, const std::string& progress, int mode,
                          const std::string& itsVersion) {
        auto service = hosts.emplace_back(network.MakeService());
        service->Connect();
        service->Deliver();
        service->CreateRoom(
            Join(1000 + hosts.size()),
            {.most = 1,
             .properties = {
                 {"name", name}, {"progress", progress}, {"difficulty", Join(mode)}, {"version", itsVersion}}});
    };
    const auto show = [&] {
        // The network's clock is moved by hand, then 30 frames with pauses give its answers at
        // least 150 ms of real time to arrive.
        network.Pass(1);
        for (int i = 0; i < 30; ++i) {
            game.Frames(1);
            std::this_thread::sleep_for(std::chrono::milliseconds(5)); // the answers pass through a thread
        }
        sheet.Add(ShootScreen());
    };
    UIRoot::Get()->MainPanel()->GoToCoop(true);
    game.Frames(20);
    sheet.Add(ShootScreen());
    show();
    host("Ann", "1-3", 1, version);
    show();
    // The remainders vary progress and difficulty: player 5 gets "3-2" and difficulty 1.
    for (int i = 2; i <= 25; ++i)
        host(i == 4 ? "A player whose name takes up all the room there is, & more" : Join("Player ", i),
             Join(i % 3 + 1, "-", i % 4 + 1), i % 4, version);
    show();
    game.Press("MenuBumpersBrowse");
    game.Frames(10);
    UIRoot::Get()->LobbiesListPanel()->rows->GetComponentsInChildren<Button>().at(2)->Select();
    Texts::SetLanguage("de");
    show();
    // Shot once after two frames, while the request is fresh, and again when the network has had
    // time to answer.
    game.Press("Submit");
    game.Frames(2);
    sheet.Add(ShootScreen());
    show();
}
