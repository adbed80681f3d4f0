#pragma once
#include <string>
#include <typeinfo>

// A class as the source spells it, such as "Lamplighter::StateAiming", when only its object is at hand.
std::string TypeName(const std::type_info& type);
