/*
 * Handles what pictures carry beyond what the pages show: notes inside the photos, and parts that
 * are cropped away where the picture is drawn. Finding and removing share their groundwork.
 * for_each_photo() serves both for the notes, with a visitor that either only looks or returns new
 * bytes. For crops, pictures_shown_in_part() collects the candidates and without_hidden_part()
 * makes a blanked version, which cropped_pictures() uses as a trial and remove_cropped_parts()
 * writes back.
 */
#include "pictures.h"

#include <algorithm>

#include "base/images/photo_marks.h"
#include "pdf/image_blanking.h"
#include "pdf/text/page_model.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "redact/cutting/photo_notes.h"
#include "redact/cutting/shown_parts.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;

// The visitor gets the bytes of a photo and returns its new ones, or nothing to leave it as it is.
// Passing false to isImage() takes in image masks, which QPDF leaves out by default.
template <typename Visit>
void for_each_photo(const pdfobj::Document& document, const Visit& visit) {
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document))
        if (object.isImage(false)) change_photo(object, visit);
}

std::vector<CroppedPicture> pictures_shown_in_part(const pdfobj::Document& document) {
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
    ShownObjects objects = shown_objects(pages, [](auto&&) { return Rect{-1e6, -1e6, 1e6, 1e6}; });
    pdfobj::ObjectSet drawing = pdfobj::ids_of(pages);
    for (const auto& [id, object] : objects)
        drawing.insert(id);
    // What anything else draws may be seen as a whole.
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        // The parts already cover what pages and the objects shown on them draw. A /Pages node
        // only hands its resources down to pages, so it draws nothing itself.
        if (drawing.contains(id_of(object)) || object.isDictionaryOfType("/Pages")) continue;
        QPDFObjectHandle resources = pdfobj::entry_of(object, "/Resources");
        for (const QPDFObjectHandle& drawn :
             pdfobj::values_of(pdfobj::entry_of(resources, "/XObject")))
            objects.erase(id_of(drawn));
    }
    constexpr double most_shown = 0.98;  // the rest is a matter of rounding
    std::vector<CroppedPicture> found;
    for (const auto& [id, object] : objects) {
        Rect shown;
        // The parts are joined into one box, so a gap between them counts as shown: 0 to 0.3 and
        // 0.7 to 1 of the width, both at full height, make an area of 1 and no crop.
        for (const Rect& part : object.parts)
            shown = shown.empty() ? part : pdf::united(shown, part);
        if (QPDFObjectHandle(object.object).isImage(false) && shown.area() < most_shown)
            found.push_back({object.object, shown, *object.pages.begin()});
    }
    return found;
}

// The same picture, in which what is never shown looks like the edge of what is.
pdf::ImageVerdict without_hidden_part(const pdfobj::Document& document,
                                      const CroppedPicture& picture) {
    const auto image = pdfobj::read_stream(picture.image);
    const auto size = image ? pdfobj::pixel_size(image->entries) : std::nullopt;
    if (!size) return {};
    // Viewers go a little beyond the edge, too.
    constexpr double samples = 1.001;
    // Keeps just over one sample around the shown part: with a width of 500 pixels that is 1.001 /
    // 500, about 0.002 of the picture.
    const Boxes margins = margins_of(picture.shown, samples / size->width, samples / size->height);
    return pdf::ImageBlanking(document, margins, pdf::Filling::Edge)
        .treat({picture.image, Matrix()});
}

}  // namespace

std::vector<std::string> notes_of_pictures(const pdfobj::Document& document) {
    bool tells_place = false, tells_more = false;
    for_each_photo(document, [&](ByteView photo) -> std::optional<Bytes> {
        tells_place |= images::read_photo_marks(photo).tells_place;
        // Asks the very function that the removal uses, so the report and the removal agree on
        // what is a note.
        tells_more |= images::without_notes(photo).has_value();
        return std::nullopt;
    });
    std::vector<std::string> notes;
    if (tells_place) notes.emplace_back("where it was taken");
    if (tells_more) notes.emplace_back("notes of the camera or of programs");
    return notes;
}

void remove_notes_of_pictures(const pdfobj::Document& document) {
    for_each_photo(document, images::without_notes);
}

std::vector<CroppedPicture> cropped_pictures(const pdfobj::Document& document) {
    std::vector<CroppedPicture> pictures = pictures_shown_in_part(document);
    // A trial run whose blanked picture is dropped. Pictures with a plain verdict are not worth a
    // finding.
    std::erase_if(pictures, [&](const CroppedPicture& picture) {
        return without_hidden_part(document, picture).is_plain;
    });
    return pictures;
}

void remove_cropped_parts(const pdfobj::Document& document) {
    for (CroppedPicture& picture : pictures_shown_in_part(document)) {
        const pdf::ImageVerdict verdict = without_hidden_part(document, picture);
        const auto blanked = verdict.blanked ? pdfobj::read_stream(*verdict.blanked) : std::nullopt;
        if (!blanked) continue;
        QPDFObjectHandle entries = QPDFObjectHandle(*verdict.blanked).getDict();
        // The picture is changed in place and keeps its object id, so whatever draws it gets the
        // new version. The dictionary goes first, as replaceStreamData() then sets the filter and
        // length in it; the copy keeps these changes out of the blanked picture's own dictionary.
        picture.image.replaceDict(entries.shallowCopy());
        picture.image.replaceStreamData(std::string(as_text(blanked->data)),
                                        entries.getKey("/Filter"), entries.getKey("/DecodeParms"));
    }
}

}  // namespace orvan::redact
