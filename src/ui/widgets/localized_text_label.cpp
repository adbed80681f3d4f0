#include "ui/widgets/localized_text_label.h"

#include "common/button_glyphs.h"
#include "common/texts.h"
#include "core/profile/game_data.h"
#include "core/run/session_data.h"
#include "core/start/build_version.h"
#include "devtools/developer_tools.h"
#include "engine/data/texts.h"
#include "engine/log.h"
#include "engine/ui/text.h"
#include "hero/platformer_character_2d.h"

COMPONENT(LocalizedTextLabel)

namespace {
bool IsHeroFemale() {
    Ref<SessionData> session = SessionData::FindInstance();
    Ref<PlatformerCharacter2D> hero = session ? session->player : nullptr;
    return hero && hero->GetMPAdjustedChosenGender() != 0;
}

// Called for a label with pictures of buttons. Developers can hide all of these, for pictures of the game that suit
// every device, and show them again.
void ShowAsDevelopersWish(const RichText& label) {
    const Ref<GameData> profile = GameData::FindInstance();
    const bool isForDevelopers = profile && profile->BuildVersion()->GetIsNotPublicBuild();
    if (isForDevelopers) label.Object().SetActive(!DeveloperTools::hidePlatformDependantUI);
}

// Returns "he" or "she" of "he/she". Whatever comes after a second stroke is left out.
std::string WordForHero(std::string_view choice) {
    const size_t stroke = choice.find('/');
    if (!IsHeroFemale()) return std::string(choice.substr(0, stroke));
    const std::string_view hers = choice.substr(stroke + 1);
    return std::string(hers.substr(0, hers.find('/')));
}

constexpr size_t kConversionFailed = size_t(-1);

// Returns the text with one character for each letter. The thread's locale must know these: UpperCase sets one.
std::wstring ToLetters(const std::string& text) {
    std::wstring letters(text.size(), L'\0');
    const size_t count = std::mbstowcs(letters.data(), text.c_str(), letters.size());
    if (count != kConversionFailed) letters.resize(count);
    return letters;
}

// The opposite of ToLetters, with the same locale.
std::string ToText(const std::wstring& letters) {
    constexpr size_t kMostBytes = 4; // of a letter
    std::string text(letters.size() * kMostBytes + 1, '\0');
    const size_t count = std::wcstombs(text.data(), letters.c_str(), text.size());
    if (count != kConversionFailed) text.resize(count);
    return text;
}

// Converts to upper case. The thread needs a locale that knows all letters for that, and then gets its own back.
std::string UpperCase(const std::string& text) {
    static const locale_t everyLetter = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const locale_t localeBefore = uselocale(everyLetter);
    std::wstring letters = ToLetters(text);
    for (wchar_t& letter : letters) letter = wchar_t(std::towupper(wint_t(letter)));
    std::string upper = ToText(letters);
    uselocale(localeBefore);
    return upper;
}
}

std::string LocalizedText(std::string_view key) {
    return LocalizedTextLabel::AdjustGender(Texts::Get(key));
}

void LocalizedTextLabel::Start() {
    Texts::WhenLanguageChanged().Add(*this, [this] { UpdateText(); });
    UpdateText();
}

void LocalizedTextLabel::Enabled() {
    if (hasGenderText) UpdateText(); // somebody else may play by now
}

// Shows the key's text as the fields ask for it. If it depends on whether a hero or a heroine plays, `hasGenderText`
// becomes true, and the text is written anew whenever the label is shown.
void LocalizedTextLabel::UpdateText() {
    const std::string& textOfKey = Texts::Get(localizedKey);
    std::string text = AdjustGender(textOfKey);
    if (text != textOfKey) hasGenderText = true;
    if (replaceValue) CommonTools::ReplaceAll(text, "[#V]", std::to_string(value));
    if (changeToUppercase) text = UpperCase(text);
    Write(text);
}

// Shows the text on the first label that there is. Only a RichText can have pictures of buttons in it.
void LocalizedTextLabel::Write(const std::string& text) {
    if (!textObject) textObject = GetComponent<Text>();
    if (!worldTextObject) worldTextObject = GetComponent<WorldText>();
    if (!canvasTextObject) canvasTextObject = GetComponent<RichText>();
    if (textObject)
        textObject->text = text;
    else if (worldTextObject)
        worldTextObject->text = text;
    else if (canvasTextObject && replaceActionKeysWithIcon) {
        CommonTools::ShowActionGlyphs(canvasTextObject, text, {});
        ShowAsDevelopersWish(*canvasTextObject);
    } else if (canvasTextObject) {
        canvasTextObject->text = text;
    }
}

// Puts the right word in place of each [he/she], which is any bracket with a stroke in it. Others, such as [#V], stay.
std::string LocalizedTextLabel::AdjustGender(std::string text) {
    for (size_t start = text.find('['); start != std::string::npos; start = text.find('[', start + 1)) {
        const size_t end = FindMatchingBrace(text, start);
        if (end == std::string::npos) {
            if (FirstTime(text)) LogWarning("A bracket is open in the text ", text);
            break;
        }
        const std::string_view inside = std::string_view(text).substr(start + 1, end - start - 1);
        const bool isChoice = inside.find('/') != std::string_view::npos;
        if (isChoice) text.replace(start, end - start + 1, WordForHero(inside));
    }
    return text;
}

// Returns where the bracket is closed that is opened at `startIndex`, or npos. There may be others inside.
size_t LocalizedTextLabel::FindMatchingBrace(std::string_view text, size_t startIndex) {
    int depth = 0;
    for (size_t i = startIndex; i < text.size(); ++i) {
        if (text[i] == '[') ++depth;
        if (text[i] == ']') --depth;
        if (depth == 0) return i;
    }
    return std::string_view::npos;
}
