#include "text_edits.h"

#include "base/unicode.h"
#include "block_edit.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/page_tree.h"
#include "text_below.h"

namespace orvan::edit {

namespace {

constexpr const char* failure = "Could not redraw the page after editing.";

// All that may have to be written in another font.
std::u32string letters_of(const std::vector<PageEdits>& pages) {
    std::u32string letters;
    for (const PageEdits& page : pages) {
        for (const TextEdit& edit : page.edits) {
            for (const EditRun& run : edit.new_runs)
                letters += code_points(run.text);
            letters += '\n';
        }
    }
    return letters;
}

}  // namespace

std::vector<TextEditResult> apply_text_edits(pdf::EngineDocument& document,
                                             std::vector<PageEdits> pages) {
    std::vector<TextEditResult> results;
    pdf::edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        pdf::StandardFonts standard_fonts(document.pdfium());
        pdfobj::FontTable fonts([&](const std::string& font, char32_t character) {
            return standard_fonts.width(font, character);
        });
        EditFonts edit_fonts(objects, fonts, letters_of(pages));
        for (PageEdits& edits : pages) {
            EditedPage page(objects, pdfobj::page_at(objects, edits.page), std::move(edits.reading),
                            fonts);
            for (const TextEdit& edit : edits.edits) {
                const BlockChange change = edit_block(page, edit_fonts, edit);
                move_what_is_below(page, edit, change);
                results.push_back({change.fidelity, change.created_ids});
            }
            page.write_content();
        }
    });
    return results;
}

TextEditResult apply_text_edit(pdf::EngineDocument& document, std::size_t page,
                               const TextEdit& edit) {
    std::vector<PageEdits> pages;
    pages.push_back({page, read_page(document.pdfium(), page), {edit}});
    return apply_text_edits(document, std::move(pages)).at(0);
}

}  // namespace orvan::edit
