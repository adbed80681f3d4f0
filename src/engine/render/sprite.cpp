#include "engine/render/sprite.h"

#include "engine/log.h"
#include "engine/render/atlas_file.h"
#include "engine/render/graphics.h"
#include "engine/render/renderer.h"
#include "engine/time.h"
#include "engine/workers.h"

#include <mutex>
#include <unordered_map>

namespace {
constexpr float kLargeSprite = 200 * 150; // pixels in full size
constexpr uint8_t kClear = 0, kOpaque = 255;
constexpr int kShinesOver = AtlasFile::kGap - 1; // pixels: so far a part shows its neighbours when it is drawn small

// Returns whether all pixels in a part of the picture have the same given alpha. What sticks out doesn't count.
bool HasOnly(uint8_t alpha, const AtlasFile::Pixels& pixels, int left, int top, int right, int bottom) {
    const auto alphaAt = [&](int x, int y) {
        const size_t pixel = size_t(y) * size_t(pixels.width) + size_t(x);
        return uint8_t(pixels.bytes[pixel * 4 + 3]);
    };
    for (int y = std::max(top, 0); y < std::min(bottom, pixels.height); ++y)
        for (int x = std::max(left, 0); x < std::min(right, pixels.width); ++x)
            if (alphaAt(x, y) != alpha) return false;
    return true;
}

// The pixels around it count, because they mix into its edge.
bool IsOpaque(const AtlasFile::Pixels& pixels, const Rect& uv) {
    const Vec2 size{float(pixels.width), float(pixels.height)}, min = uv.Min() * size, max = uv.Max() * size;
    return HasOnly(kOpaque, pixels, Round(min.x) - 1, Round(min.y) - 1, Round(max.x) + 1, Round(max.y) + 1);
}

// Returns which parts of a sprite aren't clear, a bit each: see Sprite::drawnParts.
uint64_t FindDrawnParts(const AtlasFile::Pixels& pixels, const Rect& uv) {
    const float left = uv.x * float(pixels.width), width = uv.width * float(pixels.width) / Sprite::kParts;
    const float top = uv.y * float(pixels.height), height = uv.height * float(pixels.height) / Sprite::kParts;
    uint64_t found = 0;
    for (int part = 0; part < Sprite::kParts * Sprite::kParts; ++part) {
        const float x = left + width * float(part % Sprite::kParts), y = top + height * float(part / Sprite::kParts);
        const bool isClear = HasOnly(kClear, pixels, int(x) - kShinesOver, int(y) - kShinesOver,
                                     int(x + width) + kShinesOver, int(y + height) + kShinesOver);
        if (!isClear) found |= uint64_t(1) << part;
    }
    return found;
}
}

struct Atlas {
    // Its pixels on their way from the disk. Whoever needs them first reads them, here or on a worker's thread; whoever
    // comes meanwhile waits for him.
    struct PixelsToRead {
        const std::string name;
        const int width, height, quarters;
        struct LargeSprite {
            Sprite* sprite;
            Rect uv;
            uint64_t drawnParts = 0;
            bool isOpaque = false;
        };
        std::vector<LargeSprite> large;
        std::optional<AtlasFile::Pixels> pixels; // none when they are damaged
        std::once_flag isDone;

        void ReadOnce() {
            std::call_once(isDone, [this] {
                pixels = AtlasFile::ReadPixels(name, width, height, quarters);
                if (!pixels) return;
                for (LargeSprite& each : large) {
                    each.drawnParts = FindDrawnParts(*pixels, each.uv);
                    each.isOpaque = IsOpaque(*pixels, each.uv);
                }
            });
        }
    };

    std::string name;
    int width = 0, height = 0;    // of the full size
    bool isForScreen = false;     // most of its drawings are for menus and windows
    Ref<Texture> texture, former; // the former one is drawn while another size is read
    enum State { Out, Waiting, Reading, Uploading, Ready, Damaged } state = Out;
    std::shared_ptr<PixelsToRead> reading; // none when it was called off: its pixels must not come back late
    AtlasFile::Pixels pixels;              // until they are on the graphics card
    int level = 0, row = 0;                // the next to send there
    size_t sent = 0;                       // bytes
    int turn = 0;                          // the lowest is read first; below zero once something on it should be seen
};

