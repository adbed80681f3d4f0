#pragma once
#include "engine/objects/component.h"

class RichText;
class Text;
class WorldText;

// Shows the text of a key on the label beside it, in the language that is chosen.
class LocalizedTextLabel : public Component {
public:
    std::string localizedKey = "INSERT_KEY_HERE";
    Ref<Text> textObject; // the first of these that there is; those on the same object if none are given
    Ref<WorldText> worldTextObject;
    Ref<RichText> canvasTextObject;
    bool hasGenderText = false;
    bool replaceValue = false; // puts `value` in place of [#V]
    int value = 0;
    bool replaceActionKeysWithIcon = false; // puts a button's picture in place of #Jump#
    bool changeToUppercase = false;
    FIELDS(localizedKey, textObject, worldTextObject, canvasTextObject, hasGenderText, replaceValue, value,
           replaceActionKeysWithIcon, changeToUppercase)

    void UpdateText(); // after any change of the fields

    // Texts say [he/she] where it matters who plays.
    static std::string AdjustGender(std::string text);
    static std::string AdjustGender(std::string text, bool& found);
    // The bracket that closes the one at startIndex, or npos.
    static size_t FindMatchingBrace(std::string_view text, size_t startIndex);

    void Start() override;
    void Enabled() override;
};

// The text of a key as code shows it: in the chosen language, addressing whoever plays.
std::string LocalizedText(std::string_view key);
