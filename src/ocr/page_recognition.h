#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/page_values.h"
#include "page_layer.h"
#include "page_pictures.h"
#include "tesseract.h"

namespace orvan::ocr {

enum class Output : std::uint8_t {
    Searchable,       // scans may be straightened, turned and given fewer pixels
    SearchableExact,  // the page looks as it did
    Editable,         // the words are painted over and written anew
};

// What is asked for.
struct Spec {
    std::vector<std::uint16_t> pages;
    std::vector<std::string> languages;
    Output output = Output::Searchable;
    std::optional<float> downsample_dpi;
    std::vector<std::uint16_t> drawn_on{};  // pages with drawings that are not in the document yet
};

// The same once it has been found possible.
struct Run {
    Spec spec;  // its pages ascend, and each is there once
    Tesseract tesseract;
    std::string languages;           // "eng+deu"
    bool knows_orientation = false;  // the language data for it is there
};

enum class PageStatus : std::uint8_t {
    Recognized,
    SkippedHasText,
    SkippedEmpty,
    Failed,
    EditableFallback,  // the page is turned, so its words were not written anew
};

// A word that may have been misread.
struct Suspect {
    std::string id;
    std::uint16_t page = 0;
    NormRect place;  // on the page as it looks with its new layer
    std::string text;
    float confidence = 0;
    std::string snippet;  // a PNG picture of the word in base64; empty when none was wanted
};

struct PageResult {
    PageStatus status = PageStatus::Failed;
    std::optional<PageLayer> layer{};  // of pages that were recognised
    std::vector<Suspect> suspects{};

    std::size_t word_count() const { return layer ? layer->words.size() : 0; }
};

// Throws AppError when the text cannot be recognised. `folder` is for its temporary files.
PageResult recognise_page(const PagePicture& picture, std::uint16_t page, const PageKind& kind,
                          const Run& run, const std::filesystem::path& folder, bool wants_snippets,
                          const CancelFlag& cancelled);

}  // namespace orvan::ocr
