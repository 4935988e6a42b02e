/*
 * Rewrites the texts in marked headers and footers whose page number or page count no longer
 * holds. For each page, renew() goes through the content streams and puts in place of each known
 * entry's section what renewed() makes of it; that compares the text objects with the entry's
 * templates and has written() set those that differ. What lies outside the replaced text objects
 * is copied byte for byte. The writers gathered on the way are shared by all pages and are
 * finished once, after the last.
 */
#include "header_footer_numbers.h"

#include <algorithm>
#include <map>

#include "base/numbers.h"
#include "base/unicode.h"
#include "header_footer_sections.h"
#include "header_footer_text.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/shown_text.h"
#include "pdfobj/stream_data.h"
#include "stamped_text.h"

namespace orvan::stamp_content {

namespace {

using pdfobj::PaintedText;

// "BT ... ET"
struct TextObject {
    std::size_t begin = 0;
    std::size_t end = 0;
};

// An object that is never closed keeps the end 0, so no text lies within it and renewed() passes
// it by.
std::vector<TextObject> text_objects(std::string_view content) {
    std::vector<TextObject> objects;
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        if (operation.name == "BT") objects.push_back({operation.begin, 0});
        if (operation.name == "ET" && !objects.empty()) objects.back().end = operation.end;
        return true;
    });
    return objects;
}

// How far a text moves to the right so that it ends or has its middle where the former one did.
double shift_for(std::size_t slot, const Rect& former, const Rect& present) {
    // If both begin at 0 and the width grows from 40 to 46, left is 0 and right is -6: a text in
    // the left column stays, one in the middle moves by -3 and one on the right by -6.
    const double left = former.left - present.left;
    const double right = former.right - present.right;
    const std::size_t column = slot % 3;
    return column == 0 ? left : column == 1 ? (left + right) / 2 : right;
}

class Numbering {
  public:
    Numbering(const pdfobj::Document& document, const std::vector<HeaderFooterEntry>& entries)
        : document_(document), pages_(pdfobj::read_pages(document)) {
        for (const HeaderFooterEntry& entry : entries) {
            // Of entries with the same id the first one counts. The map points into `entries`,
            // which has to outlive this object.
            if (has_page_number(entry.spec)) entries_.emplace(entry.id, &entry);
        }
    }

    // Answers whether there are any numbers.
    bool run() {
        if (entries_.empty()) return false;
        for (std::size_t index = 0; index < pages_.size(); ++index)
            renew(index);
        for (auto& [id, writer] : writers_)
            writer.finish();
        return true;
    }

  private:
    void renew(std::size_t index) {
        QPDFObjectHandle page = pages_[index];
        QPDFObjectHandle streams = pdfobj::own_content_array(page);
        bool is_changed = false;
        for (int i = 0; i < streams.getArrayNItems(); ++i) {
            Bytes data;
            QPDFObjectHandle stream = streams.getArrayItem(i);
            if (!stream.isStream() || !pdfobj::append_decoded_data(data, stream)) continue;
            const std::string_view text = as_text(data);
            std::string out;
            std::size_t copied = 0;
            for (const MarkedSection& section : marked_sections(page, text)) {
                const auto entry = entries_.find(section.entry_id);
                if (entry == entries_.end()) continue;
                // This needs sections in rising order without overlap, or the length would wrap
                // around.
                out += text.substr(copied, section.begin - copied);
                out += renewed(page, index, *entry->second, section.in(text));
                copied = section.end;
            }
            out += text.substr(copied);
            // A section whose numbers are still true comes back unchanged, and then neither the
            // stream nor the page is touched.
            if (out == text) continue;
            // A new stream instead of new data in the old one, which another page may share while
            // it needs a number of its own.
            streams.setArrayItem(i, pdfobj::new_stream(document_, as_bytes(out)));
            is_changed = true;
        }
        if (is_changed) page.replaceKey("/Contents", streams);
    }

