/*
 * Carries out the commands that rearrange, insert, replace and crop the pages of an open document.
 * A command reads its arguments, hands the engine a callable that changes the document, and
 * answers with the page sizes after the change under "meta". Where the change yields a result of
 * its own, such as the removed pages, the callable stores it in a local variable of the command,
 * which goes into the answer beside the sizes. Pages that come from a path are read and prepared
 * by read_new_pages before the change of the target document is requested.
 */
#include "create/image_pages.h"
#include "document_requests.h"
#include "documents.h"
#include "forms/drawn_fields.h"
#include "pages/page_changes.h"
#include "pages/page_geometry.h"
#include "stamp_content/header_footer_pages.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

using PageSizes = std::vector<pdf::PageSize>;

Answer meta_answer(const PageSizes& pages) {
    return object_answer({{"meta", pages, write_document_meta}});
}

// `change` gets the document first and then the values read under `keys`, in the order of the
// keys, so the keys have to follow the parameters of the function that is passed.
template <typename Change, typename... Reads>
PageSizes change_pages(AppState& state, RequestKind kind, const Arguments& arguments,
                       const Change& change, const Key<Reads>&... keys) {
    // The sizes are read in the same request as the change, so they describe the pages just as
    // this change left them.
    const auto work = [&](EngineDocument& document, const auto&... values) {
        change(document, values...);
        return document.page_sizes();
    };
    return ask_document(state, kind, arguments, work, keys...);
}

// For changes that have to look at what the pages draw. `change` may set `outputs`.
template <typename Change, typename... Outputs>
PageSizes rearrange(AppState& state, const std::string& document_id, Change change,
                    Outputs&... outputs) {
    // The callers pass as `outputs` the same variables that their lambda fills through its
    // captures, so the engine is told of each result that comes about besides the document.
    return state.engine.change_soon(RequestKind::ArrangePages, document_id, change, outputs...)
        .pages;
}

// Turns a PDF or an image into pages that can be inserted. The restriction check can only object
// by throwing, and it runs before any page is taken. The losses noted while taking the pages are
// passed on as they are; only the readable bytes are exchanged for those with drawn fields.
pdf::TakenFile read_new_pages(AppState& state, const std::string& path) {
    const SharedBytes file = share(create::read_pdf_or_image(path));
    require_unrestricted(file);
    const auto [readable, losses] = pdf::take_pages_of(state.engine, file);
    return {forms::with_drawn_fields(readable), losses};
}

void write_removed_page(JsonWriter& json, const pages::RemovedPage& page) {
    json.object({{"index", page.index}, {"bytes", page.bytes}});
}

// Takes back what crop_pages reports under "previous". Only the index and the four sides are used;
// the "rotation" written there plays no part in the record built here.
pages::PriorCrop read_crop(const nlohmann::json& value) {
    return read_record(value, "struct PriorCrop", {"index", "rectPts"},
                       [](const Record& crop) -> pages::PriorCrop {
                           const std::uint16_t index = read_u16(crop.required("index"));
                           const std::vector<float> sides =
                               read_list(crop.required("rectPts"), read_f32);
                           // Has to come before the sides are picked by index, since a shorter
                           // list would be read past its end. Three numbers give "invalid length
                           // 3, expected an array of length 4".
                           if (sides.size() != 4) {
                               throw ValueError("invalid length " + std::to_string(sides.size()) +
                                                ", expected an array of length 4");
                           }
                           return {index, {sides[0], sides[1], sides[2], sides[3]}};
                       });
}

}  // namespace

// `delta` is read as a signed number, so a negative turn can be asked for as well.
Answer rotate_pages(AppState& state, const Arguments& arguments) {
    return meta_answer(change_pages(state, RequestKind::ArrangePages, arguments,
                                    pages::rotate_pages, Key{"indices", list_of(read_u16)},
                                    Key{"delta", read_i32}));
}

Answer delete_pages(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<std::uint16_t> indices = arguments.page_indices("indices");
    std::vector<pages::RemovedPage> removed;
    // The change runs in a statement of its own, so that `removed` is filled before the answer is
    // put together.
    const PageSizes pages = rearrange(
        state, document_id,
        [&](auto& document) { removed = pages::delete_pages(document, indices); }, removed);
    return object_answer(
        {{"removed", removed, write_removed_page}, {"meta", pages, write_document_meta}});
}

// The bytes go into the insertion as given, without the steps of read_new_pages, so there are no
// losses to report and the answer holds the sizes alone.
Answer insert_pages_from_bytes(AppState& state, const Arguments& arguments) {
    const SharedBytes file = arguments.bytes("bytes");
    const auto insert = [&](auto& document, std::uint16_t at_index) {
        pages::insert_pages(document, at_index, file, stamp_content::take_header_footers_along);
    };
    return meta_answer(
        change_soon(state, RequestKind::ArrangePages, arguments, insert, Key{"atIndex", read_u16})
            .pages);
}

