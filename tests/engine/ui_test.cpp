/*
 * Drives the user interface as a player would and checks what the widgets report, where they lie
 * and what they draw. UiTest writes one bundle with a font and two languages for the whole suite,
 * then starts a fresh engine without a window, an event system and a canvas for each test. Mouse,
 * fingers, keys and pads are scripted, and widgets answer to them when a frame runs, so a press
 * needs a frame before its release. Listeners and callbacks append to the shared list heard; Take
 * returns and empties it, so an expectation covers what came since the previous Take.
 */
#include "allocations.h"
#include "engine/animation/animator.h"
#include "engine/animation/controller.h"
#include "engine/data/bundle.h"
#include "engine/data/files.h"
#include "engine/data/texts.h"
#include "engine/engine.h"
#include "engine/input/input.h"
#include "engine/input/scripted_input.h"
#include "engine/log.h"
#include "engine/render/renderer.h"
#include "engine/scenes/scene.h"
#include "engine/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/layout.h"
#include "engine/ui/reading_time.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "engine/ui/toggle.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <nlohmann/json.hpp>

// GoogleTest finds this through the type of the argument and prints the four numbers when a
// comparison fails. It therefore stands outside the unnamed namespace.
static std::ostream& operator<<(std::ostream& out, const Rect& r) {
    return out << r.x << " " << r.y << " " << r.width << " " << r.height;
}
static std::ostream& operator<<(std::ostream& out, const Vec3& v) {
    return out << v.x << " " << v.y << " " << v.z;
}

namespace {
std::vector<std::string> heard;
std::vector<std::string> Take() {
    return std::exchange(heard, {});
}
using Heard = std::vector<std::string>;

// Notes every event that reaches its widget.
class Listener : public Component, public SelectHandler, public HoverHandler, public PressHandler, public ClickHandler {
public:
    void Selected() override { Note("selected"); }
    void Deselected() override { Note("deselected"); }
    void PointerEntered(const Pointer&) override { Note("entered"); }
    void PointerLeft(const Pointer&) override { Note("left"); }
    void PointerDown(const Pointer&) override { Note("down"); }
    void PointerUp(const Pointer&) override { Note("up"); }
    void Clicked(const Pointer&) override { Note("clicked"); }
    void Note(const char* what) { heard.push_back(Name() + " " + what); }
    // Bound by name in a button's whenClicked, with the text as its argument. Unlike Note it does
    // not put the widget's name in front.
    void Hear(const std::string& what) { heard.push_back(what); }
    OPERATIONS(Hear)
};
COMPONENT(Listener)

const auto kActions = Json::parse(R"({"menus": {
    "HorizontalMenu": {"id": 2, "axis": true, "keyboard": ["-Left", "+Right"], "pad": ["Left Stick X"]},
    "VerticalMenu": {"id": 3, "axis": true, "keyboard": ["-Down", "+Up"], "pad": ["Left Stick Y"]},
    "Submit": {"id": 4, "keyboard": ["Return"], "pad": ["A"]}}})");

class UiTest : public testing::Test {
protected:
    // Runs once for the suite, so the font is read from disk a single time. The tests need DejaVu
    // Sans at this path.
    static void SetUpTestSuite() {
        std::filesystem::create_directories(content);
        BundleWriter bundle;
        bundle.Add("font", "text",
                   std::string_view(ReadFile("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf").value()));
        bundle.Add("texts", "en", Json{{"Menu.Play", "Play"}});
        bundle.Add("texts", "pl", Json{{"Menu.Play", "Graj"}});
        bundle.Save(content + "/core.bundle");
    }
    static void TearDownTestSuite() { std::filesystem::remove_all(content); }
    void SetUp() override { Open(1000, 500); }
    void TearDown() override {
        Engine::Stop();
        heard.clear();
    }

    // The actions and both objects belong to the running engine, so they are set up anew after
    // each start. A test that wants another screen calls Engine::Stop first, because SetUp has
    // already opened one.
    void Open(int width, int height) {
        Engine::Start({.contentFolder = content, .width = width, .height = height, .window = false, .seed = 1});
        Input::SetActions(kActions);
        events = SceneObject::Make("Events")->AddComponent<EventSystem>();
        canvas = SceneObject::Make("Canvas")->AddComponent<Canvas>();
    }
    // One frame is 0.02 seconds, so 0.3 seconds are 15 frames. The waiting times in the tests
    // below are counted this way.
    static void Frame(int count = 1) {
        while (count-- > 0) Engine::Frame(0.02f);
    }

