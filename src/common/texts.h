#pragma once
#include "engine/math.h"

#include <string>
#include <string_view>
#include <vector>

// String helpers and number conversions. The results do not depend on the player's language.
namespace CommonTools {
std::string GetTimeStringFromFloat(float timeSeconds, bool withDeciSecs = false); // "12:05", "12:05.7"

std::string NumberText(double value, int digits = 7); // "1E-05" when it would get long
std::string ToStringCultureInvariant(Vec3 vector);    // "(1.5, -2, 0.25)"
// Also reads the form with decimal commas, "(1,5, -2,0, 0,25)". Throws when the text is not a vector.
Vec3 StringToVector3(std::string_view text);
Vec2 ParseVector2(std::string_view x, std::string_view y);

std::vector<std::string> Split(std::string_view text, char mark); // at every mark; one part more than there are marks
void ReplaceAll(std::string& text, std::string_view what, std::string_view with);
}
