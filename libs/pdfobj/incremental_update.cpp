/*
 * Adds objects to the end of a PDF without touching its bytes. new_incremental_update() checks the
 * file and collects what the new trailer needs; the caller's objects wait in pending. Both writing
 * functions hand these to an Appendix, which notes where each one starts and closes with a
 * cross-reference section that points back to the former one. For a signature, placeholders are
 * written first and the byte range is filled in once the final size is known.
 */
#include "incremental_update.h"

#include <algorithm>

#include "base/large_bytes.h"
#include "number_room.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t byte_range_field = 10;  // digits of each of the four numbers

struct XrefEntry {
    // The offset counts from the PDF header, not from the start of the file, when other bytes
    // stand before the header.
    ObjectId id;
    std::uint64_t offset = 0;
};

std::string_view skip_white_space(std::string_view text) {
    const auto end = std::find_if_not(text.begin(), text.end(), is_white_space);
    return text.substr(static_cast<std::size_t>(end - text.begin()));
}

// Whether the text starts with "xref" or with the "12 0 obj" of a cross-reference stream.
bool starts_xref_section(std::string_view text) {
    text = skip_white_space(text);
    if (text.starts_with("xref")) return true;
    // Of "12 0 obj" the first round leaves "0 obj" and the second "obj". "12 obj" fails in the
    // second round, as a number is missing.
    for (int i = 0; i < 2; ++i) {
        const auto end = std::find_if_not(text.begin(), text.end(), is_digit);
        if (end == text.begin()) return false;
        text = skip_white_space(text.substr(static_cast<std::size_t>(end - text.begin())));
    }
    return text.starts_with("obj");
}

std::string_view text_from(ByteView file, std::uint64_t offset) {
    // An offset beyond the end gives an empty text, which callers take for "no section here";
    // substr() would throw.
    return offset < file.size() ? as_text(file).substr(offset) : std::string_view();
}

// finish() writes its section in the same form as the former one. White space is dropped before
// the search, so that "/Type /XRef" is found however it is spaced.
bool previous_xref_is_stream(const IncrementalUpdate& update) {
    std::string_view text = skip_white_space(
        text_from(*update.base_bytes, update.prev_startxref + update.header_offset));
    if (text.empty() || text.starts_with("xref")) return false;
    text = text.substr(0, text.find("stream"));
    std::string packed;
    std::copy_if(text.begin(), text.end(), std::back_inserter(packed),
                 [](char c) { return !is_white_space(c); });
    return packed.find("/Type/XRef") != std::string::npos;
}

// What an update adds to its file.
class Appendix {
  public:
    explicit Appendix(const IncrementalUpdate& update) : update_(update) {
        const Bytes& base = *update.base_bytes;
        // The first added object has to start on a line of its own.
        if (base.empty() || base.back() != '\n') text_.push_back('\n');
    }

    // Counts from the start of the finished file: with 1000 bytes in the base and 20 in text_ it
    // is 1020.
    std::uint64_t position() const { return update_.base_bytes->size() + text_.size(); }

    void write_indirect_object(ObjectId id, const Value& object) {
        begin_object(id);
        write_pdf_object(text_, object);
        append(text_, "\nendobj\n");
    }