    // A widget with its middle at a point of the screen, or of its parent.
    template <class T> Ref<T> Make(const char* name, Vec2 at, Vec2 size, Ref<SceneObject> parent = {}) {
        Ref<SceneObject> object = SceneObject::Make(name, parent ? parent : Ref<SceneObject>(canvas->Object()));
        Ref<UiRect> rect = object->AddComponent<UiRect>();
        // Both anchors sit in the parent's lower left corner, so the position counts from there
        // and the size does not change with the parent.
        rect->SetAnchors({0, 0}, {0, 0});
        rect->SetSize(size);
        rect->SetAnchoredPosition(at);
        if constexpr (std::same_as<T, UiRect>) return rect;
        // A widget that draws nothing itself gets an Image, which gives the pointer something to
        // hit. A Graphic such as Text does without, and a plain UiRect has already been returned.
        if constexpr (!std::derived_from<T, Graphic>) object->AddComponent<Image>();
        return object->AddComponent<T>();
    }
    static void Click(Vec2 at) {
        Hands::MoveMouse(at);
        Hands::SetMouse(0, true);
        // Press and release need a frame each; set within the same frame, the press would be gone
        // before the engine looked.
        Frame();
        Hands::SetMouse(0, false);
        Frame();
    }
    std::string Selected() const { return events->Selected() ? events->Selected()->name : ""; }

    static inline const std::string content = std::filesystem::temp_directory_path() / Join("torvex-ui-", getpid());
    Ref<EventSystem> events;
    Ref<Canvas> canvas;
};

TEST_F(UiTest, LayoutsKeepTheirPlaceOnEveryScreen) {
    // The expected scale is the screen divided by the 1280 x 720 reference: 2400 / 1280 = 1.875 by
    // width, 1080 / 720 = 1.5 by height. At a match of 0.5 the two are blended by ratio: 640 x
    // 1440 gives 0.5 and 2, which meet at 1 and not at 1.25.
    struct Case {
        int width, height;
        float match, scale;
    };
    for (const Case& c : {Case{1280, 720, 0, 1},
                          {640, 360, 0, 0.5f},
                          {2400, 1080, 0, 1.875f},
                          {2400, 1080, 1, 1.5f},
                          {640, 1440, 0.5f, 1}}) {
        Engine::Stop();
        Open(c.width, c.height);
        canvas->referenceSize = {1280, 720};
        canvas->matchHeight = c.match;
        Ref<UiRect> corner = Make<UiRect>("corner", {}, {100, 50});
        corner->SetAnchors({0, 1}, {0, 1});
        corner->SetPivot({0, 1});
        // Counted from the upper left corner, in reference units. On the 2400 x 1080 screen
        // matched by width this is 37.5 to the right and 18.75 down.
        corner->SetAnchoredPosition({20, -10});
        Ref<UiRect> bar = Make<UiRect>("bar", {}, {});
        bar->SetAnchors({0, 0}, {1, 0});
        bar->SetSizeDelta({-40, 30}); // 20 free on both sides
        Frame();
        float height = float(c.height), scale = c.scale;
        EXPECT_EQ(corner->Position(), Vec3(20 * scale, height - 10 * scale)) << c.width << " x " << c.height;
        EXPECT_NEAR(corner->Bounds().width, 100 * scale, 0.01f);
        EXPECT_NEAR(bar->Bounds().x, 20 * scale, 0.01f);
        EXPECT_NEAR(bar->Bounds().width, float(c.width) - 40 * scale, 0.01f);
    }
}

TEST_F(UiTest, WidgetsAreMovedTurnedAndCopiedLikeOtherObjects) {
    Ref<UiRect> panel = Make<UiRect>("panel", {500, 250}, {200, 100});
    Ref<UiRect> badge = Make<UiRect>("badge", {0, 0}, {20, 20}, panel->Object());
    badge->SetAnchors({1, 1}, {1, 1});
    // The anchor is the panel's upper right corner: 500 + 100 and 250 + 50.
    EXPECT_EQ(badge->Position(), Vec3(600, 300));
    panel->SetSize({400, 100});
    EXPECT_EQ(badge->Position(), Vec3(700, 300)); // at once, without a frame in between
    panel->Object().SetLocalScale({-0.5f, 0.5f, 1});
    // The corner lies (200, 50) from the panel's middle. Scaled by (-0.5, 0.5) that becomes (-100,
    // 25), so the badge changes sides.
    EXPECT_EQ(badge->Position(), Vec3(400, 275));
    badge->SetPosition({100, 80});
    EXPECT_EQ(badge->Position(), Vec3(100, 80));
    Ref<SceneObject> copy = Instantiate(badge->Object(), Vec3(30, 40), Rotation(90), panel->Object());
    Frame();
    EXPECT_EQ(copy->Position(), Vec3(30, 40));
    // The panel's scale halves the copy to 10 x 10, which reaches 5 from its middle. The first
    // point is 4 away on both axes, the second 6 to the right, so a copy that missed the scale
    // would fail here.
    EXPECT_TRUE(copy->GetComponent<UiRect>()->Contains({26, 44}));
    EXPECT_FALSE(copy->GetComponent<UiRect>()->Contains({36, 44}));
}

