#include "ui/widgets/shown_number.h"

#include "common/texts.h"
#include "engine/data/texts.h"

std::string ShownNumber(double value) {
    return ShownNumber(CommonTools::NumberText(value));
}

std::string ShownNumber(std::string number) {
    CommonTools::ReplaceAll(number, ".", Texts::Get("DecimalMark"));
    return number;
}
