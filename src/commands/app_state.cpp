#include "app_state.h"

namespace orvan::commands {

AppState::~AppState() {
    const auto copies = print_docs.with([](auto& open) { return std::move(open); });
    docs.with([&](const auto& paths) {
        for (const auto& [id, in_use] : copies) {
            const auto path = paths.find(id);
            std::error_code ignored;
            if (path != paths.end()) std::filesystem::remove(path->second, ignored);
        }
    });
}

}  // namespace orvan::commands