    // Writes the entries one by one, as the places of the two placeholders must be known to the
    // byte. The values that the dictionary has for /ByteRange and /Contents are not written; zeros
    // take their place.
    void write_signature(ObjectId id, const Value& object, SignedUpdate& placeholders) {
        const Dictionary* signature = object.as<Dictionary>();
        if (signature == nullptr) {
            throw PdfError(PdfError::Kind::Unsupported, "signature dictionary is not a Dictionary");
        }
        begin_object(id);
        append(text_, "<<\n");
        for (const auto& [key, value] : signature->entries()) {
            append_name(text_, key);
            text_.push_back(' ');
            if (key == "ByteRange") {
                placeholders.byte_range_offset = position();
                // Four fields of 10 digits, three spaces between them and two brackets: 45 bytes,
                // just what byte_range_text() gives.
                placeholders.byte_range_len = 4 * byte_range_field + 5;
                text_.resize(text_.size() + placeholders.byte_range_len, '0');
            } else if (key == "Contents") {
                text_.push_back('<');
                // Taken after the "<", so it points at the first hex digit.
                placeholders.contents_offset = position();
                placeholders.contents_len = update_.contents_hex_len;
                text_.resize(text_.size() + placeholders.contents_len, '0');
                text_.push_back('>');
            } else {
                write_pdf_object(text_, value);
            }
            text_.push_back('\n');
        }
        append(text_, ">>\nendobj\n");
    }

    // To be called once, after the last object. Sorting comes first, since the highest number is
    // read from the last entry. If the file had size 20 and only object 7 changed, the size stays
    // 20; a new object 20 makes it 21.
    void finish() {
        sort_entries();
        const std::uint32_t highest = entries_.empty() ? 0 : entries_.back().id.number;
        const std::uint32_t size = std::max(update_.prev_size, highest + 1);
        const std::uint64_t before = update_.base_bytes->size() - update_.header_offset;
        // Has to come before the section, whose offset is taken from the length of text_. One
        // number more is counted because a cross-reference stream needs its own.
        leave_room(text_, before, std::uint64_t{size} + 1);
        if (previous_xref_is_stream(update_)) {
            write_xref_stream(size);
        } else {
            write_xref_table(size);
        }
    }

    // Leaves text_ moved from, so position() has to be asked before.
    Bytes take_text() { return std::move(text_); }

    Bytes take_file() {
        const Bytes& base = *update_.base_bytes;
        Bytes file;
        reserve_for_file(file, base.size() + text_.size());
        append(file, base);
        append(file, text_);
        return file;
    }

  private:
    // Must run before any byte of the object is written, as it notes the current position. With 5
    // bytes before the header, position 1020 is noted as 1015.
    void begin_object(ObjectId id) {
        entries_.push_back({id, position() - update_.header_offset});
        append_integer(text_, id.number);
        text_.push_back(' ');
        append_integer(text_, id.generation);
        append(text_, " obj\n");
    }

    // By number; of an object that was pushed twice only the later one counts.
    void sort_entries() {
        // Stable, so that entries with the same number stay in the order in which they were
        // written; the next step relies on this.
        std::stable_sort(
            entries_.begin(), entries_.end(),
            [](const XrefEntry& a, const XrefEntry& b) { return a.id.number < b.id.number; });
        const auto same = [](const XrefEntry& a, const XrefEntry& b) {
            return a.id.number == b.id.number;
        };
        // Going backwards, unique() keeps the last entry of each number. Of 7 at 100, 7 at 300 and
        // 9 at 200, the latter two end up at the back, and the erase below removes what is left in
        // front of them.
        const auto kept = std::unique(entries_.rbegin(), entries_.rend(), same);
        entries_.erase(entries_.begin(), kept.base());
    }

    void write_xref_table(std::uint32_t size) {
        const std::uint64_t offset = position();
        append(text_, "xref\n");
        // Each object gets a section of its own, so gaps between numbers don't matter. An entry
        // has to take 20 bytes: 10 digits, a space, 5 digits and the four characters of " n \n".
        for (const XrefEntry& entry : entries_) {
            append_integer(text_, entry.id.number);
            append(text_, " 1\n");
            append_padded(text_, entry.offset, 10);
            text_.push_back(' ');
            append_padded(text_, entry.id.generation, 5);
            append(text_, " n \n");
        }
        Dictionary trailer{{"Size", size}, {"Root", update_.root}};
        for (const auto& [key, value] : update_.trailer_extra.entries())
            trailer.set(key, value);
        // Set after the extra entries, so that these can't replace it. It is the number as the old
        // file had it, which already counts from where that file's offsets do.
        trailer.set("Prev", update_.prev_startxref);
        append(text_, "trailer\n");
        write_pdf_object(text_, trailer);
        text_.push_back('\n');
        write_startxref(offset);
    }