TEST_F(UiTest, GroupsArrangeTheirActiveChildren) {
    Ref<VerticalLayout> list = Make<VerticalLayout>("list", {100, 100}, {100, 200});
    list->spacing = {0, 5};
    list->padding = {10, 0, 0, 10};
    list->fitSize = true;
    for (float height : {20.f, 30.f, 40.f}) Make<UiRect>("row", {}, {50, height}, list->Object());
    list->Object().Child(1)->SetActive(false);
    Frame();
    // The sleeping row takes neither room nor spacing: 20 + 5 + 40 and 10 of padding above make
    // 75, and 50 with 10 at the left makes 60. Around the middle at 100 the list spans 62.5 to
    // 137.5.
    EXPECT_EQ(list->GetComponent<UiRect>()->Size(), Vec2(60, 75));
    EXPECT_EQ(list->Object().Child(0)->GetComponent<UiRect>()->Bounds(), (Rect{80, 107.5f, 50, 20}));
    EXPECT_EQ(list->Object().Child(2)->GetComponent<UiRect>()->Bounds(), (Rect{80, 62.5f, 50, 40}));

    Ref<GridLayout> grid = Make<GridLayout>("grid", {500, 250}, {100, 100});
    grid->cellSize = {40, 20};
    grid->spacing = {10, 10};
    for (int i = 0; i < 3; ++i) Make<UiRect>("cell", {}, {5, 5}, grid->Object());
    // Arranges at once, without a frame. Two cells and a gap take 90 of the 100 units, a third
    // would need 140, so the last one starts a new row 30 lower.
    canvas->Arrange();
    EXPECT_EQ(grid->Object().Child(1)->GetComponent<UiRect>()->Bounds(), (Rect{500, 280, 40, 20}));
    EXPECT_EQ(grid->Object().Child(2)->GetComponent<UiRect>()->Bounds(), (Rect{450, 250, 40, 20}));
}

TEST_F(UiTest, TextIsMeasuredAtOnceAfterAChange) {
    Ref<Text> label = Make<Text>("label", {500, 250}, {200, 100});
    // Colour and size tags do not count as characters, but a line break does, and so does a
    // sprite: one for the picture and six for " jumps" make 7. A lone < or > is plain text.
    // Letters are counted, not bytes, and a text without spaces may still break.
    struct Case {
        const char* text;
        int lines, characters;
    };
    for (const Case& c : {Case{"", 0, 0},
                          {"One", 1, 3},
                          {"One\nTwo", 2, 7},
                          {"A story that needs more than one line", 3, 37},
                          {"<color=#FF0000>Red</color> <size=12>small</size>", 1, 9},
                          {"a < b > c", 1, 9},
                          {"<sprite=\"Keys\" index=3> jumps", 1, 7},
                          {"Zażółć", 1, 6},
                          {"漫画漫画漫画漫画漫画漫画漫画漫画漫画", 2, 18}}) {
        label->text = c.text;
        EXPECT_EQ(label->LineCount(), c.lines) << c.text;
        EXPECT_EQ(label->CharacterCount(), c.characters) << c.text;
    }
    label->text = EscapeTags("<size=90>Big</size>");
    // Escaped tags are shown as they are written: 9 + 3 + 7 characters.
    EXPECT_EQ(label->CharacterCount(), 19);
    label->text = "The ink on them is wet";
    EXPECT_EQ(label->LineCount(), 2);
    EXPECT_LT(label->TextSize().x, 160); // no word is left alone on the last line

    label->text = "A story that needs more than one line";
    float wide = label->TextSize().x;
    // Nothing is drawn in between, so measuring has to notice that the box has changed, and not
    // just the text.
    label->GetRect().SetSize({120, 100});
    EXPECT_LT(label->TextSize().x, wide);
    EXPECT_GT(label->LineCount(), 3);

    // Now the letters shrink until the text fits into the height of 100, and in the larger box
    // below they grow again, up to maxSize.
    label->bestFit = true;
    EXPECT_LE(label->TextSize().y, 100);
    EXPECT_LT(label->UsedFontSize(), 24);
    float size = label->UsedFontSize();
    label->GetRect().SetSize({400, 300});
    EXPECT_GT(label->UsedFontSize(), size);
    EXPECT_LE(label->UsedFontSize(), label->maxSize);
    EXPECT_TRUE(Font::Find("text")->Has(U'ż'));
    // The font lacks this sign, yet the same sign filled two lines above: what has no picture
    // still takes up room.
    EXPECT_FALSE(Font::Find("text")->Has(U'漫'));
}

