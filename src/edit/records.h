#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/packed_values.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::edit {

// A piece of a block's new text. What is absent stays as it is in the document.
struct EditRun {
    std::string text;  // lines end with "\n", "\r\n" or "\r"
    std::optional<RgbaColor> color{};
    std::optional<float> font_size{};  // in points, above 0
    std::optional<pdf::FontFlags> font_flags{};
    std::optional<std::string> font_family{};  // "serif", "mono" or another name
};

// What of a block's text was replaced, and with what: from character to character of both texts.
struct ReplacedText {
    std::size_t old_begin = 0;
    std::size_t old_end = 0;
    std::size_t begin = 0;
    std::size_t end = 0;
};

// New text for one block of a page. Ids are those of pdf::TextBlock.
struct TextEdit {
    std::uint64_t block_id = 0;
    std::vector<std::uint64_t> object_ids;
    std::vector<EditRun> new_runs{};
    // "right" and "center" align the lines anew between the block's own edges; "leftEdge", "middle"
    // and "rightEdge" between those of its column. Others, also "left", do not.
    std::optional<std::string> alignment{};
    // In order, when somebody knows; all else is as it was. New words look like those that they
    // replace.
    std::vector<ReplacedText> replaced{};
    // The text is new, for this empty cell of the displayed page, and is to be like the block.
    std::optional<NormRect> cell{};
};

// How true the new text is to the document, from best to worst.
enum class Fidelity : std::uint8_t {
    Exact,       // in the block's own fonts
    Reembedded,  // in a font that this program brought along
};

struct TextEditResult {
    Fidelity fidelity = Fidelity::Exact;
    std::vector<std::uint64_t> created_block_ids;  // ascending
};

TextEdit read_text_edit(const nlohmann::json& value);  // throws ValueError
void write_text_edit_result(JsonWriter& json, const TextEditResult& result);

// All of the new text.
std::u32string all_new_text(const TextEdit& edit);

// All text objects that the edit is about, each once: the block's own first, unless it stands
// among the others.
std::vector<std::uint64_t> block_object_ids(const TextEdit& edit);

}  // namespace orvan::edit