    void write_xref_stream(std::uint32_t own_number) {
        const std::uint64_t offset = position();
        // The number is above all others, so the entry lands at the end and the list stays sorted.
        begin_object({own_number, 0});  // lists itself too

        Array index;
        Bytes rows;
        std::int64_t count = 0;
        for (std::size_t i = 0; i < entries_.size(); ++i) {
            const XrefEntry& entry = entries_[i];
            // Type 1 is an object that stands directly in the file. With the 8 bytes of offset and
            // 2 of generation a row has 11 bytes, as /W says below.
            rows.push_back(1);
            append_big_endian(rows, entry.offset, 8);
            append_big_endian(rows, entry.id.generation, 2);
            ++count;
            // Consecutive numbers share one pair in /Index: objects 4, 5 and 9 give [4 2 9 1]. At
            // 5 the run ends with count 2, and 5 + 1 - 2 is its first number.
            const bool run_ends =
                i + 1 == entries_.size() || entries_[i + 1].id.number != entry.id.number + 1;
            if (!run_ends) continue;
            index.push_back(std::int64_t{entry.id.number} + 1 - count);
            index.push_back(count);
            count = 0;
        }

        Dictionary dictionary{
            {"Type", Name{"XRef"}}, {"Size", own_number + 1}, {"Root", update_.root}};
        for (const auto& [key, value] : update_.trailer_extra.entries())
            dictionary.set(key, value);
        dictionary.set("Prev", update_.prev_startxref);
        dictionary.set("W", Array{1, 8, 2});
        dictionary.set("Index", std::move(index));
        dictionary.set("Length", rows.size());
        write_pdf_object(text_, Stream{std::move(dictionary), std::move(rows)});
        append(text_, "\nendobj\n");
        write_startxref(offset);
    }

    void write_startxref(std::uint64_t offset) {
        append(text_, "startxref\n");
        append_integer(text_, offset - update_.header_offset);
        append(text_, "\n%%EOF\n");
        append(text_, update_.last_line);
    }

    // Only a reference: the update has to outlive the appendix.
    const IncrementalUpdate& update_;
    Bytes text_;
    // In the order of writing until sort_entries() has run.
    std::vector<XrefEntry> entries_;
};

// "[0 999 17385 2615]" with each number filled up with spaces, so that it fits its placeholder.
std::string byte_range_text(const SignedUpdate& update, std::size_t file_size) {
    // The gap between the two signed parts takes in the "<" and ">" around the digits. With
    // contents at 1000, 16384 digits and a file of 20000 bytes it starts at 999 and ends at 17385,
    // which leaves 2615 bytes after it.
    const std::uint64_t gap_end = update.contents_offset + update.contents_len + 1;
    std::string text = "[";
    for (const std::uint64_t number :
         {std::uint64_t{0}, update.contents_offset - 1, gap_end, file_size - gap_end}) {
        if (text.size() > 1) text += ' ';
        std::string digits = std::to_string(number);
        // A number with more than 10 digits isn't cut off but makes the text longer, which the
        // caller notices by its size.
        digits.resize(std::max(digits.size(), byte_range_field), ' ');
        text += digits;
    }
    return text + "]";
}

[[noreturn]] void refuse_broken_xref() {
    throw PdfError(PdfError::Kind::Damaged, "PDF does not contain a valid cross-reference table");
}

}  // namespace

std::optional<std::uint64_t> last_startxref(ByteView file) {
    constexpr std::string_view keyword = "startxref";
    const std::string_view text = as_text(file);
    // The last one counts, since every update adds another.
    const std::size_t at = text.rfind(keyword);
    if (at == std::string_view::npos) return std::nullopt;
    const std::string_view rest = skip_white_space(text.substr(at + keyword.size()));
    const auto end = std::find_if_not(rest.begin(), rest.end(), is_digit);
    return parse_number<std::uint64_t>(
        rest.substr(0, static_cast<std::size_t>(end - rest.begin())));
}