TEST_F(UiTest, LettersStaySharpWhileTheyGrow) {
    const Ref<Text> label = Make<Text>("label", {500, 250}, {900, 300});
    label->text = "MENU";
    label->fontSize = 80;
    label->color = {};
    // A blurred letter has wide grey edges.
    const auto greyPixels = [] {
        const std::vector<uint8_t> picture = Renderer::TakePicture();
        // Counts the bytes of the picture, so a grey pixel counts once for each of its parts that
        // lies in the range.
        return std::ranges::count_if(picture, [](uint8_t part) { return part > 25 && part < 230; });
    };
    ptrdiff_t growing = 0;
    // The small sizes are drawn so that the letters come from a smaller one; the count that is
    // kept belongs to the last picture, the first at full size. The next picture changes nothing
    // and serves as the measure.
    for (const float scale : {0.01f, 0.5f, 1.f}) {
        label->Object().SetLocalScale({scale, scale, 1});
        growing = greyPixels();
    }
    const auto atRest = greyPixels();
    ASSERT_GT(atRest, 0);
    // A quarter more grey is allowed: with 1000 at rest, 1250 would already fail.
    EXPECT_LT(growing, atRest * 5 / 4);
}

TEST_F(UiTest, PointerEventsReachTheForemostWidget) {
    Ref<Listener> back = Make<Listener>("back", {100, 100}, {100, 100});
    Ref<Listener> front = Make<Listener>("front", {140, 100}, {100, 100});
    Time::SetScale(0); // menus work in a pause
    // Both widgets cover this point: back reaches from 50 to 150, front from 90 to 190. The one
    // made later lies in front and hears everything.
    Click({120, 100});
    EXPECT_EQ(Take(), (Heard{"front entered", "front down", "front up", "front clicked"}));
    Hands::MoveMouse({60, 100});
    Hands::SetMouse(0, true);
    Frame();
    EXPECT_EQ(Take(), (Heard{"front left", "back entered", "back down"}));
    Hands::MoveMouse({180, 100});
    Frame();
    Hands::SetMouse(0, false); // pressed on one, released on the other: a click on neither
    Frame();
    // Hovering follows the pointer even while the button is held, but the release goes to the
    // widget that was pressed.
    EXPECT_EQ(Take(), (Heard{"back left", "front entered", "back up"}));

    front->GetComponent<Image>()->blocksPointer = false;
    EXPECT_EQ(EventSystem::HitAt({120, 100}), &back->Object());
    Ref<Canvas> above = SceneObject::Make("Above")->AddComponent<Canvas>();
    above->order = 1;
    Ref<Listener> cover = Make<Listener>("cover", {100, 100}, {50, 50}, above->Object());
    EXPECT_EQ(EventSystem::HitAt({120, 100}), &cover->Object());
    // A group speaks for everything below it, so the whole upper canvas lets the pointer through,
    // whatever its order.
    above->Object().AddComponent<CanvasGroup>()->blocksPointer = false;
    EXPECT_EQ(EventSystem::HitAt({120, 100}), &back->Object());
    back->Object().AddComponent<RectMask>();
    Ref<Listener> inside = Make<Listener>("inside", {100, 50}, {40, 40}, back->Object());
    EXPECT_EQ(EventSystem::HitAt({145, 100}), &inside->Object());
    // The inner widget spans 130 to 170, but the mask cuts it off at 150. The front widget covers
    // this point too and has stopped blocking the pointer.
    EXPECT_EQ(EventSystem::HitAt({160, 100}), nullptr);
}

TEST_F(UiTest, AMouseThatLiesStillEntersNothingWhenTheWindowChangesItsSize) {
    Make<Listener>("above", {100, 700}, {100, 100});
    Hands::MoveMouse({100, 400}); // from the top as far as the widget in the larger window
    Frame();
    Renderer::SetScreen(1000, 800, false);
    // The window was 500 high, so the mouse lay 100 below the top, and in 800 that is 700. It has
    // not moved, although its height from the bottom has and a widget now lies under it.
    Hands::MoveMouse({100, 700});
    Frame();
    EXPECT_EQ(Take(), Heard());
    Hands::MoveMouse({101, 700});
    Frame();
    EXPECT_EQ(Take(), Heard{"above entered"});
}

