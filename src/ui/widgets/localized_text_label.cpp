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

void ShowWithButtons(const Ref<RichText>& label, const std::string& text) {
    CommonTools::ShowActionGlyphs(label, text, {});
    Ref<GameData> profile = GameData::FindInstance();
    if (profile && profile->BuildVersion()->GetIsNotPublicBuild())
        label->Object().SetActive(!DeveloperTools::hidePlatformDependantUI);
}

// Converts to upper case, independent of the locale.
std::string UpperCase(const std::string& text) {
    static const locale_t everyLetter = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    locale_t before = uselocale(everyLetter);
    std::wstring letters(text.size(), L'\0');
    letters.resize(std::min(std::mbstowcs(letters.data(), text.c_str(), letters.size()), letters.size()));
    for (wchar_t& letter : letters) letter = wchar_t(std::towupper(wint_t(letter)));
    std::string upper(letters.size() * 4 + 1, '\0');
    upper.resize(std::min(std::wcstombs(upper.data(), letters.c_str(), upper.size()), upper.size()));
    uselocale(before);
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

void LocalizedTextLabel::UpdateText() {
    std::string text = AdjustGender(Texts::Get(localizedKey), hasGenderText);
    if (replaceValue) CommonTools::ReplaceAll(text, "[#V]", std::to_string(value));
    if (changeToUppercase) text = UpperCase(text);
    if (!textObject) textObject = GetComponent<Text>();
    if (!worldTextObject) worldTextObject = GetComponent<WorldText>();
    if (!canvasTextObject) canvasTextObject = GetComponent<RichText>();
    if (textObject)
        textObject->text = text;
    else if (worldTextObject)
        worldTextObject->text = text;
    else if (canvasTextObject && replaceActionKeysWithIcon)
        ShowWithButtons(canvasTextObject, text);
    else if (canvasTextObject)
        canvasTextObject->text = text;
}

std::string LocalizedTextLabel::AdjustGender(std::string text) {
    bool found;
    return AdjustGender(std::move(text), found);
}

std::string LocalizedTextLabel::AdjustGender(std::string text, bool& found) {
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '[') continue;
        size_t end = FindMatchingBrace(text, i);
        if (end == std::string::npos) {
            if (FirstTime(text)) LogWarning("A bracket is open in the text ", text);
            return text;
        }
        std::string_view inside = std::string_view(text).substr(i + 1, end - i - 1);
        size_t his = inside.find('/');
        if (his == std::string_view::npos) continue;
        std::string_view hers = inside.substr(his + 1);
        hers = hers.substr(0, hers.find('/'));
        const std::string chosen(IsHeroFemale() ? hers : inside.substr(0, his));
        text.replace(i, end - i + 1, chosen);
        found = true;
    }
    return text;
}

size_t LocalizedTextLabel::FindMatchingBrace(std::string_view text, size_t startIndex) {
    int depth = 0;
    for (size_t i = startIndex; i < text.size(); ++i) {
        depth += text[i] == '[' ? 1 : text[i] == ']' ? -1 : 0;
        if (depth == 0) return i;
    }
    return std::string_view::npos;
}
