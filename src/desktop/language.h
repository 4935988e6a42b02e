#pragma once

#include <string_view>

namespace orvan::desktop {

// The language of everything that the toolkit shows: file dialogs, questions, menus of text fields.
// Main thread only.
enum class Language { English, SerbianLatin };

// To be called before other threads run: it makes room in the environment, where the toolkit's
// translations look for the language, so that a later choice moves nothing there.
void prepare_languages();

// Texts of dialogs shown from now on. Until then the toolkit speaks the desktop's language.
void choose_language(Language language);

// Before a dialog with many texts of the toolkit itself: some of them are in no translation that it
// brings for the language chosen.
void complete_toolkit_texts();

// The text in the language chosen.
const char* in_language(const char* english, const char* serbian);

}  // namespace orvan::desktop
