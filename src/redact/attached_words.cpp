/*
 * Searches the files attached to a PDF for wanted words, including files within those files. The
 * streams of the document start a list of open files; a Search takes one after the other, reads it
 * as PDF, archive or text, and adds what it contains to the same list until nothing is left. Size
 * and depth are limited over the whole search. A file that cannot be read to the end leads to a
 * refusal instead of a partial answer.
 */
#include "attached_words.h"

#include <algorithm>
#include <array>
#include <limits>

#include "base/app_error.h"
#include "base/archive.h"
#include "base/unicode.h"
#include "file_texts.h"
#include "markup_texts.h"
#include "page_words.h"
#include "pdf/pdfium_document.h"
#include "pdfobj/reachable_objects.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

// This is 536870912 bytes, or 512 MiB, counted after unpacking.
constexpr std::size_t most_bytes = 1 << 29;  // of all files together
// Attachments of the document itself have depth 0, so a file at depth 6 is still read and one at
// depth 7 is refused.
constexpr int deepest = 6;                   // files within each other

[[noreturn]] void refuse() {
    throw AppError(
        "A file that is attached to this document is protected, damaged or too large, so it could "
        "not be searched for the words under the marks. Remove the attachment first.");
}

struct File {
    Bytes data;
    int depth = 0;
};

// Finds streams in two ways: by their type, and by the /EF entry of a dictionary that points to
// them. A stream found both ways is kept once, by its id.
std::vector<QPDFObjectHandle> attached_streams(const pdfobj::Document& document) {
    std::vector<QPDFObjectHandle> streams;
    std::vector<QPDFObjectHandle> open = pdfobj::reachable_objects(document);
    pdfobj::ObjectSet found;
    const auto add = [&](QPDFObjectHandle object) {
        if (object.isStream() && found.insert(pdfobj::id_of(object)).second) {
            streams.push_back(object);
        }
    };
    while (!open.empty()) {
        QPDFObjectHandle object = open.back();
        open.pop_back();
        if (object.isStream() && object.getDict().isDictionaryOfType("/EmbeddedFile")) add(object);
        QPDFObjectHandle files = pdfobj::entry_of(object, "/EF");
        if (files.isDictionary()) std::ranges::for_each(pdfobj::values_of(files), add);
        for (QPDFObjectHandle value : pdfobj::values_of(object)) {
            // Only values written directly inside their parent are opened here. Indirect ones are
            // left to the list from reachable_objects(), which also keeps objects that refer to
            // each other from being walked without end.
            const bool is_nested = value.isDictionary() || value.isArray();
            if (is_nested && !value.isIndirect()) open.push_back(value);
        }
    }
    return streams;
}

bool is_archive(std::string_view data) {
    static constexpr std::array<std::string_view, 7> beginnings{
        "PK\x03\x04", "7z\xBC\xAF", "Rar!", "\x1F\x8B", "BZh", "\xFD\x37zXZ", "\x28\xB5\x2F\xFD"};
    constexpr std::size_t tar_mark = 257;
    // The mark of a tar file stands at byte 257, not at the beginning. The size is checked first,
    // as substr() throws for a start beyond the end.
    return std::ranges::any_of(beginnings, [&](auto mark) { return data.starts_with(mark); }) ||
           (data.size() > tar_mark && data.substr(tar_mark).starts_with("ustar"));
}

// Holds the open files and what has been found so far. The wanted words are held by reference and
// have to outlive it.
class Search {
  public:
    explicit Search(const Words& wanted) : wanted_(wanted) {}

    void add_files_of(const pdfobj::Document& document, int depth) {
        for (const QPDFObjectHandle& stream : attached_streams(document)) {
            // A stream that cannot be opened or decoded might hold a wanted word, so the search
            // does not pass over it.
            if (document.is_locked(stream)) refuse();
            Bytes data;
            if (!pdfobj::append_decoded_data(data, stream)) refuse();
            add({std::move(data), depth});
        }
    }

    Words run() {
        while (!open_.empty()) {
            // The file is moved out before it is read, because reading can add to open_ and would
            // shift the element. Its data goes at the end of the round, but bytes_ is not lowered:
            // the limit is for the sum.
            const File file = std::move(open_.back());
            open_.pop_back();
            const std::string_view data = as_text(file.data);
            constexpr std::size_t farthest_beginning = 1024;
            // The header of a PDF may have other bytes before it, so it is looked for in the first
            // 1024 and not just at the start.
            if (data.substr(0, farthest_beginning).find("%PDF-") != data.npos) {
                read_pdf(file);
            } else if (is_archive(data)) {
                unpack(file);
            } else {
                read_text(data);
            }
        }
        // The words are moved out, so a Search can be run only once.
        return std::move(found_);
    }