namespace {
constexpr int kReadTogether = 3;    // more would fill the memory with pixels that wait for the graphics card
constexpr size_t kStripe = 3 << 20; // bytes a frame at 60 frames a second: about 3 ms

struct Hash {
    using is_transparent = void;
    size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
template <class T> using ByName = std::unordered_map<std::string, std::unique_ptr<T>, Hash, std::equal_to<>>;

// Entries stay for good, because whoever holds an Asset of one keeps its address.
ByName<Sprite> sprites;
ByName<Atlas> atlases;
int bundlesSeen = -1;          // Bundles::TimesOpened() when the atlases were last read
int quarters = 4;              // of the drawn width and height
int waitingCallers = 0;        // more than one when a picture is taken while the game waits anyway
int asked = 0;                 // atlases so far
bool isPictureMissing = false; // a sprite was drawn without its picture
Ref<Texture> checkers;

bool IsKnown(const Sprite& sprite) {
    return sprite.atlas || sprite.texture;
}

// Returns the sprite of this name. One that isn't known yet is listed, so that its picture can come later.
Sprite& SpriteNamed(std::string_view name) {
    const auto found = sprites.find(name);
    if (found != sprites.end()) return *found->second;
    Sprite& added = *sprites.emplace(name, std::make_unique<Sprite>()).first->second;
    added.name = name;
    return added;
}

// Tells a sprite where its picture lies on the atlas, and how large it is in the world.
void PlaceOnAtlas(const AtlasFile::Entry& entry, Atlas& atlas) {
    Sprite& sprite = SpriteNamed(entry.name);
    const float scale = 1 / entry.pixelsPerUnit;
    const auto toUnits = [&](const Rect& pixels) {
        return Rect{(pixels.x - entry.pivot.x) * scale, (entry.pivot.y - pixels.y - pixels.height) * scale,
                    pixels.width * scale, pixels.height * scale};
    };
    const float x = float(entry.x), y = float(entry.y), width = float(entry.width), height = float(entry.height);
    sprite.picture = toUnits(entry.picture);
    sprite.area = toUnits({0, 0, width, height});
    sprite.uv = {x / float(atlas.width), y / float(atlas.height), width / float(atlas.width),
                 height / float(atlas.height)};
    sprite.unitScale = entry.unitScale;
    sprite.atlas = &atlas;
    sprite.texture = nullptr; // only what `Make` has made keeps one of its own
}

// Returns whether most entries are for menus and windows, which are drawn pixel by pixel.
bool AreMostForScreen(const std::vector<AtlasFile::Entry>& entries) {
    const auto forScreen = std::ranges::count_if(entries, [](const AtlasFile::Entry& entry) {
        return std::abs(entry.pixelsPerUnit / entry.unitScale - 1) < 0.02f;
    });
    return size_t(forScreen) * 2 > entries.size();
}

// Learns which sprites are on an atlas. Their pixels are read only when one of them is to be seen.
void ReadList(Atlas& atlas) {
    const std::optional<AtlasFile> file = AtlasFile::Read(atlas.name);
    if (!file) return;
    atlas.width = file->width;
    atlas.height = file->height;
    atlas.isForScreen = AreMostForScreen(file->sprites); // its lines must stay sharp in squeezed frames
    for (const AtlasFile::Entry& entry : file->sprites) PlaceOnAtlas(entry, atlas);
}

// Reads the lists of atlases in bundles that were opened since the last time.
void ReadNewAtlases() {
    const int opened = Bundles::TimesOpened();
    if (opened == bundlesSeen) return;
    bundlesSeen = opened;
    for (const std::string& name : Bundles::Names("atlas")) {
        if (atlases.contains(name)) continue;
        Atlas& atlas = *atlases.emplace(name, std::make_unique<Atlas>()).first->second;
        atlas.name = name;
        ReadList(atlas);
    }
}

// From now on each of its sprites shows the whole of a checkered square, which TextureToDraw returns.
void MarkAsDamaged(Atlas& atlas) {
    atlas.state = Atlas::Damaged;
    for (auto& [name, sprite] : sprites)
        if (sprite->atlas == &atlas) sprite->uv = {0, 0, 1, 1};
}

void PrepareSending(Atlas& atlas) {
    atlas.texture = Texture::MakeUnfilled(atlas.pixels.width, atlas.pixels.height);
    atlas.level = atlas.row = 0;
    atlas.sent = 0;
    atlas.state = Atlas::Uploading;
}

// Takes over the pixels that have been read, so that they can be sent to the graphics card. If a worker is
// still reading them, this waits for it. If nobody has begun, they are read now.
void TakePixels(Atlas& atlas) {
    const std::shared_ptr<Atlas::PixelsToRead> reading = atlas.reading;
    atlas.reading = nullptr;
    reading->ReadOnce();
    if (!reading->pixels) {
        MarkAsDamaged(atlas);
        return;
    }
    for (const Atlas::PixelsToRead::LargeSprite& each : reading->large) {
        each.sprite->drawnParts = each.drawnParts;
        each.sprite->isOpaque = each.isOpaque;
    }
    atlas.pixels = std::move(*reading->pixels);
    PrepareSending(atlas);
}

// Puts an atlas behind all others that wait to be read, unless it is loaded or waits already. Without a window nothing
// is drawn, so nothing is read.
void Enqueue(Atlas& atlas) {
    const bool isListed = atlas.width > 0; // else its list of sprites was damaged
    if (atlas.state != Atlas::Out || !isListed || !Renderer::Window()) return;
    ++asked;
    atlas.turn = asked;
    atlas.state = Atlas::Waiting;
}

// What should be seen by now is read before all that is only wanted ahead of time.
void MoveToFront(Atlas& atlas) {
    atlas.turn = -std::abs(atlas.turn);
}

// Says what is to be read: the pixels, and through which parts of the large sprites one can see.
void PrepareReading(Atlas& atlas) {
    atlas.state = Atlas::Reading;
    atlas.reading.reset(new Atlas::PixelsToRead{atlas.name, atlas.width, atlas.height, quarters});
    for (auto& [name, sprite] : sprites) {
        if (sprite->atlas != &atlas) continue;
        const float pixels = sprite->uv.width * float(atlas.width) * sprite->uv.height * float(atlas.height);
        if (pixels > kLargeSprite) atlas.reading->large.push_back({sprite.get(), sprite->uv});
    }
}

void ReadInBackground(Atlas& atlas) {
    PrepareReading(atlas);
    Workers::Run([reading = atlas.reading] { reading->ReadOnce(); },
                 [reading = atlas.reading, &atlas] {
                     const bool isStillWanted = atlas.reading == reading;
                     if (isStillWanted) TakePixels(atlas);
                 });
}

// Swaps with an empty text, because assigning one would keep the memory.
void FreePixels(Atlas& atlas) {
    std::string().swap(atlas.pixels.bytes);
}

// Frees what was read of an atlas, but not its former texture. It is read again when one of its sprites is to be seen.
void DropNewestTexture(Atlas& atlas) {
    atlas.state = Atlas::Out;
    atlas.reading = nullptr;
    FreePixels(atlas);
    if (atlas.texture) atlas.texture->Release();
}

void Drop(Atlas& atlas) {
    DropNewestTexture(atlas);
    if (atlas.former) atlas.former->Release();
}

void ReserveTexture(Atlas& atlas) {
    atlas.texture->Reserve(atlas.pixels.levels);
    if (atlas.isForScreen) graphics::SharpenSqueezed(*atlas.texture);
}

// Sends the next rows, at least one of them: about so many bytes. Returns how many it sent.
size_t SendRows(Atlas& atlas, size_t most) {
    const int width = atlas.texture->width >> atlas.level, height = atlas.texture->height >> atlas.level;
    const size_t bytesInRow = size_t(width) * 4;
    const int rows = int(std::clamp<size_t>(most / bytesInRow, 1, size_t(height - atlas.row)));
    const auto* pixels = reinterpret_cast<const uint8_t*>(atlas.pixels.bytes.data());
    atlas.texture->Fill(atlas.level, atlas.row, rows, pixels + atlas.sent);

    atlas.row += rows;
    if (atlas.row == height) { // the next size follows
        ++atlas.level;
        atlas.row = 0;
    }
    const size_t bytes = bytesInRow * size_t(rows);
    atlas.sent += bytes;
    return bytes;
}

// From now on it is drawn with the new texture.
void FinishSending(Atlas& atlas) {
    atlas.state = Atlas::Ready;
    FreePixels(atlas);
    if (atlas.former) atlas.former->Release();
}

// Sends about so many bytes of an atlas to the graphics card, or what is left of it. Returns how many it sent.
size_t Send(Atlas& atlas, size_t most) {
    if (atlas.sent == 0) ReserveTexture(atlas);
    size_t sent = 0;
    while (sent < most && atlas.level < atlas.pixels.levels) sent += SendRows(atlas, most - sent);
    if (atlas.level == atlas.pixels.levels) FinishSending(atlas);
    return sent;
}

// Returns the atlas in this state whose turn it is, or null.
Atlas* NextIn(Atlas::State state) {
    Atlas* next = nullptr;
    for (auto& [name, atlas] : atlases) {
        const bool isEarlier = !next || atlas->turn < next->turn;
        if (atlas->state == state && isEarlier) next = atlas.get();
    }
    return next;
}

// Does at once all that is left to do until an atlas can be drawn. Each step brings it into the state for the next.
void LoadNow(Atlas& atlas) {
    if (atlas.state == Atlas::Out || atlas.state == Atlas::Waiting) PrepareReading(atlas);
    if (atlas.state == Atlas::Reading) TakePixels(atlas);
    if (atlas.state == Atlas::Uploading) Send(atlas, SIZE_MAX);
}

// Calls for each atlas whose name begins so.
template <class Call> void ForEachBeginningWith(std::string_view name, Call call) {
    ReadNewAtlases();
    for (auto& [key, atlas] : atlases)
        if (key.starts_with(name)) call(*atlas);
}
}

const Sprite* Sprite::Find(std::string_view name) {
    Sprite& sprite = SpriteNamed(name);
    if (!IsKnown(sprite)) ReadNewAtlases();
    return &sprite;
}

bool Sprite::Exists(std::string_view name) {
    ReadNewAtlases();
    auto found = sprites.find(name);
    return found != sprites.end() && IsKnown(*found->second);
}

const Sprite* Sprite::Make(std::string_view name, const Ref<Texture>& texture, Vec2 pivot, float unitScale) {
    Sprite& sprite = SpriteNamed(name);
    Vec2 size = Vec2(float(texture->width), float(texture->height)) / unitScale;
    sprite.picture = sprite.area = {-pivot.x * size.x, -pivot.y * size.y, size.x, size.y};
    sprite.uv = {0, 0, 1, 1};
    sprite.unitScale = unitScale;
    sprite.drawnParts = ~uint64_t();
    sprite.isOpaque = false;
    sprite.atlas = nullptr;
    sprite.texture = texture;
    return &sprite;
}

// Two by two pixels, violet and black: it stands in for pictures that are missing.
static Texture* Checkers() {
    constexpr uint8_t kPixels[] = {255, 0, 255, 255, 0, 0, 0, 255, 0, 0, 0, 255, 255, 0, 255, 255};
    if (!checkers) checkers = Texture::Make(2, 2, kPixels);
    return checkers.Get();
}

// Loads an atlas that somebody wants to draw: at once if he waits for it, and else before all others.
static void HurryLoading(Atlas& atlas) {
    if (waitingCallers > 0) LoadNow(atlas);
    if (atlas.state == Atlas::Out) Enqueue(atlas);
    if (atlas.state == Atlas::Waiting) MoveToFront(atlas);
}

// Called when a sprite of the atlas is to be drawn, which also hurries its loading. Returns the atlas's texture, and
// while that is being loaded the former one, if there is one.
static Texture* TextureToDraw(Atlas& atlas) {
    if (atlas.state != Atlas::Ready) HurryLoading(atlas);
    if (atlas.state == Atlas::Ready) return atlas.texture.Get();
    if (atlas.state == Atlas::Damaged) return Checkers(); // the damage was told when it was read
    if (!atlas.former) isPictureMissing = true;           // so the renderer may keep the last frame on the screen
    return atlas.former.Get();
}

// Returns nothing while the picture is being read, and a checkered square when there is none.
Texture* Sprite::GetTexture() const {
    if (atlas) return TextureToDraw(*atlas);
    if (texture) return texture.Get();
    // A missing sprite is reported only now, because it may be asked for before its bundle is open.
    if (FirstTime(Join("sprite ", name)))
        LogError("There is no sprite '", name, "'; a checkered square stands in for it.");
    return Checkers();
}

void Atlases::Load(std::string_view name) {
    ForEachBeginningWith(name, Enqueue);
}

void Atlases::Unload(std::string_view name) {
    ForEachBeginningWith(name, Drop);
}

// Returns how much has been loaded of all atlases whose names begin so, from 0 to 1.
float Atlases::Progress(std::string_view name) {
    if (!Renderer::Window()) return 1;
    float done = 0, count = 0;
    ForEachBeginningWith(name, [&](Atlas& atlas) {
        ++count;
        const bool isListed = atlas.width > 0;
        const bool willNeverCome = atlas.state == Atlas::Damaged || !isListed; // nobody waits for it
        if (atlas.state == Atlas::Ready || willNeverCome) ++done;
        // Reading is one half of the work, and sending the other.
        if (atlas.state == Atlas::Uploading) done += 0.5f + 0.5f * float(atlas.sent) / float(atlas.pixels.bytes.size());
    });
    return count ? done / count : 1;
}

// Reads an atlas again, in the size that is wanted now. Until that is there it is drawn with the same texture as now.
static void ReadAnew(Atlas& atlas) {
    const bool isDrawnWithNewest = atlas.state == Atlas::Ready && Renderer::Window();
    if (isDrawnWithNewest) std::swap(atlas.former, atlas.texture); // the next step frees only the newest one
    DropNewestTexture(atlas);
    Enqueue(atlas);
}

// From now on atlases are read in so many quarters of their full width and height.
void Atlases::SetSize(int newQuarters) {
    if (newQuarters == quarters) return;
    quarters = newQuarters;
    for (auto& [name, atlas] : atlases)
        if (atlas->state != Atlas::Out) ReadAnew(*atlas);
}

static void SendToGraphicsCard(size_t most) {
    size_t left = most;
    while (left > 0) {
        Atlas* next = NextIn(Atlas::Uploading);
        if (!next) return;
        const size_t sent = Send(*next, left);
        left -= std::min(left, sent);
    }
}

static void ReadNextInBackground() {
    auto inMemory = std::ranges::count_if(atlases, [](const auto& entry) {
        return entry.second->state == Atlas::Reading || entry.second->state == Atlas::Uploading;
    });
    while (inMemory < kReadTogether) {
        Atlas* next = NextIn(Atlas::Waiting);
        if (!next) return;
        ReadInBackground(*next);
        ++inMemory;
    }
}

void Atlases::GoOnLoading(bool isWaitedFor) {
    const float framesPassed = std::clamp(Time::UnscaledDelta() * 60, 1.f, 6.f); // a slow machine sends more in each
    const auto stripe = size_t(float(kStripe) * framesPassed);
    SendToGraphicsCard(isWaitedFor ? SIZE_MAX : stripe);
    ReadNextInBackground();
}

bool Atlases::WasAnyMissed() {
    return isPictureMissing;
}

void Atlases::ForgetMissed() {
    isPictureMissing = false;
}

void Atlases::SetPatient(bool patient) {
    waitingCallers += patient ? 1 : -1;
}

// Called when the engine stops, and no worker reads any more.
void Atlases::Clear() {
    for (auto& [name, atlas] : atlases) Drop(*atlas);
    for (auto& [name, sprite] : sprites) { // they stay, and find their pictures when content is opened again
        sprite->atlas = nullptr;
        sprite->texture = nullptr;
    }
    atlases.clear();
    bundlesSeen = -1;
    quarters = 4; // the full size
    waitingCallers = 0;
}
