#pragma once

#include <optional>
#include <string>

#include "finding.h"
#include "pdf/engine.h"

namespace orvan::redact {

// Whether words beside the pages are another finding: so they are where pages are cropped.
enum class OffPage : std::uint8_t { Told, Untold };

// Words that leave no trace in the picture of their page, as they are white on white, lie under
// something, or are too small: whoever searches or copies the text finds them. Text that is drawn
// in an invisible mode is another finding. None when every page was looked at and has no such
// words. Throws AppError.
std::optional<HiddenDataFinding> find_unseen_words(pdf::Engine& engine,
                                                   const std::string& document_id,
                                                   OffPage off_page);

}  // namespace orvan::redact