    std::string renewed(QPDFObjectHandle page, std::size_t index, const HeaderFooterEntry& entry,
                        std::string_view section) {
        const HeaderFooterSpec& spec = entry.spec;
        const pdfobj::PagePainting painting = pdfobj::read_painting(page, section, fonts_);
        std::string out;
        std::size_t copied = 0;
        std::size_t slot = 0;
        for (const TextObject& object : text_objects(section)) {
            const auto is_within = [&](const PaintedText& text) {
                return text.begin > object.begin && text.end < object.end;
            };
            const auto text = std::ranges::find_if(painting.texts, is_within);
            if (text == painting.texts.end()) continue;
            const std::string letters = letters_of(*text);
            // They stand in the order of their places.
            const std::size_t found = find_slot(entry, letters, slot);
            if (found == spec.texts.size()) continue;
            // Moves on before the checks that may skip this text, so that a later text is not
            // taken for the same place. Where no place matched, `slot` stays and the next text can
            // still have it.
            slot = found + 1;
            // written() takes font, size and matrix from a single text, so an object that holds
            // several is left alone.
            if (std::ranges::count_if(painting.texts, is_within) > 1) continue;
            // With the start number 1, "Page {page} of {pages}" at index 4 of 12 pages becomes
            // "Page 5 of 12"; where "Page 5 of 11" stands, the object is replaced. The text can be
            // dereferenced because find_slot() stops only at places that have one.
            const std::string now = one_line(substitute_header_footer_tokens(
                *spec.texts[found], index, pages_.size(), spec.start_number, entry.applied_date));
            if (reads_same(letters, now)) continue;
            out += section.substr(copied, object.begin - copied);
            out += written(page, entry, *text, letters, now, found);
            copied = object.end;
        }
        return out += section.substr(copied);
    }

    static std::size_t find_slot(const HeaderFooterEntry& entry, const std::string& letters,
                                 std::size_t slot) {
        for (; slot < entry.spec.texts.size(); ++slot) {
            const auto& text = entry.spec.texts[slot];
            if (text && reads_like_template(letters, *text, entry.applied_date)) break;
        }
        return slot;
    }

    std::string written(QPDFObjectHandle page, const HeaderFooterEntry& entry,
                        const PaintedText& former, const std::string& letters,
                        const std::string& text, std::size_t slot) {
        StampedText& writer =
            writers_.try_emplace(entry.id, document_, entry.spec.color).first->second;
        const double size = former.state->font_size;
        // The writer measures both the old and the new letters, so that their boxes can be
        // compared whatever font the old ones are in.
        const double shift =
            shift_for(slot, writer.measure(letters, size), writer.measure(text, size));
        // The shift is applied before the former matrix, so it runs along the text's own baseline
        // even where that is turned or scaled.
        const Matrix place = Matrix{1, 0, 0, 1, shift, 0}.then(former.matrix);
        if (const auto codes = written_in_same_font(former, text)) {
            return "BT " + std::string(former.state->font_name) + ' ' + pdf_real(size) + " Tf\n" +
                   pdfobj::matrix_operands(place) + "Tm " + *codes + "ET\n";
        }
        writer.keep_digits();
        return writer.text(page, text, static_cast<float>(size), {place});
    }

    // The font holds the letters that it was made for, and all digits.
    static std::optional<std::string> written_in_same_font(const PaintedText& former,
                                                           const std::string& text) {
        const pdfobj::FontCodes& font = *former.state->font;
        std::map<char32_t, std::uint32_t> codes;
        // Codes that the old text used are taken first, and the font is asked only for the other
        // letters: from "Page 9" to "Page 10" these are 1 and 0.
        for (const pdfobj::TextElement& element : pdfobj::text_elements(former.operand, font)) {
            const std::u32string& letter = font.text(element.code);
            if (element.is_letter && letter.size() == 1) codes.emplace(letter[0], element.code);
        }
        std::vector<pdfobj::TextElement> elements;
        for (const char32_t letter : code_points(text)) {
            // Letters that join or run to the left are more than one after the other.
            if (letter > U'\u052F') return std::nullopt;
            const auto known = codes.find(letter);
            const auto code = known != codes.end() ? std::optional(known->second)
                                                   : font.code_of(std::u32string(1, letter));
            // One letter without a code is enough to send the whole text to the entry's writer.
            if (!code) return std::nullopt;
            elements.push_back({true, *code});
        }
        return pdfobj::show_operation(elements, font.code_size());
    }

    const pdfobj::Document& document_;
    std::vector<QPDFObjectHandle> pages_;
    std::map<std::string, const HeaderFooterEntry*> entries_;  // by id
    std::map<std::string, StampedText> writers_;
    // The stamps' fonts come with the document.
    pdfobj::FontTable fonts_{[](const std::string&, char32_t) { return 0.0; }};
};

}  // namespace

bool renew_page_numbers(const pdfobj::Document& document) {
    const auto manifest = read_header_footer_manifest(document);
    // True also when all numbers were right already. The manifest lives longer than the Numbering
    // that points into it.
    return manifest && Numbering(document, manifest->entries).run();
}

bool has_page_numbers(const pdfobj::Document& document) {
    const auto manifest = read_header_footer_manifest(document);
    // Decided by the templates in the manifest; the pages are not looked at.
    return manifest &&
           std::ranges::any_of(manifest->entries, has_page_number, &HeaderFooterEntry::spec);
}

}  // namespace orvan::stamp_content