Answer move_pages(AppState& state, const Arguments& arguments) {
    return meta_answer(change_soon(state, RequestKind::ArrangePages, arguments, pages::move_pages,
                                   Key{"newOrder", list_of(read_u16)})
                           .pages);
}

// The keys stand in the order of the parameters: index, width, height. The last two are both
// floats, so swapping them would still compile and turn the page on its side.
Answer insert_blank_page(AppState& state, const Arguments& arguments) {
    return meta_answer(change_soon(state, RequestKind::ArrangePages, arguments,
                                   pages::insert_blank_page, Key{"atIndex", read_u16},
                                   Key{"widthPts", read_f32}, Key{"heightPts", read_f32})
                           .pages);
}

Answer insert_pages_from_file(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t at_index = arguments.page_index("atIndex");
    // Reading comes before the change is requested, so a file that cannot be used ends the command
    // with the document untouched.
    const pdf::TakenFile source = read_new_pages(state, arguments.path("path"));
    pages::Insertion inserted;
    const PageSizes pages = rearrange(
        state, document_id,
        [&](auto& document) {
            inserted = pages::insert_pages(document, at_index, source.readable,
                                           stamp_content::take_header_footers_along);
        },
        inserted);
    // The count and the standards flag come from the insertion, the losses from reading the source
    // file.
    return object_answer({{"insertedCount", inserted.page_count},
                          {"meta", pages, write_document_meta},
                          {"losses", texts_of(source.losses)},
                          {"endsStandardsClaim", inserted.ends_standards_claim}});
}

// Reports the index of each copy and not just a count, as the insertions from a file do.
Answer duplicate_pages(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<std::uint16_t> indices = arguments.page_indices("indices");
    std::vector<std::uint16_t> inserted;
    const PageSizes pages = rearrange(
        state, document_id,
        [&](auto& document) { inserted = pages::duplicate_pages(document, indices); }, inserted);
    return object_answer({{"insertedIndices", inserted}, {"meta", pages, write_document_meta}});
}

// Works in three stages: check the range, read the file, replace the pages. Each may throw, and
// only the last one changes the document.
Answer replace_pages(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t start = arguments.page_index("start");
    const std::uint16_t count = arguments.page_index("count");
    const std::string path = arguments.path("path");
    // A wrong range is reported without a look at the file.
    state.engine.request(RequestKind::ReadDocument, document_id, [&](EngineDocument& document) {
        // The request itself only reads, so whether pages may be arranged has to be asked for
        // explicitly here; otherwise a refusal would come only after the file had been read.
        pdf::require_possible(RequestKind::ArrangePages, document);
        pages::check_replaced_range(document, start, count);
    });
    const pdf::TakenFile source = read_new_pages(state, path);
    pages::Replacement replacement;
    const PageSizes pages = rearrange(
        state, document_id,
        [&](auto& document) {
            replacement = pages::replace_pages(document, start, count, source.readable,
                                               stamp_content::take_header_footers_along);
        },
        replacement);
    return object_answer({{"insertedCount", replacement.inserted.page_count},
                          {"removed", replacement.removed, write_removed_page},
                          {"meta", pages, write_document_meta},
                          {"losses", texts_of(source.losses)},
                          {"endsStandardsClaim", replacement.inserted.ends_standards_claim}});
}

Answer crop_pages(AppState& state, const Arguments& arguments) {
    std::vector<pages::PriorCrop> previous;
    // Cropping is requested as ChangePages and not as ArrangePages, and so is its reversal in
    // restore_crops. The lambda takes the document and both values as one pack and keeps the
    // former crops that crop_pages returns.
    const PageSizes pages = change_pages(
        state, RequestKind::ChangePages, arguments,
        [&](auto&... values) { previous = pages::crop_pages(values...); },
        Key{"indices", list_of(read_u16)}, Key{"rect", read_norm_rect});
    // "index" and "rectPts" are the names that read_crop asks for, so the two must be changed
    // together.
    const auto write_crop = [](JsonWriter& json, const pages::PriorCrop& crop) {
        json.object({{"index", crop.index},
                     {"rectPts", crop.rect_pts},
                     {"rotation", crop.rotation_degrees}});
    };
    return object_answer(
        {{"previous", previous, write_crop}, {"meta", pages, write_document_meta}});
}

// Undoes a crop when it is given, as "crops", the list that crop_pages answered with under
// "previous".
Answer restore_crops(AppState& state, const Arguments& arguments) {
    return meta_answer(change_pages(state, RequestKind::ChangePages, arguments,
                                    pages::restore_crops, Key{"crops", list_of(read_crop)}));
}

}  // namespace orvan::commands