TEST_F(UiTest, TwoFingersPressTwoWidgets) {
    Make<Listener>("left", {100, 100}, {100, 100});
    Make<Listener>("right", {400, 100}, {100, 100});
    Hands::Touch(1, Hands::Finger::Down, {100, 100});
    Hands::Touch(2, Hands::Finger::Down, {400, 100});
    Frame();
    EXPECT_EQ(Take(), (Heard{"left entered", "left down", "right entered", "right down"}));
    Hands::Touch(1, Hands::Finger::Up, {100, 100});
    Frame();
    // A lifted finger points at nothing any more, so it leaves before the release, unlike the
    // mouse. The other finger goes on pressing and is not told anything.
    EXPECT_EQ(Take(), (Heard{"left left", "left up", "left clicked"}));
}

TEST_F(UiTest, APadWalksFromButtonToButton) {
    Ref<Button> a = Make<Button>("a", {100, 300}, {80, 40}), b = Make<Button>("b", {100, 200}, {80, 40});
    Ref<Button> c = Make<Button>("c", {300, 190}, {80, 40}), locked = Make<Button>("locked", {100, 250}, {80, 40});
    locked->interactable = false;
    b->whenClicked = {{a->Object().AddComponent<Listener>(), "Hear", {.text = "bound"}}};
    b->clicked.Add(*b, [] { heard.push_back("listener"); });
    a->Select();
    Frame();
    Take();
    ScriptedPad pad;
    Frame();
    // Letting the stick go back to 0 makes the next push a new step.
    auto push = [&](const char* axis, float amount) {
        pad.Set(axis, amount);
        Frame();
        pad.Set(axis, 0);
        Frame();
    };
    push("Left Stick Y", -1);
    // The locked button is nearer, halfway between the two, but cannot be used and is passed over.
    EXPECT_EQ(Selected(), "b");
    push("Left Stick X", 1);
    EXPECT_EQ(Selected(), "c");
    push("Left Stick X", -1);
    Take();
    pad.Set("A", 1);
    Frame(3);
    // What is bound in whenClicked runs before the listeners added in code.
    EXPECT_EQ(Take(), (Heard{"bound", "listener"})); // once, however long it is held
    pad.Set("A", 0);

    b->navigation = Selectable::Navigation::Explicit;
    b->up = c;
    push("Left Stick X", 1);
    // With explicit navigation only the named neighbours count: right was never set, so c is not
    // found there although it lies there.
    EXPECT_EQ(Selected(), "b");
    push("Left Stick Y", 1);
    EXPECT_EQ(Selected(), "c");
    events->players = {1}; // the pad is the first player's
    push("Left Stick X", -1);
    EXPECT_EQ(Selected(), "c");
}

TEST_F(UiTest, AStickBetweenTwoDirectionsTakesOneStep) {
    Ref<Button> low = Make<Button>("low", {100, 100}, {80, 40});
    Make<Button>("high", {100, 200}, {80, 40});
    Make<Button>("low right", {300, 100}, {80, 40});
    Make<Button>("high right", {300, 200}, {80, 40});
    low->Select();
    ScriptedPad pad;
    Frame();
    std::set<std::string> passed;
    // The stick trembles around the diagonal, so the stronger axis changes with every frame. The
    // first frame leans upwards and steps to "high"; the later ones must neither turn right nor
    // step again.
    for (int i = 0; i < 10; ++i) {
        pad.Set("Left Stick X", i % 2 ? 0.72f : 0.7f);
        pad.Set("Left Stick Y", i % 2 ? 0.7f : 0.72f);
        Frame();
        passed.insert(Selected());
    }
    EXPECT_EQ(passed, std::set<std::string>{"high"});
}

TEST_F(UiTest, AClickBesideTheButtonsLeavesThemToTheKeys) {
    Ref<Button> a = Make<Button>("a", {100, 300}, {80, 40});
    Make<Button>("b", {100, 200}, {80, 40});
    a->clicked.Add(*a, [] { heard.push_back("clicked"); });
    ScriptedPad pad;
    Frame();
    const auto press = [&](const char* element, float amount) {
        pad.Set(element, amount);
        Frame(2);
        pad.Set(element, 0);
        Frame();
    };
    for (const auto& [element, amount] : {std::pair("A", 1.f), {"Left Stick Y", -1.f}}) {
        a->Select();
        Click({500, 400});
        EXPECT_EQ(Selected(), "");
        press(element, amount);
        // The first press after the stray click only brings the selection back: A does not click,
        // and the stick does not walk on to b.
        EXPECT_EQ(Selected(), "a") << element;
        EXPECT_EQ(Take(), Heard{});
    }
    // A selection cleared by code stays cleared, unlike one lost to a click.
    events->Select(nullptr); // on purpose
    press("A", 1);
    EXPECT_EQ(Selected(), "");
}

