/*
 * Numbers that strerrordesc_np does not know get a text with the number itself.
 */
#include "system_text.h"

#include <cstring>

namespace orvan {

std::string system_text(int error_number) {
    const char* text = ::strerrordesc_np(error_number);
    return text != nullptr ? text : "Unknown error " + std::to_string(error_number);
}

}  // namespace orvan
