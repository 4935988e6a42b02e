#include "amendment.h"

#include <algorithm>

#include "cursor.h"
#include "incremental_update.h"
#include "object_comparison.h"
#include "structure/dictionary_parts.h"

namespace orvan::pdfobj {

namespace {

// Each amendment makes the way to the older objects a little longer.
constexpr int most_amendments = 200;

// Damaged files refer to objects with huge numbers, and new ones get still higher ones.
constexpr std::size_t most_new_objects = 100'000;

// The last line of amended bytes, before the number of the amendments and FreeNumbers::below. No
// other program's file has it, and for readers it is a comment.
constexpr std::string_view mark = "%state of work ";

// The two numbers.
std::optional<std::pair<int, std::uint32_t>> read_mark(ByteView bytes) {
    const std::string_view text = as_text(bytes);
    const std::string_view end = text.substr(text.size() - std::min<std::size_t>(text.size(), 32));
    const std::size_t at = end.find(mark);
    if (at == std::string_view::npos) return std::nullopt;
    Cursor cursor(end, at + mark.size());
    const auto count = cursor.take_number();
    const auto below = cursor.take_number();
    if (!count || !below) return std::nullopt;
    return std::pair(static_cast<int>(*count), static_cast<std::uint32_t>(*below));
}

int count_amendments(ByteView bytes) {
    const auto numbers = read_mark(bytes);
    return numbers ? numbers->first : 0;
}

// A list or a number may belong to anything.
bool keeps_entries(QPDFObjectHandle now, QPDFObjectHandle before,
                   std::initializer_list<const char*> keys) {
    for (QPDFObjectHandle object : {now, before}) {
        if (!object.isDictionary() && !object.isStream() && !object.isNull()) return false;
    }
    return std::ranges::all_of(keys,
                               [&](const char* key) { return have_same_entry(now, before, key); });
}

// A page, a comment or a link.
bool is_apart_from_forms(QPDFObjectHandle object) {
    if (object.isDictionaryOfType("/Page")) return true;
    QPDFObjectHandle subtype = entry_of(object, "/Subtype");
    return subtype.isName() && !subtype.isNameAndEquals("/Widget") && object.hasKey("/Rect");
}

}  // namespace

Amendment::Amendment(Document objects, Document original)
    : objects_(std::move(objects)), original_(std::move(original)) {}

std::optional<Amendment> Amendment::begin(const SharedBytes& bytes) {
    const bool starts_with_header = as_text(*bytes).starts_with("%PDF-");
    if (!starts_with_header || count_amendments(*bytes) >= most_amendments) return std::nullopt;
    try {
        auto original = Document::open(bytes, {.recover = false, .is_only_read = true});
        if (original.encrypted()) return std::nullopt;
        new_incremental_update(original);  // throws where there can be none
        auto objects = Document::open(
            bytes, {.recover = false, .highest_old_number = original.highest_number()});
        return Amendment(std::move(objects), std::move(original));
    } catch (const PdfError&) {
        return std::nullopt;
    }
}

void Amendment::find_changed() {
    const ObjectId form = id_of(objects_.catalog().getKey("/AcroForm"));
    for (const ObjectId& id : objects_.read_so_far()) {
        const QPDFObjectHandle now = objects_.object(id);
        const QPDFObjectHandle before = original_.object(id);
        if (is_same_object(now, before)) continue;
        // Pages and fields are found by walking down from node to node; pages inherit their boxes.
        keeps_trees_ =
            keeps_trees_ && keeps_entries(now, before, {"/Kids", "/Fields", "/Pages", "/AcroForm"});
        keeps_page_sizes_ = keeps_page_sizes_ && keeps_entries(now, before,
                                                               {"/MediaBox", "/CropBox", "/Rotate",
                                                                "/UserUnit", "/Parent"});
        changed_.all.push_back(id);
        const bool is_apart = is_apart_from_forms(before) &&
                              (QPDFObjectHandle(now).isNull() || is_apart_from_forms(now));
        // All that fields take from the form itself is how they are written.
        const bool is_same_form = id == form && keeps_entries(now, before, {"/DA"});
        if (!is_apart && !is_same_form) changed_.form_parts.push_back(id);
    }
    const auto highest = static_cast<std::uint32_t>(objects_.qpdf().getObjectCount());
    for (std::uint32_t number = original_.highest_number() + 1; number <= highest; ++number)
        if (!objects_.object({number, 0}).isNull()) changed_.all.push_back({number, 0});
}

bool Amendment::is_sound() const {
    const FreeNumbers& free = original_.free_numbers();
    const std::size_t most_numbers =
        std::min<std::size_t>(free.above + most_new_objects, free.below - 1);
    return objects_.qpdf().getObjectCount() <= most_numbers && !objects_.has_given_up() &&
           !original_.has_given_up() && !objects_.has_damage() && !original_.has_damage();
}

std::optional<Bytes> Amendment::finish() {
    if (!is_sound()) return std::nullopt;
    IncrementalUpdate update = new_incremental_update(original_);
    QPDFObjectHandle info = objects_.trailer().getKey("/Info");
    if (!info.isNull()) update.trailer_extra.set("Info", reference_or_copy(info));
    find_changed();
    for (const ObjectId& id : changed_.all)
        update.push_pending_object(id, from_qpdf(objects_.object(id)));
    if (!is_sound()) return std::nullopt;
    const int count = count_amendments(*update.base_bytes) + 1;
    update.last_line = std::string(mark) + std::to_string(count) + ' ' +
                       std::to_string(original_.free_numbers().below) + '\n';
    return write_incremental_update(update);
}

bool is_amended(ByteView bytes) {
    return read_mark(bytes).has_value();
}

std::optional<std::uint32_t> first_taken_number(ByteView amended) {
    const auto numbers = read_mark(amended);
    return numbers ? std::optional(numbers->second) : std::nullopt;
}

}  // namespace orvan::pdfobj
