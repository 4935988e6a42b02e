#include "pictures.h"

#include <algorithm>
#include <map>

#include "base/images/photo_marks.h"
#include "pdf/image_blanking.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;

bool is_kind(QPDFObjectHandle object, const char* kind) {
    return object.isStream() && object.getDict().getKey("/Subtype").isNameAndEquals(kind);
}

// Calls `visit` with the file of each photo, and puts in its place what it answers.
void for_each_photo(const pdfobj::Document& document,
                    const std::function<std::optional<Bytes>(ByteView)>& visit) {
    for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
        const auto image = is_kind(object, "/Image") ? pdfobj::read_stream(object) : std::nullopt;
        const auto file = image ? pdfobj::unpack(*image, pdfobj::Predictor::Keep) : std::nullopt;
        if (!file || file->rest.size() != 1) continue;
        const pdfobj::StreamFilter& filter = file->rest.front();
        if (!QPDFObjectHandle(filter.name).isNameAndEquals("/DCTDecode")) continue;
        if (const auto other = visit(file->data))
            object.replaceStreamData(std::string(as_text(*other)), filter.name, filter.parameters);
    }
}

// Goes through all that pages draw, and the forms within.
class ShownParts {
  public:
    explicit ShownParts(const pdfobj::Document& document) {
        std::size_t page_number = 0;
        for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
            page_number_ = ++page_number;
            drawing_.insert(id_of(page));
            visit(page, pdfobj::page_content(page).text, Matrix(), everywhere, 0);
        }
        // What anything else draws may be seen as a whole.
        for (QPDFObjectHandle object : pdfobj::reachable_objects(document)) {
            if (drawing_.contains(id_of(object)) || object.isDictionaryOfType("/Pages")) continue;
            QPDFObjectHandle resources = pdfobj::entry_of(object, "/Resources");
            for (const QPDFObjectHandle& drawn :
                 pdfobj::values_of(pdfobj::entry_of(resources, "/XObject")))
                pictures_.erase(id_of(drawn));
        }
    }

    std::vector<CroppedPicture> cropped() const {
        constexpr double most_shown = 0.98;  // the rest is a matter of rounding
        std::vector<CroppedPicture> found;
        for (const auto& [id, picture] : pictures_)
            if (picture.shown.area() < most_shown) found.push_back(picture);
        return found;
    }

  private:
    static constexpr Rect everywhere{-1e6, -1e6, 1e6, 1e6};
    static constexpr int deepest = 8;

    // `holder` has the resources, `matrix` leads to the page, and `seen` is what clips leave there.
    void visit(QPDFObjectHandle holder, const std::string& content, const Matrix& matrix,
               const Rect& seen, int depth) {
        constexpr std::size_t most_bytes = 1 << 28;  // forms can draw each other many times over
        bytes_ += content.size();
        if (depth > deepest || bytes_ > most_bytes) return;
        QPDFObjectHandle resources = pdfobj::inherited(holder, "/Resources");
        for (const pdfobj::PaintedShape& shape :
             pdfobj::read_painting(holder, content, fonts_).shapes) {
            QPDFObjectHandle object = pdfobj::resource(resources, "/XObject", shape.object);
            const Matrix place = shape.matrix.then(matrix);
            const Rect left = seen.intersected(matrix.bounds(shape.seen.intersected(everywhere)));
            if (is_kind(object, "/Image")) add(object, place, left);
            Bytes data;
            if (!is_kind(object, "/Form") || !pdfobj::append_decoded_data(data, object)) continue;
            drawing_.insert(id_of(object));
            QPDFObjectHandle form = object.getDict();
            if (!form.hasKey("/Resources")) {
                form = form.shallowCopy();
                form.replaceKey("/Resources", resources);
            }
            visit(form, std::string(as_text(data)),
                  pdfobj::matrix_of(form.getKey("/Matrix")).then(place), left, depth + 1);
        }
    }

    void add(QPDFObjectHandle image, const Matrix& place, const Rect& seen) {
        const std::optional<Matrix> to_image = pdfobj::inverse_of(place);
        const Rect all{0, 0, 1, 1};
        const Rect part = to_image ? to_image->bounds(seen).intersected(all) : all;
        const auto [entry, is_new] =
            pictures_.try_emplace(id_of(image), CroppedPicture{image, part, page_number_});
        Rect& shown = entry->second.shown;
        if (part.empty()) return;
        shown = shown.empty()
                    ? part
                    : Rect{std::min(shown.left, part.left), std::min(shown.bottom, part.bottom),
                           std::max(shown.right, part.right), std::max(shown.top, part.top)};
    }

    pdfobj::FontTable fonts_{[](const std::string&, char32_t) { return 0.5; }};
    std::map<pdfobj::ObjectId, CroppedPicture> pictures_;
    pdfobj::ObjectSet drawing_;  // pages and forms that were looked at
    std::size_t page_number_ = 0;
    std::size_t bytes_ = 0;
};

// The same picture, in which what is never shown looks like the edge of what is.
pdf::ImageVerdict without_hidden_part(const pdfobj::Document& document,
                                      const CroppedPicture& picture) {
    const auto image = pdfobj::read_stream(picture.image);
    const auto size = image ? pdfobj::pixel_size(image->entries) : std::nullopt;
    if (!size) return {};
    // Viewers go a little beyond the edge, too.
    constexpr double samples = 1.001;
    const Boxes margins = margins_of(picture.shown, samples / size->width, samples / size->height);
    return pdf::ImageBlanking(document, margins, pdf::Filling::Edge)
        .treat({picture.image, Matrix()});
}

}  // namespace

std::vector<std::string> notes_of_pictures(const pdfobj::Document& document) {
    bool tells_place = false, tells_more = false;
    for_each_photo(document, [&](ByteView photo) {
        tells_place |= images::read_photo_marks(photo).tells_place;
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
    std::vector<CroppedPicture> pictures = ShownParts(document).cropped();
    std::erase_if(pictures, [&](const CroppedPicture& picture) {
        return without_hidden_part(document, picture).is_plain;
    });
    return pictures;
}

void remove_cropped_parts(const pdfobj::Document& document) {
    for (CroppedPicture& picture : ShownParts(document).cropped()) {
        const pdf::ImageVerdict verdict = without_hidden_part(document, picture);
        const auto blanked = verdict.blanked ? pdfobj::read_stream(*verdict.blanked) : std::nullopt;
        if (!blanked) continue;
        QPDFObjectHandle entries = QPDFObjectHandle(*verdict.blanked).getDict();
        picture.image.replaceDict(entries.shallowCopy());
        picture.image.replaceStreamData(std::string(as_text(blanked->data)),
                                        entries.getKey("/Filter"), entries.getKey("/DecodeParms"));
    }
}

}  // namespace orvan::redact
