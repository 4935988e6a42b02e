/*
 * Tells by the scheme alone which addresses may go to the system, and opens an address with its
 * default program.
 */
#include "web_address.h"

#include <gio/gio.h>

#include <algorithm>
#include <array>

namespace orvan::desktop {

bool is_web_address(std::string_view address) {
    constexpr std::array<std::string_view, 4> schemes{"http:", "https:", "mailto:", "tel:"};
    return std::ranges::any_of(schemes, [&](std::string_view scheme) {
        // Something has to follow the scheme: "tel:" fails, "TEL:1" passes. The length test also
        // keeps the comparison inside the view.
        return address.size() > scheme.size() &&
               g_ascii_strncasecmp(address.data(), scheme.data(), scheme.size()) == 0;
    });
}

std::string open_web_address(const std::string& address) {
    GError* error = nullptr;
    if (g_app_info_launch_default_for_uri(address.c_str(), nullptr, &error)) return {};
    std::string text = error->message;
    g_error_free(error);
    return text;
}

}  // namespace orvan::desktop
