/*
 * Merges pages of several PDFs and images into one PDF. combine_add_source loads a file into the
 * engine under a new id, and a later combine_documents names pages by such ids. It looks the ids
 * up in the document table, takes the bytes of each document once and then copies pages from these
 * bytes, so the table is needed only for the lookup. The result goes to the path in the request
 * or, without one, to a temporary file. combine_list_folder only lists candidates and changes no
 * state.
 */
#include <algorithm>
#include <nlohmann/json.hpp>
#include <unordered_map>

#include "base/file.h"
#include "base/natural_order.h"
#include "base/uuid.h"
#include "bookmark_nodes.h"
#include "combine/new_files.h"
#include "command.h"
#include "create/image_pages.h"
#include "create/temp_files.h"
#include "documents.h"
#include "forms/drawn_fields.h"
#include "office/conversion.h"
#include "pdf/handlers/opening.h"
#include "pdf/redaction_marks.h"
#include "stamp_content/header_footer_pages.h"
#include "task.h"

namespace orvan::commands {

namespace {

constexpr const char* copying_failure = "Could not copy a page into the merged PDF.";

struct CombineRequest {
    struct Page {
        std::string source_id;
        // Signed, so that a negative index is read and then refused in find_sources.
        std::int32_t page_index = 0;
        std::uint16_t rotation = 0;
    };
    std::vector<Page> pages;
    std::vector<pdfobj::BookmarkNode> bookmarks;
    std::optional<std::string> output_path;  // none for a new document, which has no place yet
};

CombineRequest::Page read_page_ref(const nlohmann::json& value) {
    using Page = CombineRequest::Page;
    return read_members(value, "struct CombinePageRef",
                        Member{"sourceId", &Page::source_id, read_text},
                        Member{"pageIndex", &Page::page_index, read_i32},
                        Member{"rotation", &Page::rotation, read_u16});
}

std::optional<std::string> read_output_path(const nlohmann::json& value) {
    if (value.is_null()) return std::nullopt;
    return read_path(value);
}

CombineRequest read_combine_request(const nlohmann::json& value) {
    return read_record(value, "struct CombineRequest", {"pages", "bookmarks", "outputPath"},
                       [](const Record& request) -> CombineRequest {
                           return {read_list(request.required("pages"), read_page_ref),
                                   read_bookmarks(request.required("bookmarks")),
                                   read_output_path(request.required("outputPath"))};
                       });
}

// A page's first value is the index of its file in files, so the two lists must be filled in step.
struct Sources {
    std::vector<SharedBytes> files;
    std::vector<combine::CombinePageRef> pages;
};

// Looks each id up once, however many pages use it. Pages from A, B, A give the files A, B and the
// numbers 0, 1, 0. The checks that belong to a document run on its first page, those on the index
// for every page.
Sources find_sources(pdf::DocumentTable& documents,
                     const std::vector<CombineRequest::Page>& pages) {
    struct Source {
        std::size_t number;
        int page_count;
    };
    std::unordered_map<std::string, Source> known;
    Sources sources;
    for (const auto& [id, page_index, rotation] : pages) {
        auto source = known.find(id);
        if (source == known.end()) {
            const auto entry = documents.find(id);
            if (entry == documents.end()) throw AppError(AppError::DocumentNotFound);
            pdf::EngineDocument& document = *entry->second;
            // The new file belongs to no owner.
            if (document.is_restricted()) throw AppError(AppError::ForbiddenByOwner);
            // Comes before page_count() and snapshot(), so that both see the document as it is
            // after this.
            pdf::flush_redaction_marks_for_output(document, id, "combine");
            // known.size() is taken before the entry goes in, so it equals the index that the
            // push_back below gives the file.
            source = known.emplace(id, Source{known.size(), document.pdfium().page_count()}).first;
            sources.files.push_back(document.snapshot());
        }
        const auto& [number, page_count] = source->second;
        // The highest index allowed is page_count - 1: with 3 pages, 2 passes and 3 is refused.
        if (page_index < 0 || page_index >= page_count) {
            throw AppError(copying_failure);
        }
        // Bounds the index before it is narrowed to 16 bits.
        if (page_index >= static_cast<int>(most_pages)) {
            throw AppError(too_many_pages);
        }
        // Becomes a number of quarter turns: 90, 180 and 270 give 1, 2 and 3. Other values, such
        // as 45 or 360, count as 0.
        const bool is_turned = rotation == 90 || rotation == 180 || rotation == 270;
        sources.pages.push_back(
            {number, static_cast<std::uint16_t>(page_index), is_turned ? rotation / 90 : 0});
    }
    return sources;
}

void keep_header_footers(const std::vector<pdfobj::PageSource>& sources,
                         const pdfobj::Document& target) {
    for (const pdfobj::PageSource& source : sources)
        stamp_content::take_header_footers_along(source.document(), target);
}

struct FolderFile {
    std::string path;
    std::string name;
    std::uintmax_t size = 0;
    std::string place;  // in the list
};

}  // namespace

Answer combine_add_source(AppState& state, const Arguments& arguments) {
    const std::filesystem::path path = arguments.path("path");
    std::error_code gone;  // reading the file then says so
    const std::uintmax_t size = std::filesystem::file_size(path, gone);
    const SharedBytes file = share(create::read_pdf_or_image(path));
    // Refused before the engine gets the file, so a restricted one is never registered under an
    // id.
    require_unrestricted(file);
    const std::string source_id = random_uuid();
    const pdf::LoadedDocument source = pdf::engine_load_document(
        state.engine, source_id, file, std::nullopt, pdf::Purpose::TakePages);
    forms::draw_opened_fields(state.engine, source_id);
    // Reached only when loading and drawing have not thrown, so a file that failed gets no entry
    // in docs.
    state.docs.with([&](auto& docs) { docs.insert_or_assign(source_id, path.string()); });

    return object_answer(
        {{"sourceId", source_id},
         {"pageCount", source.pages.size()},
         {"pageSizes", source.pages, write_page_size},
         {"sizeBytes", size},
         {"kind", create::is_image_file_type(create::file_type(path)) ? "image" : "pdf"},
         {"name", path.filename().string()},
         {"losses", texts_of(source.losses)}});
}

Answer combine_list_folder(AppState&, const Arguments& arguments) {
    std::vector<FolderFile> files;
    try {
        // Only the folder itself is read, not the folders in it.
        for (const auto& entry : std::filesystem::directory_iterator(arguments.path("path"))) {
            const std::string type = create::file_type(entry.path());
            // Letters and sheets are not passed over in silence: adding them tells what to do.
            const bool is_expected = type == "pdf" || create::is_image_file_type(type) ||
                                     office::is_office_document(entry.path());
            std::error_code gone;  // a file may vanish while the folder is read
            if (!is_expected || !entry.is_regular_file(gone)) continue;
            const std::uintmax_t size = entry.file_size(gone);
            if (gone) continue;
            const std::string name = entry.path().filename();
            files.push_back({entry.path(), name, size, natural_key(name)});
        }
    } catch (const std::filesystem::filesystem_error& error) {
        // Whatever was collected until then is dropped: a folder that fails part way gives an
        // error, not a short list.
        throw FileError(error.code().value());
    }
    // std::tie holds references into the file, so the projection has to take it by reference.
    std::ranges::sort(files, {}, [](const FolderFile& file) {
        return std::tie(file.place, file.path);  // some names differ in ways that do not count
    });
    return list_answer(files, [](JsonWriter& json, const FolderFile& file) {
        json.object(
            {{"path", text_of_path(file.path)}, {"name", file.name}, {"sizeBytes", file.size}});
    });
}

Answer combine_documents(AppState& state, const Arguments& arguments) {
    const CombineRequest request = arguments.read("request", read_combine_request);
    if (request.pages.size() > most_pages) throw AppError(too_many_pages);
    Sources sources = state.engine.request_table(
        [&](pdf::DocumentTable& documents) { return find_sources(documents, request.pages); });
    std::size_t size = 0;
    // A file used by many pages counts once, since find_sources keeps one snapshot for each id.
    for (const SharedBytes& source : sources.files)
        size += source->size();
    Bytes file;
    const auto combine = [&] {
        file = combine::combine_pages(sources.files, sources.pages, request.bookmarks,
                                      keep_header_footers);
    };
    copy_pages(state, {copying_failure, size, request.pages.size()}, combine, file);
    if (!request.output_path) return path_answer(create::store_temp_pdf(file));
    write_file(*request.output_path, file);
    return null_answer();
}

}  // namespace orvan::commands
