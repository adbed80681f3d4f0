/*
 * Formats numbers for display with the text "DecimalMark", which either replaces the point or is
 * set between whole part and tenths.
 */
#include "ui/widgets/shown_number.h"

#include "common/texts.h"
#include "engine/data/texts.h"
#include "engine/log.h"

// Returns a number as the player's language writes it: "1.5" or "1,5".
std::string ShownNumber(double value) {
    std::string number = CommonTools::NumberText(value);
    CommonTools::ReplaceAll(number, ".", Texts::Get("DecimalMark"));
    return number;
}

std::string ShownTenths(int tenths) {
    return Join(tenths / 10, Texts::Get("DecimalMark"), tenths % 10);
}

std::string ShownPercent(double percent) {
    // Scaling by ten around the rounding keeps one decimal: 12.34 becomes 123.4, then 123, then
    // 12.3.
    return ShownNumber(std::round(percent * 10) / 10);
}
