// Which languages are offered, and the typefaces that they need.
#include "core/profile/game_data.h"
#include "core/start/build_version.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "engine/scenes/scene.h"
#include "engine/ui/text.h"
#include "ui/options/options_panel.h"
#include "ui/ui_root.h"

namespace {
constexpr std::string_view kPartner = "-Velmoro"; // ends the codes of the partner's own translations
constexpr std::string_view kReplacedByPartner[] = {"ja", "ko", "zh-CHS", "zh-CHT"};

bool IsOffered(std::string_view code, bool isPartnerEdition) {
    if (code == "user" || code == "it") return false;
    if (!isPartnerEdition) return !code.ends_with(kPartner);
    return std::ranges::find(kReplacedByPartner, code) == std::end(kReplacedByPartner);
}
}

// The typeface that a text had before a language replaced it.
class StoredFont : public Component {
public:
    Asset<Font> latinFont;
    FIELDS(latinFont)

    void Store() { latinFont = GetComponent<Label>()->font; }
};
COMPONENT(StoredFont)

// Gives the language's typeface to texts that are made while the game runs.
class ChangeFontByLanguageOnEnable : public Component {
public:
    void Created() override { OptionsPanel::ChangeFontsByLanguage(Object()); }
};
COMPONENT(ChangeFontByLanguageOnEnable)

// Sets the size that Japanese and Chinese need instead of the one the text was laid out with.
class FontSizeOverrideCHS : public Component {
public:
    float fontSize = 0, minSize = 0, maxSize = 0, lineSpacing = 1;
    float minSizeJA = -1; // -1: as minSize
    FIELDS(fontSize, minSize, minSizeJA, maxSize, lineSpacing)

    void Created() override {
        if (!GetComponent<Label>()) return;
        const Label& text = *GetComponent<Label>();
        original_ = {text.fontSize, text.minSize, text.maxSize, text.lineSpacing};
        Texts::WhenLanguageChanged().Add(*this, [this] { OnChangeLanguage(); });
        OnChangeLanguage();
    }

private:
    void OnChangeLanguage() const {
        OptionsPanel::ChangeFontsByLanguage(Object());
        Label& text = *GetComponent<Label>();
        const bool isJapanese = Texts::Language().starts_with("ja");
        std::tie(text.fontSize, text.minSize, text.maxSize, text.lineSpacing) =
            isJapanese || Texts::Language().starts_with("zh")
                ? std::tuple(fontSize, isJapanese && minSizeJA != -1 ? minSizeJA : minSize, maxSize, lineSpacing)
                : original_;
        if (Texts::Language().starts_with("ko")) text.lineSpacing = 1;
        if (GetComponent<Text>())
            for (float* size : {&text.fontSize, &text.minSize, &text.maxSize}) *size = std::trunc(*size);
    }

    std::tuple<float, float, float, float> original_;
};
COMPONENT(FontSizeOverrideCHS)

void OptionsPanel::OfferLanguages() {
    const bool isPartnerEdition = GameData::FindInstance()->BuildVersion()->isVelmoroBuild;
    supportedLanguages.clear();
    for (const std::string& code : Texts::Languages()) {
        Log("Language: ", code);
        if (IsOffered(code, isPartnerEdition)) supportedLanguages.push_back(code);
    }
}

void OptionsPanel::SetLanguage(const std::string& code) {
    Texts::SetLanguage(code);
    ChangeFontsByLanguage(nullptr);
    SetDefaultTexts();
}

size_t OptionsPanel::FontIndexOfLanguage() const {
    size_t index = 0;
    for (size_t i = 0; i < languageCultureFontIdx.size(); ++i)
        if (Texts::Language().starts_with(languageCultureFontIdx[i])) index = i;
    return index;
}

void OptionsPanel::ChangeFontsByLanguage(const Ref<SceneObject>& parentOfTexts) {
    Ref<UIRoot> screens = UIRoot::Get();
    Ref<::OptionsPanel> panel = screens ? screens->OptionsPanel() : nullptr;
    if (!panel) return;
    const size_t index = panel->FontIndexOfLanguage();
    const Asset<Font> ofLanguage = index < panel->fonts.size() ? panel->fonts[index] : Asset<Font>();
    for (const Ref<Label>& text : parentOfTexts ? parentOfTexts->GetComponentsInChildren<Label>(kInactiveToo)
                                                : FindAll<Label>(Inactive::Include)) {
        if (As<RichText>(text.Get())) text->spriteSheet = "KeyIcons_PC";
        if (text->Object().tag == "ReallyUnchangeableFont") continue;
        const Asset<Font> font = index == 0 && text->Object().tag == "UnchangeableFont" ? Asset<Font>() : ofLanguage;
        Ref<StoredFont> stored = text->GetComponent<StoredFont>();
        if (font && !stored) {
            stored = text->Object().AddComponent<StoredFont>();
            stored->Store();
        }
        if (stored) text->font = font ? font : stored->latinFont;
    }
}