TEST_F(UiTest, APressActsInOneScreenOnly) {
    Ref<Button> open = Make<Button>("open", {100, 100}, {80, 40}), buy = Make<Button>("buy", {100, 100}, {80, 40});
    buy->Object().SetActive(false);
    open->clicked.Add(*open, [&] {
        open->Object().SetActive(false);
        buy->Object().SetActive(true);
        buy->Select();
    });
    buy->clicked.Add(*buy, [] { heard.push_back("bought"); });
    open->Select();
    Hands::SetKey(Key::Return, true);
    // The first frame clicks "open", which hides itself and selects "buy" in the same place. The
    // key is still down in the next two frames and must not buy; it has to be released and pressed
    // anew.
    Frame(3);
    EXPECT_EQ(Selected(), "buy");
    EXPECT_EQ(Take(), Heard{});
    Hands::SetKey(Key::Return, false);
    Frame();
    Hands::SetKey(Key::Return, true);
    Frame();
    EXPECT_EQ(Take(), Heard{"bought"});
}

TEST_F(UiTest, AScreenThatMustBeReadTakesOnlyPressesThatBeganLater) {
    const Ref<Button> yes = Make<Button>("yes", {100, 100}, {80, 40});
    yes->clicked.Add(*yes, [] { heard.push_back("yes"); });
    yes->Object().AddComponent<ReadingTime>()->seconds = 0.3f;
    // The reading time has to run while the game's own time stands still.
    Time::SetScale(0);
    Hands::MoveMouse({100, 100});
    using Finger = Hands::Finger;
    const std::pair<const char*, void (*)(bool)> devices[] = {
        {"key", [](bool isDown) { Hands::SetKey(Key::Return, isDown); }},
        {"mouse", [](bool isDown) { Hands::SetMouse(0, isDown); }},
        {"finger", [](bool isDown) {
             Hands::Touch(1, isDown ? Finger::Down : Finger::Up, {100, 100});
         }}};
    for (const auto& [device, set] : devices) {
        // Waking the button again starts its reading time afresh, so each device meets the full
        // wait.
        yes->Object().SetActive(false);
        yes->Object().SetActive(true);
        yes->Select();
        // The wait lasts 15 frames. Three presses of 2 frames and one of rest end at frame 9,
        // where the fourth begins; it is released at 19 and still does not count. The fifth begins
        // at 20 and does.
        for (const int frames : {2, 2, 2, 10, 2}) { // the fourth begins too early and ends late enough
            EXPECT_EQ(Take(), Heard{}) << device;
            set(true);
            Frame(frames);
            set(false);
            Frame();
        }
        EXPECT_EQ(Take(), Heard{"yes"}) << device;
    }
}

TEST_F(UiTest, NobodyHitsAllButtonsUntilOneOfThemAnswersToALoss) {
    const Ref<Button> yes = Make<Button>("yes", {100, 100}, {80, 40});
    yes->clicked.Add(*yes, [] { heard.push_back("yes"); });
    const Ref<ReadingTime> time = yes->Object().AddComponent<ReadingTime>();
    time->seconds = 0.3f;
    time->needsAPause = true;
    yes->Select();
    // A press and its rest take 8 frames, or 0.16 seconds, so the needed pause of 0.3 never comes
    // about. Keys without an action must count as well: one Return is 30 frames after the other,
    // which would be long enough.
    const auto press = [&](Key key) {
        Hands::SetKey(key, true);
        Frame(2);
        Hands::SetKey(key, false);
        Frame(6);
    };
    for (int i = 0; i < 4; ++i)
        for (const Key key : {Key::X, Key::Q, Key::C, Key::Return}) press(key);
    EXPECT_EQ(Take(), Heard{});
    Frame(20);
    press(Key::Return);
    EXPECT_EQ(Take(), Heard{"yes"});
}

