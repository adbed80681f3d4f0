/*
 * Demangles runtime type names through the C++ ABI, falling back to the raw name on failure.
 */
#include "engine/objects/type_name.h"

#include <cstdlib>
#include <cxxabi.h>
#include <memory>

std::string TypeName(const std::type_info& type) {
    int status;
    // The demangler allocates the text with malloc, so free must release it, not delete.
    const std::unique_ptr<char, void (*)(void*)> plain(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                       std::free);
    return plain ? plain.get() : type.name();
}