IncrementalUpdate new_incremental_update(const Document& document, std::uint64_t contents_hex_len) {
    if (document.encrypted()) {
        throw PdfError(PdfError::Kind::Unsupported, "encrypted documents cannot be signed");
    }
    QPDFObjectHandle trailer = document.trailer();
    QPDFObjectHandle root = trailer.getKey("/Root");
    // The new trailer refers to the catalog by its number, so it can't do with one that stands
    // directly in the old trailer.
    if (!root.isIndirect()) {
        throw PdfError(PdfError::Kind::Damaged, "trailer missing /Root");
    }
    const ByteView file = document.bytes();
    const std::optional<std::uint64_t> startxref = last_startxref(file);
    if (document.has_lost_table() || !startxref || *startxref >= file.size()) refuse_broken_xref();
    // What is added gets the numbers above.
    if (document.highest_number() >= largest_object_number) refuse_broken_xref();

    IncrementalUpdate update;
    update.base_bytes = document.shared_bytes();
    update.contents_hex_len = contents_hex_len;
    update.prev_startxref = *startxref;
    update.root = id_of(root);
    update.prev_size = document.highest_number() + 1;

    const std::size_t header = header_offset(file);
    // Some files count offsets from their header, others from the first byte. With a header at 5
    // and startxref 995, the section is looked for at 1000 first and then at 995. What fits here
    // decides how all new offsets are counted.
    if (starts_xref_section(text_from(file, *startxref + header))) {
        update.header_offset = header;
    } else if (!starts_xref_section(text_from(file, *startxref))) {
        refuse_broken_xref();
    }
    for (const char* key : {"Info", "ID"}) {
        QPDFObjectHandle value = trailer.getKey(std::string("/") + key);
        if (!value.isNull()) update.trailer_extra.set(key, reference_or_copy(value));
    }
    return update;
}

Bytes write_incremental_update(const IncrementalUpdate& update) {
    Appendix appendix(update);
    for (const auto& [id, object] : update.pending)
        appendix.write_indirect_object(id, object);
    appendix.finish();
    return appendix.take_file();
}

// Gives only the added bytes, not the whole file. The byte range depends on the final size, so it
// is filled in last; its text has the length of the placeholder, so no noted offset moves.
// /Contents still holds zeros afterwards.
SignedUpdate patch_byte_range_and_contents(const IncrementalUpdate& update) {
    SignedUpdate result;
    Appendix appendix(update);
    bool found = false;
    for (const auto& [id, object] : update.pending) {
        if (id == update.signature_id) {
            appendix.write_signature(id, object, result);
            found = true;
        } else {
            appendix.write_indirect_object(id, object);
        }
    }
    if (!found) {
        throw PdfError(PdfError::Kind::Unsupported,
                       "no signature dictionary found in pending objects");
    }
    appendix.finish();
    // Before take_text(), which empties what position() counts.
    const std::size_t file_size = appendix.position();
    result.appended = appendix.take_text();

    const std::string byte_range = byte_range_text(result, file_size);
    if (byte_range.size() != result.byte_range_len) {  // over 10 digits, or an entry is missing
        throw PdfError(PdfError::Kind::Unsupported,
                       "ByteRange placeholder not found at expected offset");
    }
    // The noted offset counts from the start of the file, but these bytes start where the base
    // ends: 1100 with a base of 1000 bytes means index 100.
    const std::size_t start = result.byte_range_offset - update.base_bytes->size();
    std::copy(byte_range.begin(), byte_range.end(),
              result.appended.begin() + static_cast<std::ptrdiff_t>(start));
    return result;
}

}  // namespace orvan::pdfobj