  private:
    void add(File file) {
        bytes_ += file.data.size();
        if (bytes_ > most_bytes || file.depth > deepest) refuse();
        open_.push_back(std::move(file));
    }

    void look_in(std::string_view utf8) {
        for_each_word(code_points(utf8), [&](const std::u32string& word, std::size_t, std::size_t) {
            // A word that was met before, in whichever file, is not compared again.
            if (seen_.insert(word).second) found_.merge(found_in(word, wanted_));
        });
    }

    // Takes whatever is neither PDF nor archive. If the first character that is not blank is "<",
    // the text is read as markup.
    void read_text(std::string_view data) {
        const std::string text = pdfobj::decode_text(std::string(data));
        const std::size_t first = text.find_first_not_of(" \t\r\n");
        look_in(first != text.npos && text[first] == '<' ? words_of_markup(text) : text);
        // A zero byte hints at letters of two bytes. The data is then read twice more as UTF-16,
        // from byte 0 and from byte 1, since such letters can begin at an even or an odd place.
        if (data.find('\0') == data.npos) return;
        // Older office files have two bytes a letter somewhere within.
        for (const std::size_t begin : {0u, 1u})
            look_in(pdfobj::decode_text("\xFF\xFE" + std::string(data.substr(begin))));
    }

    // Looks at the pages through PDFium, then at the texts in the objects, then queues the PDF's
    // own attachments one level deeper. Errors from either library end in the same refusal.
    void read_pdf(const File& file) {
        const SharedBytes bytes = share(file.data);
        try {
            found_.merge(words_on_pages(pdf::PdfiumDocument::load(bytes), wanted_));
            const pdfobj::Document document = pdfobj::Document::open(bytes);
            visit_texts(document, [&](TextPlace, const std::string& text) {
                look_in(text);
                return std::nullopt;
            });
            add_files_of(document, file.depth + 1);
        } catch (const pdfobj::PdfError&) {
            refuse();
        } catch (const AppError&) {
            refuse();
        }
    }

    // Unpacks into the list of open files, so an archive in an archive is simply a later round.
    // The raw format lets a file that is only compressed, such as a single text, come out as one
    // entry.
    void unpack(const File& file) {
        const Archive archive(archive_read_new());
        if (!archive) throw std::bad_alloc();
        // None of those for which libarchive starts other programs.
        for (const auto* support :
             {&archive_read_support_filter_gzip, &archive_read_support_filter_bzip2,
              &archive_read_support_filter_xz, &archive_read_support_filter_zstd,
              &archive_read_support_format_zip, &archive_read_support_format_7zip,
              &archive_read_support_format_rar, &archive_read_support_format_rar5,
              &archive_read_support_format_tar, &archive_read_support_format_raw}) {
            (*support)(archive.get());
        }
        try {
            require(archive_read_open_memory(archive.get(), file.data.data(), file.data.size()),
                    archive.get());
            for (archive_entry* entry = nullptr;;) {
                const int result = archive_read_next_header(archive.get(), &entry);
                if (result == ARCHIVE_EOF) break;
                require(result, archive.get());
                // Names of entries can hold wanted words too, so they are searched like text. An
                // entry without a readable name still has its content read.
                if (const char* name = archive_entry_pathname_utf8(entry)) look_in(name);
                add({read_entry(archive.get()), file.depth + 1});
            }
        } catch (const std::runtime_error&) {
            refuse();
        }
    }

    Bytes read_entry(archive* archive) const {
        Bytes data;
        std::array<std::uint8_t, 1 << 16> part;
        while (true) {
            const la_ssize_t size = archive_read_data(archive, part.data(), part.size());
            if (size == 0) return data;
            if (size < 0) require(static_cast<int>(size), archive);
            data.insert(data.end(), part.begin(), part.begin() + size);
            // Checked after each piece of up to 65536 bytes, so that a small archive that swells
            // is stopped on the way and not after it has filled the memory. The data is not yet in
            // bytes_, hence the sum.
            if (bytes_ + data.size() > most_bytes) refuse();
        }
    }

    const Words& wanted_;
    std::vector<File> open_;
    std::size_t bytes_ = 0;
    Words seen_;
    Words found_;
};

}  // namespace

// The limits start anew with each call, as the Search lives only for it.
Words words_in_attachments(const pdfobj::Document& document, const Words& wanted) {
    Search search(wanted);
    search.add_files_of(document, 0);
    return search.run();
}

}  // namespace orvan::redact
