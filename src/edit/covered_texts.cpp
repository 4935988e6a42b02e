#include <algorithm>
#include <cmath>
#include <optional>

#include "base/app_error.h"
#include "drawn_part.h"
#include "pdf/page_objects.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// Around all letters of the texts.
NormRect place_of(const std::vector<PrintedLetter>& letters, const std::vector<TextIds>& texts) {
    std::optional<NormRect> place;
    for (const PrintedLetter& letter : letters) {
        const auto has_it = [&](const TextIds& ids) { return ids.contains(letter.text); };
        if (std::ranges::any_of(texts, has_it))
            place = place ? pdf::united(*place, letter.box) : letter.box;
    }
    return place.value_or(NormRect());
}

// The lines and boxes in a part of a page, with its edited texts and without them. Pictures are
// left out: they take long, and the words of a recognised scan may lie under its picture. All that
// lies on one is taken to be seen there.
class DrawnPage {
  public:
    DrawnPage(const ReadPage& read, const std::vector<TextIds>& edits, const NormRect& part) {
        const pdf::Page page = read.document.load_page(read.page);
        if (!page) throw AppError("That page does not exist.");
        const pdf::PageObjects all = pdf::read_page_objects(page);
        for (const pdf::DrawnObject& object : all.objects) {
            const int type = pdf::FPDFPageObj_GetType(object.handle);
            if (type == pdf::FPDF_PAGEOBJ_PATH) continue;
            pdf::FPDFPageObj_SetIsActive(object.handle, false);
            if (type == pdf::FPDF_PAGEOBJ_TEXT) continue;
            const std::optional<Rect> place = all.place_of(object);
            pictures_.push_back(place ? pdf_rect_to_norm(pdf::displayed_frame(page), *place)
                                      : NormRect{0, 0, 1, 1});
        }
        shapes_.emplace(page, part);
        for (const TextIds& ids : edits) {
            bool cuts_off = false;
            for (const std::uint64_t id : ids) {
                const pdf::DrawnObject* text = all.text_with_id(id);
                if (!text) continue;
                pdf::FPDFPageObj_SetIsActive(text->handle, true);
                cuts_off |= all.is_cut_off(*text, all.seen_part_of(*text));
            }
            cuts_off_.push_back(cuts_off);
        }
        with_texts_.emplace(page, part);
    }

    // Whether a clip hides one of the texts of an edit.
    bool cuts_off(std::size_t edit) const { return cuts_off_[edit]; }

    // Whether most of a letter of the edited texts makes no difference to the page.
    bool is_covered(const NormRect& letter) const {
        const auto lies_on = [&](const NormRect& picture) { return pdf::overlap(picture, letter); };
        if (std::ranges::any_of(pictures_, lies_on)) return false;
        const NormRect around = shapes_->with_edges(letter);
        const Bytes ground = shapes_->shades_in(around), text = with_texts_->shades_in(around);
        std::size_t seen = 0;
        for (std::size_t i = 0; i < ground.size(); ++i)
            seen += std::abs(ground[i] - text[i]) >= least_contrast;
        return 8 * seen < ground.size();  // the thinnest letters ink a quarter of their place
    }

  private:
    std::vector<NormRect> pictures_;
    std::vector<bool> cuts_off_;
    std::optional<DrawnPart> shapes_, with_texts_;
};

// How many letters of some texts are covered, and how many there are.
std::pair<std::size_t, std::size_t> count_covered(const std::vector<PrintedLetter>& letters,
                                                  const TextIds& texts, const DrawnPage& page) {
    std::size_t covered = 0, all = 0;
    for (const PrintedLetter& letter : letters) {
        if (!texts.contains(letter.text)) continue;
        covered += page.is_covered(letter.box);
        ++all;
    }
    return {covered, all};
}

}  // namespace

std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<TextIds> old_ids, ids;
    for (const MadeEdit& made : edits) {
        old_ids.push_back(made.old_texts());
        ids.push_back(made.texts());
    }
    const std::vector<PrintedLetter> old_letters = printed_letters(before.texts);
    const std::vector<PrintedLetter> letters = printed_letters(after.texts);
    const DrawnPage old_page(before, old_ids, place_of(old_letters, old_ids));
    const DrawnPage page(after, ids, place_of(letters, ids));
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const auto [were_covered, all] = count_covered(old_letters, old_ids[i], old_page);
        const std::size_t are_covered = count_covered(letters, ids[i], page).first;
        // All of a text may be hidden on purpose.
        const bool is_covered = are_covered > were_covered && were_covered < all;
        if (is_covered || (page.cuts_off(i) && !old_page.cuts_off(i))) found.push_back(i);
    }
    return found;
}

}  // namespace orvan::edit
