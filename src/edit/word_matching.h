#pragma once

#include "pdf/text/word_matching.h"

namespace orvan::edit {

using pdf::is_new;
using pdf::match_words;

}  // namespace orvan::edit
