#include "engine/engine.h"

#include "engine/animation/animators.h"
#include "engine/audio/sound.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/data/preferences.h"
#include "engine/data/texts.h"
#include "engine/input/input.h"
#include "engine/memory.h"
#include "engine/net/network.h"
#include "engine/objects/life_cycle.h"
#include "engine/physics/physics.h"
#include "engine/random.h"
#include "engine/render/renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/font.h"
#include "engine/workers.h"

#include <chrono>

namespace {
EngineOptions options;
bool isRunning = false, quitAsked = false, isQuitting = false;

void ForEachComponent(const std::function<void(Component&)>& call) {
    for (const Ref<Component>& component : FindAll<Component>())
        if (component) Guard(component.Get(), "an application event", [&] { call(*component); });
}

// Asks every component whether it agrees, also when one has refused already.
void QuitIfAllAgree() {
    if (!quitAsked) return;
    quitAsked = false;
    bool doAllAgree = true;
    ForEachComponent([&](Component& component) {
        if (!component.QuitRequested()) doAllAgree = false;
    });
    if (!doAllAgree) return;
    isQuitting = true;
    ForEachComponent([](Component& component) { component.Quitting(); });
}
}

// Starts all parts of the engine. The settings and content come before those that read them.
void Engine::Start(const EngineOptions& newOptions) {
    if (isRunning) Stop();
    isRunning = true;
    Memory::SetUpHeap();
    options = newOptions;
    quitAsked = isQuitting = false;
    folders::Set(options.contentFolder, options.saveFolder);
    Preferences::Load();
    SeedRandom(options.seed ? options.seed : uint64_t(std::chrono::system_clock::now().time_since_epoch().count()));
    Time::Reset();
    if (!options.contentFolder.empty()) Bundles::OpenFolder(options.contentFolder);
    Renderer::Start(options.width, options.height, options.window);
    Input::Start();
    Sound::Start(options.window);
    Physics::Start();
}

void Engine::Stop() {
    isRunning = false;
    Scenes::Clear();   // first, because the last steps of components may use all other parts
    Workers::Finish(); // before the parts to which they bring their results
    Network::Stop();
    Physics::Stop();
    Sound::Stop();
    Input::Stop();
    Font::Clear();
    Texts::Clear();
    Renderer::Stop();
    Bundles::CloseAll();
}

// Calls an update on all components. What was made since the last one starts first, or it would be left out.
static void StartNewAndRunPass(ClassInfo::Steps update) {
    LifeCycle::RunStarts();
    LifeCycle::RunPass(update);
}

// Runs a step of fixed length, in which things move and meet.
static void RunFixedStep() {
    StartNewAndRunPass(ClassInfo::kFixedUpdate);
    Physics::Step(Time::FixedDelta());
    Routines::Resume(Wait::FixedStep);
}

// Hands over what the workers have done. Without a window it waits for them, so that a run repeats exactly.
static void TakeWorkersResults() {
    if (options.window)
        Workers::Deliver();
    else
        Workers::Finish();
}

// Lets all components act, and moves the figures between their two updates, so that `LateUpdate` may change a pose.
static void UpdateScenes() {
    StartNewAndRunPass(ClassInfo::kUpdate);
    Routines::Resume(Wait::NextFrame);
    LifeCycle::RunStarts(); // a start may decide how an animation begins
    Animators::Advance();
    StartNewAndRunPass(ClassInfo::kLateUpdate);
}

// The last step of a destroyed thing may leave others behind. These must have started before they are seen, and may
// destroy themselves as they start: so both come twice.
static void StartAndDestroyBeforePicture() {
    for (int i = 0; i < 2; ++i) {
        LifeCycle::RunStarts();
        LifeCycle::RunDestructions();
    }
}

// Everything that happens in a frame, in its order.
void Engine::Frame(float seconds) {
    const int fixedSteps = Time::BeginFrame(seconds);
    Input::BeginFrame();
    Network::Deliver();
    TakeWorkersResults();
    for (int i = 0; i < fixedSteps; ++i) RunFixedStep();
    Scenes::PlaceFinishedLoads();
    UpdateScenes();

    StartAndDestroyBeforePicture();
    Animators::ShowNew(); // whoever came to life since they were advanced
    Sound::Update();
    Renderer::Draw();
    Routines::Resume(Wait::EndOfFrame);

    LifeCycle::RunDestructions();
    Scenes::UnloadAndLoadAsAsked();
    QuitIfAllAgree();
    LifeCycle::FreeMemory(); // last, when no step of what was destroyed is running any more
}

// Runs frames until the game quits or `goesOn` says no. Without `frameTime` each counts as long as the last one took.
void Engine::Run(const std::function<bool()>& goesOn, float frameTime) {
    using Clock = std::chrono::steady_clock;
    auto last = Clock::now();
    while (!isQuitting && goesOn()) {
        const auto now = Clock::now();
        const float passed = std::chrono::duration<float>(now - last).count();
        last = now;
        Frame(frameTime > 0 ? frameTime : passed);
    }
}

void Engine::SavePicture(const std::string& path) {
    Renderer::SavePicture(path);
}

void Engine::Quit() {
    quitAsked = true;
}
bool Engine::IsQuitting() {
    return isQuitting;
}
void Engine::SetFocus(bool hasFocus) {
    ForEachComponent([&](Component& component) { component.FocusChanged(hasFocus); });
}
const EngineOptions& Engine::Options() {
    return options;
}