TEST_F(UiTest, OneSelectionAndNoneOfWhatIsHidden) {
    Ref<Listener> a = Make<Listener>("a", {100, 100}, {80, 40}), b = Make<Listener>("b", {300, 100}, {80, 40});
    events->Select(a->Object());
    events->Select(a->Object());
    events->Select(b->Object());
    // Selecting what is already selected tells nobody.
    EXPECT_EQ(Take(), (Heard{"a selected", "a deselected", "b selected"}));
    b->Object().SetActive(false);
    EXPECT_EQ(Selected(), "");
    b->Object().SetActive(true);
    // Hiding the widget does not forget the selection, it only stops being reported.
    EXPECT_EQ(Selected(), "b");
    events->Object().SetActive(false);
    EXPECT_EQ(EventSystem::Current(), nullptr);
    events->firstSelected = a->Object();
    // Clears the remembered b, so that waking the event system falls back on firstSelected.
    events->Select(nullptr);
    events->Object().SetActive(true);
    EXPECT_EQ(EventSystem::Current(), events);
    EXPECT_EQ(Selected(), "a");
}

TEST_F(UiTest, ButtonsDriveTheirAnimatorInAPauseToo) {
    Ref<Button> button = Make<Button>("button", {100, 100}, {80, 40});
    // The object sleeps until the animator has its controller, so neither component wakes without
    // it.
    button->Object().SetActive(false);
    Ref<Animator> animator = button->Object().AddComponent<Animator>();
    animator->controller = AnimatorController::Add(Json::parse(R"({"animator": "Button", "start": "Normal",
        "parameters": {"Normal": "trigger", "Highlighted": "trigger", "Pressed": "trigger", "Disabled": "trigger"},
        "any": ["Normal when Normal", "Highlighted when Highlighted", "Pressed when Pressed", "Disabled when Disabled"],
        "states": {"Normal": {}, "Highlighted": {}, "Pressed": {}, "Disabled": {}}})"));
    button->Object().SetActive(true);
    Time::SetScale(0);
    auto state = [&] {
        Frame(2);
        return animator->State().name;
    };
    EXPECT_EQ(state(), "Normal");
    button->Select();
    EXPECT_EQ(state(), "Highlighted");
    float time = animator->StateTime();
    EXPECT_EQ(state(), "Highlighted");
    // The state goes on in a pause, and the button does not set it off again in every frame, which
    // would put its time back to the start.
    EXPECT_GT(animator->StateTime(), time);
    Hands::SetKey(Key::Return, true);
    EXPECT_EQ(state(), "Pressed");
    Frame(10);
    // The key is still held, but the pressed look passes by itself.
    EXPECT_EQ(state(), "Highlighted");
    const Ref<CanvasGroup> group = canvas->Object().AddComponent<CanvasGroup>();
    group->interactable = false;
    EXPECT_EQ(state(), "Disabled");
    group->showsLock = false;
    // Without the lock shown, the button looks as before but still takes no presses.
    EXPECT_EQ(state(), "Highlighted");
    EXPECT_FALSE(button->IsInteractable());
}

TEST_F(UiTest, ValuesTellOfEveryRealChange) {
    Ref<Slider> slider = Make<Slider>("slider", {200, 100}, {100, 20});
    slider->max = 5;
    slider->wholeSteps = true;
    slider->changed.Add(*slider, [](float value) { heard.push_back(Join(value)); });
    // 2.4 is rounded to 2 and 9 is cut to 5; the second 2 and the last 5 change nothing and stay
    // silent.
    for (float value : {2.4f, 2.f, 9.f, 5.f}) slider->SetValue(value);
    EXPECT_EQ(Take(), (Heard{"2", "5"}));
    // The slider reaches from 150 to 250, so 190 is at 0.4 of its way, and 0.4 of 5 is 2.
    Click({190, 100});
    EXPECT_EQ(Take(), Heard{"2"});
    Hands::SetKey(Key::Right, true);
    Frame();
    EXPECT_EQ(Take(), Heard{"3"});

    Ref<ToggleGroup> group = canvas->Object().AddComponent<ToggleGroup>();
    Ref<Toggle> tabs[2] = {Make<Toggle>("one", {100, 300}, {50, 50}), Make<Toggle>("two", {200, 300}, {50, 50})};
    for (const Ref<Toggle>& tab : tabs) {
        // The toggle wakes up with its group already set.
        tab->Object().SetActive(false);
        tab->group = group;
        tab->Object().SetActive(true);
        tab->changed.Add(*tab, [tab](bool on) { heard.push_back(tab->Name() + (on ? " on" : " off")); });
    }
    tabs[0]->SetOn(true);
    tabs[0]->SetOn(true);
    EXPECT_EQ(Take(), Heard{"one on"});
    Click({200, 300});
    // The old one goes off before the new one tells that it is on.
    EXPECT_EQ(Take(), (Heard{"one off", "two on"}));
    Click({200, 300}); // one of them stays on
    EXPECT_EQ(Take(), Heard{});
    EXPECT_TRUE(tabs[1]->IsOn() && !tabs[0]->IsOn());
    group->allowNone = true;
    Click({200, 300});
    EXPECT_EQ(Take(), Heard{"two off"});
}

