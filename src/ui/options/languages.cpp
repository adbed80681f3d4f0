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

// Returns whether the player can choose this language. "user" is his own table of texts, which the options don't offer.
// The partner's edition has translations of its own in place of some of ours.
bool IsOffered(std::string_view code, bool isPartnerEdition) {
    if (code == "user" || code == "it") return false;
    const bool isReplacedByPartner = std::ranges::count(kReplacedByPartner, code) > 0;
    return isPartnerEdition ? !isReplacedByPartner : !code.ends_with(kPartner);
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

namespace {
// Gives a text the typeface of a language. Without one it gets its own back.
void SetFont(Label& text, const Asset<Font>& ofLanguage) {
    const Ref<StoredFont> itsOwn = text.GetComponent<StoredFont>(); // none until it is replaced for the first time
    if (ofLanguage) {
        if (!itsOwn) text.Object().AddComponent<StoredFont>()->Store();
        text.font = ofLanguage;
    } else if (itsOwn) {
        text.font = itsOwn->latinFont;
    }
}

// Some texts have tags that protect their typeface: always, or as long as it has the language's letters.
void FollowLanguage(Label& text, const Asset<Font>& ofLanguage, bool isUsualAlphabet) {
    const std::string& tag = text.Object().tag;
    const bool isAlwaysKept = tag == "ReallyUnchangeableFont";
    if (isAlwaysKept) return;
    const bool isKeptNow = tag == "UnchangeableFont" && isUsualAlphabet;
    SetFont(text, isKeptNow ? Asset<Font>() : ofLanguage);
}
}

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
    struct Sizes {
        float font, least, most, lineSpacing;
    };

    void OnChangeLanguage() const {
        OptionsPanel::ChangeFontsByLanguage(Object());
        const Sizes sizes = SizesFor(Texts::Language());
        Label& text = *GetComponent<Label>();
        text.fontSize = sizes.font;
        text.minSize = sizes.least;
        text.maxSize = sizes.most;
        text.lineSpacing = sizes.lineSpacing;
        if (GetComponent<Text>()) // which has whole sizes only
            for (float* size : {&text.fontSize, &text.minSize, &text.maxSize}) *size = std::trunc(*size);
    }

    Sizes SizesFor(std::string_view language) const {
        const bool isJapanese = language.starts_with("ja"), isChinese = language.starts_with("zh");
        if (isJapanese || isChinese) {
            const bool hasLeastOfItsOwn = isJapanese && minSizeJA != -1;
            return {fontSize, hasLeastOfItsOwn ? minSizeJA : minSize, maxSize, lineSpacing};
        }
        Sizes sizes = original_;
        if (language.starts_with("ko")) sizes.lineSpacing = 1;
        return sizes;
    }

    Sizes original_{};
};
COMPONENT(FontSizeOverrideCHS)

// Lists the languages that the player can choose.
void OptionsPanel::OfferLanguages() {
    const bool isPartnerEdition = GameData::FindInstance()->BuildVersion()->isVelmoroBuild;
    supportedLanguages.clear();
    for (const std::string& code : Texts::Languages()) {
        Log("Language: ", code);
        if (IsOffered(code, isPartnerEdition)) supportedLanguages.push_back(code);
    }
}

// Changes the language of all texts, with the typeface that it needs.
void OptionsPanel::SetLanguage(const std::string& code) {
    Texts::SetLanguage(code);
    ChangeFontsByLanguage(/*parentOfTexts=*/nullptr);
    SetDefaultTexts(); // those of this panel
}

// Returns the last typeface whose language fits; the first one is for all others.
size_t OptionsPanel::FontIndexOfLanguage() const {
    size_t index = 0;
    for (size_t i = 0; i < languageCultureFontIdx.size(); ++i)
        if (Texts::Language().starts_with(languageCultureFontIdx[i])) index = i;
    return index;
}

// Gives all texts below an object, or all that there are, the typeface of the chosen language.
void OptionsPanel::ChangeFontsByLanguage(const Ref<SceneObject>& parentOfTexts) {
    const Ref<UIRoot> screens = UIRoot::Get();
    const Ref<::OptionsPanel> listOfFonts = screens ? screens->OptionsPanel() : nullptr;
    if (!listOfFonts) return;
    const std::vector<Ref<Label>> texts =
        parentOfTexts ? parentOfTexts->GetComponentsInChildren<Label>(kInactiveToo) : FindAll<Label>(Inactive::Include);
    listOfFonts->ChangeFonts(texts);
}

// Gives the texts the typeface of the chosen language. Those with pictures of keys also get the sheet with these.
void OptionsPanel::ChangeFonts(const std::vector<Ref<Label>>& texts) const {
    const size_t index = FontIndexOfLanguage();
    const bool isUsualAlphabet = index == 0; // the others are for languages whose letters most typefaces lack
    const Asset<Font> font = index < fonts.size() ? fonts[index] : Asset<Font>();
    for (const Ref<Label>& text : texts) {
        const bool hasPicturesOfKeys = As<RichText>(text.Get());
        if (hasPicturesOfKeys) text->spriteSheet = "KeyIcons_PC";
        FollowLanguage(*text, font, isUsualAlphabet);
    }
}
