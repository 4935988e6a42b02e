#include "opening.h"

#include <future>
#include <utility>

#include "base/short_reading.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdf/first_reading.h"
#include "pdfobj/certificate_lock.h"
#include "pdfobj/damage.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/object_streams.h"
#include "pdfobj/permissions.h"
#include "pdfobj/rebuild.h"
#include "pdfobj/structure/drawn_resources.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/widgets.h"

namespace orvan::pdf {

namespace {

// Fails only for files that are made to: PDFium decides whether one can be opened. Puts the
// password into the form that the file knows it in, as PDFium tries no other.
FileFacts read_facts(const SharedBytes& file, std::optional<std::string>& password,
                     pdfobj::Damage& damage) {
    FileFacts facts;
    try {
        const auto document =
            pdfobj::Document::open(file, {.password = password, .leave_attachments_locked = true});
        const auto table = document.qpdf().getXRefTable();
        if (pdfobj::is_packed_without_end(document)) throw AppError(AppError::InvalidPdf);
        damage = pdfobj::find_damage(document, table);
        facts.info.encrypted = document.encrypted();
        facts.is_restricted = document.is_restricted();
        facts.permissions = pdfobj::permissions_of(document);
        password = document.password();
        if (auto protection = pdfobj::Protection::of(document)) {
            facts.protection = std::make_shared<const pdfobj::Protection>(std::move(*protection));
        }
        facts.has_signatures = morvel::has_signatures(document);
        facts.lets_viewers_draw = pdfobj::lets_viewers_draw(document);
        facts.info = read_document_info(document);
        document.require_readable();  // last, as all else is told of a damaged file as well
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const AppError&) {
        throw;
    } catch (const pdfobj::PdfError& error) {
        if (error.kind() == pdfobj::PdfError::Kind::Endless) throw AppError(AppError::InvalidPdf);
        if (error.kind() == pdfobj::PdfError::Kind::PasswordNeeded) facts.info.encrypted = true;
        if (error.kind() == pdfobj::PdfError::Kind::Damaged)
            damage.has_wrong_places = damage.has_lost_parts = true;
    } catch (const std::exception&) {
        damage.has_lost_parts = true;  // an object that cannot be read
    }
    return facts;
}

// PDFium decrypts all streams in one way. Where some have their own, it would carry these on as
// they are, to be encrypted once more when saving.
bool has_mixed_encryption(const SharedBytes& file, const FileFacts& facts) {
    if (!facts.protection) return false;
    if (!facts.protection->covers_attachments_alike()) return true;
    const std::string_view text = as_text(*file);
    constexpr std::string_view filter = "/Crypt";
    for (std::size_t at = text.find(filter); at != std::string_view::npos;
         at = text.find(filter, at + 1)) {
        if (!text.substr(at).starts_with("/CryptFilter")) return true;
    }
    return false;
}

// In a form that PDFium reads: the file itself, or a repaired copy in the clear.
struct Readable {
    SharedBytes bytes;
    std::optional<std::string> password;
    FileStructure structure;
};

// A copy in the clear. That of a damaged file has its pages in one list: loops, wrong counts and
// trees deeper than PDFium goes are gone with the tree. `damage` is null for a sound one.
std::optional<Readable> read_copy(Engine& engine, const SharedBytes& file,
                                  const std::optional<std::string>& password,
                                  const pdfobj::Damage* damage) {
    SharedBytes copy;
    try {
        // QPDF would mend a table with the objects of other files that this one carries.
        std::optional<Bytes> rebuilt;
        if (damage && damage->has_wrong_places) rebuilt = pdfobj::with_rebuilt_table(*file);
        const auto document =
            pdfobj::Document::open(rebuilt ? share(std::move(*rebuilt)) : file,
                                   {.password = password, .leave_attachments_locked = true});
        if (damage) {
            const std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(document);
            pdfobj::set_pages(document, pages);
            pdfobj::mend_streams(document, damage->broken);
            pdfobj::replace_lost_programs(document, damage->broken);
            // Those of a longer book than that can be read here stay as they are.
            ShortReading::suffices_for([&] { pdfobj::replace_lost_fonts(document, pages); });
        }
        copy = share(pdfobj::write_document(document));
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return std::nullopt;  // too little is left of it
    }
    std::optional<FileStructure> structure = read_structure(engine, copy, std::nullopt);
    if (!structure || (damage && structure->pages.empty())) return std::nullopt;
    return Readable{copy, std::nullopt, std::move(*structure)};
}

// A complete copy is worth more than a file that claims pages it does not have.
std::size_t worth(const FileStructure& structure) {
    return structure.pages.size() + (structure.is_complete() ? 1 : 0);
}

struct ReadFile {
    Readable readable;
    FileFacts facts;
    bool is_damaged = false;  // other programs may read less of it than we do, or nothing
};

ReadFile read_to_open(Engine& engine, const SharedBytes& file,
                      const std::optional<std::string>& typed_password) {
    // Side by side, as both go over the whole file. But PDFium has to wait for a password.
    std::future<std::optional<FileStructure>> reading;
    if (!typed_password) {
        reading = std::async([&] { return read_structure(engine, file, std::nullopt); });
    }
    std::optional<std::string> password = typed_password;
    pdfobj::Damage damage;
    FileFacts facts = read_facts(file, password, damage);
    std::optional<Readable> readable;
    if (password && !password->empty() && facts.protection) {
        // PDFium keeps a password in its memory for good.
        readable = read_copy(engine, file, password, nullptr);
    } else if (!has_mixed_encryption(file, facts)) {
        std::optional<FileStructure> structure =
            reading.valid() ? reading.get() : read_structure(engine, file, password);
        if (structure) readable = {file, password, std::move(*structure)};
    }
    const int stated_pages = readable ? readable->structure.stated_pages : 0;
    // PDFium opens a file whose table is partly wrong, and shows nothing of what it misses.
    const bool is_damaged = damage.has_wrong_places || damage.has_lost_parts;
    // Mending data that others have signed would change it.
    const bool is_mended = damage.has_wrong_places || (is_damaged && !facts.has_signatures);
    if (!readable || !readable->structure.is_complete() || is_mended) {
        std::optional<Readable> repaired = read_copy(engine, file, password, &damage);
        const std::size_t before = readable ? worth(readable->structure) : 0;
        if (repaired && worth(repaired->structure) + (is_damaged ? 1 : 0) > before)
            readable = std::move(repaired);
    }
    if (!readable && pdfobj::is_for_certificates(file))
        throw AppError("This PDF opens only with the certificate of a person it was made for.");
    const bool has_lost_its_pages = readable && readable->structure.pages.empty() &&
                                    (readable->structure.stated_pages > 0 || is_damaged);
    if (!readable || has_lost_its_pages) throw AppError(AppError::InvalidPdf);

    if (pdfobj::is_cut_off(*file)) {
        facts.loss = FileLoss::End;
    } else if (std::cmp_less(readable->structure.pages.size(), stated_pages)) {
        facts.loss = FileLoss::Pages;
    } else if (damage.has_lost_parts) {
        facts.loss = FileLoss::Parts;
    }
    return {std::move(*readable), std::move(facts), is_damaged || facts.loss != FileLoss::None};
}

ReadFile read_to_take(Engine& engine, const SharedBytes& file,
                      const std::optional<std::string>& password) {
    ReadFile read = read_to_open(engine, file, password);
    if (read.readable.structure.pages.empty()) throw AppError("The document has no pages.");
    return read;
}

// The repaired state is a later one than the file's, though nobody has to save it: whatever is
// written from now on is sound. A signed file stays as it is.
void leave_damage_behind(EngineDocument& document) {
    run_as_change(document, [&] {
        const bool is_repaired = document.pdfium().bytes() != document.file();
        if (!is_repaired)
            document.replace(document.written_by_pdfium("Could not snapshot the document."));
    });
    document.set_written(document.version());
}

// What others have signed is shown by its looks, whatever its form wants viewers to draw anew.
SharedBytes shown_by_looks(const Readable& file) {
    const auto document = pdfobj::Document::open(
        file.bytes, {.password = file.password, .leave_attachments_locked = true});
    if (!pdfobj::lets_viewers_draw(document)) return file.bytes;
    pdfobj::form_of(document).removeKey("/NeedAppearances");
    return share(pdfobj::write_document(document, {.keeps_numbers = true}));
}

}  // namespace

LoadedDocument engine_load_document(Engine& engine, const std::string& document_id,
                                    SharedBytes file, const std::optional<std::string>& password,
                                    Purpose purpose) {
    auto [readable, facts, is_damaged] = purpose == Purpose::TakePages
                                             ? read_to_take(engine, file, password)
                                             : read_to_open(engine, file, password);
    engine.request_table([&](DocumentTable& documents) {
        auto document = std::make_unique<EngineDocument>(
            std::move(file), readable.bytes,
            PdfiumDocument::load(readable.bytes, readable.password), facts);
        if (is_damaged && !facts.has_signatures) leave_damage_behind(*document);
        document->know_page_sizes(readable.structure.pages);
        documents[document_id] = std::move(document);
    });
    return {std::move(readable.structure.pages), facts.info, {facts.loss, facts.has_signatures}};
}

ShownFile shown_file(Engine& engine, const SharedBytes& file,
                     const std::optional<pdfobj::Password>& password, std::uint64_t length) {
    SharedBytes state = file;
    if (password) {
        const auto document = pdfobj::Document::open(
            file, {.password = password, .leave_attachments_locked = true, .length = length});
        state = share(pdfobj::write_document(document));
    } else if (length < file->size()) {
        const ByteView signed_bytes = ByteView(*file).first(length);
        state = share(Bytes(signed_bytes.begin(), signed_bytes.end()));
    }
    const auto [readable, facts, is_damaged] = read_to_open(engine, state, std::nullopt);
    return {facts.lets_viewers_draw ? shown_by_looks(readable) : readable.bytes, readable.password,
            readable.structure.pages.size()};
}

TakenFile take_pages_of(Engine& engine, const SharedBytes& file) {
    ReadFile read = read_to_take(engine, file, std::nullopt);
    return {std::move(read.readable.bytes), {read.facts.loss, read.facts.has_signatures}};
}

}  // namespace orvan::pdf
