/*
 * Tints a widget or a sprite by list index, by colour or by name; each way ends in the virtual
 * SetColor(Color), so an override sees them all.
 */
#include "world/choose_color.h"

#include "engine/data/bundle.h"
#include "engine/render/sprite_renderer.h"
#include "engine/ui/image.h"
#include "world/world.h"

#include <nlohmann/json.hpp>

namespace {
constexpr Color kMissing{1, 0, 1, 1};
constexpr int kLastPage = 2; // the boss's page looks like the one before

Color FindColor(const std::string& key) {
    const Json colors = Bundles::ReadJson("list", "colors").value_or(Json::object());
    const auto found = colors.find(key);
    if (found == colors.end() || found->empty()) return kMissing;
    const Ref<World> world = World::FindInstance();
    // Without a world this is page 0, and a sub-index of 3 becomes 2.
    const size_t page = size_t(std::clamp(world ? world->worldSubIndex : 0, 0, kLastPage));
    Color color;
    // A shorter list repeats its last colour: with two entries, page 2 takes entry 1. An empty one
    // has returned above, so the subtraction can't wrap.
    FromJson(color, (*found)[std::min(page, found->size() - 1)]);
    return color;
}
}

void ChooseColor::SetColor(int index) {
    chosenColor = index;
    // An index outside the list, such as -1, throws here.
    SetColor(colors.at(size_t(index)));
}

void ChooseColor::SetColor(Color color) {
    if (isImage)
        GetComponent<Image>()->color = color;
    else
        GetComponent<SpriteRenderer>()->color = color;
}

void ChooseColor::SetColorSaveAlpha(Color color) {
    color.a = isImage ? GetComponent<Image>()->color.a : GetComponent<SpriteRenderer>()->color.a;
    SetColor(color);
}

void ChooseColor::SetColor(const std::string& key) {
    SetColorSaveAlpha(FindColor(key));
}
COMPONENT(ChooseColor)
