#pragma once
#include "engine/objects/component.h"

class RichText;
class Text;
class WorldText;

// Shows the text of a key on the label beside it, in the language that is chosen.
class LocalizedTextLabel : public Component {
public:
    std::string localizedKey = "INSERT_KEY_HERE";
    Ref<Text> textObject; // the first of these three that is set is used; default: one on this object
    Ref<WorldText> worldTextObject;
    Ref<RichText> canvasTextObject;
    bool hasGenderText = false;
    bool replaceValue = false; // puts `value` in place of [#V]
    int value = 0;
    bool replaceActionKeysWithIcon = false; // puts a button's picture in place of #Jump#
    bool changeToUppercase = false;
    FIELDS(localizedKey, textObject, worldTextObject, canvasTextObject, hasGenderText, replaceValue, value,
           replaceActionKeysWithIcon, changeToUppercase)

    void UpdateText(); // call after changing a field

    // Resolves [he/she] in a text by the hero's gender.
    static std::string AdjustGender(std::string text);
    // The bracket that closes the one at startIndex, or npos.
    static size_t FindMatchingBrace(std::string_view text, size_t startIndex);

    void Start() override;
    void Enabled() override;

private:
    void Write(const std::string& text);
};

// Returns a key's text in the chosen language, with [he/she] resolved.
std::string LocalizedText(std::string_view key);