TEST_F(UiTest, ScrollingFollowsWheelBarAndSelection) {
    Ref<ScrollView> view = Make<ScrollView>("view", {100, 100}, {100, 100});
    Ref<UiRect> list = Make<UiRect>("list", {50, 0}, {100, 300}, view->Object());
    Ref<Scrollbar> bar = Make<Scrollbar>("bar", {200, 100}, {10, 100});
    Ref<Button> last = Make<Button>("last", {50, 10}, {100, 20}, list->Object());
    view->content = list;
    view->verticalBar = bar;
    view->SetPart({0, 1});
    Frame();
    // The view spans 50 to 150 and the list is 300 high, so with its top at 150 it begins at -150.
    EXPECT_EQ(list->Bounds(), (Rect{50, -150, 100, 300}));
    EXPECT_EQ(bar->Value(), 1);
    Hands::MoveMouse({100, 100});
    Hands::TurnWheel(-1);
    Frame();
    EXPECT_EQ(list->Bounds().y, -90);
    last->Select();
    Frame();
    // The button is the lowest thing in the list and was at -90. The list moves just far enough to
    // bring it to the view's lower edge at 50.
    EXPECT_EQ(last->GetComponent<UiRect>()->Bounds().y, 50);
    bar->SetValue(0.5f);
    // There are 200 units to scroll, so half is 100 away from either end.
    EXPECT_EQ(list->Bounds().y, -50);
}

TEST_F(UiTest, AListThatWasJustFilledShowsItsSelection) {
    Ref<ScrollView> view = Make<ScrollView>("view", {100, 100}, {100, 100});
    Ref<VerticalLayout> list = Make<VerticalLayout>("list", {50, 0}, {100, 300}, view->Object());
    list->fitSize = true;
    view->content = list->GetComponent<UiRect>();
    Frame();
    std::vector<Ref<Button>> rows;
    for (int i = 0; i < 10; ++i) rows.push_back(Make<Button>("row", {}, {100, 30}, list->Object()));
    // The rows are not arranged yet. Four rows of 30 lie above this one and the view is 100 high,
    // so the frame must place the rows first and scroll to the selection after that.
    rows[4]->Select();
    Frame();
    const Rect row = rows[4]->GetComponent<UiRect>()->Bounds(), seen = RectOf(*view).Bounds();
    EXPECT_GE(row.y, seen.y);
    EXPECT_LE(row.Max().y, seen.Max().y);
}

TEST_F(UiTest, AScreenAtRestAsksForNoMemory) {
    Ref<VerticalLayout> list = Make<VerticalLayout>("list", {500, 250}, {400, 400});
    list->childSize = true;
    for (int i = 0; i < 5; ++i) {
        Ref<Button> button = Make<Button>("button", {}, {100, 40}, list->Object());
        Make<Text>("label", {50, 20}, {100, 40}, button->Object())->text = "<color=#ff0000>Some</color> text";
        Make<Slider>("slider", {}, {100, 20}, list->Object());
    }
    Hands::MoveMouse({500, 250});
    Painter painter;
    auto draw = [&] {
        painter.Begin({}, true);
        Frame();
        canvas->Draw(painter);
    };
    // The first rounds may fill buffers and caches. From then on the count must stand still, with
    // tags in the labels and the mouse over the list.
    for (int i = 0; i < 5; ++i) draw();
    size_t before = Allocations();
    for (int i = 0; i < 5; ++i) draw();
    EXPECT_EQ(Allocations() - before, 0);
    // An empty picture would need no memory either, so something must have been drawn.
    EXPECT_GT(painter.vertices.size(), 100u);
}

TEST_F(UiTest, TextsComeInTheChosenLanguage) {
    Texts::WhenLanguageChanged().Add(*canvas, [] { heard.push_back(Texts::Get("Menu.Play")); });
    EXPECT_EQ(Texts::Get("Menu.Play"), "Play");
    EXPECT_TRUE(Texts::SetLanguage("pl"));
    EXPECT_FALSE(Texts::SetLanguage("xx"));
    // The unknown language is refused and tells no listener, so one entry is heard, already in the
    // new language.
    EXPECT_EQ(Take(), Heard{"Graj"});
    EXPECT_FALSE(Texts::Has("Menu.Nothing"));
    // A missing text shows its key in brackets.
    EXPECT_EQ(Texts::Get("Menu.Nothing"), "[Menu.Nothing]");
}
}
